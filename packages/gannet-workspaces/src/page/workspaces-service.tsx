import { createServiceLocator } from '@gannet/gannet-app-registry';
import { WorkPlace } from '@gannet/gannet-components/page';
import { createContext, type ReactNode, useContext, useMemo, useState, useSyncExternalStore } from 'react';
import { getActiveTab } from './reducer';
import { openWorkspace, type WorkspacesStore, workspacesStore } from './store';
import type { CollectionOptions, CollectionSubtab, ShellOptions, Workspace, WorkspaceTabRecord } from './workspace';

interface OpenOptions {
	/** Opens another tab even when one shows the same already. */
	newTab?: boolean;
}

interface OpenOperations {
	openMyQueriesWorkspace(options?: OpenOptions): void;
	openDataModelingWorkspace(): void;
	openShellWorkspace(connectionId: string, options?: OpenOptions & ShellOptions): void;
	openDatabasesWorkspace(connectionId: string, options?: OpenOptions): void;
	openPerformanceWorkspace(connectionId: string, options?: OpenOptions): void;
	openCollectionsWorkspace(connectionId: string, database: string, options?: OpenOptions): void;
	openCollectionWorkspace(
		connectionId: string,
		namespace: string,
		options?: OpenOptions & CollectionOptions & { initialSubtab?: CollectionSubtab },
	): void;
	/** Shows the pipeline of a view, in a tab of the collection that the view is made of. */
	openEditViewWorkspace(
		connectionId: string,
		viewNamespace: string,
		options: OpenOptions & { sourceName: string },
	): void;
}

/** How features open tabs. Which tab that is, is decided by the rules of the strip. */
export interface WorkspacesService extends OpenOperations {
	getActiveWorkspace(): WorkspaceTabRecord | null;
	openCollectionWorkspaceSubtab(tabId: string, subTab: CollectionSubtab): void;
	/** Inside a tab: its id, which is the place of the tab's work for `protectWork`. */
	readonly tabId?: string;
}

function createWorkspacesService({
	getState,
	dispatch,
}: Pick<WorkspacesStore, 'getState' | 'dispatch'>): WorkspacesService {
	const open = (workspace: Workspace, options?: OpenOptions) => {
		dispatch(openWorkspace(workspace, { newTab: options?.newTab }));
	};
	return {
		getActiveWorkspace: () => getActiveTab(getState()),
		openMyQueriesWorkspace: options => open({ type: 'My Queries' }, options),
		openDataModelingWorkspace: () => open({ type: 'Data Modeling' }, { newTab: true }),
		openShellWorkspace: (connectionId, { newTab, ...options } = {}) =>
			open({ type: 'Shell', connectionId, ...options }, { newTab }),
		openDatabasesWorkspace: (connectionId, options) => open({ type: 'Databases', connectionId }, options),
		openPerformanceWorkspace: (connectionId, options) => open({ type: 'Performance', connectionId }, options),
		openCollectionsWorkspace: (connectionId, namespace, options) =>
			open({ type: 'Collections', connectionId, namespace }, options),
		openCollectionWorkspace: (connectionId, namespace, { newTab, ...options } = {}) =>
			open({ type: 'Collection', connectionId, namespace, ...options }, { newTab }),
		openEditViewWorkspace: (connectionId, editViewName, { newTab, sourceName }) =>
			open({ type: 'Collection', connectionId, namespace: sourceName, editViewName }, { newTab }),
		openCollectionWorkspaceSubtab: (tabId, subTab) =>
			void dispatch({ type: 'gannet-workspaces/CollectionSubtabSelected', tabId, subTab }),
	};
}

const fail = () => {
	throw new Error('Use the workspaces service and its hooks inside the Workspaces scope only');
};

/** Stands in where there are no tabs, so that only those fail who want one. */
const missingService = createWorkspacesService({ getState: fail, dispatch: fail });

const WorkspacesServiceContext = createContext(missingService);

interface WorkspacesServiceProviderProps {
	/** In place of the service of the window's tabs. */
	value?: WorkspacesService;
	children?: ReactNode;
}

export function WorkspacesServiceProvider({ value, children }: WorkspacesServiceProviderProps) {
	const store = workspacesStore.useOptionalStore();
	const [service] = useState(() => value ?? createWorkspacesService(store ?? fail()));
	return <WorkspacesServiceContext value={service}>{children}</WorkspacesServiceContext>;
}

/** Hands a plugin the service, inside a tab together with the tab's id. */
export const workspacesServiceLocator = createServiceLocator(function useWorkspacesService(): WorkspacesService {
	const service = useContext(WorkspacesServiceContext);
	const tabId = useContext(WorkPlace);
	return useMemo(() => ({ ...service, tabId }), [service, tabId]);
}, 'workspacesServiceLocator');

export const useOpenWorkspace = (): OpenOperations => useContext(WorkspacesServiceContext);

const neverChanges = () => () => {};

export function useActiveWorkspace(): WorkspaceTabRecord | null {
	const store = workspacesStore.useOptionalStore();
	const { getActiveWorkspace } = useContext(WorkspacesServiceContext);
	return useSyncExternalStore(store?.subscribe ?? neverChanges, getActiveWorkspace);
}
