import { createContext } from 'react';
import { createDispatchHook, createSelectorHook, type ReactReduxContextValue } from 'react-redux';
import type { WorkspacesAction, WorkspacesState } from './reducer';
import type { WorkspacesStore } from './store';

/** Leads to the tabs, also below the plugins in the tabs, which have stores of their own. */
export const WorkspacesStoreContext = createContext<ReactReduxContextValue<WorkspacesState, WorkspacesAction> | null>(
	null,
);

export const useWorkspacesSelector = createSelectorHook(WorkspacesStoreContext).withTypes<WorkspacesState>();
export const useWorkspacesDispatch =
	createDispatchHook(WorkspacesStoreContext).withTypes<WorkspacesStore['dispatch']>();
