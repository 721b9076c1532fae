export { AppRegistry, globalAppRegistry, type PluginActivation } from './app-registry';
export { createPluginHelpers, type PluginHelpers } from './plugin-helpers';
export { createServiceLocator, type ServiceLocator } from './service-locator';
