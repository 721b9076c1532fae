import { getFips } from 'node:crypto';
import type { EventEmitter } from 'node:events';
import os from 'node:os';
import type { Duplex } from 'node:stream';
import { readNamedFile } from '@gannet/gannet-utils/host';
import type { AuthenticationType, AuthHandlerMiddleware, Client, ConnectConfig, ServerHostKeyAlgorithm } from 'ssh2';
import type { ProxyOptions } from '../proxy-options';
import { describeFailure } from './describe-failure';
import { readServer } from './find-proxy';
import { checkHostKey, getKnownKeyTypes } from './known-hosts';
import { readPrivateKey } from './private-key';

const hostKeyAlgorithms: ServerHostKeyAlgorithm[] = [
	'ssh-ed25519',
	'ecdsa-sha2-nistp256',
	'ecdsa-sha2-nistp384',
	'ecdsa-sha2-nistp521',
	'rsa-sha2-512',
	'rsa-sha2-256',
	'ssh-rsa',
];

/** A timer that comes later than this has slept with the machine. In seconds. */
const longestDelay = 60;

/** Calls back once the machine has slept. Returns the function that ends the watch. */
function watchForSleep(onSlept: () => void) {
	// The clock may be set, and other timers stop while the machine sleeps.
	let last = os.uptime();
	const timer = setInterval(() => {
		const now = os.uptime();
		if (now - last > longestDelay) onSlept();
		last = now;
	}, 1000).unref();
	return () => clearInterval(timer);
}

/** Reaches servers through an SSH server. All share one connection to it, which is made anew when it is lost. */
export class SSHAgent {
	#connection?: Promise<Client>;
	#client?: Client;
	readonly #destruction = new AbortController();
	/** The server doesn't let the user in. Asking on and on would lock the account. */
	#refusal?: Error;

	constructor(
		private readonly options: ProxyOptions,
		private readonly logger: EventEmitter,
	) {
		if (getFips()) throw new Error('The SSH features of ridgeline-proxy-support are not available in FIPS mode');
	}

	/** Makes sure that there is a connection to the SSH server. After a refused login only another agent tries again. */
	initialize(): Promise<Client> {
		if (!this.#connection) {
			const connection = this.#connect(() => this.#forget(connection));
			connection.catch(() => this.#forget(connection));
			this.#connection = connection;
		}
		return this.#connection;
	}

	/** Connects the SSH server with another one and gives the way there. */
	async openChannel(host: string, port: number, retriesLeft = 1): Promise<Duplex> {
		const connection = this.initialize();
		const client = await connection;
		try {
			return await forward(client, host, port);
		} catch (thrown) {
			const error = thrown as Error;
			if (error.message.includes('Not connected')) this.#forget(connection);
			// When only the other server can't be reached, the connection has to stay: others use it.
			const retryableError = this.#connection !== connection;
			this.logger.emit('ssh:failed-forward', { host, error: describeFailure(error), retryableError, retriesLeft });
			if (!retryableError || !retriesLeft) throw error;
			return this.openChannel(host, port, retriesLeft - 1);
		}
	}

	destroy(): void {
		this.#destruction.abort(new Error('Disconnected.'));
		this.#connection = undefined;
		this.#client?.destroy();
	}

	#forget(connection: Promise<Client>): void {
		if (this.#connection === connection) this.#connection = undefined;
	}

	async #connect(onClose: () => void): Promise<Client> {
		const { signal } = this.#destruction;
		const ensureWanted = () => {
			signal.throwIfAborted();
			if (this.#refusal) throw this.#refusal;
		};
		ensureWanted();
		const [{ Client }, config] = await Promise.all([import('ssh2'), readConfig(this.options, signal)]);
		ensureWanted();
		const { host, port, password, privateKey, passphrase } = config;
		this.logger.emit('ssh:establishing-conection', {
			host,
			port,
			password: Boolean(password),
			privateKey: Boolean(privateKey),
			passphrase: Boolean(passphrase),
		});
		const client = new Client();
		this.#client = client;
		try {
			await this.#open(client, config, onClose);
		} catch (error) {
			client.destroy();
			if ((error as { level?: string }).level === 'client-authentication') this.#refusal = error as Error;
			this.logger.emit('ssh:failed-connection', { error: describeFailure(error) });
			throw error;
		}
		this.logger.emit('ssh:established-connection');
		return client.setNoDelay();
	}

	/** Its listeners stay: a connection that is lost later tells so by "error", which somebody has to hear. */
	#open(client: Client, config: SSHConfig, onClose: () => void): Promise<void> {
		let failure: Error | undefined;
		// The server has given up a client that slept, but nothing tells so until the system stops trying to reach it.
		const endWatch = watchForSleep(() => client.destroy());
		return new Promise((resolve, reject) => {
			client
				.once('ready', resolve)
				// many servers ask for the password in this way alone
				.on('keyboard-interactive', (_name, _instructions, _language, prompts, answer) =>
					answer(prompts.map(() => config.password ?? '')),
				)
				.on('error', error => {
					failure ??= error;
					reject(failure);
				})
				.once('close', () => {
					endWatch();
					onClose();
					this.logger.emit('ssh:client-closed', failure && { error: describeFailure(failure) });
					reject(failure ?? new Error('Disconnected.'));
				})
				.connect({
					...config,
					hostVerifier(key: Buffer, verify: (isValid: boolean) => void) {
						checkHostKey(config.host, config.port, key).then(
							() => verify(true),
							error => {
								failure = error;
								verify(false);
							},
						);
					},
				});
		});
	}
}

type SSHConfig = ConnectConfig & { host: string; port: number };

async function readConfig({ proxy = '', sshOptions = {} }: ProxyOptions, signal: AbortSignal): Promise<SSHConfig> {
	const server = readServer(proxy, 22);
	const { host, port } = server;
	const { identityKeyFile, identityKeyPassphrase } = sshOptions;
	const [knownTypes, keyFile] = await Promise.all([
		getKnownKeyTypes(host, port),
		identityKeyFile ? readNamedFile(identityKeyFile, signal) : undefined,
	]);
	const { password } = server;
	const isKnown = (algorithm: string) => knownTypes.includes(algorithm.replace(/^rsa-sha2-.*/, 'ssh-rsa'));
	return {
		...server,
		privateKey: keyFile && readPrivateKey(keyFile, identityKeyPassphrase),
		passphrase: identityKeyPassphrase,
		tryKeyboard: password !== undefined,
		authHandler: offerEach([
			...(keyFile ? (['publickey'] as const) : []),
			...(password === undefined ? [] : (['password', 'keyboard-interactive'] as const)),
		]),
		algorithms: {
			serverHostKey: hostKeyAlgorithms.toSorted((a, b) => Number(isKnown(b)) - Number(isKnown(a))),
		},
		readyTimeout: 20_000,
		keepaliveInterval: 20_000,
	};
}

/** A server may want the key and the password, in the order that it likes. Its first answer names what it takes. */
function offerEach(untried: AuthenticationType[]): AuthHandlerMiddleware {
	return (wanted: AuthenticationType[] | null, _isPartial, next) => {
		if (!wanted) return next('none');
		const position = untried.findIndex(method => wanted.includes(method));
		const [method = false] = position < 0 ? [] : untried.splice(position, 1);
		next(method as AuthenticationType); // the types don't know that false ends it
	};
}

const forward = (client: Client, host: string, port: number) =>
	new Promise<Duplex>((resolve, reject) => {
		client.forwardOut('127.0.0.1', 0, host, port, (error, channel) => {
			if (error) return reject(error);
			resolve(Object.assign(channel, { setTimeout: () => channel })); // HTTP requests expect it of a socket
		});
	});
