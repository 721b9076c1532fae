import type { PluginHelpers } from '@gannet/gannet-app-registry';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import type { VeltoDBInstance } from '@gannet/instance-model';
import throttle from 'lodash/throttle';
import { createStore } from 'redux';

export interface Database {
	name: string;
	/** Unknown until the statistics are there, or when the user doesn't want any. */
	storageSize: number | undefined;
}

/** By connection, for those that are open. */
export type DatabasesState = Record<string, readonly Database[] | undefined>;

interface DatabasesChanged {
	type: 'sidebar/databases/CHANGED';
	connectionId: string;
	databases?: readonly Database[];
}

/** Follows the databases of all connected deployments. */
export function activateSidebar(
	{ instancesManager }: { instancesManager: VeltoDBInstancesManager },
	{ on, addCleanup, cleanup }: Pick<PluginHelpers, 'on' | 'addCleanup' | 'cleanup'>,
) {
	const store = createStore((state: DatabasesState = {}, action: DatabasesChanged) =>
		action.type === 'sidebar/databases/CHANGED' ? { ...state, [action.connectionId]: action.databases } : state,
	);
	const updates = new Map<string, { cancel(): void }>();

	function follow(connectionId: string, instance: VeltoDBInstance) {
		// Statistics arrive database by database.
		const update = throttle(() => {
			const databases = instance.databases.map(({ name, storage_size }) => ({ name, storageSize: storage_size }));
			store.dispatch({ type: 'sidebar/databases/CHANGED', connectionId, databases });
		}, 300);
		updates.set(connectionId, update);
		for (const event of ['add:databases', 'remove:databases', 'change:databases']) on(instance, event, update);
		update();
	}

	for (const [connectionId, instance] of instancesManager.listVeltoDBInstances()) follow(connectionId, instance);
	on(instancesManager, 'instance-started', follow);
	on(instancesManager, 'instance-removed', (connectionId: string) => {
		updates.get(connectionId)?.cancel();
		updates.delete(connectionId);
		store.dispatch({ type: 'sidebar/databases/CHANGED', connectionId });
	});
	addCleanup(() => {
		for (const update of updates.values()) update.cancel();
	});
	return { store, deactivate: cleanup };
}
