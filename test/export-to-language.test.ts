/*
 * Opens a collection, exports a typed filter as code in one language after another, and then
 * exports a pipeline from another tab. Both exports show their code in an element with the same
 * test id, so one locator serves for both. The language picked last for the query is the one that
 * the pipeline is expected in.
 */
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('the user takes a query and a pipeline along as code', async () => {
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
	await filter.getByText('{}').waitFor();
	await window.keyboard.type("status: 'open'");
	await window.getByRole('button', { name: 'Open export to language' }).click();
	const output = window.getByTestId('export-to-language-output');
	// The braces come from the editor; what was typed is just the pair inside them.
	await output.getByText("{'status': 'open'}").waitFor();
	await window.getByText('Include Import Statements').click();
	await window.getByText('Include Driver Syntax').click();
	await output.getByText(`VeltoClient('veltodb://${new URL(deployment.connectionString).host}`).waitFor();
	// Each line belongs to one language, so finding it proves that the output has changed. The
	// order counts as well: PHP has to stay last, because the pipeline at the end is expected in
	// PHP.
	const programs = {
		Java: 'public class Main {',
		Node: "import { VeltoClient } from 'veltodb';",
		'C#': 'static void Main()',
		Ruby: 'result.each { |document| p document }',
		Go: 'func main() {',
		Rust: 'use veltodb::{VeltoClient, bson};',
		PHP: "require 'vendor/autoload.php';",
	};
	for (const [language, line] of Object.entries(programs)) {
		await window.getByRole('button', { name: 'Language Picker' }).last().click();
		await window.getByRole('option', { name: language, exact: true }).click();
		await output.getByText(line).waitFor();
	}
	await window.getByTestId('close-button').click();

	await window.getByRole('tab', { name: 'Aggregations' }).click();
	await window.getByRole('button', { name: 'Export to language' }).click();
	await window.getByRole('dialog', { name: 'Export Pipeline To Language' }).waitFor();
	// No stage was added, hence the empty list; no language is picked in this dialog either.
	await output.getByText('$pipeline = [];').waitFor();
});
