/*
 * Makes a diagram of the shop database, draws a relationship by hand, undoes and redoes it, then
 * restarts the program and looks for the same diagram. After that it exports the diagram in three
 * formats and imports one of them again. Both runs of the program share one temporary home, which
 * carries the diagram over the restart and receives the downloads.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('a diagram of live collections is edited, found again after a restart, and goes out in three forms', async () => {
	const deployment = await startDemoDeployment();
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	// Registered before the programs' hooks and therefore run after them, when no program should
	// need the home any more. The retries help where files are still held for a moment.
	onTestFinished(async () => {
		await deployment.close();
		rmSync(home, { recursive: true, force: true, maxRetries: 9 });
	});
	async function start() {
		const program = await startProgram({ home, args: ['--enableDataModeling', deployment.connectionString] });
		// The first program is also stopped in the middle of the test, so `stop` has to bear a
		// second call.
		onTestFinished(() => program.stop());
		const window = await program.getWindow();
		const button = (name: string) => window.getByRole('button', { name, exact: true });
		const choose = async (field: string, option: string) => {
			await window.getByRole('combobox', { name: field }).click();
			await window.getByRole('option', { name: option }).first().click();
		};
		const edge = window.getByRole('group', { name: 'Relationship from shop.orders to shop.customers' });
		await button('Data Modeling').click();
		return { program, window, button, choose, edge };
	}

	const first = await start();
	await first.button('Generate diagram').click();
	await first.window.getByLabel('New data model name').fill('Shop');
	await first.window.keyboard.press('Enter');
	await first.choose('Select connection', new URL(deployment.connectionString).host);
	await first.button('Next').click();
	await first.choose('Select database', 'shop');
	await first.button('Next').click();
	await first.button('Generate').click();
	await first.window.getByRole('group', { name: 'orders', exact: true }).click();
	await first.button('Add relationship manually').click();
	await first.choose('Local field', 'customer');
	await first.choose('Foreign collection', 'customers');
	// Each wait confirms one state of the diagram before the next button is pressed. Otherwise
	// Undo could come before there is anything to undo.
	await first.edge.waitFor();
	await first.button('Undo').click();
	await first.edge.waitFor({ state: 'detached' });
	await first.button('Redo').click();
	await first.edge.waitFor();
	// Nothing was saved by hand up to here, so what the second run finds was stored by the program
	// itself.
	await first.program.stop();

	const { window, button, edge } = await start();
	await window.getByRole('gridcell', { name: 'Shop' }).click();
	await edge.waitFor();
	const download = async (format: string, file: string) => {
		await button('Export').click();
		await window.getByTestId('export-diagram-modal').getByText(format, { exact: true }).click();
		await window.getByTestId('export-diagram-modal').getByRole('button', { name: 'Export', exact: true }).click();
		const path = join(home, 'Downloads', file);
		await expect.poll(() => existsSync(path)).toBe(true);
		// The dialog has to be gone before the next export, which clicks a button behind it and
		// looks for the same dialog.
		await window.getByTestId('export-diagram-modal').waitFor({ state: 'detached' });
		return path;
	};
	const model = JSON.parse(readFileSync(await download('JSON', 'Shop.json'), 'utf8'));
	expect(Object.keys(model.collections)).toEqual(
		['customers', 'open_orders', 'orders', 'products'].map(n => `shop.${n}`),
	);
	// The first side of the relationship has the local field, the second the collection it points
	// to.
	expect(model.relationships).toMatchObject([{ relationship: [{ fields: ['customer'] }, { ns: 'shop.customers' }] }]);
	expect(
		readFileSync(await download('PNG', 'Shop.png'))
			.subarray(1, 4)
			.toString(),
	).toBe('PNG');
	// Kept as a path, since the same file is imported below.
	const file = await download('Diagram File', 'Shop.vdm');

	await button('Data Modeling').click();
	// Starts listening before the click, or the file chooser could open with nobody waiting for
	// it.
	const [chooser] = await Promise.all([window.waitForEvent('filechooser'), button('Import Diagram').click()]);
	await chooser.setFiles(file);
	// The name Shop is taken by the diagram that still exists, so the imported one gets a number.
	await window.getByRole('tab', { name: 'Shop (1)' }).waitFor();
	await edge.waitFor();
}, 120_000);
