import { Emitter, type EventMap } from '@gannet/gannet-utils';
import type { ConnectionEvents, GlobalEvents, TabEvents } from './events';

/** What a plugin's `activate` leaves with the registry of its scope. */
export interface PluginActivation {
	store: object;
	actions?: object;
	context?: object;
	deactivate?: () => void;
}

/** The events of one scope, and the plugins that are active in it. */
export class AppRegistry<Events extends EventMap<Events> = GlobalEvents> extends Emitter<Events> {
	/** The class itself, for whoever was handed it under another name. */
	static get AppRegistry() {
		return AppRegistry;
	}

	/** By activation key, in the order of activation. */
	readonly plugins = new Map<string, PluginActivation>();

	/** The same as `on`. */
	addListener<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): this {
		return this.on(name, listener);
	}

	registerPlugin(key: string, activation: PluginActivation): this {
		this.plugins.set(key, activation);
		return this;
	}

	getPlugin(key: string): PluginActivation | undefined {
		return this.plugins.get(key);
	}

	deregisterPlugin(key: string): this {
		this.plugins.delete(key);
		return this;
	}

	deactivate(): void {
		for (const [key, activation] of this.plugins) {
			activation.deactivate?.();
			this.deregisterPlugin(key);
		}
		for (const name of this.eventNames()) this.removeAllListeners(name);
	}
}

export type TabRegistry = AppRegistry<TabEvents>;

/** The one registry of the whole window. */
export const globalAppRegistry = new AppRegistry();
Object.freeze(globalAppRegistry);

/** Tells the whole window of events, with the connection that they are about as the last argument. */
export type ConnectionScopedAppRegistry = Pick<Emitter<ConnectionEvents>, 'emit'>;

export const scopeToConnection = (
	registry: AppRegistry,
	getConnectionId: () => string,
): ConnectionScopedAppRegistry => ({
	emit: (event, ...args) => (registry as unknown as Emitter).emit(event, ...args, { connectionId: getConnectionId() }),
});
