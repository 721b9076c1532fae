import { type ComponentType, useEffect, useState } from 'react';
import { shallowEqual } from 'react-redux';

/** A store that announces its states; `listen` gives the function that ends the subscription. */
export interface EventStore {
	state?: object;
	listen?(callback: (state: object) => void, context: undefined): () => void;
}

interface EventStoreConnectorProps {
	component: ComponentType<object>;
	componentProps: object;
	store: EventStore;
	actions?: object;
}

/** Hands a component the store, its actions and its latest state as properties. */
export function EventStoreConnector({
	component: Component,
	componentProps,
	store,
	actions,
}: EventStoreConnectorProps) {
	const [state, setState] = useState(() => ({ ...store.state }));
	useEffect(() => {
		const unsubscribe = store.listen?.(next => setState({ ...next }), undefined);
		// Components further down may have changed the store before this one could listen.
		setState(current => (shallowEqual(current, store.state ?? {}) ? current : { ...store.state }));
		return unsubscribe;
	}, [store]);
	const injected = { store, actions, ...actions, ...state };
	return <Component {...componentProps} {...injected} />;
}
