/*
 * Covers work that is kept and work that is under way: a query and a pipeline saved in one
 * collection are opened in another, and an operation made slow on purpose is found and ended in
 * the window. Both tests begin with start, which gives each its own deployment and program and
 * registers their clean-up with the calling test. The first test then uses openIn for both kinds
 * of saved item.
 */
import { VeltoClient } from '@gannet/driver/host';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram, typeIntoField } from './program';

async function start() {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const { host } = new URL(deployment.connectionString);
	// The locator matches only while the row is expanded, so the first action on it waits until
	// then.
	return { deployment, window, connection: window.getByRole('treeitem', { name: host, exact: true, expanded: true }) };
}

/** Opens a saved item in another collection than its own. */
async function openIn(window: Page, item: string, collection: string) {
	await window.getByRole('button', { name: 'My Queries', exact: true }).click();
	const card = window.getByRole('gridcell', { name: item });
	await card.hover();
	await card.getByRole('button').click();
	await window.getByRole('menuitem', { name: 'Open in' }).click();
	const dialog = window.getByRole('dialog', { name: 'Select a Namespace' });
	// The database comes first, since the collections on offer are those of the chosen database.
	for (const [label, name] of [
		['Database', 'shop'],
		['Collection', collection],
	] as const) {
		await dialog.getByRole('button', { name: label }).click();
		// The options are looked for in the whole window, as the list need not be inside the
		// dialog.
		await window.getByRole('option', { name, exact: true }).click();
	}
	await dialog.getByRole('button', { name: 'Run Query' }).click();
	await window.getByRole('tab', { name: collection, selected: true }).first().waitFor();
}

test('a saved query and a saved pipeline are opened in another collection', async () => {
	const { window, connection } = await start();
	await connection.click();
	for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();
	const filter = window.getByRole('textbox', { name: 'Filter' });
	await filter.click();
	await filter.getByText('{}').waitFor();
	await window.keyboard.type("status: 'returned'");
	// The query has to run first, because the history from which it is saved lists queries that
	// were run.
	await window.keyboard.press('Enter');
	await window.getByRole('button', { name: 'Open query history' }).click();
	await window.getByTestId('query-history').getByRole('button', { name: 'Favorite Query' }).click();
	await typeIntoField(window, 'Returned');
	await window.keyboard.press('Enter');
	// Waits until the favorite is listed under its name before Escape closes the history.
	await window.getByTestId('query-history').getByRole('button', { name: 'Returned' }).waitFor();
	await window.keyboard.press('Escape');

	await window.getByRole('tab', { name: 'Aggregations' }).click();
	await window.getByRole('button', { name: 'first stage.' }).click();
	await typeIntoField(window, '$limit');
	await window.keyboard.press('Enter');
	await window.getByTestId('save-menu-show-actions').click();
	await window.getByRole('menuitem', { name: 'Save', exact: true }).click();
	await typeIntoField(window, 'The first');
	await window.keyboard.press('Enter');
	await window.getByTestId('pipeline-name').getByText('The first', { exact: true }).waitFor();

	await openIn(window, 'Returned', 'customers');
	// Shows that the filter came along, and not just that the collection was opened.
	await window.getByRole('textbox', { name: 'Filter' }).getByText('returned').waitFor();
	// An empty result is the right one, as no customer has the status of a returned order.
	await window.getByRole('heading', { name: 'No results' }).waitFor(); // it has run
	await openIn(window, 'The first', 'customers');
	await window.getByTestId('pipeline-name').getByText('The first', { exact: true }).waitFor();
});

test('a slow operation is seen and ended', async () => {
	const { deployment, window, connection } = await start();
	const client = new VeltoClient(deployment.connectionString);
	onTestFinished(() => client.close());
	// Has to be set before the query is sent, and has to last longer than all the steps in the
	// window: two minutes are the time in which the operation can be found and ended.
	deployment.disturb('find', { delay: 120_000 });
	// Not awaited yet, because the query fails only once it is ended below. The expectation is
	// attached at once, so the rejection finds a handler whenever it comes.
	const finding = expect(client.db('shop').collection('orders').findOne()).rejects.toThrow('operation was interrupted');

	await connection.hover();
	await connection.getByRole('button').last().click();
	await window.getByRole('menuitem', { name: 'View performance metrics' }).click();
	await window.getByRole('button', { name: 'shop.orders' }).click();
	await window.getByRole('button', { name: 'Kill Op' }).click();
	await window.getByTestId('no-slow-operations').waitFor();
	// The window's empty list isn't enough: the client that sent the query has to learn of the
	// interruption, too.
	await finding;
});
