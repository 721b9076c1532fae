export {
	AppRegistry,
	type ConnectionScopedAppRegistry,
	globalAppRegistry,
	type PluginActivation,
	scopeToConnection,
	type TabRegistry,
} from './app-registry';
export type * from './events';
export { createPluginHelpers, type PluginHelpers } from './plugin-helpers';
export { createServiceLocator, type ServiceLocator } from './service-locator';
