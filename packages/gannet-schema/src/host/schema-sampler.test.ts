/*
 * Tests the schema sampler against a real deployment and through the IPC layer, so that what is
 * checked has been sent from one end to the other. Each test fills a collection through
 * `openSampler`, samples it and reads the result by the id it got. Covered are the schema with its
 * export formats, texts longer than the stored length, and the ways in which sampling or reading
 * fails.
 */
import { type Document, Double, Int32, ObjectId } from '@gannet/bson';
import { remote, serve } from '@gannet/ferrule-ipc';
import { joinSchema, type SchemaFormat, schemaSamplerName } from '@gannet/gannet-schema';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { createTestWindow } from '@gannet/veltodb-data-service/host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createSchemaSampler } from '.';

let deployment: Deployment;
// Each test gets a deployment of its own, so `shop.orders` holds nothing but the documents that
// the test inserts.
beforeEach(async () => {
	deployment = await startDeployment();
});
afterEach(() => deployment.close());

/**
 * The sampler is served on one end of the test window and called from the other. The id of the
 * connection is returned too, because every sampling has to name the data service it reads from.
 */
async function openSampler(documents: Document[]) {
	await deployment.run('shop', { insert: 'orders', documents });
	const { page, host, dataServices, connectTo } = createTestWindow();
	serve(page, schemaSamplerName, createSchemaSampler(dataServices));
	const { id } = await connectTo(deployment.connectionString);
	return { id, sampler: remote(host, schemaSamplerName) };
}

test('the schema of a sample crosses whole, with typed numbers, and without what encryption has added', async () => {
	// Of the 250 documents 220 match the filter and 210 are asked for, so a count of 210 shows
	// that the size was kept to. `size` alternates between two number types, which would look
	// alike as plain numbers.
	const documents = Array.from({ length: 250 }, (_, _id) => ({
		_id,
		size: _id % 2 ? new Int32(1) : new Double(1),
		place: { rooms: [{ beds: [new ObjectId()] }, 'none'], type: 'Point' },
		__safeContent__: [],
	}));
	const { id, sampler } = await openSampler(documents);
	const commands = deployment.record();
	const query = { query: { _id: { $lt: 220 } }, size: 210 };
	const sampled = await sampler.sampleSchema(id, 'shop.orders', query, { maxTimeMS: 5000 });
	// The types are counted per place in the schema, not per document: Int32 stands for `_id` and
	// `size`, String for `type` and the text inside `rooms`. Only `size` varies in type.
	expect(sampled.metadata).toEqual({
		field_types: { Int32: 2, Double: 1, Document: 2, Array: 2, ObjectId: 1, String: 2 },
		geo_data: true,
		optional_field_count: 0,
		schema_depth: 5,
		variable_type_count: 1,
	});
	const { command } = commands.find(({ name }) => name === 'aggregate') ?? {};
	expect(command).toMatchObject({ maxTimeMS: new Int32(5000), $readPreference: { mode: 'secondaryPreferred' } });

	const schema = await joinSchema(await sampler.readSchema(sampled.id));
	expect(schema.count).toBe(210);
	// The fields come sorted by name, unlike in the documents, and the lookups by index below rely
	// on it: 1 is `place`, 2 is `size`.
	expect(schema.fields.map(({ name }) => name)).toEqual(['_id', 'place', 'size']);
	expect(schema.fields[2]?.types.flatMap(({ values }) => values)).toContainEqual(new Int32(1));
	// An array type lists the types of its elements in `types`, a document type lists its members
	// in `fields`. The path here leads from `place` to `rooms`, and from there to `beds`.
	const rooms = schema.fields[1]?.types[0]?.fields?.[0]?.types[0];
	expect(rooms?.types?.map(({ name }) => name).sort()).toEqual(['Document', 'String']);
	const beds = rooms?.types?.find(({ name }) => name === 'Document')?.fields?.[0]?.types[0];
	expect(beds?.types?.[0]?.values).toHaveLength(210);
	expect(beds?.types?.[0]?.values?.[0]).toBeInstanceOf(ObjectId);

	const format = async (format: SchemaFormat) => {
		let text = '';
		// The inner await gets the iterable, the loop then awaits its pieces.
		for await (const piece of await sampler.formatSchema(sampled.id, format)) text += piece;
		return text;
	};
	const rules = await format('veltoDBJSON');
	expect(rules.split('\n').slice(0, 3)).toEqual(['{', '  "$jsonSchema": {', '    "bsonType": "object",']);
	expect(JSON.parse(rules).$jsonSchema.required).toEqual(['_id', 'place', 'size']);
	expect(JSON.parse(await format('standardJSON')).properties.place.type).toBe('object');
	expect(JSON.parse(await format('expandedJSON')).properties.size['x-metadata'].count).toBe(210);
	expect(JSON.parse(await format('legacyJSON'))).toMatchObject({ count: 210, fields: [{ name: '_id' }, {}, {}] });

	await sampler.releaseSchema(sampled.id);
	await expect(sampler.readSchema(sampled.id)).rejects.toThrow('released');
});

test('long texts that begin alike are told apart', async () => {
	const beginning = 'x'.repeat(100);
	// Five texts have 101 characters and are cut at 100; the last has exactly 100 and stays whole.
	// All six are then stored as the same text, so only the counts of 3, 2 and 1 tell them apart.
	const texts = ['a', 'b', 'a', 'a', 'b', ''].map(end => beginning + end);
	const { id, sampler } = await openSampler(texts.map((text, _id) => ({ _id, text })));
	const options = { storedValuesLengthLimit: 100, countTexts: true };
	const sampled = await sampler.sampleSchema(id, 'shop.orders', {}, options);
	const { fields } = await joinSchema(await sampler.readSchema(sampled.id));
	const { values, unique, cutTexts, frequentTexts } = fields[1]?.types[0] ?? {};
	expect([values, unique]).toEqual([Array(6).fill(beginning), 3]);
	expect(frequentTexts).toEqual([
		{ text: beginning, isCut: true, count: 3 },
		{ text: beginning, isCut: true, count: 2 },
		{ text: beginning, isCut: false, count: 1 },
	]);
	// One mark for each of the five cut texts, with two different values: one for the ending `a`,
	// one for `b`.
	const marks = Object.values(cutTexts ?? {});
	expect([marks.length, new Set(marks).size]).toEqual([5, 2]);
	// Parsing each piece by itself works because this text is far shorter than one piece.
	for await (const text of await sampler.formatSchema(sampled.id, 'legacyJSON')) {
		expect(JSON.parse(text).fields[1].types[0]).toMatchObject({ unique: 3, values });
		expect(text).not.toMatch(/cutTexts|frequentTexts/);
	}
});

test('an abort ends the sampling with its reason, and too many fields are refused', async () => {
	const wide = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`field${index}`, index]));
	const { id, sampler } = await openSampler([wide, wide, wide]);
	const controller = new AbortController();
	const sampling = sampler.sampleSchema(id, 'shop.orders', {}, { signal: controller.signal });
	// Aborted without awaiting the call first, so the sampling can't have delivered its result
	// yet.
	controller.abort(new Error('enough'));
	await expect(sampling).rejects.toThrow('enough');
	// `toAnalysisError` recognises this failure by the beginning of its message, so a change of
	// wording there would turn `highComplexity` into `general`.
	await expect(sampler.sampleSchema(id, 'shop.orders', {}, { distinctFieldsAbortThreshold: 20 })).rejects.toThrow(
		'Schema analysis aborted: Fields count above 20',
	);
});
