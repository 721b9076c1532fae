import type { Benchmark } from '@gannet/gannet-bench';
import { startDeployment } from '@gannet/test-deployment/host';
import { startProgram } from './program';

const collectionCount = 200;

const createDocument = (index: number) => ({
	number: index,
	name: `name ${index % 50}`,
	address: { street: `street ${index}`, city: `city ${index % 9}`, place: { type: 'Point', coordinates: [index, 1] } },
	lines: [{ sku: `sku ${index}`, price: index / 3, tags: ['a', 'b'] }],
	...Object.fromEntries(Array.from({ length: 12 }, (_, field) => [`field${field}`, index % (field + 2)])),
});

/** Milliseconds from the click until the new diagram can be seen. */
async function generate(): Promise<number> {
	const deployment = await startDeployment();
	const documents = Array.from({ length: 300 }, (_, index) => createDocument(index));
	for (let index = 0; index < collectionCount; index++) {
		await deployment.run('large', { insert: `collection${String(index).padStart(3, '0')}`, documents });
	}
	const program = await startProgram({ args: ['--enableDataModeling', deployment.connectionString] });
	try {
		const window = await program.getWindow();
		const button = (name: string) => window.getByRole('button', { name, exact: true });
		const choose = async (field: string, option: string) => {
			await window.getByRole('combobox', { name: field }).click();
			await window.getByRole('option', { name: option }).first().click();
			await button('Next').click();
		};
		await button('Data Modeling').click();
		await button('Generate diagram').click();
		await window.getByLabel('New data model name').fill('Large');
		await window.keyboard.press('Enter');
		await choose('Select connection', new URL(deployment.connectionString).host);
		await choose('Select database', 'large');
		await window.getByText(`${collectionCount}/${collectionCount}`).waitFor();
		const start = performance.now();
		await button('Generate').click();
		await window.getByRole('group', { name: 'collection000' }).waitFor({ timeout: 100_000 });
		return performance.now() - start;
	} finally {
		await program.stop();
		await deployment.close();
	}
}

export default [
	{
		name: 'data modeling: a diagram of 200 collections is made',
		against: '20 s',
		aim: 1,
		run: async () => ({ ours: await generate(), beside: 20_000 }),
	},
] satisfies Benchmark[];
