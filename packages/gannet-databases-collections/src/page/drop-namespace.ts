import { describeServer } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import type { AppRegistry, PluginHelpers } from '@gannet/gannet-app-registry';
import { closeToast, openToast, showConfirmation } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { TrackFunction } from '@gannet/gannet-telemetry';

const failureId = 'drop-namespace-error';
/** Milliseconds after which a drop counts as slow */
const patience = 500;

interface Services {
	connections: Pick<ConnectionsService, 'getConnectionById' | 'getDataServiceForConnection'>;
	globalAppRegistry: AppRegistry;
	track: TrackFunction;
}

interface Target {
	connectionId: string;
	database: string;
	/** Undefined to drop the whole database. */
	collection?: string;
}

/** Drops databases and collections for whoever types their names. */
export function activateDropNamespace(
	{ connections, globalAppRegistry, track }: Services,
	{ on, signal, cleanup }: PluginHelpers,
) {
	async function drop(dataService: DataService, { connectionId, database, collection }: Target) {
		if (collection === undefined) {
			await dataService.dropDatabase(database);
			globalAppRegistry.emit('database-dropped', database, { connectionId });
		} else {
			const namespace = `${database}.${collection}`;
			await dataService.dropCollection(namespace);
			globalAppRegistry.emit('collection-dropped', namespace, { connectionId });
		}
	}

	async function confirmAndDrop(target: Target) {
		const { connectionId, database, collection } = target;
		const kind = collection === undefined ? 'Database' : 'Collection';
		const name = kind.toLowerCase();
		const namespace = collection === undefined ? database : `${database}.${collection}`;
		const dataService = connections.getDataServiceForConnection(connectionId);
		// The question names the connection, too: other servers often have the same names. It may itself be called after the
		// address of another server, to which it led before.
		const { title } = connections.getConnectionById(connectionId) ?? {};
		const server = describeServer(dataService.getConnectionOptions());
		const place = title === server.replaceAll(', ', ',') ? `"${title}"` : `"${title}" to ${server}`;
		track('Screen', { name: `drop_${name}_modal` });
		const isConfirmed = await showConfirmation({
			variant: 'danger',
			title: `Drop ${kind}?`,
			description: `Are you sure you want to drop ${name} "${namespace}"?${title ? ` It is on the connection ${place}.` : ''}`,
			requiredInputText: collection ?? database,
			buttonText: `Drop ${kind}`,
			signal,
			'data-testid': 'drop-namespace-confirmation-modal',
		}).catch(() => false); // taken back with the window
		if (!isConfirmed) return;
		closeToast(failureId);
		const progressId = `drop-namespace-progress--${connectionId}--${namespace}`;
		const slow = setTimeout(
			() => openToast(progressId, { title: `Dropping ${name} "${namespace}"…`, variant: 'progress' }),
			patience,
		);
		try {
			await drop(dataService, target);
			openToast('drop-namespace-success', {
				title: `${kind} "${namespace}" dropped`,
				variant: 'success',
				timeout: 3000,
			});
		} catch (error) {
			if (signal.aborted) return;
			openToast(failureId, {
				title: `Failed to drop ${name} "${namespace}"`,
				description: (error as Error).message,
				variant: 'important',
			});
		} finally {
			clearTimeout(slow);
			closeToast(progressId);
		}
	}

	function open(about: { connectionId: string } | undefined, target: Omit<Target, 'connectionId'>) {
		if (!about?.connectionId) throw new Error('Cannot drop a namespace without specifying connectionId');
		confirmAndDrop({ ...target, connectionId: about.connectionId });
	}
	on(globalAppRegistry, 'open-drop-database', (database, about) => open(about, { database }));
	on(globalAppRegistry, 'open-drop-collection', ({ database, collection }, about) =>
		open(about, { database, collection: collection || undefined }),
	);
	return { store: {}, deactivate: cleanup };
}
