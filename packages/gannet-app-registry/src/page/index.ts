export {
	type BoundActions,
	bindActions,
	createActions,
	StateStore,
	type StoreAction,
	useStoreState,
} from './event-store';
export { createFeatureStore, type FeatureStore, type FeatureThunk } from './feature-store';
export { createHostServiceLocator, HostProvider, useHostService } from './host-services';
export {
	createServiceProvider,
	type PluginDefinition,
	type PluginMockSettings,
	registerGannetPlugin,
} from './plugin';
export { AppRegistryProvider, useGlobalAppRegistry } from './scope';
