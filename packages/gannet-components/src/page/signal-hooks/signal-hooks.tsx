import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from 'react';

type SignalCallback = (signalId: string) => void;

const names = [
	'onSignalMount',
	'onSignalOpen',
	'onSignalLinkClick',
	'onSignalPrimaryActionClick',
	'onSignalClose',
] as const;

/** What is told about the insights that the window shows and what becomes of them. */
export type SignalHooks = Record<(typeof names)[number], SignalCallback>;

const makeHooks = (callbackOf: (name: keyof SignalHooks) => SignalCallback | undefined) =>
	Object.fromEntries(names.map(name => [name, (id: string) => callbackOf(name)?.(id)])) as SignalHooks;

const SignalHooksContext = createContext(makeHooks(() => undefined));

/** Consumers keep one record for ever, which always calls the newest callbacks. */
export function SignalHooksProvider({ children, ...callbacks }: Partial<SignalHooks> & { children?: ReactNode }) {
	const latest = useRef(callbacks);
	useLayoutEffect(() => {
		latest.current = callbacks;
	});
	const [hooks] = useState(() => makeHooks(name => latest.current[name]));
	return <SignalHooksContext value={hooks}>{children}</SignalHooksContext>;
}

export const useSignalHooks = () => useContext(SignalHooksContext);
