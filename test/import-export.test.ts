/*
 * Takes one set of documents on a round trip through the window: from a CSV file into a
 * collection, out of it as canonical Extended JSON, and from that file into a second collection.
 * After each import the database is read directly, so what is stored is checked beside what the
 * window reports. The second half needs the first, as it imports the file written there and
 * compares with the documents read there.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { chooseFile, startProgram } from './program';

test('a CSV file becomes a collection, which an export and an import copy', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	// Clean-ups run in reverse order: the program stops, then the deployment closes, then the
	// folder goes.
	onTestFinished(() => rmSync(folder, { recursive: true }));
	const deployment = await startDeployment();
	onTestFinished(() => deployment.close());
	for (const create of ['releases', 'copies']) await deployment.run('debian', { create });
	// Only the first batch is looked at, so its size has to exceed the number of documents, here
	// 1000 against 22.
	const read = async (find: string) => (await deployment.run('debian', { find, batchSize: 1000 })).cursor.firstBatch;
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();

	const openCollection = async (name: string) => {
		const connection = { name: new URL(deployment.connectionString).host, exact: true, expanded: true };
		await window.getByRole('treeitem', connection).click();
		for (const card of ['debian', name]) await window.getByRole('gridcell', { name: card, exact: true }).click();
	};
	const importFile = async (path: string) => {
		await window.getByRole('button', { name: 'Import data' }).click();
		await chooseFile(window, path);
		return window.getByRole('dialog', { name: 'Import' });
	};

	await openCollection('releases');
	const dialog = await importFile(resolve('test/files/debian-releases.csv'));
	// The type is read once, without retries, so the preview has to hold its rows by then.
	await dialog.getByText('Lenny', { exact: true }).waitFor();
	expect(await dialog.getByTestId('import-preview-field-type-select-menu-version').textContent()).toBe('Number');
	// Space clears the checkbox, which is why the keys expected below have no "series".
	await dialog.getByRole('checkbox', { name: 'series values will be imported' }).press('Space');
	await dialog.getByRole('button', { name: 'Import' }).click();
	await window.getByText('22 documents imported.').waitFor();
	await window.getByTestId('documents-count-display').getByText('1 – 22 of 22').waitFor();
	const releases = await read('releases');
	expect(releases[0]).toMatchObject({ version: 1.1, codename: 'Buzz', eol: new Date('1997-06-05') });
	expect(Object.keys(releases[0])).toEqual(['_id', 'version', 'codename', 'created', 'release', 'eol']);

	await window.getByRole('button', { name: 'Export Data' }).click();
	await window.getByRole('menuitem', { name: 'Export the full collection' }).click();
	const exporting = window.getByRole('dialog', { name: 'Export' });
	await exporting.getByRole('button', { name: 'Advanced JSON Format' }).click();
	await exporting.getByText('Canonical Extended JSON').click();
	await exporting.getByRole('button', { name: 'Export…' }).click();
	const file = join(folder, 'releases.json');
	await window.getByRole('textbox', { name: 'File name' }).fill(file);
	await window.keyboard.press('Enter');
	await window.getByText('22 documents written.').waitFor();
	expect(readFileSync(file, 'utf8')).toMatch(/^\[{\n {2}"_id": {\n {4}"\$oid"/);

	await openCollection('copies');
	await (await importFile(file)).getByRole('button', { name: 'Import' }).click();
	await window.getByTestId('documents-count-display').getByText('1 – 22 of 22').waitFor();
	// The comparison covers ids, dates, numbers and the order of the documents.
	expect(await read('copies')).toEqual(releases);
});
