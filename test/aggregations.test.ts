/*
 * Drives the whole program through its window with Playwright against a demo deployment, and
 * checks what the window shows against counts from a separate database client. The helpers build
 * on each other: a deployment is started, a collection is opened in a new program, and its
 * aggregations tab is chosen. Each helper registers its own cleanup, which Vitest runs in reverse
 * order, so programs and clients are gone before the deployment closes.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { VeltoClient } from '@gannet/driver/host';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram, typeIntoField } from './program';

async function startDeployment() {
	const deployment = await startDemoDeployment();
	// Registered right after the start, so that the deployment is closed even if the client below
	// can't connect.
	onTestFinished(() => deployment.close());
	const client = await new VeltoClient(deployment.connectionString).connect();
	onTestFinished(() => client.close());
	return { connectionString: deployment.connectionString, shop: client.db('shop') };
}

async function openCollection(connectionString: string, collection: string, home?: string) {
	const program = await startProgram({ args: [connectionString], home });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	// Requiring the expanded state makes the click wait until the tree shows the connection as
	// open.
	await window.getByRole('treeitem', { name: new URL(connectionString).host, exact: true, expanded: true }).click();
	// The order matters: the cell of the collection appears only after its database was chosen.
	for (const name of ['shop', collection]) await window.getByRole('gridcell', { name, exact: true }).click();
	return { window, program };
}

async function openAggregations(connectionString: string, home?: string) {
	const opened = await openCollection(connectionString, 'orders', home);
	await opened.window.getByRole('tab', { name: 'Aggregations' }).click();
	return opened;
}

/** Chooses the operator of the stage that was added last, and writes its body. */
async function writeStage(window: Page, operator: string, body: string) {
	const editor = window.getByTestId('stage-card').last().locator('.cm-content');
	await typeIntoField(window, operator);
	await window.keyboard.press('Enter');
	// Enter moves the focus to the editor of the body, but not at once. Without this wait, the
	// selection and the text could land in the field of the operator.
	await editor.and(window.locator(':focus')).waitFor();
	// Selects what the editor already holds, so that the body replaces it instead of being added
	// to it.
	await window.keyboard.press('Control+A');
	// Inserted in one piece and without key events, so the editor can't react to single brackets,
	// for instance by closing them a second time.
	await window.keyboard.insertText(body);
}

test('a pipeline is built by stages and as text, reordered by keyboard, run in pages and written with $merge', async () => {
	const { connectionString, shop } = await startDeployment();
	const { window } = await openAggregations(connectionString);
	// Counts from 0 by position, not by stage: after the reordering, preview(1) belongs to
	// $project.
	const preview = (stage: number) => window.getByTestId('stage-preview').nth(stage);
	const summary = window.getByTestId('pipeline-summary').getByRole('listitem');

	await window.getByRole('button', { name: 'first stage.' }).click();
	await writeStage(window, '$project', '{ status: 1, reason: 1 }');
	await window.getByRole('button', { name: 'Add stage' }).last().click();
	await writeStage(window, '$match', "{ status: 'returned', number: { $lt: 100300 } }");
	// The number is gone by then.
	await preview(0).getByText('Sample of 10 documents').waitFor();
	// $project keeps only _id, status and reason, so a $match on number finds nothing. This empty
	// preview is what the reordering has to change.
	await preview(1).getByText('No Preview Documents').waitFor();
	// The focused button is the handle: Space lifts the stage, the arrow moves it, and Space drops
	// it.
	await window.getByRole('button', { name: 'Stage 2' }).focus();
	for (const [key, announcement] of [
		['Space', 'The stage is at position 2 of 2.'],
		['ArrowUp', 'The stage is at position 1 of 2.'],
		['Space', 'The stage was dropped at position 1 of 2.'],
	] as const) {
		await window.keyboard.press(key);
		// Waits for "attached" because an announcement meant for screen readers need not be
		// visible. Each one has to come before the next key is pressed.
		await window.getByText(announcement).waitFor({ state: 'attached' });
	}
	await expect.poll(() => summary.allTextContents()).toEqual(['$match', '$project']);
	await preview(1).getByText('"returned"').first().waitFor();

	// Repeats the $match of the window in the client, which gives an independent count for
	// everything below.
	const filter = { status: 'returned', number: { $lt: 100_300 } };
	const count = await shop.collection('orders').countDocuments(filter);
	// With 20 results or fewer there would be no second page, and the loop below would prove
	// little.
	expect(count).toBeGreaterThan(20);
	await window.getByRole('button', { name: 'Run aggregation' }).click();
	const range = window.getByTestId('aggregation-results-range');
	await window.getByRole('button', { name: 'count results' }).click();
	await window.getByText(`of ${count}`, { exact: true }).waitFor();
	// Begins at the second page. With a count of 45 the ranges are 21 – 40 and 41 – 45; shown then
	// becomes 80, which isn't below 65, and the loop ends on the last page.
	for (let shown = 40; shown < count + 20; shown += 20) {
		await window.getByRole('button', { name: 'Next page' }).click();
		await expect.poll(() => range.textContent()).toBe(`Showing ${shown - 19} – ${Math.min(shown, count)}`);
	}
	await window.getByRole('button', { name: 'Next page', disabled: true }).waitFor();

	await window.getByRole('button', { name: 'Edit' }).click();
	await window.getByRole('tab', { name: 'Text' }).click();
	await window.getByTestId('text-builder').locator('.cm-content').click();
	await window.keyboard.press('Control+End');
	// Removes the closing bracket of the pipeline; the inserted text brings a new one after the
	// added stage.
	await window.keyboard.press('Backspace');
	await window.keyboard.insertText(", { $merge: 'returns' }]");
	await window.getByText('The $merge operator will cause').waitFor();
	// Writing the stage and having it previewed must not run it: the target is still empty before
	// the user agrees.
	expect(await shop.collection('returns').countDocuments({})).toBe(0);
	await window.getByRole('button', { name: 'Run aggregation' }).click();
	const question = window.getByRole('dialog', { name: 'A write operation will occur' });
	await question.getByText('altering "shop.returns"').waitFor();
	await question.getByRole('button', { name: 'Yes, run pipeline' }).click();
	await window.getByRole('button', { name: 'Go to collection' }).click();
	// The documents tab shows 25 at a time, unlike the 20 of the results above.
	await window.getByTestId('documents-count-display').getByText(`1 – 25 of ${count}`).waitFor();
	// Filters by status alone, since $project has taken the number out of the documents that were
	// written.
	expect(await shop.collection('returns').countDocuments({ status: 'returned' })).toBe(count);
});

test('a pipeline from the wizard outlives the program and becomes a view', async () => {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	// Registered before any program starts, so it runs after they have stopped. The retries cover
	// files that are still being written or held for a moment.
	onTestFinished(() => rm(home, { recursive: true, maxRetries: 9, retryDelay: 100 }));
	const { connectionString, shop } = await startDeployment();
	const first = await openAggregations(connectionString, home);
	await first.window.getByRole('button', { name: 'Toggle Stage Wizard' }).click();
	await first.window.getByText('Find all the documents that match one or more conditions').click();
	const form = first.window.getByTestId('wizard-card');
	// Typing narrows the list of fields, and Enter takes the match.
	await form.getByRole('combobox', { name: 'Select a field' }).locator('input').fill('status');
	await first.window.keyboard.press('Enter');
	await form.getByRole('textbox', { name: 'Expected value' }).fill('returned');
	// A look at the documents doesn't empty the form.
	for (const name of ['Documents', 'Aggregations']) await first.window.getByRole('tab', { name }).click();
	await form.getByRole('button', { name: 'Apply' }).click();
	await first.window.getByTestId('save-menu-show-actions').click();
	await first.window.getByRole('menuitem', { name: 'Save', exact: true }).click();
	await typeIntoField(first.window, 'Returned');
	await first.window.keyboard.press('Enter');
	await first.window.getByTestId('pipeline-name').getByText('Returned', { exact: true }).waitFor();
	// The second start has to find the pipeline in the home folder, not in a process that still
	// runs. The cleanup calls stop once more later, so stop has to bear a second call.
	await first.program.stop();

	const { window } = await openAggregations(connectionString, home);
	await window.getByRole('button', { name: 'Open saved pipelines' }).click();
	await window.getByRole('button', { name: 'Open Returned' }).click();
	await window.getByTestId('stage-preview').getByText('"returned"').first().waitFor();
	await window.getByTestId('save-menu-show-actions').click();
	await window.getByRole('menuitem', { name: 'Create view' }).click();
	await window.getByRole('dialog', { name: 'Create a View' }).getByRole('textbox').fill('returns');
	await window.keyboard.press('Enter');
	await window.getByText('READ-ONLY').waitFor();
	const count = await shop.collection('orders').countDocuments({ status: 'returned' });
	// Counting through the view runs its pipeline, so equal numbers show that the $match was saved
	// with it.
	expect(await shop.collection('returns').countDocuments({})).toBe(count);
});

test('a view is changed twice and duplicated', async () => {
	const { connectionString, shop } = await startDeployment();
	// Made by the client, so that this test depends on the editing of views and not on their
	// creation.
	await shop.createCollection('returns', { viewOn: 'orders', pipeline: [{ $match: { status: 'returned' } }] });
	const { window } = await openCollection(connectionString, 'returns');
	// The second change begins with the first one.
	for (const [index, stage] of ['{ number: { $lt: 100300 } }', '{ number: { $gte: 100100 } }'].entries()) {
		await window.getByRole('button', { name: 'Edit Pipeline' }).click();
		// In round 0 this is the stage the view was created with; in round 1 it is the stage that
		// round 0 added, which shows that the first update was stored and loaded again.
		await window.getByTestId('stage-card').nth(index).waitFor();
		await window.getByRole('button', { name: 'Add stage' }).last().click();
		await writeStage(window, '$match', stage);
		await window.getByRole('button', { name: 'Update view' }).click();
		// The label is back once the editor has given way to the view; only then can the next
		// round press "Edit Pipeline".
		await window.getByText('READ-ONLY').waitFor();
	}
	// The three stages together: returned orders with 100100 ≤ number < 100300.
	const count = await shop
		.collection('orders')
		.countDocuments({ status: 'returned', number: { $gte: 100_100, $lt: 100_300 } });
	await window.getByTestId('documents-count-display').getByText(`of ${count}`).waitFor();

	await window.getByRole('treeitem', { name: 'returns' }).click({ button: 'right' });
	await window.getByRole('menuitem', { name: 'Duplicate view' }).click();
	await window.getByRole('dialog', { name: 'Duplicate View' }).getByRole('textbox').fill('copy');
	await window.keyboard.press('Enter');
	await window.getByRole('tab', { name: 'copy', selected: true }).waitFor();
	await window.getByTestId('documents-count-display').getByText(`of ${count}`).waitFor();
	// Asks the server as well, since the window could show the count of the view that was copied.
	expect(await shop.collection('copy').countDocuments({})).toBe(count);
});
