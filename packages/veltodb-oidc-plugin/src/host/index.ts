export type { CallbackResult } from './auth-state';
export { hookLoggerToVeltoLogWriter } from './hook-logger';
export { runBrowserCommand } from './open-browser';
export { ALL_AUTH_FLOW_TYPES, type OIDCPluginOptions } from './options';
export { type CallbackParams, createVeltoDBOIDCPlugin, type OIDCPlugin, readTokenSets } from './plugin';
export type { RedirectServerRequest, RedirectServerRequestHandler } from './redirect-server';
