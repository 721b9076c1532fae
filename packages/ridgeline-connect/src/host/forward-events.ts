import type { EventEmitter } from 'node:events';

/** From now on the target hears every event of the source, before the source's own listeners do. */
export function forwardEvents(source: EventEmitter, target: EventEmitter): void {
	const { emit } = source;
	source.emit = (name: string, ...args: unknown[]) => {
		target.emit(name, ...args);
		return emit.call(source, name, ...args);
	};
}
