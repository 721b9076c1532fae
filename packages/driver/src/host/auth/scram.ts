/*
 * Carries out a SCRAM conversation. The client's first message goes either inside the handshake or
 * as a command of its own; the server answers with a salt and an iteration count, from which a key
 * is derived and a proof is made. The sign-in succeeds only when the server's last message carries
 * the expected signature. The nonce is kept on the context between these steps, so prepare and
 * auth must be given the same one.
 */
import { createHash, createHmac, pbkdf2, randomBytes, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { Binary, type Document } from '@gannet/bson';
import { saslprep } from '@gannet/saslprep';
import { VeltoMissingCredentialsError, VeltoRuntimeError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';
import type { VeltoCredentials } from './credentials';

const derive = promisify(pbkdf2);
const minIterations = 4096;
/** So many take half a second already: whoever asks for more only wants to keep this machine busy. */
const maxIterations = 1_000_000;

const algorithms = {
	'SCRAM-SHA-1': { hash: 'sha1', length: 20 },
	'SCRAM-SHA-256': { hash: 'sha256', length: 32 },
} as const;

/** The attributes of a message: "r=…,s=…,i=…". */
const parse = (message: string): Record<string, string> =>
	Object.fromEntries(message.split(',').map(part => [part.slice(0, 1), part.slice(2)]));

const payload = (reply: Document) => Buffer.from(reply.payload.bytes).toString();
const binary = (text: string) => new Binary(Buffer.from(text));

/**
 * The equals signs must be escaped before the commas, or the = of =2C would itself be escaped:
 * a,b=c becomes a=2Cb=3Dc. begin sends this text and prove signs it, so both must get it from
 * here.
 */
const clientFirst = (username: string, nonce: string) =>
	`n=${username.replaceAll('=', '=3D').replaceAll(',', '=2C')},r=${nonce}`;

/** The client's last message, and the signature by which the server must show that it knows the password too. */
export function prove(hash: string, saltedPassword: Buffer, username: string, nonce: string, serverFirst: string) {
	const { r = '' } = parse(serverFirst);
	// The server must add something of its own: our nonce alone is refused as well as a foreign
	// one.
	if (!r.startsWith(nonce) || r === nonce)
		throw new VeltoRuntimeError(`The server answered with a nonce that doesn’t continue ours: ${r}`);
	const hmac = (key: Buffer, text: string) => createHmac(hash, key).update(text).digest();
	const clientKey = hmac(saltedPassword, 'Client Key');
	const withoutProof = `c=biws,r=${r}`;
	// Both sides sign the same three messages, joined by commas and without the n,, that begin
	// sends in front.
	const exchange = [clientFirst(username, nonce), serverFirst, withoutProof].join(',');
	const clientSignature = hmac(createHash(hash).update(clientKey).digest(), exchange);
	// The proof is the client key XORed with the signature. A server that knows the key's hash can
	// calculate the signature, undo the XOR and compare the hash of what comes out.
	const proof = Buffer.from(clientKey.map((byte, index) => byte ^ (clientSignature[index] as number)));
	return {
		message: `${withoutProof},p=${proof.toString('base64')}`,
		serverSignature: hmac(hmac(saltedPassword, 'Server Key'), exchange),
	};
}

/** Proves with a salted password that each side knows it, without sending it (RFC 5802). */
export class ScramProvider extends AuthProvider {
	/** Deriving a key takes long by design, and every connection of a client needs the same. */
	private readonly saltedPasswords = new Map<string, Promise<Buffer>>();

	constructor(private readonly mechanism: keyof typeof algorithms) {
		super();
	}

	override async prepare(handshake: Document, context: AuthContext): Promise<Document> {
		const speculativeAuthenticate = { ...this.begin(context), db: context.credentials?.source };
		return { ...handshake, speculativeAuthenticate };
	}

	async auth(context: AuthContext): Promise<void> {
		const { connection, response, reauthenticating } = context;
		const spoken = reauthenticating ? undefined : response?.speculativeAuthenticate;
		// begin puts a new nonce on the context, so it must not run when the handshake has opened
		// the conversation already: the server's reply continues the earlier nonce.
		const command = spoken ? undefined : this.begin(context);
		const credentials = context.credentials as VeltoCredentials;
		const first = spoken ?? (await connection.command(credentials.source, command as Document));

		const { s = '', i = '' } = parse(payload(first));
		const iterations = Number(i);
		// Written as a negation so that NaN fails too. A missing i= gives Number('') = 0 and is
		// refused here as well, while 4096 itself passes.
		if (!(iterations >= minIterations))
			throw new VeltoRuntimeError(`The server asks for too few iterations of the password: ${i}`);
		if (iterations > maxIterations)
			throw new VeltoRuntimeError(`The server asks for too many iterations of the password: ${i}`);
		const salted = await this.saltedPassword(credentials, s, iterations);
		const { hash } = algorithms[this.mechanism];
		const proof = prove(hash, salted, credentials.username, context.nonce as string, payload(first));

		const conversation = { saslContinue: 1, conversationId: first.conversationId };
		const second = await connection.command(credentials.source, { ...conversation, payload: binary(proof.message) });
		const signature = Buffer.from(parse(payload(second)).v ?? '', 'base64');
		// timingSafeEqual throws when the lengths differ, so they are compared first. A reply
		// without v= gives an empty signature and fails here.
		if (signature.length !== proof.serverSignature.length || !timingSafeEqual(signature, proof.serverSignature)) {
			throw new VeltoRuntimeError('The server couldn’t show that it knows the password');
		}
		// A server that doesn't skip the empty exchange still waits for one empty message.
		if (!second.done) await connection.command(credentials.source, { ...conversation, payload: binary('') });
	}

	private begin(context: AuthContext): Document {
		if (!context.credentials) throw new VeltoMissingCredentialsError('AuthContext must provide credentials.');
		context.nonce = randomBytes(24).toString('base64');
		return {
			saslStart: 1,
			mechanism: this.mechanism,
			payload: binary(`n,,${clientFirst(context.credentials.username, context.nonce)}`),
			autoAuthorize: 1,
			options: { skipEmptyExchange: true },
		};
	}

	private saltedPassword({ username, password }: VeltoCredentials, salt: string, iterations: number): Promise<Buffer> {
		// The key names no user, so a provider must serve one set of credentials.
		const key = `${iterations} ${salt}`;
		let salted = this.saltedPasswords.get(key);
		if (!salted) {
			const { hash, length } = algorithms[this.mechanism];
			// SCRAM-SHA-1 starts from an MD5 digest of name and password in hex, SCRAM-SHA-256
			// from the normalised password itself.
			const secret =
				this.mechanism === 'SCRAM-SHA-1'
					? createHash('md5').update(`${username}:velto:${password}`).digest('hex')
					: saslprep(password);
			salted = derive(secret, Buffer.from(salt, 'base64'), iterations, length, hash);
			// The promise is stored before it settles, so connections that sign in at the same
			// time share one derivation.
			this.saltedPasswords.set(key, salted);
		}
		return salted;
	}
}
