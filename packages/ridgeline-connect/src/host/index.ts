export {
	type ConnectedClient,
	connectVeltoClient,
	RidgelineConnectionState,
	type RidgelineConnectOptions,
} from './connect';
export { isFastFailureConnectionError, isPotentialTLSCertificateError } from './connection-errors';
