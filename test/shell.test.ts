/*
 * Drives the built shell as a user would, against a demo deployment, and checks both what the
 * window shows and what reaches the server. The first test is one long session whose steps lean on
 * each other: the two notes inserted at its start are counted again after the interrupted loop,
 * and the variable set before that loop is looked for from other tabs and in a new shell. The
 * second closes a window while a command is still at work.
 */
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

/**
 * Calls the database inside a loop, a destructuring and a callback of `map`, each of which needs
 * the result at once. A customer that isn't found becomes 'nobody', whose length of 6 still pushes
 * `true`. Trimmed, so that its first statement directly follows the line with `use shop`.
 */
const script = `
const byStatus = {};
const getCustomer = ({ customer }) => db.customers.findOne({ _id: customer });
for (const order of db.orders.find().limit(20)) {
	if (order.status === 'returned') continue;
	const { name = 'nobody' } = getCustomer(order) ?? {};
	(byStatus[order.status] ??= []).push(name.length > 0);
}
const orders = db.orders.find().limit(5).toArray();
const found = orders.map(getCustomer).every(({ name }) => name);
print(found && Object.values(byStatus).flat().every(Boolean) ? 'all have names' : byStatus);
db.notes.insertMany([{ n: 1 }, { n: 2 }]);
db.notes.countDocuments()`.trim();

test('the user types scripts into a shell, ends an endless loop, and goes on', { timeout: 180_000 }, async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const { keyboard } = window;
	const shell = window.getByTestId('shell');
	const input = window.getByRole('textbox', { name: 'Shell input' });
	const running = shell.getByRole('status', { name: 'Running' });
	// Focusing waits until the input is no longer read-only, so code isn't typed into a shell that
	// doesn't take it yet. The text arrives in one piece, as when pasted.
	const evaluate = async (code: string) => {
		await input.and(window.locator(':not([aria-readonly])')).focus();
		await keyboard.insertText(code);
		await keyboard.press('Enter');
	};

	const connection = new URL(deployment.connectionString).host;
	const openDatabases = () => window.getByRole('treeitem', { name: connection, exact: true, expanded: true }).click();
	const openShell = async () => {
		await window.getByTestId('namespace-grid-controls').getByRole('button', { name: 'Open VeltoDB shell' }).click();
		await shell.getByText('test').waitFor();
	};
	await openDatabases();
	await openShell();

	// Pasted at once: the command ends with its line.
	await evaluate(`use shop\n${script}`);
	await shell.getByText('switched to db shop').waitFor();
	await shell.getByText('all have names').waitFor();
	await running.waitFor({ state: 'detached' });
	// Asks the server itself: the notes are in `shop` only if `use shop` held for the rest of the
	// paste.
	expect(await deployment.run('shop', { count: 'notes' })).toMatchObject({ n: 2 });

	// As in a terminal, the command goes on in the next line.
	await keyboard.type('db.notes.deleteMany({');
	// With the brace still open, Enter must not run the command, and the arrows must move within
	// it instead of fetching an earlier one. Otherwise `n: 3 })` would not complete it.
	for (const key of ['Enter', 'ArrowUp', 'Enter', 'ArrowDown']) await keyboard.press(key);
	await keyboard.type('n: 3 })');
	await keyboard.press('Enter');
	await shell.getByText('deletedCount: 0').waitFor();

	// What was to come after the loop doesn't.
	await evaluate('var process = 5, kept = [process]; setTimeout(() => db.notes.deleteMany({})); while (true) {}');
	await running.waitFor();
	// Time for the loop to be under way, and for the timer's callback to fall due behind it.
	await window.waitForTimeout(200);
	await keyboard.press('Control+c');
	await shell.getByText('execution was interrupted').waitFor();
	await running.waitFor({ state: 'detached' });
	// `kept` is [5] and both notes are still there, so [5, 2] is joined to `5-2`. Had the timer's
	// callback run after the interruption, the count would be 0.
	await evaluate('kept.concat(db.notes.countDocuments()).join("-")');
	await shell.getByText('5-2').waitFor();
	// A function goes to the server as it was typed.
	const commands = deployment.record();
	await evaluate('db.notes.find({ $where: function () { return this.n   > 1 } }).toArray()');
	await shell.getByText('JavaScript engine').waitFor();
	const find = commands.find(({ name }) => name === 'find');
	expect(JSON.stringify(find?.command)).toContain('function () { return this.n   > 1 }');

	// Other tabs don't take its place, and the next shell knows what was typed.
	const tabs = window.getByRole('tablist', { name: 'Workspace Tabs' }).getByRole('tab');
	await openDatabases();
	await tabs.first().click();
	await shell.getByText('5-2').waitFor();
	await evaluate('kept + " is still there"');
	await shell.getByText('5 is still there').waitFor();
	await tabs.first().hover();
	await tabs.first().getByRole('button', { name: 'Close Tab' }).click();
	await openShell();
	await input.press('ArrowUp');
	await input.getByText('is still there').waitFor();

	// A script that ends its process takes nothing else with it.
	await input.press('Enter');
	// The command came from the closed shell's history, but its variables went with that shell.
	await shell.getByText('kept is not defined').waitFor();
	// In this new shell `process` is not the 5 of the first one. The long sleep keeps the command
	// from finishing before the signal strikes.
	await evaluate('process.kill(process.pid, "SIGKILL"); sleep(100000)');
	await shell.getByText('begins anew').waitFor();
	// The typed code doesn't contain `1 and 2`, so only the result can match.
	await evaluate('[1, 2].join(" and ")');
	await shell.getByText('1 and 2', { exact: true }).waitFor();
});

test('what a command does on the server ends with its window', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await window.getByRole('treeitem', { name: new URL(deployment.connectionString).host, exact: true }).hover();
	await window.getByRole('button', { name: 'Open VeltoDB shell' }).click();
	await window.getByTestId('shell').getByText('test').waitFor();
	const received = deployment.record();
	const find = (name: string) => received.find(command => command.name === name)?.command;
	// The promise never settles, so the deletion is still pending when the window closes.
	deployment.disturb('delete', { delay: new Promise(() => {}) });
	await window.getByRole('textbox', { name: 'Shell input' }).focus();
	await window.keyboard.insertText('db.notes.deleteMany({})');
	await window.keyboard.press('Enter');
	await expect.poll(() => find('delete')).toBeDefined();
	await window.close();
	// The session that is ended has to be the one that the deletion ran in, hence the comparison
	// with its `lsid`.
	await expect.poll(() => find('killSessions')?.killSessions).toContainEqual(find('delete')?.lsid);
});
