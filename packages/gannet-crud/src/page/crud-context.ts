import { useStoreState } from '@gannet/gannet-app-registry/page';
import { createContext, useContext } from 'react';
import type { CrudState } from './store/crud-state';
import type { CrudStore } from './store/crud-store';

export const CrudContext = createContext<CrudStore | null>(null);

export function useCrudStore(): CrudStore {
	const store = useContext(CrudContext);
	if (!store) throw new Error('The Documents tab is used outside of its plugin');
	return store;
}

/** What the tab can be asked to do. */
export const useCrudActions = () => useCrudStore().actions;

/** Draws the component again when what it has selected is another one. */
export const useCrudState = <Selected>(select: (state: CrudState) => Selected): Selected =>
	useStoreState(useCrudStore(), select);
