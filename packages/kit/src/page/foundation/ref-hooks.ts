import { createRef, type Ref, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { makeOnceLogger } from './once-logger';

export { useMergeRefs } from '@floating-ui/react';

const logger = makeOnceLogger();

export const useElementRef = <T extends Element = HTMLElement>(): RefObject<T | null> => useRef<T>(null);

export function assignRef<T>(ref: Ref<T> | undefined, value: T | null): void {
	if (typeof ref === 'function') ref(value);
	else if (ref) ref.current = value;
}

/** A ref object to read here, while the caller's ref receives the same element at the same moment. */
export function useOwnOrForwardedRef<T>(forwarded?: Ref<T>, initial: T | null = null): RefObject<T | null> {
	const latest = useRef(forwarded);
	const [own] = useState(() => {
		let element = initial;
		return {
			get current() {
				return element;
			},
			set current(next) {
				element = next;
				assignRef(latest.current, next);
			},
		};
	});
	useLayoutEffect(() => {
		if (latest.current === forwarded) return;
		assignRef(latest.current, null);
		latest.current = forwarded;
		assignRef(forwarded, own.current);
	}, [forwarded, own]);
	return own;
}

/** Gives each key a ref of its own, the same one each time. */
export function useDynamicRefs<T>({
	prefix,
}: {
	prefix?: string;
} = {}): (key: string) => RefObject<T | null> | undefined {
	// A new prefix starts an empty table.
	return useMemo(() => {
		const refs = new Map<string, RefObject<T | null>>();
		return key => {
			if (!key) {
				logger.error('`useDynamicRefs`: Cannot get ref without key');
				return undefined;
			}
			const ref = refs.get(key) ?? createRef<T>();
			refs.set(key, ref);
			return ref;
		};
	}, [prefix]);
}
