/*
 * Keeps an immutable state object that React components can read and be told about. A subclass
 * passes partial changes to the protected method, which swaps the object and then wakes the
 * subscribers, among them the hook below.
 */
import { Emitter, type EventMap } from '@gannet/gannet-utils';
import { useSyncExternalStore } from 'react';

/** A service with a state that components follow, beside the events that it tells others of. */
export class ObservableState<State extends object, Events extends EventMap<Events> = Record<never, never>> {
	readonly events = new Emitter<Events>();
	readonly #changes = new Emitter<{ change: [] }>();
	#state: State;

	constructor(initial: State) {
		this.#state = initial;
	}

	/**
	 * An arrow function in a field, like its neighbour, because the hook takes both off the object
	 * and calls them without "this".
	 */
	readonly getState = (): State => this.#state;

	readonly subscribe = (listener: () => void): (() => void) => {
		this.#changes.on('change', listener);
		return () => void this.#changes.removeListener('change', listener);
	};

	protected change(changes: Partial<State>): void {
		// React compares snapshots by identity, so a change needs a new object, and it has to be
		// in place before listeners read it.
		this.#state = { ...this.#state, ...changes };
		this.#changes.emit('change');
	}
}

export const useObservableState = <State extends object>({
	subscribe,
	getState,
}: Pick<ObservableState<State>, 'subscribe' | 'getState'>): State => useSyncExternalStore(subscribe, getState);
