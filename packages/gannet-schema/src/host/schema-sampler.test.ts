import { Double, Int32 } from '@gannet/bson';
import { remote, serve } from '@gannet/ferrule-ipc';
import { schemaSamplerName } from '@gannet/gannet-schema';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { createTestWindow } from '@gannet/veltodb-data-service/host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createSchemaSampler } from '.';

let deployment: Deployment;
beforeEach(async () => {
	deployment = await startDeployment();
	const documents = Array.from({ length: 250 }, (_, _id) => ({ _id, size: _id % 2 ? new Int32(1) : new Double(1) }));
	await deployment.run('shop', { insert: 'orders', documents });
});
afterEach(() => deployment.close());

async function openSampler() {
	const { page, host, dataServices, connectTo } = createTestWindow();
	serve(page, schemaSamplerName, createSchemaSampler(dataServices));
	const { id } = await connectTo(deployment.connectionString);
	return { id, sampler: remote(host, schemaSamplerName) };
}

test('the schema of a sample tells the types of numbers, and progress on the way', async () => {
	const { id, sampler } = await openSampler();
	const commands = deployment.record();
	const progress: number[] = [];
	const schema = await sampler.sampleSchema(
		id,
		'shop.orders',
		{ query: { _id: { $lt: 220 } }, size: 210 },
		{ maxTimeMS: 5000, onProgress: count => progress.push(count) },
	);
	expect(schema.count).toBe(210);
	expect(progress).toEqual([100, 200]);
	const size = schema.fields.find(({ name }) => name === 'size');
	expect(size?.types.map(({ name }) => name).sort()).toEqual(['Double', 'Int32']);
	expect(size?.types.flatMap(({ values }) => values)).toContainEqual(new Int32(1));
	const { command } = commands.find(({ name }) => name === 'aggregate') ?? {};
	expect(command).toMatchObject({ maxTimeMS: new Int32(5000), $readPreference: { mode: 'secondaryPreferred' } });
});

test('an abort ends the sampling with its reason', async () => {
	const { id, sampler } = await openSampler();
	const controller = new AbortController();
	const stop = () => controller.abort(new Error('enough'));
	const sampling = sampler.sampleSchema(id, 'shop.orders', {}, { signal: controller.signal, onProgress: stop });
	await expect(sampling).rejects.toThrow('enough');
});
