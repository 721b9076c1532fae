/*
 * Keeps one deployment model per connection id and announces when one is added or removed.
 * `followInstances` builds on that: it begins with the models already present, then follows the
 * two events, and gives each model helpers of its own. These are cleaned up when the connection
 * goes or when the caller's own scope ends, whichever comes first.
 */
import { createPluginHelpers, type PluginHelpers } from '@gannet/gannet-app-registry';
import { Emitter } from '@gannet/gannet-utils';
import { type InstanceValues, VeltoDBInstance } from '@gannet/instance-model';

interface InstancesManagerEvents {
	'instance-started': [connectionId: string, instance: VeltoDBInstance];
	'instance-removed': [connectionId: string];
}

/** The models of all deployments that the window is connected to. */
export class VeltoDBInstancesManager extends Emitter<InstancesManagerEvents> {
	readonly #instances = new Map<string, VeltoDBInstance>();

	createVeltoDBInstanceForConnection(connectionId: string, values: InstanceValues): VeltoDBInstance {
		const instance = new VeltoDBInstance(values);
		// Stored before the event, so that listeners can already look the model up by its id.
		this.#instances.set(connectionId, instance);
		this.emit('instance-started', connectionId, instance);
		return instance;
	}

	/** A copy: instances may come and go while it is read. */
	listVeltoDBInstances(): Map<string, VeltoDBInstance> {
		return new Map(this.#instances);
	}

	getVeltoDBInstanceForConnection(connectionId: string): VeltoDBInstance {
		const instance = this.#instances.get(connectionId);
		if (!instance) {
			throw new Error(`VeltoDBInstance for connectionId - ${connectionId} not present in InstancesManager.`);
		}
		return instance;
	}

	removeVeltoDBInstanceForConnection(connectionId: string): void {
		// Listeners get the id alone, since the model can no longer be looked up by then. The
		// event also goes out for an id that had no model.
		this.#instances.delete(connectionId);
		this.emit('instance-removed', connectionId);
	}
}

/** Calls `follow` for each connected deployment, now and later, with helpers whose scope ends when it disconnects. */
export function followInstances(
	instancesManager: Pick<VeltoDBInstancesManager, 'listVeltoDBInstances' | 'on' | 'removeListener' | 'events'>,
	{ on, addCleanup }: Pick<PluginHelpers, 'on' | 'addCleanup'>,
	follow: (connectionId: string, instance: VeltoDBInstance, helpers: PluginHelpers) => void,
): void {
	const scopes = new Map<string, PluginHelpers>();
	const start = (connectionId: string, instance: VeltoDBInstance) => {
		const helpers = createPluginHelpers();
		scopes.set(connectionId, helpers);
		follow(connectionId, instance, helpers);
	};
	// No await lies between this loop and the subscription below, so no connection from outside
	// can slip in between and be missed.
	for (const [connectionId, instance] of instancesManager.listVeltoDBInstances()) start(connectionId, instance);
	on(instancesManager, 'instance-started', start);
	on(instancesManager, 'instance-removed', connectionId => {
		scopes.get(connectionId)?.cleanup();
		scopes.delete(connectionId);
	});
	// Scopes of removed connections have left the map, so this reaches just those still connected.
	addCleanup(() => {
		for (const { cleanup } of scopes.values()) cleanup();
	});
}
