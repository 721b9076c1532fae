import { VeltoClient } from '@gannet/driver/host';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

test('a histogram finds documents, and rules made from a sample keep others out', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const client = await new VeltoClient(deployment.connectionString).connect();
	onTestFinished(() => client.close());
	const requests = client.db('monitoring').collection('requests');
	const program = await startProgram({ args: [deployment.connectionString] });
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const { host } = new URL(deployment.connectionString);
	const openSubtab = (name: string) =>
		window.getByRole('tablist', { name: 'Collection Tabs' }).getByRole('tab', { name }).click();
	await window.getByRole('treeitem', { name: host, exact: true, expanded: true }).click();
	for (const name of ['monitoring', 'requests']) await window.getByRole('gridcell', { name, exact: true }).click();

	await openSubtab('Schema');
	await window.getByRole('button', { name: 'Analyze schema' }).click();
	await window.getByText('sample of 1000 documents').waitFor();
	const chart = window.getByRole('listbox', { name: 'Values of milliseconds' });
	await chart.getByRole('option', { name: '< 100' }).hover();
	await window.mouse.down();
	await chart.getByRole('option', { name: '150-200' }).hover();
	await window.mouse.up();
	const filter = window.getByRole('textbox', { name: 'Filter' });
	await expect.poll(() => filter.textContent()).toBe('{ milliseconds: { $lt: 200 } }');

	await openSubtab('Documents');
	await window.getByRole('button', { name: 'Find' }).click();
	const count = await requests.countDocuments({ milliseconds: { $lt: 200 } });
	expect(count).toBeGreaterThan(10_000);
	await window.getByText(`of ${count}`).first().waitFor();
	await openSubtab('Schema');
	await window.getByText('The schema content is outdated').waitFor();

	await openSubtab('Validation');
	await window.getByRole('button', { name: 'Generate rules' }).click();
	await window.getByText('Rules generated. Please review before applying.').waitFor();
	await window.getByRole('button', { name: 'Preview documents' }).click();
	await window.getByTestId('matching-documents').getByTestId('document-preview').waitFor();
	await window.getByTestId('notmatching-documents').getByText('No Preview Documents').waitFor();
	await window.getByRole('button', { name: 'Apply' }).click();
	await window.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click();
	await window.getByText('New validation rules applied').waitFor();
	await window.getByRole('button', { name: 'Edit rules' }).waitFor();
	const { _id, ...document } = (await requests.findOne({}, { promoteValues: false })) ?? {};
	await requests.insertOne({ ...document });
	await expect(requests.insertOne({ ...document, status: 'fine' })).rejects.toThrow('Document failed validation');
});
