/*
 * Runs the store behind a window's tabs, with the slow or questioning work that the reducer can't
 * do. Opening a workspace starts loading its metadata and shows the tab without waiting for it.
 * The closing thunks first ask about unsaved work and then dispatch what may go. Cleaning up is
 * left to one subscriber, which compares the tabs before and after a change and releases each that
 * has vanished, whether it was closed, replaced or remade.
 */
import { describeLoss } from '@gannet/desktop-runtime';
import { createFeatureStore, type FeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import { findWork, showConfirmation } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { CollectionModel } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import {
	type CollectionTabInfo,
	getInitialState,
	getNamespaceId,
	type WorkspacesAction,
	type WorkspacesState,
	workspacesReducer,
} from './reducer';
import { clearTabGuards } from './tab-guards';
import { cleanupLocalAppRegistryForTab } from './tab-registries';
import { cleanupTabState } from './tab-state';
import {
	type CollectionsWorkspace,
	type CollectionWorkspace,
	getConnectionId,
	type Workspace,
	type WorkspaceTabRecord,
} from './workspace';

interface WorkspacesServices {
	connections: Pick<ConnectionsService, 'getDataServiceForConnection'>;
	instancesManager: Pick<VeltoDBInstancesManager, 'getVeltoDBInstanceForConnection'>;
	logger: Pick<Logger, 'debug'>;
}

type WorkspacesThunk<Result = void> = FeatureThunk<Result, WorkspacesState, WorkspacesServices, WorkspacesAction>;
export type WorkspacesStore = FeatureStore<WorkspacesState, WorkspacesServices, WorkspacesAction>;

export const workspacesStore = createFeatureStore<WorkspacesState, WorkspacesServices, WorkspacesAction>(
	workspacesReducer,
);

/** Ends everything that belongs to a tab. */
export function releaseTab(tabId: string): void {
	// Guards and state go first, because ending the registry runs plugin code that may throw. The
	// error is reported and not passed on, so the loop in `activateTabs` gets to the remaining
	// tabs.
	clearTabGuards(tabId);
	cleanupTabState(tabId);
	try {
		cleanupLocalAppRegistryForTab(tabId);
	} catch (error) {
		reportError(error); // of a plugin that doesn't end well; the other tabs have nothing to do with it
	}
}

/** The tabs of one window. */
export function activateTabs(initialTabs: readonly Workspace[] | undefined, services: WorkspacesServices) {
	const { store, context } = workspacesStore.activate(getInitialState(initialTabs), services);
	let { tabs } = store.getState();
	store.subscribe(() => {
		const before = tabs;
		// Updated before anything is released: if a release dispatches in turn, the nested run
		// compares with the new list and doesn't release the same tabs again.
		tabs = store.getState().tabs;
		// Selecting a tab or storing metadata keeps the same array, so there is nothing to
		// compare.
		if (tabs === before) return;
		const ids = new Set(tabs.map(({ id }) => id));
		// Going from A, B to A, C releases B alone. Moved tabs keep their ids and so their state.
		for (const { id } of before) if (!ids.has(id)) releaseTab(id);
	});
	return { store, context };
}

/**
 * `isView` decides only when `readonly` is null or undefined; an explicit false stays false.
 */
export const getCollectionTabInfo = (model: CollectionModel): CollectionTabInfo => ({
	isTimeSeries: model.isTimeSeries,
	isReadonly: model.readonly ?? model.isView,
	sourceName: model.sourceName,
	isNonExistent: model.is_non_existent,
});

const loadCollectionTabInfo =
	({ connectionId, namespace }: CollectionWorkspace): WorkspacesThunk<Promise<void>> =>
	async (dispatch, getState, { connections, instancesManager, logger }) => {
		const namespaceId = getNamespaceId(connectionId, namespace);
		// Metadata is loaded until it has once been stored. After a failure or a missing model
		// nothing is stored, so the next opening tries again.
		if (getState().collectionInfo[namespaceId]) return;
		try {
			const { database, collection } = new Namespace(namespace);
			const dataService = connections.getDataServiceForConnection(connectionId);
			const instance = instancesManager.getVeltoDBInstanceForConnection(connectionId);
			const model = await instance.getNamespace({ dataService, database, collection });
			if (!model) return;
			await model.fetch({ dataService });
			dispatch({ type: 'gannet-workspaces/FetchCollectionTabInfo', namespaceId, info: getCollectionTabInfo(model) });
		} catch (error) {
			// The error ends here because `openWorkspace` doesn't wait for this promise, and a
			// rejection would go unhandled. The tab just stays without its metadata.
			logger.debug(
				'Collection Metadata',
				1_001_000_306,
				'Error fetching collection metadata for tab',
				namespace,
				error,
			);
		}
	};

const loadDatabaseTabInfo =
	({ connectionId, namespace }: CollectionsWorkspace): WorkspacesThunk<Promise<void>> =>
	async (dispatch, getState, { connections, instancesManager, logger }) => {
		const namespaceId = getNamespaceId(connectionId, namespace);
		if (getState().databaseInfo[namespaceId]) return;
		try {
			const dataService = connections.getDataServiceForConnection(connectionId);
			const instance = instancesManager.getVeltoDBInstanceForConnection(connectionId);
			// For a collections workspace the namespace is the database name itself, so it needs
			// no parsing.
			const model = instance.databases.get(namespace);
			if (!model) return;
			await model.fetch({ dataService });
			const info = { isNonExistent: model.is_non_existent };
			dispatch({ type: 'gannet-workspaces/FetchDatabaseTabInfo', namespaceId, info });
		} catch (error) {
			logger.debug('Database Metadata', 1_001_000_339, 'Error fetching database metadata for tab', namespace, error);
		}
	};

/** Shows a workspace: in the tab that has it, in place of an untouched tab, or in a new one. */
export const openWorkspace =
	(workspace: Workspace, { newTab = false }: { newTab?: boolean } = {}): WorkspacesThunk =>
	dispatch => {
		// Not awaited, so the tab appears at once and the metadata follows in an action of its
		// own.
		if (workspace.type === 'Collection') dispatch(loadCollectionTabInfo(workspace));
		if (workspace.type === 'Collections') dispatch(loadDatabaseTabInfo(workspace));
		dispatch({ type: 'gannet-workspaces/OpenWorkspace', workspace, newTab });
	};

/** Asks only where something would be lost. */
async function confirmClosing({ id }: WorkspaceTabRecord): Promise<boolean> {
	const work = findWork(id);
	if (!work.length) return true;
	return showConfirmation({
		title: 'Are you sure you want to close the tab?',
		description: describeLoss(work),
		buttonText: 'Close tab',
		variant: 'danger',
		'data-testid': 'confirm-tab-close',
	});
}

/** Whether these tabs may all go. Asks for each that would lose something, while the user sees it. */
const confirmTabs =
	(tabs: readonly WorkspaceTabRecord[]): WorkspacesThunk<Promise<boolean>> =>
	async (dispatch, getState) => {
		for (const tab of tabs) {
			if (!findWork(tab.id).length) continue;
			// Looked up anew for each tab, since the strip may change while a question is open. A
			// tab that has gone gives -1, which `SelectTab` ignores.
			const atIndex = getState().tabs.findIndex(({ id }) => id === tab.id);
			dispatch({ type: 'gannet-workspaces/SelectTab', atIndex });
			// The first refusal ends the round, and the remaining tabs aren't asked about.
			if (!(await confirmClosing(tab))) return false;
		}
		return true;
	};

/** Whether a connection may end, and its tabs with it. */
export const confirmDisconnect =
	(connectionId: string): WorkspacesThunk<Promise<boolean>> =>
	async (dispatch, getState) => {
		const tabs = getState().tabs.filter(tab => getConnectionId(tab) === connectionId);
		if (!(await dispatch(confirmTabs(tabs)))) return false;
		// Work can also be registered under the connection's own id, outside its tabs, and gets a
		// second question. Nothing is closed here; the caller only learns the answer.
		const work = findWork(connectionId);
		if (!work.length) return true;
		return showConfirmation({
			title: 'Are you sure you want to disconnect?',
			description: describeLoss(work),
			buttonText: 'Disconnect',
			variant: 'danger',
		});
	};

export const closeTab =
	(index: number): WorkspacesThunk<Promise<void>> =>
	async (dispatch, getState) => {
		// The index is used only before the question. Afterwards the tab goes by its id, as its
		// position may have changed meanwhile.
		const tab = getState().tabs[index];
		if (tab && (await confirmClosing(tab))) {
			dispatch({ type: 'gannet-workspaces/CloseTabs', tabIds: [tab.id] });
		}
	};

export const closeAllOtherTabs =
	(index: number): WorkspacesThunk<Promise<void>> =>
	async (dispatch, getState) => {
		const { tabs } = getState();
		const kept = tabs[index];
		if (!kept) return;
		const tabIds: string[] = [];
		for (const tab of tabs) {
			// Asked one by one, because a refusal should spare only that tab. With A, B, C, D,
			// keeping B and refusing C closes A and D.
			if (tab !== kept && (await dispatch(confirmTabs([tab])))) tabIds.push(tab.id);
		}
		// Closes all consenting tabs in one step and returns to the kept one, since the questions
		// may have brought other tabs to the front.
		dispatch({ type: 'gannet-workspaces/CloseTabs', tabIds, activeTabId: kept.id });
	};
