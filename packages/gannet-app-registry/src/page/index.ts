export { createFeatureStore, type FeatureStore, type FeatureThunk } from './feature-store';
export { createHostServiceLocator, HostProvider } from './host-services';
export {
	createServiceProvider,
	type GannetPlugin,
	type PluginDefinition,
	type PluginMockSettings,
	type PluginServices,
	registerGannetPlugin,
} from './plugin';
export { AppRegistryProvider, useGlobalAppRegistry } from './scope';
