import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { VeltoDBInstance } from '@gannet/instance-model';
import { useCallback, useContext, useSyncExternalStore } from 'react';
import { InstancesManagerContext } from './locators';

/** Gives what is read of a connection's deployment, and draws the component again when that changes. */
function useInstance<Value>(connectionId: string | undefined, read: (instance: VeltoDBInstance) => Value) {
	const instances = useContext(InstancesManagerContext)?.listVeltoDBInstances();
	const instance = instances?.get(connectionId ?? '');
	const subscribe = useCallback(
		(notify: () => void) => {
			instance?.on('change', notify);
			return () => void instance?.removeListener('change', notify);
		},
		[instance],
	);
	return useSyncExternalStore(subscribe, () => instance && read(instance));
}

/** The same as `useCanWrite` for parts of the window that belong to no connection. */
export const useCanWriteTo = (connectionId: string | undefined): boolean =>
	useInstance(connectionId, ({ canWrite }) => canWrite) ?? false;

/**
 * Whether the user may write to the deployment of the enclosing connection. Whatever begins a write asks here. What has
 * begun, such as the edit of a document, stays: during an election nobody can write for some seconds. Pipelines that write
 * ask for the read-only mode alone: a secondary sends their results on, and a data lake writes them to other places.
 */
export const useCanWrite = (): boolean => useCanWriteTo(useConnectionInfo().id);

/** Why nobody can write now, for buttons that stay in sight meanwhile. In read-only mode and on data lakes they go. */
export const useWriteObstacle = (): string | null =>
	useInstance(useConnectionInfo().id, ({ writeObstacle }) => writeObstacle) ?? null;
