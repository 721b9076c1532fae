import { EventEmitter } from 'node:events';
import { createServer } from 'node:net';
import { VeltoClient } from '@gannet/driver/host';
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, test } from 'vitest';
import { connectVeltoClient } from './connect';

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
	expect(names[0]).toBe('used-system-ca');
	expect(names.slice(1)).toEqual([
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
	expect(names.at(-1)).toBe('connect-attempt-finished');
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
