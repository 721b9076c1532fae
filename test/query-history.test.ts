/*
 * Runs a query, closes the program and starts it again with the same home folder to find the query
 * in the history. Both starts go through openOrders, which ends at the unfiltered collection; the
 * home folder and the deployment are all that they share.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { onTestFinished, test } from 'vitest';
import { startProgram, typeIntoField } from './program';

test('a query is found again after the program was closed', async () => {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	// startProgram leaves a given home in place, so the test removes it. Vitest runs these hooks
	// in reverse order, which stops the programs first.
	onTestFinished(() => rm(home, { recursive: true, force: true }));
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());

	async function openOrders() {
		const program = await startProgram({ args: [deployment.connectionString], home });
		onTestFinished(() => program.stop());
		const window = await program.getWindow();
		await window
			.getByRole('treeitem', { name: new URL(deployment.connectionString).host, exact: true, expanded: true })
			.click();
		for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();
		await window.getByTestId('documents-count-display').getByText('of 5000').waitFor();
		return { program, window, history: window.getByTestId('query-history') };
	}

	const first = await openOrders();
	const filter = first.window.getByRole('textbox', { name: 'Filter' });
	await filter.click();
	// The typed text has no braces of its own, so typing waits until the editor shows the pair.
	await filter.getByText('{}').waitFor();
	await first.window.keyboard.type('number: NumberLong(100003)');
	await first.window.keyboard.press('Enter');
	await first.window.getByTestId('documents-count-display').getByText(/of 1$/).waitFor();
	await first.window.getByRole('button', { name: 'Open query history' }).click();
	await first.history.getByText('100003').waitFor();
	await first.program.stop();

	const { window, history } = await openOrders();
	await window.getByRole('button', { name: 'Open query history' }).click();
	// This window began with all 5000 documents, so the later count of 1 can only come from the
	// query taken from the history.
	await history.getByText('100003').click();
	await window.keyboard.press('Escape');
	await window.getByRole('button', { name: 'Find', exact: true }).click();
	await window.getByTestId('documents-count-display').getByText(/of 1$/).waitFor();
	await window.getByRole('button', { name: 'Open query history' }).click();
	await history.getByRole('button', { name: 'Favorite Query' }).click();
	await typeIntoField(window, 'The fourth');
	await window.keyboard.press('Enter');
	await history.getByRole('button', { name: 'The fourth' }).waitFor();
});
