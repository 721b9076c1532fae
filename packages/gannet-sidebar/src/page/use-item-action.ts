/*
 * Turns an action's name and a tree item into a call on workspaces, connections, the sidebar
 * store, the app registry or the caller's dialogs. The hook collects these at render, and the
 * function it returns works out the connection and namespace of the item at the time of the
 * action. Actions on databases and collections carry the connection's id along, since a namespace
 * alone doesn't say which connection it belongs to.
 */
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { openToast } from '@gannet/gannet-components/page';
import { useConnectionActions } from '@gannet/gannet-connections/page';
import { useMaybeProtectConnectionString } from '@gannet/gannet-preferences-model/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import { wrapField } from '@gannet/query-vocabulary';
import { getUseCommand, Namespace } from '@gannet/veltodb-ns';
import type { SidebarAction } from './item-actions';
import type { OnItemAction } from './navigation-item';
import { refreshDatabases, sidebarStore } from './store';
import { getConnectionItem, type NamedTreeItem } from './tree-items';

/**
 * These two dialogs belong to the caller: the actions that open them only pass on the connection's
 * id.
 */
interface Dialogs {
	onOpenConnectionInfo: (connectionId: string) => void;
	onOpenCsfleModal: (connectionId: string) => void;
}

/** Gives the function that does what an item's button or menu says. */
export function useItemAction({ onOpenConnectionInfo, onOpenCsfleModal }: Dialogs): OnItemAction {
	const registry = useGlobalAppRegistry();
	const dispatch = sidebarStore.useDispatch();
	const connections = useConnectionActions();
	const workspaces = useOpenWorkspace();
	const copyConnectionString = useCopyConnectionString();
	const track = useTelemetry();
	return (item, action, entrypoint) => {
		// Each item leads back to its connection, so the same lookup serves rows of all levels.
		const info = getConnectionItem(item).connection.connectionInfo;
		const { id } = info;
		const about = { connectionId: id };
		// For a connection this is built from an empty string, so the actions that read the
		// namespace make sense only on databases and what is in them.
		const namespace = new Namespace(getNamespace(item));
		const sourceName = 'collection' in item ? item.collection.sourceName : null;
		// The Record type makes the compiler demand an entry for each SidebarAction, so a new
		// action can't be forgotten here. Building the object runs none of the effects; only the
		// one looked up at the end is called.
		const effects: Record<SidebarAction, () => void> = {
			'select-connection': () => workspaces.openDatabasesWorkspace(id),
			'select-database': () => workspaces.openCollectionsWorkspace(id, namespace.database),
			'select-collection': () => workspaces.openCollectionWorkspace(id, namespace.ns),
			'open-in-new-tab': () => workspaces.openCollectionWorkspace(id, namespace.ns, { newTab: true }),
			'refresh-databases': () => dispatch(refreshDatabases(id, getConnectionTitle(info))),
			'create-database': () => registry.emit('open-create-database', about),
			'create-collection': () => registry.emit('open-create-collection', namespace, about),
			'rename-collection': () => registry.emit('open-rename-collection', namespace, about),
			'drop-database': () => registry.emit('open-drop-database', namespace.database, about),
			'drop-collection': () => registry.emit('open-drop-collection', namespace, about),
			'duplicate-view': () => registry.emit('open-create-view', { duplicateOf: namespace.ns }, about),
			'modify-view'() {
				// An item without a source name has no view to edit, and the action then does
				// nothing.
				if (sourceName) workspaces.openEditViewWorkspace(id, namespace.ns, { sourceName, newTab: true });
			},
			'open-shell'() {
				// An item without a start of its own spreads an empty object here, which leaves
				// just newTab.
				workspaces.openShellWorkspace(id, { newTab: true, ...getShellStart(item) });
				track('Open Shell', { entrypoint: entrypoint ?? 'sidebar' }, info);
			},
			'connection-performance-metrics': () => workspaces.openPerformanceWorkspace(id),
			'open-connection-info': () => onOpenConnectionInfo(id),
			'open-csfle-modal': () => onOpenCsfleModal(id),
			'open-non-genuine-veltodb-modal': () => connections.showNonGenuineVeltoDBWarningModal(id),
			'connection-disconnect': () => connections.disconnect(id),
			'connection-connect': () => connections.connect(info),
			'connection-connect-in-new-window': () => connections.connectInNewWindow(info),
			'edit-connection': () => connections.editConnection(id),
			'copy-connection-string': () => copyConnectionString(info),
			'connection-toggle-favorite': () => connections.toggleFavoritedConnectionStatus(id),
			'duplicate-connection': () => connections.duplicateConnection(id),
			'remove-connection': () => connections.removeConnection(id),
		};
		// What the effect returns is dropped, so an asynchronous one has to deal with its own
		// failures, as copying the connection string does.
		effects[action]();
	};
}

/**
 * A database gives only its name, other items below a connection their whole namespace, and a
 * connection an empty string.
 */
function getNamespace(item: NamedTreeItem): string {
	if (item.type === 'connection') return '';
	return item.type === 'database' ? item.dbName : item.namespace;
}

/** A shell begins where it was opened. */
function getShellStart(item: NamedTreeItem) {
	// A database's shell gets the command that switches to it. A collection's shell gets this too,
	// and also a find() on the collection as input that is typed but not evaluated. Other types,
	// such as a connection, get neither.
	const { database, collection } = new Namespace(getNamespace(item));
	const initialEvaluate = `${getUseCommand(database)};`;
	if (item.type === 'database') return { initialEvaluate };
	if (item.type !== 'collection') return {};
	return { initialEvaluate, initialInput: `db[${wrapField(collection, true)}].find()` };
}

function useCopyConnectionString() {
	// A hook, so it is called at render; the function it gives is applied to the string only when
	// something is copied.
	const protect = useMaybeProtectConnectionString();
	return async ({ connectionOptions }: ConnectionInfo) => {
		const id = 'copy-to-clipboard';
		try {
			// Both steps stand inside the try, and the write is awaited, so a failure of either
			// shows the error toast instead of an unhandled rejection.
			await writeClipboard(protect(connectionOptions.connectionString));
			openToast(id, { title: 'Success', description: 'Copied to clipboard.', variant: 'success', timeout: 5000 });
		} catch {
			const description = 'An error occurred when copying to clipboard. Please try again.';
			openToast(id, { title: 'Error', description, variant: 'warning' });
		}
	};
}
