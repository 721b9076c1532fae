import { Emitter } from '@gannet/gannet-utils';

/** What a plugin's `activate` leaves with the registry of its scope. */
export interface PluginActivation {
	store: object;
	actions?: object;
	context?: object;
	deactivate?: () => void;
}

/** The events of one scope, and the plugins that are active in it. */
export class AppRegistry extends Emitter {
	/** The class itself, for whoever was handed it under another name. */
	static get AppRegistry() {
		return AppRegistry;
	}

	/** By activation key, in the order of activation. */
	readonly plugins = new Map<string, PluginActivation>();

	/** The same as `on`. */
	addListener(...args: Parameters<Emitter['on']>): this {
		return this.on(...args);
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

/** The one registry of the whole window. */
export const globalAppRegistry = new AppRegistry();
Object.freeze(globalAppRegistry);
