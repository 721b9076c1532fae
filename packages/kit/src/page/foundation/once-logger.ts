type Print = (...messages: unknown[]) => void;

/**
 * Misuse of a component is told once, not at every render: each of the three methods prints on its first call only. Users
 * can't do anything about it, so they aren't told.
 */
export function makeOnceLogger(): Record<'error' | 'warn' | 'log', Print> {
	const once = (method: 'error' | 'warn' | 'log'): Print => {
		let printed = import.meta.env.PROD;
		return (...messages) => {
			if (printed) return;
			printed = true;
			console[method](...messages);
		};
	};
	return { error: once('error'), warn: once('warn'), log: once('log') };
}

/** The window's shared one. Components have their own, so that the misuse of one doesn't hide that of another. */
export const onceLogger = makeOnceLogger();
