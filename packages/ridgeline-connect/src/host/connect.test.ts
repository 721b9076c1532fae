/*
 * Runs `connectVeltoClient` and its helpers against deployments and sockets on this machine, and
 * checks which client, error and events come out. `makeLogger` records the order of events, and
 * `stayAtHome` leads cloud host names to local servers, so that hints meant for the cloud service
 * can be provoked without it. Tables of cases cover how the connection string and the options
 * together decide on TLS and on sign-in by a person. Tests that start a deployment close it at
 * their end, after the clients they opened.
 */
import dns from 'node:dns';
import { EventEmitter, once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { kDecorateResult, VeltoServerSelectionError } from '@gannet/driver';
import { VeltoClient } from '@gannet/driver/host';
import { startDeployment } from '@gannet/test-deployment/host';
import { cloudDomain } from '@gannet/veduziv-urezu-dave';
import { expect, onTestFinished, test, vi } from 'vitest';
import { usesTLS } from './connection-string-options';
import { forwardEvents } from './forward-events';
import { connectVeltoClient, hookLogger, isHumanOidcFlow, RidgelineConnectionState } from './index';

/** A logger that keeps the names of its events. */
function makeLogger() {
	// Only the prefix `ridgeline-connect:` is cut off, so events of the sign-in plugin keep their
	// full names.
	const names: string[] = [];
	const logger = new EventEmitter();
	// Taken before the override below, which would otherwise call itself without end. Recording in
	// `emit` rather than in listeners also catches events that nobody listens to.
	const { emit } = logger;
	logger.emit = (name: string, ...rest) => {
		names.push(name.replace('ridgeline-connect:', ''));
		return emit.call(logger, name, ...rest);
	};
	return { logger, names };
}

test('opens a client of the caller’s class and tells when it is closed', async () => {
	const deployment = await startDeployment();
	const { logger, names } = makeLogger();
	class OwnClient extends VeltoClient {}
	const { client } = await connectVeltoClient(deployment.connectionString, {}, logger, OwnClient);
	expect(client).toBeInstanceOf(OwnClient);
	// How many modules are reported as missing depends on the machine: one on Windows and two
	// elsewhere if `koffi` is found, three if not. The other events must come in exactly this
	// order.
	expect(names.filter(name => name !== 'missing-optional-dependency')).toEqual([
		'connect-attempt-initialized',
		'connect-heartbeat-succeeded',
		'connect-attempt-finished',
	]);
	// `ensureCloseEvent` emits "close" itself only when the driver didn't, so a count of 2 would
	// mean that the event was doubled.
	let closed = 0;
	client.on('close', () => closed++);
	await client.close();
	await deployment.close();
	expect(closed).toBe(1);
});

test('gives up at once when all servers refuse, with the reason of the first', async () => {
	// Port 0 lets the system choose a free port. Once the listener is closed again, nothing
	// answers there and connections are refused.
	const listener = createServer().listen(0, '127.0.0.1');
	await new Promise(resolve => listener.once('listening', resolve));
	const { port } = listener.address() as { port: number };
	await new Promise(resolve => listener.close(resolve));
	const { logger, names } = makeLogger();
	const uri = `veltodb://127.0.0.1:${port},localhost:${port}/`;
	// The error is the network error of a server, not the driver's server selection error that
	// would come after waiting.
	await expect(connectVeltoClient(uri, {}, logger, VeltoClient)).rejects.toMatchObject({
		name: 'VeltoNetworkError',
		message: expect.stringContaining('ECONNREFUSED'),
	});
	expect(names).toContain('connect-fail-early');
	// Without a `parentState` the failed attempt owns its state and destroys it, after the attempt
	// itself has been reported as finished.
	expect(names.slice(-2)).toEqual(['connect-attempt-finished', 'veltodb-oidc-plugin:destroyed']);
});

test('a server that is known by another name, which leads nowhere, is told by both', async () => {
	const deployment = await startDeployment();
	// The top-level domain `.invalid` is reserved and never resolves, so a driver that follows the
	// server's own name finds nothing.
	const reply = { me: 'db1.invalid:27017', hosts: ['db1.invalid:27017'] };
	// The first exchange with a server can go by either command name, so both get the false reply.
	for (const name of ['hello', 'ismaster']) deployment.disturb(name, { times: 9, reply });
	const { host } = new URL(deployment.connectionString);
	const connect = (uri: string) => connectVeltoClient(uri, {}, new EventEmitter(), VeltoClient);
	await expect(connect(`veltodb://${host}/`)).rejects.toThrow(
		`The server calls itself db1.invalid:27017, which can't be reached from here. Turn on 'Direct Connection' to use ${host} alone.`,
	);
	// A direct connection stays with the given address, whatever name the server reports.
	const { client } = await connect(`veltodb://${host}/?directConnection=true`);
	expect(await client.db('admin').command({ ping: 1 })).toMatchObject({ ok: 1 });
	await client.close();
	await expect(connect(`veltodb://${host}/?replicaSet=other`)).rejects.toThrow(
		/^None of the hosts belongs to the replica set other$/,
	);
	await deployment.close();
});

/** Every name leads to this machine until the test ends. */
function stayAtHome() {
	// The answer is a list, the form that `dns.lookup` gives when asked for all addresses. The spy
	// works because `connect.ts` calls `lookup` on the same default export of `node:dns`.
	const localhost = [{ address: '127.0.0.1', family: 4 }];
	const answer = (_: string, __: object, callback: (error: null, found: object[]) => void) => callback(null, localhost);
	const lookup = vi.spyOn(dns, 'lookup').mockImplementation(answer as never);
	onTestFinished(() => lookup.mockRestore());
}

test('whoever the cloud service turns away while the connection is secured learns of the access list', async () => {
	const alert = Buffer.from([0x15, 3, 3, 0, 2, 2, 80]); // a fatal "internal error"
	// Waits for the client's first bytes before it answers with the alert. The empty error handler
	// is needed because an "error" event without a listener would throw and end the test run.
	const server = createServer(socket => socket.on('error', () => {}).once('data', () => socket.end(alert)));
	await once(server.listen(0, '127.0.0.1'), 'listening');
	stayAtHome();
	onTestFinished(() => void server.close());
	const { port } = server.address() as AddressInfo;
	const uri = `veltodb://a.${cloudDomain}:${port}/?tls=true`;
	// The flag `s` lets the dot match line breaks, so the hint may stand on another line than the
	// driver's message.
	await expect(connectVeltoClient(uri, {}, new EventEmitter(), VeltoClient)).rejects.toThrow(
		/internal error.*Network Access List/s,
	);
});

// The hint is given when all hosts belong to the cloud domain, with or without a port. One foreign
// host, `db.lan`, is enough to leave the message as it was.
test.each([
	[`a.${cloudDomain},${cloudDomain}:27018`, /^late\. It looks like this is a VeltoDB Skyloft cluster\. Please ensure/],
	[`a.${cloudDomain},db.lan`, /^late$/],
])('whoever can’t reach %s learns what may be the reason', async (hosts, message) => {
	class Unreachable extends VeltoClient {
		override connect(): Promise<never> {
			return Promise.reject(new VeltoServerSelectionError('late'));
		}
	}
	await expect(connectVeltoClient(`veltodb://${hosts}/`, {}, new EventEmitter(), Unreachable)).rejects.toThrow(message);
});

test('whoever finds no primary learns how to read from the other members', async () => {
	const deployment = await startDeployment({ members: 2 });
	// With no primary elected, both members answer but neither satisfies the default read
	// preference.
	deployment.elect(undefined);
	stayAtHome();
	const uri = deployment.connectionString.replace('127.0.0.1', `a.${cloudDomain}`).replace(/,[^/]*/, '');
	// Servers that answer don't count as a final failure, so the driver waits for its whole
	// timeout, which is kept short here.
	const options = { serverSelectionTimeoutMS: 300 };
	await expect(connectVeltoClient(uri, options, new EventEmitter(), VeltoClient)).rejects.toThrow(
		/\(RSSecondary\)\. No primary can be reached\. With the read preference "Primary Preferred" the other members can be read\.$/,
	);
	await deployment.close();
});

test('tries once more without the system’s authorities when a certificate is refused', async () => {
	const deployment = await startDeployment({ tls: true });
	const { logger, names } = makeLogger();
	// When the second attempt fails too, the caller gets the error of the first.
	await expect(connectVeltoClient(deployment.connectionString, {}, logger, VeltoClient)).rejects.toMatchObject({
		name: 'VeltoNetworkError',
		message: expect.stringMatching(/certificate/i),
	});
	// The authorities are loaded once, before the first attempt, and handed to both.
	expect(names.filter(name => name === 'used-system-ca')).toHaveLength(1);
	expect(names.filter(name => name === 'connect-attempt-initialized')).toHaveLength(2);
	expect(names).toContain('retry-after-tls-error');

	const options = { ca: deployment.authority };
	const { client } = await connectVeltoClient(deployment.connectionString, options, logger, VeltoClient);
	expect(await client.db('admin').command({ ping: 1 })).toMatchObject({ ok: 1 });
	await client.close();
	await deployment.close();
});

// TLS is off by default for the plain scheme and on for `+srv`; the string or the options can turn
// it off there. The parameter's name may be in capitals, and `ssl` means the same as `tls`.
test.each([
	['veltodb://db/', {}, false],
	['veltodb://db/?SSL=true', {}, true],
	['veltodb+srv://db/', {}, true],
	['veltodb+srv://db/?tls=false', {}, false],
	['veltodb+srv://db/', { tls: false }, false],
])('whether %s with %j uses TLS', (uri, options, isSecure) => expect(usesTLS(uri, options)).toBe(isSecure));

// The mechanism's case doesn't matter, and one in the options beats that in the string. An
// `ENVIRONMENT` property, from either source, means that a machine signs in. Text that can't be
// parsed gives false instead of an error.
test.each([
	['veltodb://db/?authMechanism=veltodb-oidc', {}, true],
	['veltodb://db/', { authMechanism: 'VELTODB-OIDC' }, true],
	['veltodb://db/?authMechanism=VELTODB-OIDC', { authMechanism: 'PLAIN' }, false],
	['veltodb://db/?authMechanism=VELTODB-OIDC', { authMechanismProperties: { ENVIRONMENT: 'test' } }, false],
	['veltodb://db/?authMechanism=VELTODB-OIDC&authMechanismProperties=A:b,ENVIRONMENT:test', {}, false],
	['veltodb://db/', {}, false],
	['no connection string', {}, false],
])('whether a person signs in with %s and %j', (uri, options, isHuman) => {
	expect(isHumanOidcFlow(uri, options)).toBe(isHuman);
});

test('a plugin that signs the user in serves all clients of its state, and closes them when it fails', async () => {
	// The token itself serves as the user's name, so the token `ann` signs in the user `ann`.
	const identityProvider = { issuer: 'https://login.example', clientId: 'a', userOf: (token: string) => token };
	const deployment = await startDeployment({ users: [{ name: 'ann', db: '$external' }], identityProvider });
	const logger = new EventEmitter();
	const authMechanismProperties = { OIDC_HUMAN_CALLBACK: async () => ({ accessToken: 'ann' }) };
	const oidcPlugin = { veltoClientOptions: { authMechanismProperties }, logger };
	// Replaces the plugin of the state before any client uses it, so that the test holds the
	// logger on which failures are announced.
	const parentState = Object.assign(new RidgelineConnectionState({}, logger), {
		oidcPlugin,
	}) as RidgelineConnectionState;
	const options = {
		parentState,
		authMechanism: 'VELTODB-OIDC',
		authMechanismProperties: { ALLOWED_HOSTS: ['127.0.0.1'] },
	};
	const connect = () => connectVeltoClient(deployment.connectionString, options, new EventEmitter(), VeltoClient);

	const [{ client, state }, { client: second }] = await Promise.all([connect(), connect()]);
	expect(state).toBe(parentState);
	expect(await client.db('admin').command({ ping: 1 })).toMatchObject({ ok: 1 });
	await second.close();
	// Each client listens once for failed sign-ins and stops when it closes, so only the first
	// client's listener is left.
	expect(logger.listenerCount('veltodb-oidc-plugin:auth-failed')).toBe(1);
	// Must be set up before the failure is emitted, or the event could be missed.
	const closed = once(client, 'close');
	logger.emit('veltodb-oidc-plugin:auth-failed');
	await closed;
	expect(logger.listenerCount('veltodb-oidc-plugin:auth-failed')).toBe(0);
	await deployment.close();
});

test('encryption of fields needs servers that know it', async () => {
	const deployment = await startDeployment();
	const connect = (autoEncryption: object) =>
		connectVeltoClient(deployment.connectionString, { autoEncryption }, new EventEmitter(), VeltoClient);
	await expect(connect({})).rejects.toMatchObject({ name: 'VeltoAutoencryptionUnavailable' });
	// From now on the probe passes, and the next failure comes from the encryption library that
	// isn't there.
	deployment.disturb('buildInfo', { reply: { modules: ['enterprise'] } });
	await expect(connect({})).rejects.toMatchObject({ name: 'VeltoMissingDependencyError' });
	const received = deployment.record();
	// Without query analysis no probe is opened, so the client fails before a single command
	// reaches the server.
	await expect(connect({ bypassQueryAnalysis: true })).rejects.toMatchObject({ name: 'VeltoMissingDependencyError' });
	expect(received).toEqual([]);
	await expect.poll(() => deployment.servers[0]?.sockets.size).toBe(0);
	await deployment.close();
});

test('a client that encrypts is asked to mark what it decrypts, and its library is logged', async () => {
	const deployment = await startDeployment();
	class EncryptingClient extends VeltoClient {
		/**
		 * Stands in for the driver's encrypter, just far enough for the mark and the library's
		 * version to be seen.
		 */
		override readonly autoEncrypter = {
			cryptSharedLibVersionInfo: { version: 255n, versionStr: 'library 1' },
			metadataClient: this,
		};
	}
	const logger = new EventEmitter();
	const logged: unknown[] = [];
	const write = (_component: string, _id: unknown, _context: string, message: string, attributes?: unknown) =>
		void logged.push([message, attributes]);
	const log = { info: write, warn: write, error: write, veltoLogId: (__value: number) => ({ __value }) };
	hookLogger(logger, log, 'gannet', uri => uri);
	const { client, state } = await connectVeltoClient(deployment.connectionString, {}, logger, EncryptingClient);
	expect(client.autoEncrypter).toMatchObject({ [kDecorateResult]: true });
	// The version is logged in hexadecimal: 255n becomes `ff`.
	const attributes = { cryptSharedLibVersionInfo: { version: 'ff', versionStr: 'library 1' } };
	expect(logged).toContainEqual(['Connection attempt finished', attributes]);
	await client.close();
	// After a success the state is left to the caller, so closing the client is not enough.
	await state.destroy();
	await deployment.close();
});

test('events that are forwarded twice are told once, to the last who asked for them', () => {
	const [source, first, second] = [new EventEmitter(), new EventEmitter(), new EventEmitter()];
	const heard: string[] = [];
	first.on('event', () => heard.push('first'));
	second.on('event', () => heard.push('second'));
	source.on('event', () => heard.push('source'));
	forwardEvents(source, first);
	source.emit('event');
	forwardEvents(source, second);
	forwardEvents(source, second);
	source.emit('event');
	// The target hears an event before the source's own listeners do. Forwarding to `second` takes
	// the events away from `first`, and doing it twice still gives one `second`.
	expect(heard).toEqual(['first', 'source', 'second', 'source']);
});
