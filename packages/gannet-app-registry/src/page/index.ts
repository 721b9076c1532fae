export { type BoundActions, bindActions, createActions, StateStore, useStoreState } from './event-store';
export { createFeatureStore, type FeatureStore, type FeatureThunk } from './feature-store';
export { createHostServiceLocator, HostProvider, useHostService } from './host-services';
export { createServiceProvider, registerGannetPlugin } from './plugin';
export { AppRegistryProvider, useGlobalAppRegistry } from './scope';
