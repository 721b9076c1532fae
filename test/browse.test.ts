/*
 * Walks down from a connection through its database to a collection, opens a view in a second tab,
 * returns to the first and ends with a search of the page. Locators look things up anew at each
 * use, so `card`, `tabs` and `breadcrumbs` mean whatever the window shows at that moment. The
 * steps build on each other: the tab titles expected later come from the cards clicked before.
 */
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('the user finds collections through their databases, in two tabs', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({ args: [deployment.connectionString] });
	// Hooks of a finished test run in reverse order, so the program stops before its deployment
	// closes.
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const card = (name: string) => window.getByRole('gridcell', { name, exact: true });
	const tabs = window.getByRole('tablist', { name: 'Workspace Tabs' }).getByRole('tab');

	const connection = new URL(deployment.connectionString).host;
	await window.getByRole('treeitem', { name: connection, exact: true, expanded: true }).click();
	await card('shop').getByText('Collections:').waitFor();
	await card('shop').click();
	await card('orders').click();
	const breadcrumbs = window.getByTestId('breadcrumbs');
	await breadcrumbs.getByText('orders').waitFor();
	// The parents are buttons and the collection itself is not, so the list ends with the
	// database.
	expect(await breadcrumbs.getByRole('button').allTextContents()).toEqual([connection, 'shop']);

	await window.getByRole('button', { name: 'Create new tab' }).click();
	await window.mouse.move(800, 600); // or the new tab, now below the pointer, explains itself over the breadcrumbs
	await breadcrumbs.getByRole('button', { name: 'shop' }).click();
	await card('open_orders').getByText('View on:').waitFor();
	await card('open_orders').click();
	await window.getByText('READ-ONLY').waitFor();
	await window.getByRole('menuitem', { name: 'Collection' }).click();
	expect(await window.getByRole('menu').getByRole('menuitem').allTextContents()).toEqual([
		'Share Schema as JSON (Legacy)Alt+Ctrl+S',
		'Export Collection',
	]);
	await window.keyboard.press('Escape');
	expect(await tabs.allTextContents()).toEqual(['orders', 'open_orders']);
	await tabs.first().click();
	// Once the sign of the view is gone, the breadcrumbs are those of the first tab again.
	await window.getByText('READ-ONLY').waitFor({ state: 'detached' });
	await window.mouse.move(800, 600);
	await breadcrumbs.getByRole('button', { name: 'shop' }).click();
	await window.getByRole('menuitem', { name: 'Collection' }).waitFor({ state: 'detached' });

	await window.keyboard.press('Control+f');
	const find = window.getByTestId('find-in-page');
	const search = async (text: string) => {
		await find.getByRole('textbox').fill(text);
		await window.keyboard.press('Enter');
	};
	await search('nowhere');
	await find.getByText('No results').waitFor();
	await search('open_orders');
	// The highlight holds ranges, and a range turned into a string is the text it covers.
	await expect
		.poll(() => window.evaluate("String([...CSS.highlights.get('found-text-current')][0])"))
		.toBe('open_orders');
});
