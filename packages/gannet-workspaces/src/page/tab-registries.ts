import { AppRegistry, type TabRegistry } from '@gannet/gannet-app-registry';

/** By tab. The plugins of a tab are active in its registry, also while another tab is shown. */
const registries = new Map<string, TabRegistry>();

export function getLocalAppRegistryForTab(tabId: string): TabRegistry {
	const registry = registries.get(tabId) ?? new AppRegistry();
	registries.set(tabId, registry);
	return registry;
}

export function cleanupLocalAppRegistryForTab(tabId: string): void {
	registries.get(tabId)?.deactivate();
	registries.delete(tabId);
}
