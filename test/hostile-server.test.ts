/*
 * Feeds the program malformed replies from one server, then checks that a second, well-behaved
 * connection works beside it and that the first recovers. For each command and each kind of
 * nonsense, a round replaces the reply, refreshes until the command has been sent, gives the
 * window time to draw, and restores the reply. At the end the program must have printed nothing.
 */
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('a server that answers nonsense takes nothing from the rest of the window', async () => {
	const hostile = await startDeployment();
	const sound = await startDeployment();
	onTestFinished(async () => {
		for (const deployment of [hostile, sound]) await deployment.close();
	});
	await hostile.run('traps', { insert: 'pits', documents: [{ a: 1 }] });
	await sound.run('shop', { insert: 'orders', documents: [{ a: 1 }] });
	const program = await startProgram({ args: [hostile.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const card = (name: string) => window.getByRole('gridcell', { name, exact: true });
	const openDatabases = ({ connectionString }: typeof hostile) =>
		window.getByRole('treeitem', { name: new URL(connectionString).host, exact: true, expanded: true }).click();
	await openDatabases(hostile);
	await card('traps').click();
	await card('pits').waitFor();

	// Grows while the test runs; each round looks only at what was added after its own start.
	const received = hostile.record();
	const answers: [name: string, make: (nonsense: unknown) => object][] = [
		['connectionStatus', authInfo => ({ authInfo })],
		['buildInfo', version => ({ version })],
		['hostInfo', os => ({ os })],
		['dbStats', count => ({ collections: count, storageSize: count })],
		['listCollections', firstBatch => ({ cursor: { id: 0n, ns: 'traps.x', firstBatch } })],
		['aggregate', firstBatch => ({ cursor: { id: 0n, ns: 'traps.x', firstBatch } })],
		['listDatabases', databases => ({ databases })],
	];
	for (const [name, make] of answers) {
		// Nothing at all, the wrong type, and a list whose entry has an object for a name: 7
		// commands with 3 values make 21 rounds.
		for (const nonsense of [null, 'nonsense', [{ name: {} }]]) {
			// With ok: 1 the reply passes for a success, so the program goes on to read the
			// nonsense in it. It may ask more than once in a round, hence the 99.
			const end = hostile.disturb(name, { times: 99, answer: { ...make(nonsense), ok: 1 } });
			const before = received.length;
			const isAsked = () => received.slice(before).some(command => command.name === name);
			const refresh = async () => {
				// One that is still under way takes the key for itself.
				if (!isAsked()) await window.keyboard.press('Control+r');
				return isAsked();
			};
			await expect.poll(refresh, { interval: 200 }).toBe(true);
			await window.waitForTimeout(100); // what comes of it is drawn
			// Ends this round's replies, or the next round would run with two commands disturbed.
			end();
		}
	}

	await window.getByRole('button', { name: 'Add new connection' }).first().click();
	await window.getByRole('textbox', { name: 'URI' }).fill(sound.connectionString);
	await window.getByRole('button', { name: 'Save & Connect' }).click();
	await openDatabases(sound);
	await card('shop').click();
	await card('orders').waitFor();
	// The hostile server answers properly again by now, and its databases have to come back after
	// a reload.
	await window.keyboard.press('Control+r');
	await openDatabases(hostile);
	await card('traps').waitFor();
	expect(program.output).toBe('');
});
