import { EventEmitter, once } from 'node:events';
import { createServer } from 'node:net';
import { VeltoClient } from '@gannet/driver/host';
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, test } from 'vitest';
import { connectVeltoClient, isHumanOidcFlow, RidgelineConnectionState } from './index';

/** A logger that keeps the names of its events. */
function makeLogger() {
	const names: string[] = [];
	const logger = new EventEmitter();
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
	expect(names.filter(name => name !== 'missing-optional-dependency')).toEqual([
		'used-system-ca',
		'connect-attempt-initialized',
		'connect-heartbeat-succeeded',
		'connect-attempt-finished',
	]);
	let closed = 0;
	client.on('close', () => closed++);
	await client.close();
	await deployment.close();
	expect(closed).toBe(1);
});

test('gives up at once when all servers refuse, with the reason of the first', async () => {
	const listener = createServer().listen(0, '127.0.0.1');
	await new Promise(resolve => listener.once('listening', resolve));
	const { port } = listener.address() as { port: number };
	await new Promise(resolve => listener.close(resolve));
	const { logger, names } = makeLogger();
	const uri = `veltodb://127.0.0.1:${port},localhost:${port}/`;
	await expect(connectVeltoClient(uri, {}, logger, VeltoClient)).rejects.toMatchObject({
		name: 'VeltoNetworkError',
		message: expect.stringContaining('ECONNREFUSED'),
	});
	expect(names).toContain('connect-fail-early');
	expect(names.slice(-2)).toEqual(['connect-attempt-finished', 'veltodb-oidc-plugin:destroyed']);
});

test('tries once more without the system’s authorities when a certificate is refused', async () => {
	const deployment = await startDeployment({ tls: true });
	const { logger, names } = makeLogger();
	await expect(connectVeltoClient(deployment.connectionString, {}, logger, VeltoClient)).rejects.toMatchObject({
		name: 'VeltoNetworkError',
		message: expect.stringMatching(/certificate/i),
	});
	expect(names.filter(name => name === 'used-system-ca')).toHaveLength(1);
	expect(names.filter(name => name === 'connect-attempt-initialized')).toHaveLength(2);
	expect(names).toContain('retry-after-tls-error');

	const options = { ca: deployment.authority };
	const { client } = await connectVeltoClient(deployment.connectionString, options, logger, VeltoClient);
	expect(await client.db('admin').command({ ping: 1 })).toMatchObject({ ok: 1 });
	await client.close();
	await deployment.close();
});

test.each([
	['veltodb://db/?authMechanism=VELTODB-OIDC', {}, true],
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
	const identityProvider = { issuer: 'https://login.example', clientId: 'a', userOf: (token: string) => token };
	const deployment = await startDeployment({ users: [{ name: 'ann', db: '$external' }], identityProvider });
	const logger = new EventEmitter();
	const authMechanismProperties = { OIDC_HUMAN_CALLBACK: async () => ({ accessToken: 'ann' }) };
	const oidcPlugin = { veltoClientOptions: { authMechanismProperties }, logger };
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
	expect(logger.listenerCount('veltodb-oidc-plugin:auth-failed')).toBe(1);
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
	deployment.disturb('buildInfo', { reply: { modules: ['enterprise'] } });
	await expect(connect({})).rejects.toMatchObject({ name: 'VeltoMissingDependencyError' });
	const received = deployment.record();
	await expect(connect({ bypassQueryAnalysis: true })).rejects.toMatchObject({ name: 'VeltoMissingDependencyError' });
	expect(received).toEqual([]);
	await expect.poll(() => deployment.servers[0]?.sockets.size).toBe(0);
	await deployment.close();
});
