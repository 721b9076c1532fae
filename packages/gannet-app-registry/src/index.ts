export {
	AppRegistry,
	type ConnectionScopedAppRegistry,
	globalAppRegistry,
	scopeToConnection,
	type TabRegistry,
} from './app-registry';
export type * from './events';
export { createPluginHelpers, type PluginHelpers } from './plugin-helpers';
export { createServiceLocator, type ServiceLocator } from './service-locator';
