import dns from 'node:dns';
import { EventEmitter, once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { redactConnectionString } from '@gannet/connection-string';
import { VeltoClient } from '@gannet/driver/host';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { NoAuthentication, Server } from '@gannet/socks5-server/host';
import {
	type Deployment,
	type HttpProxy,
	type SSHServer,
	startDeployment,
	startHttpProxy,
	startNameServer,
	startSSHServer,
} from '@gannet/test-deployment/host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { connectVeltoClient, hookLogger, type RidgelineConnectOptions } from './index';

let deployment: Deployment;
let httpProxy: HttpProxy;
let socksProxy: Server;
let sshServer: SSHServer;
let storagePath: string;
let log: Record<string, unknown>[];

beforeAll(async () => {
	const users = [
		{ name: 'ann', password: 'pässword' },
		{ name: 'CN=ann', db: '$external' },
	];
	deployment = await startDeployment({ tls: true, users });
	httpProxy = await startHttpProxy();
	sshServer = await startSSHServer();
	socksProxy = new Server().useAuth(NoAuthentication()).listen(0, '127.0.0.1');
	await once(socksProxy, 'listening');
	storagePath = mkdtempSync(join(tmpdir(), 'ways-in-'));
	setApplicationFacts({ storagePath });
});
afterAll(async () => {
	await Promise.all([deployment.close(), httpProxy.close(), sshServer.close(), socksProxy.close()]);
	setApplicationFacts({});
	rmSync(storagePath, { recursive: true });
});
afterEach(async () => {
	await vi.waitFor(() => {
		expect(deployment.servers.flatMap(({ sockets }) => [...sockets])).toEqual([]);
		expect(httpProxy.connectionCount() + sshServer.connectionCount()).toBe(0);
	});
	expect(JSON.stringify(log)).not.toMatch(/pässword|p%C3%A4ssword|s.cret|open sesame/);
});

/** Opens a client and uses it. */
async function connect(options: RidgelineConnectOptions = {}, uri = deployment.connectionString) {
	const logger = new EventEmitter();
	log = [];
	const write = (c: string, { __value: id }: { __value: number }, ctx: string, msg: string, attr?: unknown) =>
		log.push({ c, id, ctx, msg, attr });
	const veltoLogId = (__value: number) => ({ __value });
	hookLogger(logger, { info: write, warn: write, error: write, veltoLogId }, 'gannet', uri =>
		redactConnectionString(uri),
	);
	const all = { ca: deployment.authority, auth: { username: 'ann', password: 'pässword' }, ...options };
	const { client, state } = await connectVeltoClient(uri, all, logger, VeltoClient);
	const status = await client.db('admin').command({ connectionStatus: 1 });
	await client.close();
	await state.destroy();
	return status.authInfo.authenticatedUsers[0];
}
const messages = () => log.map(({ msg }) => msg);

test('a certificate', async () => {
	const options = { ...deployment.issueCertificate('ann'), authMechanism: 'VELTODB-X509', auth: undefined };
	expect(await connect(options)).toEqual({ user: 'CN=ann', db: '$external' });
});

test('an HTTP proxy', async () => {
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

test('an SSH tunnel', async () => {
	const { port, username, identityKeyFile, identityKeyPassphrase } = sshServer;
	const proxy = {
		proxy: `ssh://${username}@127.0.0.1:${port}`,
		sshOptions: { identityKeyFile, identityKeyPassphrase },
	};
	expect(await connect({ proxy })).toEqual({ user: 'ann', db: 'admin' });
	expect(messages()).toContain('Finished establishing new SSH connection');
});

test('a name that stands for the hosts', async () => {
	const port = Number(deployment.servers[0]?.address.split(':')[1]);
	const nameServer = await startNameServer({
		'_veltodb._tcp.cluster.localhost': { srv: [['localhost', port]] },
		'cluster.localhost': { txt: ['replicaSet=rs0&authSource=admin'] },
	});
	const usual = dns.getServers();
	dns.setServers([nameServer.address]);
	try {
		expect(await connect({}, 'veltodb+srv://ann:p%C3%A4ssword@cluster.localhost/')).toEqual({
			user: 'ann',
			db: 'admin',
		});
		expect(log.find(({ msg }) => msg === 'Resolving SRV record succeeded')?.attr).toMatchObject({
			from: expect.stringMatching(/^veltodb\+srv:.*@cluster.localhost\/$/),
			to: expect.stringContaining(`@localhost:${port}/?replicaSet=rs0&authSource=admin&tls=true`),
			resolutionDetails: expect.arrayContaining([
				expect.objectContaining({ query: 'SRV', hostname: '_veltodb._tcp.cluster.localhost', error: undefined }),
			]),
		});
		await expect(connect({}, 'veltodb+srv://other.localhost/')).rejects.toThrow('ENOTFOUND');
		expect(messages()).toContain('Resolving SRV record failed');

		// The driver can do it alone.
		const client = new VeltoClient('veltodb+srv://cluster.localhost/', { ca: deployment.authority });
		expect(await client.db('admin').command({ ping: 1 })).toMatchObject({ ok: 1 });
		expect(client.options).toMatchObject({ srvHost: 'cluster.localhost', replicaSet: 'rs0' });
		await client.close();
	} finally {
		dns.setServers(usual);
		await nameServer.close();
	}
});

test('a way that leads nowhere leaves nothing behind', async () => {
	const proxy = { proxy: httpProxy.url.replace('ann', 'bob') };
	await expect(connect({ proxy, serverSelectionTimeoutMS: 500 })).rejects.toThrow();
	expect(messages()).toContain('Error establishing outbound connection for socks5 request');
	expect(messages().at(-1)).toBe('Closing Socks5 tunnel');
	const ssh = { proxy: `ssh://nobody@127.0.0.1:${sshServer.port}` };
	await expect(connect({ proxy: ssh })).rejects.toThrow('authentication methods failed');
});
