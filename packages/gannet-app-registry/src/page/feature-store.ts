import { createContext, useContext } from 'react';
import { createDispatchHook, createSelectorHook, createStoreHook, type ReactReduxContextValue } from 'react-redux';
import { type Action, applyMiddleware, createStore, type Store } from 'redux';
import { type ThunkAction, type ThunkDispatch, withExtraArgument } from 'redux-thunk';

/** A store whose actions may also be functions, which get its services. */
export type FeatureStore<State, Services, A extends Action> = Store<State, A> & {
	dispatch: ThunkDispatch<State, Services, A>;
	readonly services: Services;
};

/** What an action that does work looks like: a function of dispatch, state and services. */
export type FeatureThunk<Result, State, Services, A extends Action> = ThunkAction<Result, State, Services, A>;

/**
 * Everything that a feature needs around its reducer. The hooks find this feature's store alone, wherever they are
 * called below its plugin; stores of other features in between don't matter.
 */
export function createFeatureStore<State, Services, A extends Action>(reduce: (state: State, action: A) => State) {
	const context = createContext<ReactReduxContextValue<State, A> | null>(null);
	const useStore = createStoreHook(context).withTypes<FeatureStore<State, Services, A>>();
	return {
		/** Makes one store, and gives it the way a plugin's `activate` returns it: `{ ...activate(…), deactivate }`. */
		activate(initial: State, services: Services) {
			const store = createStore(
				(state: State = initial, action: A) => reduce(state, action),
				applyMiddleware<ThunkDispatch<State, Services, A>, State>(withExtraArgument(services)),
			);
			return { store: Object.assign(store, { services }), context };
		},
		useStore,
		/** For components that are also drawn where the feature isn't. */
		useOptionalStore: () => useContext(context)?.store as FeatureStore<State, Services, A> | undefined,
		useSelector: createSelectorHook(context).withTypes<State>(),
		useDispatch: createDispatchHook(context).withTypes<ThunkDispatch<State, Services, A>>(),
		/** What actions get as their third argument, for components that draw with it. */
		useServices: () => useStore().services,
	};
}
