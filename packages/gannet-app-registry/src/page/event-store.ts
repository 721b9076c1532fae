import type { EventMap } from '@gannet/gannet-utils';
import { useSyncExternalStore } from 'react';

/** A store whose state is one record. After each change everybody who listens gets the whole of it. */
export class StateStore<State extends object> {
	state: State;
	readonly #listeners = new Set<(state: State) => void>();

	constructor(initial: State) {
		this.state = initial;
	}

	/** What changes nothing is told to nobody. */
	setState(changes: Partial<State>): void {
		const names = Object.keys(changes) as (keyof State)[];
		if (names.every(name => Object.is(changes[name], this.state[name]))) return;
		this.state = { ...this.state, ...changes };
		for (const listener of this.#listeners) listener(this.state);
	}

	/** Gives the function that ends the subscription. */
	readonly listen = (listener: (state: State) => void): (() => void) => {
		this.#listeners.add(listener);
		return () => void this.#listeners.delete(listener);
	};
}

type Readable<State extends object> = Pick<StateStore<State>, 'state' | 'listen'>;

/** Draws the component again when the state is another one, or what it has selected of it. */
export function useStoreState<State extends object>(store: Readable<State>): State;
export function useStoreState<State extends object, Selected>(
	store: Readable<State>,
	select: (state: State) => Selected,
): Selected;
export function useStoreState<State extends object>(store: Readable<State>, select = (state: State): unknown => state) {
	return useSyncExternalStore(store.listen, () => select(store.state));
}

/** A function that hands its arguments to every store that listens to it. */
export interface StoreAction<Args extends unknown[]> {
	(...args: Args): void;
	/** Gives the function that ends the subscription. */
	listen(listener: (...args: Args) => void): () => void;
}

/**
 * Actions arrive one at a time, in the order of their calls: one that a listener calls waits until everybody has heard
 * of the present one.
 */
export function createActions<Events extends EventMap<Events>>(names: readonly (keyof Events)[]) {
	const waiting: (() => void)[] = [];
	let isDelivering = false;
	const deliver = (call: () => void) => {
		waiting.push(call);
		if (isDelivering) return;
		isDelivering = true;
		try {
			for (let next = waiting.shift(); next; next = waiting.shift()) next();
		} finally {
			isDelivering = false;
		}
	};
	const createAction = (): StoreAction<unknown[]> => {
		const listeners = new Set<(...args: unknown[]) => void>();
		const action = (...args: unknown[]) =>
			deliver(() => {
				for (const listener of listeners) listener(...args);
			});
		return Object.assign(action, {
			listen(listener: (...args: unknown[]) => void) {
				listeners.add(listener);
				return () => void listeners.delete(listener);
			},
		});
	};
	return Object.fromEntries(names.map(name => [name, createAction()])) as unknown as {
		readonly [Name in keyof Events]: StoreAction<Events[Name]>;
	};
}

/** The functions without their first argument, the store that they work on. */
export type BoundActions<Store, Functions> = {
	readonly [Name in keyof Functions]: Functions[Name] extends (store: Store, ...args: infer Args) => infer Result
		? (...args: Args) => Result
		: never;
};

/** Gives functions that do a store's work as actions of that store, which can be handed on by themselves. */
export const bindActions = <Store, Functions extends Record<string, (store: Store, ...args: never[]) => unknown>>(
	store: Store,
	functions: Functions,
) =>
	Object.fromEntries(
		Object.entries(functions).map(([name, run]) => [name, (...args: never[]) => run(store, ...args)]),
	) as BoundActions<Store, Functions>;
