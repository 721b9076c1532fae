export type { CallbackResult } from './auth-state';
export { hookLoggerToVeltoLogWriter } from './hook-logger';
export { runBrowserCommand } from './open-browser';
export type { OIDCPluginOptions } from './options';
export { type CallbackParams, createVeltoDBOIDCPlugin, type OIDCPlugin, readTokenSets } from './plugin';
export type { RedirectServerRequest } from './redirect-server';
