import { EventEmitter } from 'node:events';
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { DriverServiceProvider } from './driver-service-provider';

test('whoever reads from secondaries needs no primary to open a shell', async () => {
	const deployment = await startDeployment();
	onTestFinished(() => deployment.close());
	deployment.elect(undefined);
	const provider = await DriverServiceProvider.connect({
		connectionString: `${deployment.connectionString}&readPreference=secondaryPreferred`,
		options: { serverSelectionTimeoutMS: 1000 },
		messageBus: new EventEmitter(),
	});
	onTestFinished(() => provider.close(true));
	expect(await provider.getConnectionInfo()).toMatchObject({ buildInfo: { version: '7.0.14' } });
});

test('who interrupts a shell while there is no primary goes on reading from secondaries', async () => {
	const deployment = await startDeployment({ members: 2 });
	onTestFinished(() => deployment.close());
	const provider = await DriverServiceProvider.connect({
		connectionString: deployment.connectionString,
		options: { serverSelectionTimeoutMS: 700 },
		messageBus: new EventEmitter(),
	});
	onTestFinished(() => provider.close(true));
	deployment.elect(undefined);
	await (await provider.suspend())();
	let answer = () => {};
	deployment.disturb('find', { delay: new Promise<void>(resolve => (answer = resolve)) });
	const reading = provider.find('shop', 'orders', {}, { readPreference: 'secondary' }).toArray();
	await expect(provider.insertOne('shop', 'orders', {})).rejects.toMatchObject({ name: 'VeltoServerSelectionError' });
	answer();
	expect(await reading).toEqual([]);
	deployment.elect(1);
	expect(await provider.insertOne('shop', 'orders', {})).toMatchObject({ acknowledged: true });
});
