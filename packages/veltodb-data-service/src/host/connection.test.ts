import { forwardLogLines } from '@gannet/gannet-logging';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestWindow } from './test-window';

let deployment: Deployment;
let logged: { id: number; ctx: string; msg: string; attr?: Record<string, unknown> }[];

beforeEach(async () => {
	deployment = await startDeployment({ users: [{ name: 'anna', password: 'sesame' }] });
	logged = [];
	forwardLogLines(line => logged.push(JSON.parse(line)));
});
afterEach(async () => {
	forwardLogLines(() => {});
	await deployment.close();
});

const signedIn = () => deployment.connectionString.replace('//', '//anna:sesame@');
const sockets = () => deployment.servers.reduce((count, { sockets }) => count + sockets.size, 0);

test('what is known of the deployment is there without waiting, and goes with the connection', async () => {
	const { connectTo } = createTestWindow();
	const dataService = await connectTo(signedIn());
	expect(dataService.isConnected()).toBe(true);
	expect(dataService.isWritable()).toBe(true);
	expect(dataService.getCurrentTopologyType()).toBe('ReplicaSetWithPrimary');
	expect(await dataService.instance()).toMatchObject({
		auth: { user: { user: 'anna', db: 'admin' } },
		build: { version: '7.0.14', isEnterprise: false },
		host: { arch: expect.any(String) },
		genuineVeltoDB: { isGenuine: true, dbType: 'veltodb' },
		featureCompatibilityVersion: '7.0',
	});

	const events: unknown[] = [];
	dataService.on('topologyDescriptionChanged', ({ newDescription }) => {
		expect(dataService.getLastSeenTopology()).toBe(newDescription);
		events.push(dataService.isWritable());
	});
	deployment.disconnect();
	await vi.waitFor(() => expect(events).toEqual([false, true]));
	dataService.on('close', () => events.push('close'));

	await dataService.disconnect();
	expect(events.at(-1)).toBe('close');
	expect(dataService.isConnected()).toBe(false);
	await vi.waitFor(() => expect(sockets()).toBe(0));
	await expect(dataService.instance()).rejects.toThrow('Client not yet initialized');
	expect(JSON.stringify(logged)).not.toContain('sesame');
	expect(logged.map(({ msg }) => msg)).toEqual(
		expect.arrayContaining(['Connecting Started', 'Connecting Succeeded', 'Running instance', 'Fully closed']),
	);
});
