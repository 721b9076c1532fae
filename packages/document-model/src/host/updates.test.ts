/*
 * Checks the updates that a Document generates against a running server. One test makes random
 * edits and compares what the server stores with what the document shows; the other changes the
 * stored document after it was read and expects the query to find nothing. Both take the path from
 * stored fields through edits to a query and an update, and share one deployment and client,
 * opened before the tests and closed after them.
 */
import { Double, deserialize, Int32, Long, ObjectId, type Document as PlainDocument, serialize } from '@gannet/bson';
import { randomNumbers } from '@gannet/bson/test';
import { VeltoClient } from '@gannet/driver/host';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Document, type Element } from '../index';

let deployment: Deployment;
let client: VeltoClient;
beforeAll(async () => {
	deployment = await startDeployment();
	// Numbers come back as Int32, Double and Long instead of plain numbers, so a changed number
	// type shows in the comparison.
	client = await new VeltoClient(deployment.connectionString, { promoteValues: false }).connect();
});
afterAll(async () => {
	await client.close();
	await deployment.close();
});

/**
 * A seed gives the same sequence of draws again, so a failing case can be repeated. Only the
 * ObjectIds differ from run to run.
 */
function createRandomValues(seed: number, names: string[]) {
	const random = randomNumbers(seed);
	const pick = <Item>(items: readonly Item[]) => items[random(items.length)];
	const name = () => pick(names);
	const leaf = () =>
		pick([
			new Int32(random(9)),
			new Double(random(9)),
			new Long(random(9)),
			'text',
			null,
			true,
			new Date(random(9)),
			new ObjectId(),
		]);
	// A name may be drawn twice. The later value then wins, and the record has fewer fields than
	// were drawn.
	const record = (depth = 0): PlainDocument =>
		Object.fromEntries(Array.from({ length: random(5) }, () => [name(), value(depth + 1)]));
	const value = (depth = 0): unknown => {
		// Below depth 3 half of the kinds are leaves; from there on all are, which ends the
		// nesting.
		const kind = random(depth > 2 ? 3 : 6);
		return kind < 3 ? leaf() : kind === 3 ? Array.from({ length: random(5) }, () => value(depth + 1)) : record(depth);
	};
	return { random, pick, name, leaf, record, value };
}

type RandomValues = ReturnType<typeof createRandomValues>;

const allElements = (parent: Document | Element): Element[] =>
	[...(parent.elements ?? [])].flatMap(element => [element, ...allElements(element)]);

function editAtRandom(document: Document, { random, pick, name, leaf, value }: RandomValues) {
	for (let count = 1 + random(6); count > 0; count--) {
		// The elements are collected anew for each edit, as the one before may have added, removed
		// or replaced some.
		const element = pick(allElements(document).filter(element => element.isKeyEditable()));
		if (!element) return;
		// Items of a list have a position instead of a name and are left alone.
		const rename = (element?: Element) => typeof element?.currentKey === 'string' && element.rename(name());
		// These are functions so that only the picked edit runs and draws values.
		const edits = [
			() => element.edit(leaf()),
			() => element.edit(value()),
			() => element.changeType(pick(['Object', 'Array', 'String'])),
			() => rename(element),
			() => rename(element),
			() => element.remove(),
			() => element.revert(),
			() => element.cancel(),
			() => element.parent?.insertAfter(element, name(), value()),
			() => rename(element.insertSiblingPlaceholder()),
			() => element.elements && element.insertEnd(name(), value()),
		];
		pick(edits)();
	}
}

test.each([
	['usual names', ['a', 'b', 'c', 'd', '0', '1']],
	['names that need expressions', ['a', 'b', 'a.b', '$a', '', '__proto__']],
])('after any edits of fields with %s the update makes what the editor shows', async (_, names) => {
	const collection = client.db('test').collection('edited');
	for (let seed = 0; seed < 1000; seed++) {
		const values = createRandomValues(seed, names);
		const original = { _id: new ObjectId(), ...values.record() };
		await collection.insertOne(original);
		const document = new Document(original);
		editAtRandom(document, values);

		const { query, updateDoc } = document.generateUpdateUnlessChangedInBackgroundQuery();
		const expected = deserialize(serialize(document.generateObject()), { promoteValues: false });
		// An update may be an object or a pipeline, and the number of keys tells for both whether
		// it is empty.
		const updated =
			Object.keys(updateDoc).length === 0
				? original
				: await collection.findOneAndUpdate(query, updateDoc, { returnDocument: 'after' });
		expect(updated, `seed ${seed}: ${JSON.stringify({ original, query, updateDoc })}`).toEqual(expected);
	}
});

/**
 * The prices are equal on purpose: once the first item is gone, position 0 still holds a price of
 * 10, and only the name shows that it is another item.
 */
const items = [
	{ price: 10, name: 'a' },
	{ price: 10, name: 'b' },
];

test.each<[string, PlainDocument, (document: Document) => unknown, PlainDocument]>([
	[
		'an item that has moved',
		{ items },
		document => document.getChild(['items', 0, 'price'])?.edit(new Int32(12)),
		{ $pop: { items: -1 } },
	],
	[
		'an item that has moved, by a new field',
		{ items },
		document => document.getChild(['items', 0])?.insertEnd('sale', true),
		{ $pop: { items: -1 } },
	],
	[
		'a record that is gone',
		{ place: { city: 'Varna' } },
		document => document.get('place')?.insertEnd('zip', '9000'),
		{ $unset: { place: true } },
	],
	[
		'a value that has become a list',
		{ tag: 'x' },
		document => document.get('tag')?.edit('z'),
		{ $set: { tag: ['x', 'y'] } },
	],
	[
		'a record to which somebody has added a field, though its order is not known',
		{ sums: { 2020: 1, total: 1 } },
		document => document.get('sums')?.edit('none'),
		{ $set: { 'sums.2021': 5 } },
	],
	[
		'a list with such a record to which somebody has added an item',
		{ list: [{ 2020: 1, total: 1 }] },
		document => document.get('list')?.edit('none'),
		{ $push: { list: 'new' } },
	],
	[
		'such a record in a list, when the list is gone',
		{ 'a.b': 1, list: [{ 2020: 1, total: 1 }] },
		document => {
			document.get('a.b')?.edit('x');
			document.getChild(['list', 0, 'total'])?.edit('none');
		},
		{ $set: { list: 'gone' } },
	],
])('an edit doesn’t find %s', async (_, fields, edit, change) => {
	const collection = client.db('test').collection('shared');
	const { insertedId: _id } = await collection.insertOne(fields);
	// The document is read before the other change is made, so it goes on holding the old values.
	const document = new Document((await collection.findOne({ _id })) ?? {});
	edit(document);
	await collection.updateOne({ _id }, change);
	const { query, updateDoc } = document.generateUpdateUnlessChangedInBackgroundQuery();
	// With an empty update the edit would have done nothing, and finding no document would prove
	// nothing.
	expect(Object.keys(updateDoc)).not.toEqual([]);
	expect(await collection.findOneAndUpdate(query, updateDoc)).toBeNull();
});
