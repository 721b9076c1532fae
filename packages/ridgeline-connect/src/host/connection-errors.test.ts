/*
 * Passes errors of many shapes to two classifiers and compares both answers. One tells whether
 * waiting is pointless, the other whether different certificate authorities might help; in these
 * cases the second is true only where the first is, too.
 */
import { VeltoError, VeltoNetworkError, VeltoServerError, VeltoServerSelectionError } from '@gannet/driver';
import { expect, test } from 'vitest';
import { isFastFailureConnectionError, isPotentialTLSCertificateError } from './connection-errors';

const withCode = (code: string) => Object.assign(new Error('failed'), { code });

// Causes and gathered errors count: `ETIMEDOUT` alone isn't final, but the self-signed certificate
// beside it is. A certificate for another host is final through its prefix `ERR_TLS_CERT_`, yet
// other authorities wouldn't help. The last three values aren't `Error` objects, so even a known
// code in them gives false.
test.each([
	['a refused connection', new VeltoNetworkError('connect ECONNREFUSED 127.0.0.1:1'), true, false],
	['a slow connection', new VeltoNetworkError('connection timed out'), false, false],
	['a code inside a longer word', new VeltoNetworkError('XECONNREFUSEDX'), false, false],
	[
		'an unknown host behind another error',
		new VeltoServerSelectionError('late', { cause: new VeltoNetworkError('getaddrinfo ENOTFOUND a') }),
		true,
		false,
	],
	['an expired certificate', withCode('CERT_HAS_EXPIRED'), true, true],
	[
		'one of several failures',
		new AggregateError([withCode('ETIMEDOUT'), withCode('SELF_SIGNED_CERT_IN_CHAIN')]),
		true,
		true,
	],
	['a system error', withCode('ENETUNREACH'), true, false],
	['a refusal by a proxy', new VeltoNetworkError('Socks5 proxy rejected connection - Failure'), true, false],
	['a certificate for another host', withCode('ERR_TLS_CERT_ALTNAME_INVALID'), true, false],
	['too old a version of TLS', withCode('ERR_SSL_TLSV1_ALERT_PROTOCOL_VERSION'), true, false],
	['a missing API version', new VeltoServerError({ errmsg: 'The apiVersion parameter is required' }), true, false],
	['another refusal', new VeltoError('not authorized'), false, false],
	['a record that is no error', { code: 'CERT_HAS_EXPIRED' }, false, false],
	['a text', 'CERT_HAS_EXPIRED', false, false],
	['nothing', undefined, false, false],
])('%s', (_, error, isFinal, isCertificate) => {
	expect(isFastFailureConnectionError(error)).toBe(isFinal);
	expect(isPotentialTLSCertificateError(error)).toBe(isCertificate);
});
