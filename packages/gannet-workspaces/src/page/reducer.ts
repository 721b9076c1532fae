/*
 * Computes the next state of a strip of workspace tabs for each action, leaving the old state
 * object untouched. Opening ends in `insert` or `activate`, closing in `closeTabsWhere`, and both
 * settle which tab is shown next. The active tab is kept by id, so moving tabs about doesn't
 * change what is shown. The outcome rests on more than state and action: `canCloseTab` and
 * `canReplaceTab` look up unsaved work and guards that live outside the state. Where nothing
 * changes, most paths give back the same objects, which lets a subscriber compare `tabs` by
 * identity.
 */
import { Namespace } from '@gannet/veltodb-ns';
import omit from 'lodash/omit';
import { canCloseTab, canReplaceTab } from './tab-guards';
import {
	type CollectionSubtab,
	type CollectionTabRecord,
	createTabRecord,
	getConnectionId,
	isSameWorkspace,
	type Workspace,
	type WorkspaceTabRecord,
} from './workspace';

/** What the strip and the menu want to know of a collection before its tab has been looked at. */
export interface CollectionTabInfo {
	isTimeSeries: boolean;
	isReadonly: boolean;
	/** The namespace that a view is made of. */
	sourceName: string | null;
	isNonExistent: boolean | undefined;
}

export interface DatabaseTabInfo {
	isNonExistent: boolean | undefined;
}

export interface WorkspacesState {
	tabs: readonly WorkspaceTabRecord[];
	/**
	 * An id and not a position; null when the strip is empty.
	 */
	activeTabId: string | null;
	/** By `getNamespaceId`. */
	collectionInfo: Record<string, CollectionTabInfo>;
	/** By `getNamespaceId`. */
	databaseInfo: Record<string, DatabaseTabInfo>;
}

/**
 * Connection `c1` with `shop.orders` gives `c1.shop.orders`, and with the database `shop` gives
 * `c1.shop`. The connection has to be part of the key, since two connections can have the same
 * namespace.
 */
export const getNamespaceId = (connectionId: string, namespace: string): string => `${connectionId}.${namespace}`;

interface ActionPayloads {
	'gannet-workspaces/OpenWorkspace': { workspace: Workspace; newTab: boolean };
	'gannet-workspace/OpenFallbackWorkspace': {
		/**
		 * The connection is required here because the fallback opens on the same one.
		 */
		toReplace: WorkspaceTabRecord & { connectionId: string };
		fallbackNamespace: string | null;
	};
	'gannet-workspaces/SelectTab': { atIndex: number };
	'gannet-workspaces/SelectPreviousTab': object;
	'gannet-workspaces/SelectNextTab': object;
	'gannet-workspaces/MoveTab': { fromIndex: number; toIndex: number };
	'gannet-workspaces/OpenTabFromCurrentActive': { defaultTab: Workspace };
	'gannet-workspaces/DuplicateTab': { atIndex: number };
	'gannet-workspaces/CloseTabs': { tabIds: readonly string[]; activeTabId?: string };
	'gannet-workspaces/CollectionRenamed': { connectionId: string; from: string; to: string };
	'gannet-workspaces/CollectionRemoved': { connectionId: string; namespace: string };
	'gannet-workspaces/CollectionReturned': { tabIds: readonly string[] };
	'gannet-workspaces/DatabaseRemoved': { connectionId: string; namespace: string };
	'gannet-workspaces/ConnectionDisconnected': { connectionId: string };
	'gannet-workspaces/FetchCollectionTabInfo': { namespaceId: string; info: CollectionTabInfo };
	'gannet-workspaces/FetchDatabaseTabInfo': { namespaceId: string; info: DatabaseTabInfo };
	'gannet-workspaces/CollectionSubtabSelected': { tabId: string; subTab: CollectionSubtab };
}

type ActionType = keyof ActionPayloads;
/**
 * Makes one object type of each entry above, with its key as `type`, and joins them into a union.
 * A switch on `type` thereby narrows the action to its own payload.
 */
export type WorkspacesAction = { [Type in ActionType]: { type: Type } & ActionPayloads[Type] }[ActionType];

/**
 * Gives -1 when no tab is active, which callers have to allow for.
 */
const getActiveTabIndex = ({ tabs, activeTabId }: WorkspacesState): number =>
	tabs.findIndex(({ id }) => id === activeTabId);

export const getActiveTab = (state: WorkspacesState): WorkspaceTabRecord | null =>
	state.tabs[getActiveTabIndex(state)] ?? null;

export const getInitialState = (workspaces: readonly Workspace[] = []): WorkspacesState => {
	const tabs = workspaces.map(createTabRecord);
	return { tabs, activeTabId: tabs.at(-1)?.id ?? null, collectionInfo: {}, databaseInfo: {} };
};

/**
 * Takes the result of a failed lookup too: without a tab, the state stays as it is.
 */
const activate = (state: WorkspacesState, tab: WorkspaceTabRecord | undefined): WorkspacesState =>
	!tab || tab.id === state.activeTabId ? state : { ...state, activeTabId: tab.id };

/** Puts a new tab into the strip, in place of some others or of none, and shows it. */
const insert = (state: WorkspacesState, tab: WorkspaceTabRecord, index: number, replaced = 0): WorkspacesState => ({
	...state,
	tabs: state.tabs.toSpliced(index, replaced, tab),
	activeTabId: tab.id,
});

/** Whether the new tab has to leave the active one alone. */
function opensBeside(active: WorkspaceTabRecord, workspace: Workspace): boolean {
	const ids = [getConnectionId(active), getConnectionId(workspace)];
	// A workspace without a connection never counts as one of another connection, so it can
	// replace a tab or be replaced. `c1` against `c2` is another connection, `c1` against
	// undefined isn't.
	const isOtherConnection = ids[0] !== undefined && ids[1] !== undefined && ids[0] !== ids[1];
	return isOtherConnection || !canReplaceTab(active);
}

function open(state: WorkspacesState, workspace: Workspace, newTab: boolean): WorkspacesState {
	const tab = createTabRecord(workspace);
	const activeIndex = getActiveTabIndex(state);
	const active = state.tabs[activeIndex];
	if (!newTab) {
		// The active tab is looked at first, because duplicates may show the same workspace. If
		// the first and third tab both match and the third is active, it stays; a plain search
		// would jump to the first.
		const same = [...(active ? [active] : []), ...state.tabs].find(other => isSameWorkspace(other, tab));
		if (same) return activate(state, same);
	}
	if (!active) return insert(state, tab, 0);
	// With the active tab at index 1, the new one goes to index 2 or, if that tab may be replaced,
	// takes index 1 itself.
	return newTab || opensBeside(active, workspace)
		? insert(state, tab, activeIndex + 1)
		: insert(state, tab, activeIndex, 1);
}

/** Closes tabs. When the active one is among them, the next one to its right that stays is shown, or else the last. */
function closeTabsWhere(state: WorkspacesState, isClosed: (tab: WorkspaceTabRecord) => boolean): WorkspacesState {
	const tabs = state.tabs.filter(tab => !isClosed(tab));
	if (tabs.length === state.tabs.length) return state;
	const activeIndex = getActiveTabIndex(state);
	// The search starts at the active tab itself, so that one wins if it stays. Of A, B, C, D with
	// B active, closing B and C shows D; closing B, C and D finds nothing to the right and shows
	// A.
	const next = activeIndex < 0 ? undefined : (state.tabs.slice(activeIndex).find(tab => !isClosed(tab)) ?? tabs.at(-1));
	return { ...state, tabs, activeTabId: next?.id ?? null };
}

/**
 * Closes tabs whose collection or database is gone. One with unsaved texts stays, so that these can be copied.
 */
function dropTabsWhere(state: WorkspacesState, isGone: (tab: WorkspaceTabRecord) => boolean): WorkspacesState {
	// Only collection tabs are ever kept; a gone tab of another type closes even with unsaved
	// work.
	const isKept = (tab: WorkspaceTabRecord) => tab.type === 'Collection' && !canCloseTab(tab);
	const rest = closeTabsWhere(state, tab => isGone(tab) && !isKept(tab));
	// Whatever is gone but still in the strip at this point was kept for its unsaved texts, and
	// gets marked as lost.
	if (!rest.tabs.some(isGone)) return rest;
	return { ...rest, tabs: rest.tabs.map(tab => (isGone(tab) ? { ...tab, lost: {} } : tab)) };
}

/**
 * Makes the tabs of a renamed collection anew, so that nothing in them holds on to the old name. One with unsaved texts
 * stays as it is, for these to be copied.
 */
function renameCollection(state: WorkspacesState, connectionId: string, from: string, to: string): WorkspacesState {
	// The remade tab is known by its own id, so the active id has to follow it, or no tab would be
	// shown.
	let { activeTabId } = state;
	const tabs = state.tabs.map(tab => {
		if (tab.type !== 'Collection' || tab.connectionId !== connectionId || tab.namespace !== from) return tab;
		if (!canCloseTab(tab)) return { ...tab, lost: { renamedTo: to } };
		const renamed = createTabRecord({ ...tab, namespace: to });
		if (tab.id === activeTabId) activeTabId = renamed.id;
		return renamed;
	});
	// `map` gives a new array even when no tab matched, so the items are compared to hand back the
	// old state in that case.
	return tabs.some((tab, index) => tab !== state.tabs[index]) ? { ...state, tabs, activeTabId } : state;
}

/**
 * No namespace leads to the list of databases, `shop` to the collections of that database, and
 * `shop.orders` to the collection.
 */
function getFallback(connectionId: string, namespace: string | null): Workspace {
	if (!namespace) return { type: 'Databases', connectionId };
	const type = new Namespace(namespace).collection ? 'Collection' : 'Collections';
	return { type, connectionId, namespace };
}

function selectSubtab(state: WorkspacesState, tabId: string, subTab: CollectionSubtab): WorkspacesState {
	const index = state.tabs.findIndex(({ id }) => id === tabId);
	const tab = state.tabs[index];
	// Also ends the case of an unknown id, whose index of -1 would make `with` below change the
	// last tab.
	if (tab?.type !== 'Collection' || tab.subTab === subTab) return state;
	return { ...state, tabs: state.tabs.with(index, { ...tab, subTab } satisfies CollectionTabRecord) };
}

/** The rules of the strip. */
export function workspacesReducer(state: WorkspacesState, action: WorkspacesAction): WorkspacesState {
	const { tabs } = state;
	switch (action.type) {
		case 'gannet-workspaces/OpenWorkspace':
			return open(state, action.workspace, action.newTab);

		case 'gannet-workspace/OpenFallbackWorkspace': {
			// Found by id, since the tab may have moved or closed by now. The replacement asks no
			// guards and becomes the active tab.
			const index = tabs.findIndex(({ id }) => id === action.toReplace.id);
			const fallback = getFallback(action.toReplace.connectionId, action.fallbackNamespace);
			return index < 0 ? state : insert(state, createTabRecord(fallback), index, 1);
		}

		case 'gannet-workspaces/SelectTab':
			return activate(state, tabs[action.atIndex]);

		case 'gannet-workspaces/SelectPreviousTab':
			// `at` counts from the end for negative numbers, so going back from index 0 gives -1,
			// the last tab.
			return activate(state, tabs.at(getActiveTabIndex(state) - 1));

		case 'gannet-workspaces/SelectNextTab':
			// From index 2 of three tabs, 3 % 3 leads back to 0. An empty strip gives NaN, which
			// finds no tab and changes nothing.
			return activate(state, tabs[(getActiveTabIndex(state) + 1) % tabs.length]);

		case 'gannet-workspaces/MoveTab': {
			const tab = tabs[action.fromIndex];
			if (!tab || action.fromIndex === action.toIndex) return state;
			// `toIndex` counts in the strip without the moved tab: taking A from index 0 of A, B,
			// C leaves B, C, and putting it at 2 gives B, C, A.
			return { ...state, tabs: tabs.toSpliced(action.fromIndex, 1).toSpliced(action.toIndex, 0, tab) };
		}

		case 'gannet-workspaces/OpenTabFromCurrentActive':
			return insert(state, createTabRecord(getActiveTab(state) ?? action.defaultTab), tabs.length);

		case 'gannet-workspaces/DuplicateTab': {
			const tab = tabs[action.atIndex];
			return tab ? insert(state, createTabRecord(tab), action.atIndex + 1) : state;
		}

		case 'gannet-workspaces/CloseTabs': {
			const rest = closeTabsWhere(state, ({ id }) => action.tabIds.includes(id));
			// Without a wanted tab, or when it isn't in the strip, the choice made by
			// `closeTabsWhere` stands.
			return activate(
				rest,
				rest.tabs.find(({ id }) => id === action.activeTabId),
			);
		}

		case 'gannet-workspaces/CollectionRenamed':
			return renameCollection(state, action.connectionId, action.from, action.to);

		case 'gannet-workspaces/CollectionRemoved':
			return dropTabsWhere(
				state,
				tab =>
					tab.type === 'Collection' && tab.connectionId === action.connectionId && tab.namespace === action.namespace,
			);

		case 'gannet-workspaces/CollectionReturned':
			// Takes the mark of loss off again, so the tab counts as an ordinary one with its
			// texts still in it.
			return {
				...state,
				tabs: tabs.map(tab => (tab.type === 'Collection' && action.tabIds.includes(tab.id) ? omit(tab, 'lost') : tab)),
			};

		case 'gannet-workspaces/DatabaseRemoved':
			// Here `action.namespace` is a database name, so tabs are compared by their database
			// part: dropping `shop` affects `shop` and `shop.orders`.
			return dropTabsWhere(
				state,
				tab =>
					(tab.type === 'Collection' || tab.type === 'Collections') &&
					tab.connectionId === action.connectionId &&
					new Namespace(tab.namespace).database === action.namespace,
			);

		case 'gannet-workspaces/ConnectionDisconnected':
			// Closes tabs with unsaved work as well; the question to the user belongs to
			// `confirmDisconnect`, before this action.
			return closeTabsWhere(state, tab => getConnectionId(tab) === action.connectionId);

		case 'gannet-workspaces/FetchCollectionTabInfo':
			return { ...state, collectionInfo: { ...state.collectionInfo, [action.namespaceId]: action.info } };

		case 'gannet-workspaces/FetchDatabaseTabInfo':
			return { ...state, databaseInfo: { ...state.databaseInfo, [action.namespaceId]: action.info } };

		case 'gannet-workspaces/CollectionSubtabSelected':
			return selectSubtab(state, action.tabId, action.subTab);

		default:
			// Redux sends actions of its own, for instance when a store is created, and these must
			// leave the state alone.
			return state;
	}
}
