import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { cloudDomain, getHost } from '@gannet/veduziv-urezu-dave';
import { VELTODB_ERROR_CODES } from '../../error-codes';
import { VeltoError, VeltoInvalidArgumentError, VeltoMissingCredentialsError } from '../../errors';
import type { AuthContext } from './auth-provider';
import type { VeltoCredentials } from './credentials';

/** The version of what driver and callbacks say to each other. */
export const OIDC_VERSION = 1;

/** What the server tells of the identity provider that it trusts. */
interface IdPInfo {
	issuer: string;
	clientId: string;
	requestScopes?: string[];
}

export interface OIDCCallbackParams {
	version: number;
	/** Ends the request for a token. */
	timeoutContext: AbortSignal;
	username?: string;
	/** What the last result called so, when the server has refused its token. */
	refreshToken?: string;
	/** Only for a human's sign-in. */
	idpInfo?: IdPInfo;
	/** Only for a machine's. */
	tokenAudience?: string;
}

interface OIDCResponse {
	accessToken: string;
	refreshToken?: string;
	expiresInSeconds?: number;
}

export type OIDCCallbackFunction = (params: OIDCCallbackParams) => Promise<OIDCResponse>;

type Connection = AuthContext['connection'];

/** How a token is come by and shown to the server. */
export interface Workflow {
	execute(connection: Connection, credentials: VeltoCredentials, handshakeReply?: Document): Promise<void>;
	/** The server no longer accepts the token of a connection that is open. */
	reauthenticate(connection: Connection, credentials: VeltoCredentials): Promise<void>;
	/** Fields that let the handshake sign in at once. */
	speculativeAuth(connection: Connection, credentials: VeltoCredentials): Promise<Document>;
}

/** What all connections of a client sign in with. */
export class TokenCache {
	accessToken?: string;
	refreshToken?: string;
	idpInfo?: IdPInfo;
	/** Connections that need a token at the same time wait for the same one. */
	private pending?: Promise<string>;

	/** A token that hasn't been refused yet, or a new one. */
	async get(request: () => Promise<OIDCResponse>): Promise<string> {
		if (this.accessToken) return this.accessToken;
		this.pending ??= request()
			.then(response => {
				if (typeof response?.accessToken !== 'string') {
					throw new VeltoMissingCredentialsError('The OIDC callback gave no access token');
				}
				this.accessToken = response.accessToken;
				this.refreshToken = response.refreshToken;
				return response.accessToken;
			})
			.finally(() => {
				this.pending = undefined;
			});
		return this.pending;
	}

	/** Forgets a token that the server has refused, unless another has taken its place already. */
	drop(accessToken: string | undefined): void {
		if (this.accessToken === accessToken) this.accessToken = undefined;
	}
}

const payload = (content: Document) => new Binary(serialize(content));
const start = (content: Document) => ({ saslStart: 1, mechanism: 'VELTODB-OIDC', payload: payload(content) });

const isRefusal = (error: unknown) =>
	error instanceof VeltoError && error.code === VELTODB_ERROR_CODES.AuthenticationFailed;

abstract class CallbackWorkflow implements Workflow {
	/** The token that each connection has shown. */
	protected readonly shown = new WeakMap<Connection, string>();

	constructor(
		protected readonly cache: TokenCache,
		protected readonly callback: OIDCCallbackFunction,
	) {}

	/** Comes by a token where none is known, and shows it. */
	protected abstract signIn(connection: Connection, credentials: VeltoCredentials): Promise<void>;

	protected async show(connection: Connection, accessToken: string, conversationId?: unknown): Promise<void> {
		this.shown.set(connection, accessToken);
		const command =
			conversationId === undefined
				? start({ jwt: accessToken })
				: { saslContinue: 1, conversationId, payload: payload({ jwt: accessToken }) };
		await connection.command('$external', command);
	}

	async execute(connection: Connection, credentials: VeltoCredentials): Promise<void> {
		const { accessToken } = this.cache;
		if (accessToken) {
			try {
				return await this.show(connection, accessToken);
			} catch (error) {
				if (!isRefusal(error)) throw error;
				this.cache.drop(accessToken);
			}
		}
		await this.signIn(connection, credentials);
	}

	async reauthenticate(connection: Connection, credentials: VeltoCredentials): Promise<void> {
		this.cache.drop(this.shown.get(connection));
		await this.execute(connection, credentials);
	}

	async speculativeAuth(connection: Connection, _credentials: VeltoCredentials): Promise<Document> {
		const { accessToken } = this.cache;
		if (!accessToken) return {};
		this.shown.set(connection, accessToken);
		return { speculativeAuthenticate: { ...start({ jwt: accessToken }), db: '$external' } };
	}
}

const machineTimeoutMS = 60_000;
const humanTimeoutMS = 5 * 60_000;

/** A signal with a listener: Node frees others, and those that a callback makes of them would never abort. */
function limitTime(milliseconds: number): AbortSignal {
	const signal = AbortSignal.timeout(milliseconds);
	signal.addEventListener('abort', () => {});
	return signal;
}

/** Signs a program in, by a callback that needs nobody's help. */
export class AutomatedCallbackWorkflow extends CallbackWorkflow {
	protected async signIn(connection: Connection, credentials: VeltoCredentials): Promise<void> {
		const { username, mechanismProperties } = credentials;
		const accessToken = await this.cache.get(() =>
			this.callback({
				version: OIDC_VERSION,
				timeoutContext: limitTime(machineTimeoutMS),
				...(username && { username }),
				...(mechanismProperties.TOKEN_RESOURCE && { tokenAudience: mechanismProperties.TOKEN_RESOURCE }),
			}),
		);
		await this.show(connection, accessToken);
	}
}

/** A token is as good as a password: it goes only to servers of the cloud service and of this machine, unless told otherwise. */
const defaultAllowedHosts = [
	...['', '-dev', '-qa', '-stage'].map(stage => `*.${cloudDomain.replace('.', `${stage}.`)}`),
	'localhost',
	'127.0.0.1',
	'::1',
];

function checkHost(address: string, allowedHosts: unknown): void {
	if (!Array.isArray(allowedHosts)) throw new VeltoInvalidArgumentError('ALLOWED_HOSTS must be a list of host names');
	const host = getHost(address).toLowerCase();
	const isAllowed = allowedHosts.some((pattern: string) =>
		pattern.startsWith('*.') ? host.endsWith(pattern.slice(1).toLowerCase()) : host === pattern.toLowerCase(),
	);
	if (isAllowed) return;
	throw new VeltoInvalidArgumentError(
		`A token may not be sent to ${host}: ALLOWED_HOSTS names ${allowedHosts.join(', ') || 'no host'}`,
	);
}

/** Signs a person in: the server says which identity provider to ask, and the callback asks it. */
export class HumanCallbackWorkflow extends CallbackWorkflow {
	override async execute(connection: Connection, credentials: VeltoCredentials): Promise<void> {
		checkHost(connection.address, credentials.mechanismProperties.ALLOWED_HOSTS ?? defaultAllowedHosts);
		try {
			await super.execute(connection, credentials);
		} catch (error) {
			if (!isRefusal(error)) throw error;
			// The callback may have kept the token from an earlier run. Once it knows of the refusal it gets another.
			this.cache.drop(this.shown.get(connection));
			await super.execute(connection, credentials);
		}
	}

	override async speculativeAuth(connection: Connection, credentials: VeltoCredentials): Promise<Document> {
		checkHost(connection.address, credentials.mechanismProperties.ALLOWED_HOSTS ?? defaultAllowedHosts);
		return super.speculativeAuth(connection, credentials);
	}

	protected async signIn(connection: Connection, { username }: VeltoCredentials): Promise<void> {
		const { cache } = this;
		let conversationId: unknown;
		if (!cache.idpInfo) {
			const reply = await connection.command('$external', start(username ? { n: username } : {}));
			({ conversationId } = reply);
			cache.idpInfo = deserialize(reply.payload.bytes) as IdPInfo;
		}
		const { idpInfo, refreshToken } = cache;
		const accessToken = await cache.get(() =>
			this.callback({
				version: OIDC_VERSION,
				timeoutContext: limitTime(humanTimeoutMS),
				idpInfo,
				...(username && { username }),
				...(refreshToken && { refreshToken }),
			}),
		);
		await this.show(connection, accessToken, conversationId);
	}
}
