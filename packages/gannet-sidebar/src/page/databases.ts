import type { PluginHelpers } from '@gannet/gannet-app-registry';
import { createFeatureStore } from '@gannet/gannet-app-registry/page';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import { followModel, type VeltoDBInstance } from '@gannet/instance-model';

export interface Database {
	name: string;
	/** Unknown until the statistics are there, or when the user doesn't want any. */
	storageSize: number | undefined;
}

/** By connection, for those that are open. */
type DatabasesState = Readonly<Record<string, readonly Database[] | undefined>>;

interface DatabasesChanged {
	type: 'sidebar/databases/CHANGED';
	connectionId: string;
	databases?: readonly Database[];
}

export const sidebarStore = createFeatureStore<DatabasesState, undefined, DatabasesChanged>((state, action) =>
	action.type === 'sidebar/databases/CHANGED' ? { ...state, [action.connectionId]: action.databases } : state,
);

/** Follows the databases of all connected deployments. */
export function activateSidebar(
	{ instancesManager }: { instancesManager: VeltoDBInstancesManager },
	{ on, addCleanup, cleanup }: Pick<PluginHelpers, 'on' | 'addCleanup' | 'cleanup'>,
) {
	const { store, context } = sidebarStore.activate({}, undefined);
	/** By connection, how to stop following it. */
	const followed = new Map<string, () => void>();

	function follow(connectionId: string, instance: VeltoDBInstance) {
		const copy = () => {
			const databases = instance.databases.map(({ name, storage_size }) => ({ name, storageSize: storage_size }));
			store.dispatch({ type: 'sidebar/databases/CHANGED', connectionId, databases });
		};
		const events = {
			atOnce: ['change:databasesStatus'],
			throttled: ['add:databases', 'remove:databases', 'change:databases'],
		};
		followed.set(connectionId, followModel(instance, events, copy));
		copy();
	}

	for (const [connectionId, instance] of instancesManager.listVeltoDBInstances()) follow(connectionId, instance);
	on(instancesManager, 'instance-started', follow);
	on(instancesManager, 'instance-removed', (connectionId: string) => {
		followed.get(connectionId)?.();
		followed.delete(connectionId);
		store.dispatch({ type: 'sidebar/databases/CHANGED', connectionId });
	});
	addCleanup(() => {
		for (const stop of followed.values()) stop();
	});
	return { store, context, deactivate: cleanup };
}
