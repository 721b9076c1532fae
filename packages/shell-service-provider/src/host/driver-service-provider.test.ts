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
