import { VeltoDBOIDCError } from './errors';
import type { TokenSet } from './token-set';

/** Who tokens are for, as far as the identity provider says it. */
export type IdentityClaims = { aud: unknown; sub: unknown } | { noIdToken: true };

/** The order of a list doesn't matter. */
const print = (value: unknown) => JSON.stringify(Array.isArray(value) ? value.toSorted() : value);

/** Gives who the tokens are for. Refuses those of another user than before. */
export function checkIdentity({ id_token, claims }: TokenSet, expected?: IdentityClaims): IdentityClaims {
	if (!id_token) {
		if (!expected || 'noIdToken' in expected) return { noIdToken: true };
		const message = `ID token expected, but not found. Expected claims: ${JSON.stringify(expected)}`;
		throw new VeltoDBOIDCError(message, { codeName: 'IDTokenClaimsMismatchTokenMissing' });
	}
	if (expected && 'noIdToken' in expected) {
		throw new VeltoDBOIDCError('Unexpected ID token received.', {
			codeName: 'IDTokenClaimsMismatchTokenUnexpectedlyPresent',
		});
	}
	if (!claims) {
		throw new VeltoDBOIDCError('Internal error: id_token set but claims() unavailable', {
			codeName: 'IDTokenClaimsUnavailable',
		});
	}
	for (const field of ['aud', 'sub'] as const) {
		if (!expected || print(expected[field]) === print(claims[field])) continue;
		throw new VeltoDBOIDCError(
			`Unexpected '${field}' field in id token: Expected ${print(expected[field])}, saw ${print(claims[field])}`,
			{ codeName: 'IDTokenClaimsMismatchClaimMismatch' },
		);
	}
	return { aud: claims.aud, sub: claims.sub };
}
