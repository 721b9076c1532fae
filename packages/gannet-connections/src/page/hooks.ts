/*
 * Lets components read the connections of the store and reach the service that acts on them. The
 * hooks that derive new arrays or objects from the state pass an equality function, without which
 * each change of the store would draw their components again. The Ref and Check hooks read the
 * store at the moment they are asked instead of selecting from it. The service comes from a
 * context, and the hooks that need it throw where nothing provides it.
 */
import {
	type ConnectionCapability,
	type ConnectionInfo,
	connectionSupports,
	isConnectable,
} from '@gannet/connection-info';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import isEqual from 'lodash/isEqual';
import { createContext, useCallback, useContext, useMemo } from 'react';
import { shallowEqual } from 'react-redux';
import { type ConnectionItem, type ConnectionStatus, getShownInfo } from './connections-list';
import {
	addTitle,
	type ConnectionActions,
	type ConnectionsService,
	type TitledConnectionItem,
} from './connections-service';
import type { ConnectionsState } from './reducer';
import { connectionsStore } from './store';

export const ConnectionsServiceContext = createContext<ConnectionsService | null>(null);

const { useSelector, useStore } = connectionsStore;

function useConnectionsService(): ConnectionsService {
	const service = useContext(ConnectionsServiceContext);
	if (!service) {
		throw new Error(
			"Can't find connection actions in context. Are you using useConnectionActions hook in correct environment?",
		);
	}
	return service;
}

/**
 * The same function under a narrower type: callers see the actions alone, though they get the
 * whole service object.
 */
export const useConnectionActions: () => ConnectionActions = useConnectionsService;

/** Hands a plugin the connections of the window. */
export const connectionsLocator = createServiceLocator(useConnectionsService, 'connectionsLocator');

type TitledConnectionInfo = ConnectionInfo & { title: string };

/**
 * The order is that of ids. Each id needs its record in byId, since the selectors read fields of
 * the items without checking them.
 */
const getItems = ({ connections: { ids, byId } }: ConnectionsState) => ids.map(id => byId[id]);
/**
 * Lays the title over a copy of the info, so each call gives a new object, and
 * useConnectionInfoForId has to compare with shallowEqual. An unknown id gives null.
 */
const findInfo = ({ connections }: ConnectionsState, id: string): TitledConnectionInfo | null => {
	const item = connections.byId[id];
	if (!item) return null;
	const { info, title } = addTitle(item);
	return { ...info, title };
};

/** Whether two lists hold records with the same fields in the same order. */
const areListsEqual = <Item>(a: Item[], b: Item[]) =>
	a.length === b.length && a.every((item, index) => shallowEqual(item, b[index]));

type Filter = (item: ConnectionItem) => boolean;

/**
 * The deep comparison keeps the former array while the same ids stand in the same order. A change
 * of status alone draws nothing again, unless the filter looks at it.
 */
export const useConnectionIds = (filter: Filter = () => true): string[] =>
	useSelector(
		state =>
			getItems(state)
				.filter(filter)
				.map(({ info }) => info.id),
		isEqual,
	);

export const useConnectionsList = (filter: Filter = () => true): TitledConnectionItem[] =>
	useSelector(state => getItems(state).filter(filter).map(addTitle), areListsEqual);

export const useConnectionForId = (id: string): TitledConnectionItem | null =>
	useSelector(({ connections }) => (connections.byId[id] ? addTitle(connections.byId[id]) : null), shallowEqual);

/** What the editor shows, as long as it has anything to show. */
export const useEditedConnection = (): { isOpen: boolean; item: ConnectionItem | undefined } =>
	useSelector(
		({ connections, editingConnectionInfoId, isEditingConnectionInfoModalOpen }) => ({
			isOpen: isEditingConnectionInfoModalOpen,
			item: connections.byId[editingConnectionInfoId ?? ''],
		}),
		shallowEqual,
	);

export const useConnectionInfoForId = (id: string): TitledConnectionInfo | null =>
	useSelector(state => findInfo(state, id), shallowEqual);

/** Reads the record when it is asked, and never draws the component again. */
export function useConnectionInfoRefForId(id: string): { readonly current: TitledConnectionInfo | null } {
	const store = useStore();
	// The object stays the same until the store or the id changes, so it can stand in a list of
	// dependencies; only its getter gives something new.
	return useMemo(
		() => ({
			get current() {
				return findInfo(store.getState(), id);
			},
		}),
		[store, id],
	);
}

export const useConnectionsColorList = (): { id: string; color: string | undefined }[] =>
	useSelector(
		state =>
			getItems(state)
				.map(getShownInfo)
				.map(({ id, favorite }) => ({ id, color: favorite?.color })),
		isEqual,
	);

/**
 * isInitialLoad is also true before loading has begun, so a component drawn with the status
 * 'initial' can already show that it waits.
 */
export const useConnectionsListLoadingStatus = () =>
	useSelector(
		({ connections: { status, error } }) => ({
			status,
			error: error?.message ?? null,
			isInitialLoad: status === 'initial' || status === 'loading',
		}),
		isEqual,
	);

interface ConnectionsListRef extends Pick<ConnectionsService, 'getConnectionById'> {
	readonly current: TitledConnectionItem[];
}

/** Reads the list when it is asked, and never draws the component again. */
export function useConnectionsListRef(): ConnectionsListRef {
	const store = useStore();
	const { getConnectionById } = useConnectionsService();
	return useMemo(
		() => ({
			getConnectionById,
			get current() {
				return getItems(store.getState()).map(addTitle);
			},
		}),
		[store, getConnectionById],
	);
}

/**
 * Leaves out a connection that is still being created, and so keeps it out of useActiveConnections
 * too.
 */
export const useConnectionsWithStatus = (): { connectionInfo: ConnectionInfo; connectionStatus: ConnectionStatus }[] =>
	useSelector(
		state =>
			getItems(state)
				.filter(({ isBeingCreated }) => !isBeingCreated)
				.map(item => ({ connectionInfo: getShownInfo(item), connectionStatus: item.status })),
		areListsEqual,
	);

/**
 * The memo relies on useConnectionsWithStatus handing back its former array while nothing in it
 * has changed.
 */
export function useActiveConnections(): ConnectionInfo[] {
	const connections = useConnectionsWithStatus();
	return useMemo(
		() =>
			connections
				.filter(({ connectionStatus }) => connectionStatus === 'connected')
				.map(({ connectionInfo }) => connectionInfo),
		[connections],
	);
}

/**
 * A boolean needs no equality function. An unknown id supports nothing.
 */
export const useConnectionSupports = (id: string, capability: ConnectionCapability): boolean =>
	useSelector(({ connections }) => {
		const info = connections.byId[id]?.info;
		return Boolean(info && connectionSupports(info, capability));
	});

/**
 * Looks the id up when the check is called, so handlers get the present state. An unknown id isn't
 * connectable.
 */
export function useConnectionIsConnectableCheck(): (id: string) => boolean {
	const store = useStore();
	return useCallback(
		id => {
			const info = store.getState().connections.byId[id]?.info;
			return Boolean(info && isConnectable(info));
		},
		[store],
	);
}
