import type { EventEmitter } from 'node:events';

const targets = new WeakMap<EventEmitter, EventEmitter>();

/**
 * From now on the target hears every event of the source, before the source's own listeners do. It takes the place of an earlier
 * target: what several attempts share is told once.
 */
export function forwardEvents(source: EventEmitter, target: EventEmitter): void {
	const isForwarded = targets.has(source);
	targets.set(source, target);
	if (isForwarded) return;
	const { emit } = source;
	source.emit = (name: string, ...args: unknown[]) => {
		targets.get(source)?.emit(name, ...args);
		return emit.call(source, name, ...args);
	};
}
