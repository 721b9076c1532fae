import dns from 'node:dns';
import { EventEmitter, once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { createServer as createSecureServer, type TlsOptions } from 'node:tls';
import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { redactConnectionString } from '@gannet/connection-string';
import { VeltoClient } from '@gannet/driver/host';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { createAgent } from '@gannet/ridgeline-proxy-support/host';
import { NoAuthentication, Server } from '@gannet/socks5-server/host';
import {
	createAuthority,
	type Deployment,
	type HttpProxy,
	prepareKerberos,
	type SSHServer,
	startDeployment,
	startHttpProxy,
	startIdentityProvider,
	startNameServer,
	startSSHServer,
	type TestIdentityProvider,
} from '@gannet/test-deployment/host';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { connectVeltoClient, hookLogger, RidgelineConnectionState, type RidgelineConnectOptions } from './index';

let deployment: Deployment;
let httpProxy: HttpProxy;
let socksProxy: Server;
let sshServer: SSHServer;
let identityProvider: TestIdentityProvider;
let kerberos: ReturnType<typeof prepareKerberos>;
let storagePath: string;
let log: Record<string, unknown>[];

beforeAll(async () => {
	const users = [
		{ name: 'ann', password: 'pässword' },
		{ name: 'CN=ann', db: '$external' },
		{ name: 'ann', db: '$external' },
		{ name: 'ann@GANNET.TEST', db: '$external' },
	];
	storagePath = mkdtempSync(join(tmpdir(), 'ways-in-'));
	setApplicationFacts({ storagePath });
	kerberos = prepareKerberos(storagePath);
	identityProvider = await startIdentityProvider();
	const { issuer, clientId, userOf } = identityProvider;
	const { keyFile } = kerberos;
	deployment = await startDeployment({ tls: true, users, identityProvider: { issuer, clientId, userOf }, keyFile });
	httpProxy = await startHttpProxy();
	sshServer = await startSSHServer();
	socksProxy = new Server().useAuth(NoAuthentication()).listen(0, '127.0.0.1');
	await once(socksProxy, 'listening');
});
afterAll(async () => {
	await Promise.all([deployment, httpProxy, sshServer, socksProxy, identityProvider].map(server => server.close()));
	setApplicationFacts({});
	rmSync(storagePath, { recursive: true });
});
afterEach(async () => {
	await vi.waitFor(() => {
		expect(deployment.servers.flatMap(({ sockets }) => [...sockets])).toEqual([]);
		expect(httpProxy.connectionCount() + sshServer.connectionCount()).toBe(0);
	});
	const written = JSON.stringify(log);
	expect(written).not.toMatch(/pässword|p%C3%A4ssword|s.cret|open sesame/);
	for (const secret of identityProvider.secrets) expect(written).not.toContain(secret);
});

/** Opens a client and uses it. */
async function connect(options: RidgelineConnectOptions = {}, uri = deployment.connectionString) {
	const logger = new EventEmitter();
	log = [];
	const write = (c: string, { __value: id }: { __value: number }, ctx: string, msg: string, attr?: unknown) =>
		log.push({ c, id, ctx, msg, attr });
	const veltoLogId = (__value: number) => ({ __value });
	hookLogger(logger, { info: write, warn: write, error: write, debug: write, veltoLogId }, 'gannet', uri =>
		redactConnectionString(uri),
	);
	const all = { ca: deployment.authority, auth: { username: 'ann', password: 'pässword' }, ...options };
	const { client, state } = await connectVeltoClient(uri, all, logger, VeltoClient);
	try {
		const status = await client.db('admin').command({ connectionStatus: 1 });
		return status.authInfo.authenticatedUsers[0];
	} finally {
		await client.close();
		if (!options.parentState) await state.destroy();
	}
}
const messages = () => log.map(({ msg }) => msg);

test('a certificate', async () => {
	const options = { ...deployment.issueCertificate('ann'), authMechanism: 'VELTODB-X509', auth: undefined };
	expect(await connect(options)).toEqual({ user: 'CN=ann', db: '$external' });
});

test('an HTTP proxy', async () => {
	expect(await connect({ proxy: createAgent({ proxy: httpProxy.url }) })).toEqual({ user: 'ann', db: 'admin' });
	expect(await connect({ proxy: { proxy: httpProxy.url } })).toEqual({ user: 'ann', db: 'admin' });
	expect(httpProxy.requests).toContain(`CONNECT ${deployment.servers[0]?.address}`);
	expect(log).toContainEqual({
		c: 'RIDGELINE-PROXY',
		id: 1_001_000_255,
		ctx: expect.stringMatching(/^socks5-gannet-\d+$/),
		msg: 'Listening for Socks5 connections',
		attr: { proxyHost: '127.0.0.1', proxyPort: 0 },
	});
	expect(log.find(({ id }) => id === 1_000_000_042)).toMatchObject({ c: 'RIDGELINE-CONNECT', ctx: 'gannet-connect' });
});

test.each(['socks5', 'socks5h'])('a proxy with %s://', async scheme => {
	const proxy = `${scheme}://127.0.0.1:${socksProxy.address().port}`;
	const uri = `${deployment.connectionString}&appName=${scheme}`;
	expect(await connect({ proxy: { proxy } }, uri)).toEqual({ user: 'ann', db: 'admin' });
	expect(messages().includes('Listening for Socks5 connections')).toBe(scheme === 'socks5h');
});

const sshProxy = () => {
	const { port, username, identityKeyFile, identityKeyPassphrase } = sshServer;
	return { proxy: `ssh://${username}@127.0.0.1:${port}`, sshOptions: { identityKeyFile, identityKeyPassphrase } };
};

test('an SSH tunnel', async () => {
	expect(await connect({ proxy: sshProxy() })).toEqual({ user: 'ann', db: 'admin' });
	expect(messages()).toContain('Finished establishing new SSH connection');
});

test('a name that stands for the hosts', async () => {
	const port = Number(deployment.servers[0]?.address.split(':')[1]);
	const nameServer = await startNameServer({
		'_veltodb._tcp.localhost': { srv: [['localhost', port]] },
		localhost: { txt: ['replicaSet=rs0&authSource=admin'] },
	});
	const usual = dns.getServers();
	dns.setServers([nameServer.address]);
	try {
		expect(await connect({}, 'veltodb+srv://ann:p%C3%A4ssword@localhost/')).toEqual({
			user: 'ann',
			db: 'admin',
		});
		expect(log.find(({ msg }) => msg === 'Resolving SRV record succeeded')?.attr).toMatchObject({
			from: expect.stringMatching(/^veltodb\+srv:.*@localhost\/$/),
			to: expect.stringContaining(`@localhost:${port}/?replicaSet=rs0&authSource=admin&tls=true`),
			resolutionDetails: expect.arrayContaining([
				expect.objectContaining({ query: 'SRV', hostname: '_veltodb._tcp.localhost', error: undefined }),
			]),
		});
		await expect(connect({}, 'veltodb+srv://other.localhost/')).rejects.toThrow('ENOTFOUND');
		expect(messages()).toContain('Resolving SRV record failed');

		// The driver can do it alone.
		const client = new VeltoClient('veltodb+srv://localhost/', { ca: deployment.authority });
		expect(await client.db('admin').command({ ping: 1 })).toMatchObject({ ok: 1 });
		expect(client.options).toMatchObject({ srvHost: 'localhost', replicaSet: 'rs0' });
		await client.close();
	} finally {
		dns.setServers(usual);
		await nameServer.close();
	}
});

/** What keeps the process busy: sockets, servers, timers. */
const countResources = () => process.getActiveResourcesInfo().filter(name => name !== 'Immediate').length;

test('a way that leads nowhere leaves nothing behind', async () => {
	const silent = createServer(socket => void socket.resume().on('error', () => {}));
	await once(silent.listen(0, '127.0.0.1'), 'listening');
	const silentAddress = `127.0.0.1:${(silent.address() as AddressInfo).port}`;
	const before = countResources();
	for (const options of [
		{ proxy: { proxy: `http://${silentAddress}` } },
		{ proxy: { proxy: `socks5h://${silentAddress}` } },
		{ proxy: { proxy: `pac+data:,${encodeURIComponent(`FindProxyForURL = () => 'SOCKS ${silentAddress}'`)}` } },
		{ proxyHost: '127.0.0.1', proxyPort: Number(silentAddress.split(':')[1]) },
		{ proxy: sshProxy(), ca: undefined },
	]) {
		await expect(connect({ serverSelectionTimeoutMS: 300, ...options })).rejects.toThrow();
	}
	for (let waits = 0; waits < 100 && countResources() > before; waits++) await setTimeout(20);
	expect(countResources()).toBeLessThanOrEqual(before);
	silent.close();

	const proxy = { proxy: httpProxy.url.replace('ann', 'bob') };
	await expect(connect({ proxy, serverSelectionTimeoutMS: 500 })).rejects.toThrow();
	expect(messages()).toContain('Error establishing outbound connection for socks5 request');
	expect(messages().slice(-2)).toEqual(['Closing Socks5 tunnel', 'Destroyed OIDC plugin instance']);
	const ssh = { proxy: `ssh://nobody@127.0.0.1:${sshServer.port}` };
	await expect(connect({ proxy: ssh })).rejects.toThrow('authentication methods failed');
});

test('what waiting won’t mend is told at once', async () => {
	const start = performance.now();
	const closed = 'veltodb://127.0.0.1:1/';
	const ways: RidgelineConnectOptions[] = [
		{ proxy: { proxy: httpProxy.url } },
		{ proxy: { proxy: `socks5://127.0.0.1:${socksProxy.address().port}` } },
		{ proxy: sshProxy() },
	];
	for (const options of ways)
		await expect(connect(options, closed)).rejects.toThrow('Socks5 proxy rejected connection');
	await expect(connect({ proxy: { proxy: httpProxy.url.replace('ann', 'bob') } })).rejects.toThrow('Socks5');

	const authority = createAuthority();
	const certificate = (host: string) => authority.issue(host, [host]);
	for (const [settings, message] of [
		[certificate('other.lan'), 'altnames'],
		[{ ...certificate('127.0.0.1'), maxVersion: 'TLSv1.1', ciphers: 'ALL:@SECLEVEL=0' }, /SSL/i],
		[{ ...certificate('127.0.0.1'), requestCert: true, ca: authority.certificate }, /certificate required/i],
	] as [TlsOptions, string | RegExp][]) {
		const server = createSecureServer(settings, socket => socket.on('error', () => {}).resume());
		await once(server.listen(0, '127.0.0.1'), 'listening');
		const uri = `veltodb://127.0.0.1:${(server.address() as AddressInfo).port}/?tls=true`;
		await expect(connect({ ca: authority.certificate }, uri)).rejects.toThrow(message);
		server.close();
	}
	expect(performance.now() - start).toBeLessThan(15_000); // each of them took 30 s
});

describe('an identity provider', () => {
	const openBrowser = async ({ url }: { url: string }) => void fetch(url);
	const redirectURI = 'http://localhost:0/redirect';
	const signIn = (oidc: RidgelineConnectOptions['oidc'], options: RidgelineConnectOptions = {}) =>
		connect({
			authMechanism: 'VELTODB-OIDC',
			auth: undefined,
			oidc: { redirectURI, openBrowser, ...oidc },
			...options,
		});
	const ann = { user: 'ann', db: '$external' };

	test('by browser', async () => {
		expect(await signIn({})).toEqual(ann);
		expect(messages()).toContain('OIDC callback accepted');
		expect(log).toContainEqual(expect.objectContaining({ c: 'OIDC-PLUGIN', ctx: 'gannet-oidc' }));
	});

	test('by a code', async () => {
		const notifyDeviceFlow = vi.fn();
		expect(await signIn({ allowedFlows: ['device-auth'], notifyDeviceFlow })).toEqual(ann);
		expect(notifyDeviceFlow).toHaveBeenCalledOnce();
	});

	test('through a proxy, while the servers are reached without', async () => {
		httpProxy.requests.length = 0;
		expect(await signIn({}, { applyProxyToOIDC: { proxy: httpProxy.url } })).toEqual(ann);
		expect(httpProxy.requests[0]).toBe(`GET ${identityProvider.issuer}/.well-known/openid-configuration`);
		expect(httpProxy.requests.join()).not.toContain('CONNECT');
	});

	test('once, also for clients in other processes', async () => {
		const state = new RidgelineConnectionState({ oidc: { redirectURI, openBrowser } }, new EventEmitter());
		identityProvider.requests.length = 0;
		const parentHandle = await state.getStateShareServer();
		expect(await signIn({}, { parentHandle })).toEqual(ann);
		expect(await signIn({}, { parentState: state })).toEqual(ann);
		expect(identityProvider.requests.filter(request => request === 'authorize')).toHaveLength(1);
		await state.destroy();
		await expect(signIn({}, { parentHandle })).rejects.toThrow('ENOENT');
	});

	test('is no longer waited for when the servers have gone', async () => {
		const { issuer, clientId, userOf } = identityProvider;
		const passing = await startDeployment({ users: [], identityProvider: { issuer, clientId, userOf } });
		let localUrl = '';
		const comeLate = async ({ url }: { url: string }) => {
			localUrl = url;
			passing.close();
		};
		const uri = `${passing.connectionString}&authMechanism=VELTODB-OIDC&heartbeatFrequencyMS=500&serverSelectionTimeoutMS=500`;
		await expect(connect({ auth: undefined, oidc: { redirectURI, openBrowser: comeLate } }, uri)).rejects.toThrow();
		await expect(fetch(localUrl)).rejects.toThrow(); // the next sign-in needs the port
	});

	test('says why it let nobody in', async () => {
		identityProvider.user = undefined;
		identityProvider.requests.length = 0;
		await expect(signIn({})).rejects.toThrow('access_denied: Nobody is there');
		expect(identityProvider.requests).toEqual(['discovery', 'authorize']);
		identityProvider.user = 'bob';
		await expect(signIn({})).rejects.toMatchObject({ code: 18 });
		identityProvider.user = 'ann';
	});
});

test('a key of Amazon Web Services, in a recorded conversation', async () => {
	vi.stubEnv('AWS_ACCESS_KEY_ID', 'AKID');
	vi.stubEnv('AWS_SECRET_ACCESS_KEY', 's/cret');
	const commands = deployment.record();
	const answer: Document = { conversationId: 1, done: false };
	let release = () => {};
	const delay = new Promise<void>(resolve => {
		release = resolve;
	});
	deployment.disturb('saslStart', { delay, answer });
	deployment.disturb('saslContinue', { answer: { conversationId: 1, done: true } });
	const connected = connect({ authMechanism: 'VELTODB-AWS', auth: undefined });
	const find = (name: string) => commands.find(command => command.name === name)?.command.payload.bytes;
	await vi.waitFor(() => expect(find('saslStart')).toBeDefined());
	const { r } = deserialize(find('saslStart'));
	const s = new Binary(Buffer.concat([r.bytes, Buffer.alloc(32, 7)]));
	answer.payload = new Binary(serialize({ s, h: 'sts.amazonaws.com' }));
	release();
	expect(await connected).toBeUndefined(); // the deployment itself knows nothing of it
	expect(deserialize(find('saslContinue')).a).toMatch(/^AWS4-HMAC-SHA256 Credential=AKID\/\d{8}\/us-east-1\/sts\//);
	vi.unstubAllEnvs();
});

test('a ticket of Kerberos, also through an SSH tunnel', async () => {
	for (const [name, value] of Object.entries(kerberos.environment)) vi.stubEnv(name, value);
	const options = { authMechanism: 'GSSAPI', auth: { username: kerberos.user } };
	const signedIn = { user: kerberos.user, db: '$external' };
	expect(await connect(options)).toEqual(signedIn);
	expect(await connect({ ...options, proxy: sshProxy() })).toEqual(signedIn);
	await expect(connect({ ...options, auth: { username: 'bob' } })).rejects.toThrow('no Kerberos ticket for bob');
	vi.unstubAllEnvs();
});
