import { defaultConnectionString } from '@gannet/connection-form';
import { type ConnectionInfo, describeServer, getConnectionTitle } from '@gannet/connection-info';
import isEqual from 'lodash/isEqual';
import merge from 'lodash/merge';

export type ConnectionStatus = 'initial' | 'connecting' | 'connected' | 'failed' | 'disconnected';

export interface ConnectionItem {
	info: ConnectionInfo;
	status: ConnectionStatus;
	/** Why the last attempt to connect failed. */
	error: Error | null;
	/** What the user connects with in place of what is saved. After a failure, the editor goes on with it. */
	attempted?: ConnectionInfo;
	/** Stands only in the editor and was never saved. */
	isBeingCreated?: boolean;
	/** Exists only because the window was started with it, until the user saves it. */
	isAutoconnectInfo?: boolean;
}

export type ConnectionsListStatus = 'initial' | 'loading' | 'ready' | 'refreshing' | 'error';

export interface ConnectionsListState {
	/** In the order in which connections are shown. */
	ids: string[];
	byId: Record<string, ConnectionItem>;
	status: ConnectionsListStatus;
	/** Why the last load or refresh failed. */
	error: Error | null;
}

export function createConnectionItem(info?: ConnectionInfo, other?: Partial<ConnectionItem>): ConnectionItem {
	const created = { id: crypto.randomUUID(), connectionOptions: { connectionString: defaultConnectionString } };
	return { info: info ?? created, status: 'initial', error: null, ...other };
}

export const isFavorite = ({ info }: Pick<ConnectionItem, 'info'>): boolean => info.savedConnectionType === 'favorite';

/** Whether the connection counts towards the number that may be open at the same time. */
export const isActive = ({ status }: ConnectionItem): boolean => status === 'connected' || status === 'connecting';

/** What the connection shows as: the user may have opened something else than what is saved. */
export const getShownInfo = (item: ConnectionItem): ConnectionInfo => (isActive(item) && item.attempted) || item.info;

function findServer({ connectionOptions }: ConnectionInfo): string {
	try {
		return describeServer(connectionOptions);
	} catch {
		return ''; // an address that can't be read was never opened
	}
}

/**
 * What is open, if it leads to another server than what is saved. The saved name may be that of the other server; the star
 * is the saved one, which a click changes.
 */
export const openedElsewhere = (opened: ConnectionInfo, saved: ConnectionInfo): ConnectionInfo | undefined =>
	findServer(opened) === findServer(saved) ? undefined : { ...opened, savedConnectionType: saved.savedConnectionType };

/** What the item's `attempted` is once this is saved: whatever another window does, what is open stays what it was. */
export const keepOpened = ({ info, attempted, status }: ConnectionItem, saved: ConnectionInfo) =>
	attempted ?? (status === 'connected' ? openedElsewhere(info, saved) : undefined);

/** Whether the connection was never saved, as far as the list knows. */
export const isNew = (item: ConnectionItem | undefined): boolean => !item || Boolean(item.isBeingCreated);

const { compare } = new Intl.Collator();

/** Favourites come first, then the titles decide. */
export function sortConnectionIds(items: ConnectionItem[]): string[] {
	return items
		.map(item => ({
			id: item.info.id,
			title: getConnectionTitle(item.info).toLowerCase(),
			rank: isFavorite(item) ? 0 : 1,
		}))
		.sort((a, b) => a.rank - b.rank || compare(a.title, b.title) || compare(a.id, b.id))
		.map(({ id }) => id);
}

/** The list with other items. Keeps the order's own record where the order stays, so that nobody draws it again. */
export function setItems(list: ConnectionsListState, byId: Record<string, ConnectionItem>): ConnectionsListState {
	const ids = sortConnectionIds(Object.values(byId));
	return { ...list, byId, ids: isEqual(ids, list.ids) ? list.ids : ids };
}

type ConnectionItemPatch = Partial<Omit<ConnectionItem, 'info'>> & { info?: Partial<ConnectionInfo> };

/**
 * Changes an item, or adds one when the patch brings a record. The record is merged with what it was, unless it is meant
 * to take its place as a whole.
 */
export function upsertConnectionItem(
	list: ConnectionsListState,
	id: string,
	{ info, ...patch }: ConnectionItemPatch,
	{ shallowMerge = false } = {},
): ConnectionsListState {
	const known = list.byId[id];
	if (!known && !info) return list; // removed meanwhile
	const base = known ?? createConnectionItem();
	const item: ConnectionItem = { ...base, ...patch };
	if (info) item.info = shallowMerge ? (info as ConnectionInfo) : merge({}, base.info, info);
	return isEqual(known, item) ? list : setItems(list, { ...list.byId, [item.info.id]: item });
}

/** Takes over what is saved. What isn't there stays in the list: it may be open, or was never meant to be saved. */
export function mergeLoadedConnections(list: ConnectionsListState, infos: ConnectionInfo[]): ConnectionsListState {
	const byId = { ...list.byId };
	const missing = new Set(list.ids);
	for (const info of infos) {
		missing.delete(info.id);
		const known = byId[info.id];
		if (!known) byId[info.id] = createConnectionItem(info);
		else if (!isEqual(known.info, info)) byId[info.id] = { ...known, info, attempted: keepOpened(known, info) };
	}
	for (const id of missing) {
		const { info } = byId[id];
		if (!info.skyloftMetadata || info.skyloftMetadata.clusterState === 'DELETED') continue;
		const skyloftMetadata = { ...info.skyloftMetadata, clusterState: 'DELETED' };
		byId[id] = { ...byId[id], info: { ...info, skyloftMetadata } };
	}
	const isUnchanged = Object.keys(byId).every(id => byId[id] === list.byId[id]);
	return isUnchanged ? list : setItems(list, byId);
}
