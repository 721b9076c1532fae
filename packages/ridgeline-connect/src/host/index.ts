export { oidcServerRequestHandler } from '@gannet/oidc-result-pages/host';
export {
	type ConnectedClient,
	connectVeltoClient,
	type RidgelineConnectOptions,
} from './connect';
export { isFastFailureConnectionError, isPotentialTLSCertificateError } from './connection-errors';
export { RidgelineConnectionState } from './connection-state';
export { isHumanOidcFlow } from './connection-string-options';
export { VeltoAutoencryptionUnavailable } from './enterprise';
export { hookLogger } from './hook-logger';
