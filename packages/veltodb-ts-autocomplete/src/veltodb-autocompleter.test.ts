/*
 * Drives the whole completer, language service included, against a deployment faked in memory.
 * Each test gets a new completer and so an empty cache, while `place` can be reassigned within a
 * test to move the shell to another database or to none.
 */
import type { AutocompletionContext } from '@gannet/shell-api';
import type { JSONSchema } from '@gannet/veltodb-schema';
import { beforeEach, expect, test } from 'vitest';
import { VeltoDBAutocompleter } from '.';

/**
 * The keys are the collections of the database `shop`. `stock-keeping` is a field that can't be
 * written without quotes, `empty` has no known fields, and the last name contains each kind of
 * quote, a backslash and a dollar sign to try the escaping.
 */
const schemas: Record<string, JSONSchema> = {
	orders: {
		bsonType: 'object',
		properties: {
			status: { bsonType: 'string' },
			'stock-keeping': { bsonType: 'int' },
			address: { bsonType: 'object', properties: { street: { bsonType: 'string' } } },
		},
	},
	// Of lists that were always empty nobody knows the items.
	people: { bsonType: 'object', properties: { name: { bsonType: 'string' }, tags: { bsonType: 'array' } } },
	empty: { bsonType: 'object' },
	'no-"];\\`$\'evil()': { bsonType: 'object' },
};

let place: { connectionId: string; databaseName: string } | undefined;
/**
 * Records the databases and collections whose requests got past the cache, in order.
 */
let asked: string[];
let autocompleter: VeltoDBAutocompleter;

beforeEach(() => {
	place = { connectionId: 'a', databaseName: 'shop' };
	asked = [];
	const context: AutocompletionContext = {
		// Reads the variable at each call, so a test can change the answer later.
		currentDatabaseAndConnection: () => place,
		databasesForConnection: async () => ['shop', 'other'],
		async collectionsForDatabase(_id, database) {
			asked.push(database);
			return database === 'shop' ? Object.keys(schemas) : ['things'];
		},
		async schemaInformationForCollection(_id, _database, collection) {
			asked.push(collection);
			// The completer also asks about collections that aren't listed: code without a query
			// makes it ask for `test`.
			return schemas[collection] ?? { bsonType: 'object' };
		},
	};
	autocompleter = new VeltoDBAutocompleter({ context });
});

const complete = async (code: string) => (await autocompleter.autocomplete(code)).map(({ result }) => result);

test('collections, methods, fields and operators are completed by their types', async () => {
	const members = await complete('db.');
	expect(members).toEqual(expect.arrayContaining(['db.orders', 'db.people', 'db.getCollection']));
	expect(await complete('db.ord')).toEqual(['db.orders']);
	expect(await complete('db.orders.insertM')).toEqual(['db.orders.insertMany']);
	expect(await complete('db.orders.find().lim')).toEqual(['db.orders.find().limit']);
	expect(await complete('db.orders.find({ st')).toEqual(expect.arrayContaining(['db.orders.find({ status']));
	expect(await complete('db.people.find({ na')).toEqual(['db.people.find({ name']);
	// `status` belongs to `orders`, so its absence shows that fields come from the collection
	// named in the call.
	expect(await complete('db.people.find({ st')).not.toContain('db.people.find({ status');
	expect(await complete('db.orders.find({ status: { $exi')).toEqual(['db.orders.find({ status: { $exists']);
	expect(await complete('db.orders.aggregate([{ $match: { sta')).toEqual(['db.orders.aggregate([{ $match: { status']);
	// Without `properties` the documents are typed as `{}`, which still leaves the operators of a
	// query to complete.
	expect(await complete('db.empty.find({ $an')).toEqual(['db.empty.find({ $and']);
	// These names come from the language's own library, which the default host reads from the
	// compiler's folder.
	expect(await complete('[1].findL')).toEqual(['[1].findLast', '[1].findLastIndex']);
	expect(await complete('rs.stat')).toEqual(['rs.status']);
	// Each is asked for once.
	expect(new Set(asked).size).toBe(asked.length);
});

test('names stay inside the quotes in which they are completed', async () => {
	for (const quote of ['"', "'", '`']) {
		const [line = ''] = await complete(`db[${quote}no-`);
		// Cutting off `db[` and closing the quote leaves a string literal. Evaluating it gives
		// back the exact name of a collection only if every special sign was escaped as that kind
		// of quote needs.
		expect(Object.keys(schemas)).toContain(new Function(`return ${line.slice(3)}${quote}`)());
	}
	expect(await complete('db.orders.find({ "stock-k')).toEqual(['db.orders.find({ "stock-keeping']);
	expect(await complete('db.orders.find({ status: { "$exi')).toEqual(['db.orders.find({ status: { "$exists']);
});

test('completion follows the current database', async () => {
	// Fills the cache and the known collections with those of `shop`, which must not show up after
	// the switch.
	await complete('db.');
	place = { connectionId: 'a', databaseName: 'other' };
	expect(await complete('db.thi')).toEqual(['db.things']);
	expect(await complete('db.ord')).toEqual([]);
	place = undefined;
	expect(await complete('db.')).toEqual([]);
});
