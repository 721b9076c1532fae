/*
 * Takes one filter from a plan that examines 5000 documents to a plan that uses an index. The
 * filter on two fields is typed and explained, the plan's insight leads to the dialog that creates
 * an index, and once the index is ready the same filter is explained again. The steps share one
 * window and each starts from what the one before has left there, so their order matters.
 */
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('a slow query is explained, gets the index that it lacks, and uses it', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	await window
		.getByRole('treeitem', { name: new URL(deployment.connectionString).host, exact: true, expanded: true })
		.click();
	for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();

	const filter = window.getByRole('textbox', { name: 'Filter' });
	await filter.click();
	// Typing has to wait for the braces: the text below brings none of its own and belongs between
	// them.
	await filter.getByText('{}').waitFor();
	await window.keyboard.type("status: 'returned', 'shipping.method': 'courier'");
	await window.getByRole('button', { name: 'Explain query' }).click();
	const summary = window.getByTestId('explain-plan-summary');
	await summary.getByText('5000 documents examined').waitFor();
	await summary.getByRole('button', { name: 'Insight' }).click();
	await window.getByRole('button', { name: 'Create index' }).click();

	const dialog = window.getByRole('dialog', { name: 'Create Index' });
	await dialog.waitFor();
	for (const [place, name] of ['status', 'shipping.method'].entries()) {
		// The dialog starts with one line, so a new one is added for place 1 but not for place 0.
		// The order of the fields also makes the index's name that is looked up below:
		// status_1_shipping.method_1.
		if (place > 0) await dialog.getByRole('button', { name: 'Add' }).last().click();
		const line = dialog.getByTestId('index-field').nth(place);
		await line.getByRole('combobox', { name: 'Index fields' }).locator('input').fill(name);
		await window.keyboard.press('Enter');
		await line.getByRole('button', { name: 'Type' }).click();
		const ascending = window.getByRole('option', { name: '1 (asc)' });
		await ascending.click();
		await ascending.waitFor({ state: 'detached' }); // or the next line's list would stand beside it for a moment
	}
	await dialog.getByRole('button', { name: 'Options' }).click();
	await dialog.getByRole('button', { name: 'Create Index' }).click();
	const row = window.getByRole('row', { name: 'status_1_shipping.method_1' });
	await row.getByText('Ready').waitFor();
	await row.getByRole('button', { name: 'Expand row' }).click();

	await window.getByRole('tab', { name: 'Documents' }).click();
	// The filter typed above is still in the query bar, so this explains the same query.
	await window.getByRole('button', { name: 'Explain query' }).click();
	await summary.getByText('Query used the following index:').waitFor();
	// Reading the texts doesn't wait for them, so the line above does. The comparison covers the
	// order of the keys too.
	expect(await window.getByTestId('explain-index-keys').getByRole('listitem').allTextContents()).toEqual([
		'status',
		'shipping.method',
	]);
	await window.getByTestId('explain-stage').getByText('status_1_shipping.method_1').waitFor();
});
