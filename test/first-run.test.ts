/*
 * Starts the program against one deployment that the tests share, and checks how a connection
 * begins, fails, is cancelled and ends. What the window shows is one half of the proof; the other
 * is the number of sockets that the deployment's servers still hold. Each test has a program of
 * its own, which stops when the test finishes.
 */
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { connect, startProgram } from './program';

let deployment: Deployment;
beforeAll(async () => {
	deployment = await startDeployment();
	await deployment.run('shop', { insert: 'orders', documents: [{ total: 12 }] });
});
afterAll(() => deployment.close());

/**
 * Adds up the sockets of all servers at the moment of the call, so it can be polled.
 */
const countSockets = () => deployment.servers.reduce((count, { sockets }) => count + sockets.size, 0);

async function openGannet(connectionString: string, isFirstStart = false) {
	const program = await startProgram({ args: [connectionString], isFirstStart });
	// Without this, the connections of one test's program would still count in the next test.
	onTestFinished(() => program.stop());
	return program.getWindow();
}

test('Gannet connects by itself, shows the databases, and forgets them when it disconnects', async () => {
	const window = await openGannet(deployment.connectionString, true);
	await window.getByRole('dialog', { name: 'Welcome to Gannet' }).getByRole('button', { name: 'Start' }).click();
	const shop = window.getByRole('navigation').getByText('shop');
	await window.getByText('Connected to').waitFor();
	await shop.waitFor();

	// What changes on the server comes with "Reload Data".
	await deployment.run('travel', { insert: 'trips', documents: [{ to: 'Bern' }] });
	await window.keyboard.press('Control+R');
	await window.getByRole('navigation').getByText('travel').waitFor();

	const connection = window.getByRole('treeitem').first();
	await connection.hover();
	await connection.getByRole('button', { name: 'Show actions' }).click();
	await window.getByRole('menuitem', { name: 'Disconnect' }).click();
	await shop.waitFor({ state: 'detached' });
	// The window can forget the databases before the last socket has closed, so the count is
	// polled.
	await expect.poll(countSockets).toBe(0);

	// The user has closed the connection: a reload doesn't open it again.
	await window.keyboard.press('Control+Shift+R');
	await connect(window);
	await shop.waitFor();
});

test('a connect that fails says why', async () => {
	// A free port could be another program's by then; nobody gets this one by chance.
	const window = await openGannet('veltodb://localhost:1/?serverSelectionTimeoutMS=2000');
	await window.getByText('ECONNREFUSED').waitFor();
	await window.getByText('There was a problem connecting to localhost').waitFor();
	await window.getByRole('tab', { name: 'Welcome' }).waitFor();
});

test('a connect that is cancelled leaves nothing open', async () => {
	let answer = () => {};
	// Holds back the reply to a ping until answer() is called, which keeps the connect under way
	// long enough to cancel it. The promise's callback runs at once, so answer is already the real
	// resolve function here.
	deployment.disturb('ping', { delay: new Promise<void>(resolve => (answer = resolve)) });
	const window = await openGannet(deployment.connectionString);
	await window.getByText('Connecting to').waitFor();
	await window.getByRole('button', { name: 'CANCEL' }).click();
	// The reply comes after the cancel on purpose: a connect that goes on late would leave sockets
	// open and the count above 0.
	answer();
	await expect.poll(countSockets).toBe(0);
	await connect(window);
	await window.getByText('Connected to').waitFor();
});
