import { once } from 'node:events';
import { createServer, type Server as Listener, type Socket } from 'node:net';
import { createServer as createSecureServer } from 'node:tls';
import { type Document, deserialize, ObjectId, type Timestamp } from '@gannet/bson';
import type { User } from './access';
import { type Authority, type Certificate, createAuthority } from './certificates';
import { runCommand } from './commands/run';
import { type Connection, serveConnection } from './connection';
import type { Cursor } from './cursor';
import type { Disturbance, ReceivedCommand } from './disturbance';
import { expire } from './expiry';
import { ServerLog } from './log';
import type { Operation } from './operation';
import { withTypes } from './query/encode';
import { Catalog } from './storage/catalog';
import { ChangeLog } from './storage/change-log';
import type { Session } from './transaction';
import { Usage } from './usage';
import { encodeReply } from './wire';

export interface DeploymentOptions {
	/** "replicaSet" unless given. */
	topology?: 'standalone' | 'replicaSet' | 'router';
	/** How many servers a replica set has, of which the first one starts as its primary, or how many routers there are. */
	members?: number;
	version?: string;
	/** Without users nobody has to sign in. */
	users?: User[];
	/** Speaks TLS, with a certificate that `authority` has signed. */
	tls?: boolean;
	/** Where users of "$external" get a token, and who comes with one. */
	identityProvider?: IdentityProvider;
	/** The file with the service's keys, by which users of "$external" sign in with Kerberos. */
	keyFile?: string;
	/** Knows search indexes; it lists them, but can't search. */
	searchIndexes?: boolean;
	/** A free one unless given. */
	port?: number;
}

interface IdentityProvider {
	issuer: string;
	clientId: string;
	requestScopes?: string[];
	/** The name of the token's user, or nothing when the token isn't good. */
	userOf(token: string): string | undefined | Promise<string | undefined>;
}

/** One listening server. All members of a replica set hold the same data. */
export interface Server {
	address: string;
	listener: Listener;
	sockets: Set<Socket>;
	cursors: Map<bigint, Cursor>;
	/** Its counters are its own. */
	usage: Usage;
}

export class Deployment {
	readonly topology: 'standalone' | 'replicaSet' | 'router';
	readonly version: string;
	readonly users: User[];
	readonly needsLogin: boolean;
	readonly hasSearch: boolean;
	readonly identityProvider: IdentityProvider | undefined;
	readonly keyFile: string | undefined;
	readonly #authority: Authority | undefined;
	readonly id = new ObjectId();
	readonly changes = new ChangeLog(() => this.now());
	readonly catalog = new Catalog(this.changes);
	readonly log = new ServerLog(() => this.now());
	/** What `profile` has set for a database. */
	readonly profilingLevels = new Map<string, number>();
	readonly sessions = new Map<string, Session>();
	readonly operations = new Set<Operation>();
	readonly servers: Server[] = [];
	primary: Server | undefined;
	/** How many there have been. */
	elections = 0;
	/** The latest cluster time that a client was told. */
	toldTime = 0n;
	#wake: (() => void)[] = [];
	lastId = 0;
	#clockOffset = 0;
	#disturbances: { name: string; disturbance: Disturbance; left: number }[] = [];
	readonly #records = new Set<ReceivedCommand[]>();

	constructor({
		topology = 'replicaSet',
		version = '7.0.14',
		users = [],
		tls = false,
		searchIndexes = false,
		identityProvider,
		keyFile,
	}: DeploymentOptions) {
		this.topology = topology;
		this.version = version;
		this.users = [...users];
		this.needsLogin = users.length > 0;
		this.hasSearch = searchIndexes;
		this.identityProvider = identityProvider;
		this.keyFile = keyFile;
		if (tls) this.#authority = createAuthority();
		if (!this.needsLogin)
			this.log.write('CONTROL', 'Nobody has to sign in: everybody can read and write all data', {}, 'W');
	}

	/** The certificate to trust, in PEM. */
	get authority(): string | undefined {
		return this.#authority?.certificate;
	}

	/** With it the user "CN=" and the name in "$external" signs in without a password. */
	issueCertificate(name: string): Certificate {
		if (!this.#authority) throw new Error('Only a deployment that speaks TLS has an authority');
		return this.#authority.issue(name);
	}

	/** Without a user's name and password. */
	get connectionString(): string {
		const options = [this.topology === 'replicaSet' && 'replicaSet=rs0', this.authority && 'tls=true'].filter(Boolean);
		return `veltodb://${this.servers.map(({ address }) => address).join(',')}/${options.length ? `?${options.join('&')}` : ''}`;
	}

	async listen(port = 0) {
		const accept = (socket: Socket) => serveConnection(socket, server, this);
		const listener = this.#authority ? this.#createSecureServer(this.#authority, accept) : createServer(accept);
		const server: Server = { address: '', listener, sockets: new Set(), cursors: new Map(), usage: new Usage() };
		listener.on('connection', (socket: Socket) => {
			server.sockets.add(socket.once('close', () => server.sockets.delete(socket)));
		});
		await once(listener.listen(port, '127.0.0.1'), 'listening');
		const bound = listener.address();
		server.address = `127.0.0.1:${typeof bound === 'object' ? bound?.port : port}`;
		this.servers.push(server);
		this.log.write('NETWORK', 'Waiting for connections', { address: server.address });
		this.primary ??= server;
	}

	#createSecureServer(authority: Authority, accept: (socket: Socket) => void): Listener {
		const certificate = authority.issue('localhost', ['localhost', '127.0.0.1']);
		// Clients may show a certificate, and need none.
		const options = { ...certificate, ca: authority.certificate, requestCert: true, rejectUnauthorized: false };
		return createSecureServer(options, accept);
	}

	/**
	 * Runs a command as a server would, without a connection, a login or a record of it. Throws what it refuses. With a
	 * user it does only what that one may.
	 */
	async run(database: string, command: Document, user?: User): Promise<Document> {
		const server = (this.primary ?? this.servers[0]) as Server;
		const connection: Connection = { id: 0, server, deployment: this, isInternal: true, user };
		const reply = await runCommand(withTypes({ ...command, $db: database }), database, connection);
		const plain = deserialize(encodeReply(reply as Document));
		if (plain.ok !== 1) throw Object.assign(new Error(plain.errmsg), plain);
		return plain;
	}

	/** Does something to the next commands of a name. Gives the function that ends it. */
	disturb(name: string, disturbance: Disturbance): () => void {
		const entry = { name, disturbance, left: disturbance.times ?? 1 };
		this.#disturbances.push(entry);
		return () => {
			entry.left = 0;
		};
	}

	disturbanceOf(name: string): Disturbance | undefined {
		this.#disturbances = this.#disturbances.filter(({ left }) => left > 0);
		const entry = this.#disturbances.find(entry => entry.name === name);
		if (entry) entry.left--;
		return entry?.disturbance;
	}

	/** A list to which every command is added from now on. */
	record(): ReceivedCommand[] {
		const commands: ReceivedCommand[] = [];
		this.#records.add(commands);
		return commands;
	}

	received(command: ReceivedCommand) {
		for (const commands of this.#records) commands.push(command);
	}

	/** As if the servers had ended; `false` starts them again. */
	refuseConnections(isRefusing = true) {
		for (const { listener, address } of this.servers) {
			if (isRefusing) listener.close();
			else listener.listen(Number(address.split(':')[1]), '127.0.0.1');
		}
		if (isRefusing) this.disconnect();
	}

	/** Breaks all connections; clients may come back. */
	disconnect() {
		for (const { sockets } of this.servers) for (const socket of sockets) socket.destroy();
	}

	/** Every router takes writes, of a replica set the primary alone. */
	isWritable(server: Server): boolean {
		return this.topology === 'router' || server === this.primary;
	}

	/** Makes another member the primary, or none. */
	elect(member: number | undefined) {
		this.primary = member === undefined ? undefined : this.servers[member];
		this.elections++;
		for (const wake of this.#wake.splice(0)) wake();
	}

	nextElection(): Promise<void> {
		return new Promise(resolve => this.#wake.push(resolve));
	}

	now(): Date {
		return new Date(Date.now() + this.#clockOffset);
	}

	/** Moves the deployment's clock; whatever has expired by then is gone. */
	advance(milliseconds: number) {
		this.#clockOffset += milliseconds;
		expire(this);
	}

	get clusterTime(): Timestamp {
		return this.changes.timestampOf(this.now());
	}

	async close() {
		for (const operation of this.operations) operation.stop();
		this.disconnect();
		await Promise.all(this.servers.map(({ listener }) => new Promise(resolve => listener.close(resolve))));
	}
}

export async function startDeployment(options: DeploymentOptions = {}): Promise<Deployment> {
	const deployment = new Deployment(options);
	const members = deployment.topology === 'standalone' ? 1 : (options.members ?? 1);
	for (let member = 0; member < members; member++) await deployment.listen(member === 0 ? options.port : 0);
	return deployment;
}
