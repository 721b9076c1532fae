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
		this.#instances.delete(connectionId);
		this.emit('instance-removed', connectionId);
	}
}
