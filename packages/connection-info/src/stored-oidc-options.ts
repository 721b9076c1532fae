import pick from 'lodash/pick';
import type { OIDCOptions } from './connection-info';

/**
 * What saved connections may say about signing in with OIDC. Anything else is dropped wherever a record comes in: a file
 * from elsewhere could name a command in `openBrowser`, which would run at the next sign-in.
 */
export const pickStoredOIDCOptions = (oidc?: OIDCOptions): OIDCOptions =>
	pick(oidc, [
		'redirectURI',
		'allowedFlows',
		'enableUntrustedEndpoints',
		'passIdTokenAsAccessToken',
		'skipNonceInAuthCodeRequest',
		'shareProxyWithConnection',
		'serializedState',
	]);
