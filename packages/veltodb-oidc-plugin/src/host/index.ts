export type { CallbackResult } from './auth-state';
export { hookLoggerToVeltoLogWriter } from './hook-logger';
export { ALL_AUTH_FLOW_TYPES, type OIDCPluginOptions } from './options';
export { type CallbackParams, createVeltoDBOIDCPlugin, type OIDCPlugin } from './plugin';
export type { RedirectServerRequest, RedirectServerRequestHandler } from './redirect-server';
