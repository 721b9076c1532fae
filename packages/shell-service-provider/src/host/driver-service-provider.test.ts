/*
 * Runs the provider against test deployments, above all without a primary and through
 * interruptions. Each test starts its own deployment and registers its closing, so no state passes
 * from one test to the next. Commands are held back at the server and released later, which puts
 * an interruption at a known point of their course.
 */
import { EventEmitter } from 'node:events';
import { type Deployment, type DeploymentOptions, startDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { DriverServiceProvider } from './driver-service-provider';

async function start(options?: DeploymentOptions) {
	const deployment = await startDeployment(options);
	onTestFinished(() => deployment.close());
	return deployment;
}

/**
 * The text in more is appended as it is, so it starts with an ampersand and continues the
 * parameters of the connection string. The limit of 1000 ms lets an operation that finds no
 * fitting server fail after a second.
 */
async function connect({ connectionString }: Deployment, more = '') {
	const provider = await DriverServiceProvider.connect({
		connectionString: connectionString + more,
		options: { serverSelectionTimeoutMS: 1000 },
		messageBus: new EventEmitter(),
	});
	onTestFinished(() => provider.close(true));
	return provider;
}

/** Holds back the next command of a name, until the returned function is called. */
function hold(deployment: Deployment, name: string) {
	// A promise runs its executor at once, so this variable already holds the resolver when it is
	// returned.
	let goOn = () => {};
	deployment.disturb(name, { delay: new Promise<void>(resolve => (goOn = resolve)) });
	return goOn;
}

test.each([
	['', 'primary'],
	['&readPreference=primary', 'primary'],
	['&readPreference=secondaryPreferred', 'secondaryPreferred'],
])('a shell opens without a primary, and scripts read where the user wants it (%s)', async (options, mode) => {
	const deployment = await start({ members: 2 });
	deployment.elect(undefined);
	const provider = await connect(deployment, options);
	expect(await provider.getConnectionInfo()).toMatchObject({ buildInfo: { version: '7.0.14' } });
	expect(provider.getReadPreference().mode).toBe(mode);
	// A rejection becomes a value here, as the rows for primary expect one: the count finds no
	// primary and fails, while secondaryPreferred is served by a secondary.
	const [reading] = await Promise.allSettled([provider.countDocuments('shop', 'orders')]);
	expect(reading.status).toBe(mode === 'primary' ? 'rejected' : 'fulfilled');
});

test('a wrong password is told at once, also without a primary', async () => {
	const deployment = await start({ members: 2, users: [{ name: 'ann', password: 'right', roles: [] }] });
	deployment.elect(undefined);
	const wrong = { connectionString: deployment.connectionString.replace('://', '://ann:wrong@') } as Deployment;
	await expect(connect(wrong)).rejects.toThrow('Authentication failed');
});

test('who interrupts a shell while there is no primary goes on reading from secondaries', async () => {
	const deployment = await start({ members: 2 });
	const provider = await connect(deployment);
	deployment.elect(undefined);
	// The first await ends what is running, and calling the function it gives opens the client
	// again.
	await (await provider.suspend())();
	// The reading is still under way while the insertion fails for want of a primary, which shows
	// that the failure doesn't end it.
	const answer = hold(deployment, 'find');
	const reading = provider.find('shop', 'orders', {}, { readPreference: 'secondary' }).toArray();
	await expect(provider.insertOne('shop', 'orders', {})).rejects.toMatchObject({ name: 'VeltoServerSelectionError' });
	answer();
	expect(await reading).toEqual([]);
	deployment.elect(1);
	expect(await provider.insertOne('shop', 'orders', {})).toMatchObject({ acknowledged: true });
});

test.each(['standalone', 'replicaSet', 'router'] as const)(
	'an interruption ends what the server does, and the next command gets another session (%s)',
	async topology => {
		const deployment = await start({ topology, members: 5 });
		const provider = await connect(deployment);
		await provider.insertOne('shop', 'orders', {});
		const received = deployment.record();
		// The second time there are no other sessions to end, so the connections are closed sooner.
		for (const _ of [1, 2]) {
			const goOn = hold(deployment, 'delete');
			// The interruption makes this deletion fail, and without a handler the rejection would
			// fail the test run.
			provider.deleteMany('shop', 'orders', {}).catch(() => {});
			// The deletion must have reached the server first, or there would be nothing there to
			// end.
			await expect.poll(() => received.at(-1)?.name).toBe('delete');
			const { lsid } = received.at(-1)?.command ?? {};
			await (await provider.suspend())();
			goOn();
			// The deletion was released only after the interruption, so a count of 1 shows that it
			// was ended and not carried out.
			expect(await provider.countDocuments('shop', 'orders')).toBe(1);
			expect(received.at(-1)?.command.lsid).not.toEqual(lsid);
		}
	},
);

test.each<[string, (provider: DriverServiceProvider) => Promise<unknown>]>([
	['setReadPref', provider => provider.resetConnectionOptions({ readPreference: 'secondary' })],
	['auth', provider => provider.authenticate({ user: 'ann', pwd: 'secret' })],
	['logout', provider => provider.logout()],
])('%s has no effect after it was interrupted', async (_, change) => {
	const deployment = await start({ members: 2, users: [{ name: 'ann', password: 'secret', roles: [] }] });
	const { connectionString } = deployment;
	const provider = await connect({ connectionString: connectionString.replace('://', '://ann:secret@') } as Deployment);
	const client = provider.getRawClient();
	const received = deployment.record();
	// Set only after the first client has opened, so it catches the ping by which the new client
	// is checked.
	const goOn = hold(deployment, 'ping');
	const changing = change(provider);
	await expect.poll(() => received.at(-1)?.name).toBe('ping');
	await (await provider.suspend())();
	goOn();
	await expect(changing).rejects.toThrow('execution was interrupted');
	// The client from before the change is still in use, as the new one was given up.
	expect(provider.getRawClient()).toBe(client);
});
