import type { AnyEvents, EventMap, Subscribable } from '@gannet/gannet-utils';

/** What a plugin gets to release everything it opened when its scope ends. */
export interface PluginHelpers {
	/** Listens until the clean-up. */
	on<Events extends EventMap<Events> = AnyEvents, Name extends keyof Events & string = keyof Events & string>(
		emitter: Subscribable<Events>,
		name: Name,
		listener: (...args: Events[Name]) => void,
	): void;
	addCleanup(cleanup?: () => void): void;
	/** Runs every clean-up in the order of adding; most plugins give it as their `deactivate`. */
	cleanup(): void;
	/** Aborted by the clean-up, before anything else is released. */
	signal: AbortSignal;
}

export function createPluginHelpers(): PluginHelpers {
	const controller = new AbortController();
	const cleanups = new Set([() => controller.abort()]);
	return {
		on(emitter, name, listener) {
			const own: typeof listener = (...args) => listener(...args);
			emitter.on(name, own);
			cleanups.add(() => emitter.removeListener(name, own));
		},
		addCleanup(cleanup) {
			if (cleanup) cleanups.add(cleanup);
		},
		cleanup() {
			for (const cleanup of cleanups) cleanup();
		},
		signal: controller.signal,
	};
}
