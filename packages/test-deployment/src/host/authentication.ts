/*
 * Plays the server's part in a SCRAM login. The client's first message is turned into a challenge
 * plus a closure that keeps the nonce, the salted password and the signed text, so the closure can
 * only check the answer to that one challenge. Salted passwords are kept for each user object and
 * mechanism. An unknown name, a user without a password and a wrong proof end in the same error,
 * which doesn't tell which it was.
 */
import { createHash, createHmac, pbkdf2Sync, randomBytes, timingSafeEqual } from 'node:crypto';
import type { User } from './access';
import { CommandError } from './errors';

const algorithms = {
	'SCRAM-SHA-1': { hash: 'sha1', size: 20, iterations: 10_000 },
	'SCRAM-SHA-256': { hash: 'sha256', size: 32, iterations: 15_000 },
} as const;

export type ScramMechanism = keyof typeof algorithms;
export const scramMechanisms = Object.keys(algorithms) as ScramMechanism[];

export const authenticationFailed = () => new CommandError('AuthenticationFailed', 'Authentication failed.');

interface Credential {
	salt: Buffer;
	saltedPassword: Buffer;
}
/**
 * Keyed by the object, not the name: a changed password takes effect once the user is a new
 * object.
 */
const credentials = new WeakMap<User, Map<ScramMechanism, Credential>>();

/** Deriving it is slow on purpose, so each user's is kept. */
function credentialOf(user: User, password: string, mechanism: ScramMechanism): Credential {
	const known = credentials.get(user) ?? new Map<ScramMechanism, Credential>();
	credentials.set(user, known);
	let credential = known.get(mechanism);
	if (!credential) {
		const { hash, size, iterations } = algorithms[mechanism];
		// 20 - 4 = 16 bytes for SHA-1, 32 - 4 = 28 for SHA-256.
		const salt = randomBytes(size - 4);
		const legacyDigest = () => createHash('md5').update(`${user.name}:velto:${password}`).digest('hex');
		const secret = mechanism === 'SCRAM-SHA-1' ? legacyDigest() : password.normalize('NFKC');
		credential = { salt, saltedPassword: pbkdf2Sync(secret, salt, iterations, size, hash) };
		known.set(mechanism, credential);
	}
	return credential;
}

const fieldsOf = (message: string) =>
	Object.fromEntries(message.split(',').map(field => [field.slice(0, 1), field.slice(2)] as const));

/** The server's half of RFC 5802: gives its challenge, and what checks the answer and proves the server in turn. */
export function startScram(mechanism: ScramMechanism, first: string, findUser: (name: string) => User | undefined) {
	const { hash, iterations } = algorithms[mechanism];
	const bare = first.replace(/^[ny],[^,]*,/, '');
	const { n = '', r: clientNonce } = fieldsOf(bare);
	// "=3D" comes last, else "=3D2C", which means the text "=2C", would end as a comma.
	const user = findUser(n.replaceAll('=2C', ',').replaceAll('=3D', '='));
	if (!user?.password || !clientNonce) throw authenticationFailed();
	const { salt, saltedPassword } = credentialOf(user, user.password, mechanism);
	const nonce = clientNonce + randomBytes(24).toString('base64');
	const challenge = `r=${nonce},s=${salt.toString('base64')},i=${iterations}`;
	const hmac = (key: Buffer, text: string) => createHmac(hash, key).update(text).digest();

	function finish(answer: string): string {
		const clientKey = hmac(saltedPassword, 'Client Key');
		const storedKey = createHash(hash).update(clientKey).digest();
		// The proof can't sign itself, so the signed text stops before it.
		const signed = `${bare},${challenge},${answer.slice(0, answer.lastIndexOf(',p='))}`;
		const signature = hmac(storedKey, signed);
		const expected = clientKey.map((byte, index) => byte ^ (signature[index] as number));
		const { r, p = '' } = fieldsOf(answer);
		const proof = Buffer.from(p, 'base64');
		// Lengths are compared first because timingSafeEqual throws when they differ.
		if (r !== nonce || proof.length !== expected.length || !timingSafeEqual(proof, expected))
			throw authenticationFailed();
		return `v=${hmac(hmac(saltedPassword, 'Server Key'), signed).toString('base64')}`;
	}
	return { user, challenge, finish };
}
