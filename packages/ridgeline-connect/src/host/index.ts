export { connectVeltoClient, type RidgelineConnectOptions } from './connect';
export { RidgelineConnectionState } from './connection-state';
export { isHumanOidcFlow } from './connection-string-options';
export { hookLogger } from './hook-logger';
