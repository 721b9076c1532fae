import { createHash, createHmac, randomBytes } from 'node:crypto';
import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { VeltoMissingCredentialsError, VeltoRuntimeError } from '../../errors';
import { type AuthContext, AuthProvider } from './auth-provider';
import { type AWSCredentials, AWSSDKCredentialProvider, type KeySource } from './aws-credentials';
import type { VeltoCredentials } from './credentials';

const body = 'Action=GetCallerIdentity&Version=2011-06-15';
const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();

/** The region that a host of the token service stands for. */
const regionOf = (host: string) => (host === 'sts.amazonaws.com' ? 'us-east-1' : (host.split('.')[1] ?? 'us-east-1'));

/**
 * The headers by which the server can ask Amazon who we are, signed so that it can ask nothing else (Signature Version 4).
 * The server's nonce is among them: nobody else can use them.
 */
export function signIdentityRequest(credentials: AWSCredentials, host: string, nonce: Uint8Array, now: Date) {
	const date = now.toISOString().replace(/[-:]|\.\d+/g, '');
	const headers = new Map([
		['content-length', String(body.length)],
		['content-type', 'application/x-www-form-urlencoded'],
		['host', host],
		['x-amz-date', date],
		...(credentials.Token ? ([['x-amz-security-token', credentials.Token]] as const) : []),
		['x-veltodb-gs2-cb-flag', 'n'],
		['x-veltodb-server-nonce', Buffer.from(nonce).toString('base64')],
	]);
	const names = [...headers.keys()].join(';');
	const lines = Array.from(headers, ([name, value]) => `${name}:${value}\n`).join('');
	const request = ['POST', '/', '', lines, names, sha256(body)].join('\n');
	const steps = [date.slice(0, 8), regionOf(host), 'sts', 'aws4_request'];
	const scope = steps.join('/');
	const key = steps.reduce<string | Buffer>(hmac, `AWS4${credentials.SecretAccessKey}`);
	const signature = hmac(key, ['AWS4-HMAC-SHA256', date, scope, sha256(request)].join('\n')).toString('hex');
	const authorization = `AWS4-HMAC-SHA256 Credential=${credentials.AccessKeyId}/${scope}, SignedHeaders=${names}, Signature=${signature}`;
	return { authorization, date };
}

/** Signs in with a key of Amazon Web Services: the server lets Amazon confirm it and never sees the secret part. */
export class AWSProvider extends AuthProvider {
	private readonly provider: AWSSDKCredentialProvider;

	constructor(source?: KeySource) {
		super();
		this.provider = new AWSSDKCredentialProvider(source);
	}

	/** The access key that the user has given, or else the one that the provider finds. */
	private async findKey({ username, password, mechanismProperties }: VeltoCredentials): Promise<AWSCredentials> {
		if (!username && !password) return this.provider.getCredentials();
		if (!username || !password) {
			throw new VeltoMissingCredentialsError('VELTODB-AWS takes both parts of an access key as user name and password');
		}
		return { AccessKeyId: username, SecretAccessKey: password, Token: mechanismProperties.AWS_SESSION_TOKEN };
	}

	async auth({ connection, credentials }: AuthContext): Promise<void> {
		if (!credentials) throw new VeltoMissingCredentialsError('AuthContext must provide credentials.');
		const key = await this.findKey(credentials);
		const nonce = randomBytes(32);
		const first = await connection.command('$external', {
			saslStart: 1,
			mechanism: 'VELTODB-AWS',
			payload: new Binary(serialize({ r: new Binary(nonce), p: 110 })),
		});
		const { s: answer, h: host }: Document = deserialize(first.payload.bytes);
		const serverNonce: Uint8Array | undefined = answer?.bytes;
		if (serverNonce?.length !== 64 || !nonce.equals(serverNonce.subarray(0, 32))) {
			throw new VeltoRuntimeError('The server answered with a nonce that doesn’t continue ours');
		}
		if (typeof host !== 'string' || !/^[\w-]+(\.[\w-]+){0,20}$/.test(host) || host.length > 255) {
			throw new VeltoRuntimeError('The server named an impossible host of the token service');
		}
		const { authorization, date } = signIdentityRequest(key, host, serverNonce, new Date());
		await connection.command('$external', {
			saslContinue: 1,
			conversationId: first.conversationId,
			payload: new Binary(serialize({ a: authorization, d: date, ...(key.Token && { t: key.Token }) })),
		});
	}
}
