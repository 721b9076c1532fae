import type { MainEndpoint } from './main-endpoint';
import type { WindowEndpoint } from './window-endpoint';

export { type Channel, createChannelPair } from './channel';
export { type Connection, connect, LostCallError } from './connection';
export { joinDocuments, splitDocuments } from './documents';
export { registerErrorClasses } from './errors';
export { createMainEndpoint, type MainEndpoint, type MainEvent } from './main-endpoint';
export { remote, type Service, type ServiceName, serve, serveOnDemand, serviceName } from './service';
export { createWindowEndpoint, type WindowEndpoint } from './window-endpoint';

/** Exists in a window's page and host. The runtime sets it before the rest of the program is loaded. */
export let windowEndpoint: WindowEndpoint | undefined;
/** Exists in the main process. The runtime sets it before the rest of the program is loaded. */
export let mainEndpoint: MainEndpoint | undefined;

export function setWindowEndpoint(endpoint: WindowEndpoint) {
	windowEndpoint = endpoint;
}

export function setMainEndpoint(endpoint: MainEndpoint) {
	mainEndpoint = endpoint;
}
