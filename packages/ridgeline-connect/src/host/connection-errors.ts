/** What the TLS library finds wrong with a certificate. */
const certificateCodes: ReadonlySet<unknown> = new Set([
	'UNABLE_TO_GET_ISSUER_CERT',
	'UNABLE_TO_GET_CRL',
	'UNABLE_TO_DECRYPT_CERT_SIGNATURE',
	'UNABLE_TO_DECRYPT_CRL_SIGNATURE',
	'UNABLE_TO_DECODE_ISSUER_PUBLIC_KEY',
	'CERT_SIGNATURE_FAILURE',
	'CRL_SIGNATURE_FAILURE',
	'CERT_NOT_YET_VALID',
	'CERT_HAS_EXPIRED',
	'CRL_NOT_YET_VALID',
	'CRL_HAS_EXPIRED',
	'ERROR_IN_CERT_NOT_BEFORE_FIELD',
	'ERROR_IN_CERT_NOT_AFTER_FIELD',
	'ERROR_IN_CRL_LAST_UPDATE_FIELD',
	'ERROR_IN_CRL_NEXT_UPDATE_FIELD',
	'OUT_OF_MEM',
	'DEPTH_ZERO_SELF_SIGNED_CERT',
	'SELF_SIGNED_CERT_IN_CHAIN',
	'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
	'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
	'CERT_CHAIN_TOO_LONG',
	'CERT_REVOKED',
	'INVALID_CA',
	'PATH_LENGTH_EXCEEDED',
	'INVALID_PURPOSE',
	'CERT_UNTRUSTED',
	'CERT_REJECTED',
	'HOSTNAME_MISMATCH',
]);

type ChainedError = Error & { code?: unknown; errors?: unknown };

/** Whether the error, one of its causes or one of those that it gathers passes the test. */
function someInChain(error: unknown, test: (error: ChainedError) => boolean): boolean {
	if (!(error instanceof Error)) return false;
	const { cause, errors } = error as ChainedError;
	if (cause !== undefined && someInChain(cause, test)) return true;
	return (Array.isArray(errors) && errors.some(member => someInChain(member, test))) || test(error);
}

/** Whether another choice of authorities might help. */
export const isPotentialTLSCertificateError = (error: unknown): boolean =>
	someInChain(error, ({ code }) => certificateCodes.has(code));

const finalCodes = ['ECONNREFUSED', 'ENOTFOUND', 'ENETUNREACH', 'EINVAL'];
const finalCodeInText = new RegExp(`\\b(?:${finalCodes.join('|')})\\b`);
/** What a proxy answers when it can't or won't connect us. Our own tunnels are such proxies, too. */
const refusalByProxy = /\bSocks5\b(?!.*TTLExpired)/;
/** The two ends don't agree on how to speak, the server wants a certificate, or it has one for another name. */
const isTLSRefusal = (code: unknown) => typeof code === 'string' && /^ERR_(?:SSL|TLS_CERT)_/.test(code);

/** Whether the server was reached, but no secure connection to it came about. */
export const isTLSError = (error: unknown): boolean =>
	someInChain(error, ({ code }) => certificateCodes.has(code) || isTLSRefusal(code));

/** With this the cloud service ends connections from addresses that aren't on the Network Access List. */
export const isInternalTLSAlert = (error: unknown): boolean =>
	someInChain(error, ({ code }) => String(code).endsWith('ALERT_INTERNAL_ERROR'));

/** Whether waiting won't help: the server can't be found or reached, or refuses to speak to us. */
export const isFastFailureConnectionError = (error: unknown): boolean =>
	someInChain(error, ({ name, message, code }) => {
		switch (name) {
			case 'VeltoNetworkError':
				return finalCodeInText.test(message) || refusalByProxy.test(message);
			case 'VeltoError':
			case 'VeltoServerError':
				return message.includes('The apiVersion parameter is required');
			default:
				return finalCodes.includes(code as string) || certificateCodes.has(code) || isTLSRefusal(code);
		}
	});
