/*
 * Checks what the describe functions make of form choices, and how fields are collected from
 * documents. The first table compares either the error or the parsed JSON body, the second the
 * printed shell text of match conditions, which JSON.parse couldn't read. The last tests cover
 * what those tables can't show: the order of keys in the text, and whether an error comes with a
 * body or without one.
 */
import { expect, test } from 'vitest';
import {
	describeGroup,
	describeLookup,
	describeMatch,
	describeProjection,
	describeSort,
	describeStatistics,
	describeSubset,
	describeTextSearch,
	type MatchCondition,
	type MatchGroup,
	type Subset,
	type TextSearch,
} from './bodies';
import { getFieldsOfDocuments } from './fields';

/**
 * A complete choice that gives a valid body. The rows below spread it and change just what they
 * are about.
 */
const subset: Subset = {
	accumulator: '$top',
	numberOfRecords: 3,
	projectFields: ['name'],
	groupFields: ['dept'],
	sortFields: ['score'],
	sortDirection: 'Desc',
};
/**
 * Valid as it stands: the wildcard path needs no fields, and the empty index name becomes
 * 'default'.
 */
const search: TextSearch = {
	type: 'text',
	path: 'wildcard',
	maxEdits: 2,
	fields: [],
	text: 'coffee',
	indexName: '',
};
/**
 * The default type is Int32, so a value such as 'x' fails unless the row names another type.
 */
const condition = (field: string, value: string, bsonType = 'Int32'): MatchCondition => ({
	id: 0,
	field,
	operator: '$eq',
	value,
	bsonType,
});
const match = (
	logicalOperator: MatchGroup['logicalOperator'],
	conditions: MatchCondition[],
	nestedGroups: MatchGroup[] = [],
) => describeMatch({ id: 0, logicalOperator, conditions, nestedGroups });
/**
 * Its condition has no field, so the group holds nothing usable and must leave no trace in the
 * body, not even an empty $or.
 */
const unused = { id: 1, logicalOperator: '$or', conditions: [condition('', '')], nestedGroups: [] } as const;
/**
 * Has one usable condition and an unusable group inside, to show that the dropping works below the
 * first level too.
 */
const inner = { id: 1, logicalOperator: '$or', conditions: [condition('b', '2')], nestedGroups: [unused] } as const;

// Errors are given as strings, bodies as objects. Rows on $topN and $top differ only in the number
// of records: 3 needs the form with n, 1 the plain one.
test.each([
	[match('$or', [condition('', '')]), {}],
	[describeSort([{ field: '', direction: 'Asc' }]), 'No field selected'],
	[describeSort([{ field: 'a', direction: 'Asc' }, { field: 'b', direction: 'Desc' }]), { a: 1, b: -1 }], // biome-ignore format: a line each
	[describeProjection({ type: 'include', fields: [] }), 'No field selected'],
	[describeProjection({ type: 'exclude', fields: ['a.b'] }), { 'a.b': 0 }],
	[describeGroup([]), 'Group fields cannot be empty'],
	[describeGroup(['a.b', 'c']), { _id: { a_b: '$a.b', c: '$c' } }],
	[describeStatistics({ groupFields: [], rows: [{ accumulator: '$avg', field: '' }] }), 'Select one group accumulator'],
	[
		describeStatistics({
			groupFields: ['a.b'],
			rows: [
				{ accumulator: '$avg', field: 'price' },
				{ accumulator: '$count', field: '' },
				{ accumulator: '$max', field: '_id' },
			],
		}),
		{ _id: '$a.b', avg_price: { $avg: '$price' }, count: { $count: {} }, max_id: { $max: '$_id' } },
	],
	[describeSubset(subset), { _id: '$dept', data: { $topN: { n: 3, output: '$name', sortBy: { score: -1 } } } }],
	[
		describeSubset({ ...subset, numberOfRecords: 1 }),
		{ _id: '$dept', data: { $top: { output: '$name', sortBy: { score: -1 } } } },
	],
	[describeSubset({ ...subset, accumulator: '$last', numberOfRecords: 1 }), { _id: '$dept', data: { $last: '$name' } }],
	[
		describeSubset({ ...subset, accumulator: '$first', groupFields: [] }),
		{ _id: null, data: { $firstN: { n: 3, input: '$name' } } },
	],
	[describeSubset({ ...subset, accumulator: '' }), 'Accumulator is required.'],
	[describeSubset({ ...subset, numberOfRecords: 0 }), 'Number of records is not valid.'],
	[describeSubset({ ...subset, projectFields: [] }), 'Accumulator fields are required.'],
	[describeSubset({ ...subset, sortFields: [] }), 'Sort fields are required.'],
	[describeLookup({ as: 'a', from: 'b', foreignField: 'c', localField: '' }), 'Enter all the fields'],
	[describeTextSearch(search), { index: 'default', text: { query: 'coffee', path: { wildcard: '*' } } }],
	[
		describeTextSearch({ ...search, type: 'fuzzy', path: 'fields', fields: ['a'], indexName: 'i' }),
		{ index: 'i', text: { query: 'coffee', path: ['a'], fuzzy: { maxEdits: 2 } } },
	],
	[describeTextSearch({ ...search, type: 'fuzzy', maxEdits: null }), 'No max edits provided.'],
	[describeTextSearch({ ...search, type: 'fuzzy', maxEdits: 3 }), 'Max edits must be either 1 or 2.'],
	[describeTextSearch({ ...search, path: 'fields' }), 'No fields provided.'],
	[describeTextSearch({ ...search, text: '' }), 'No search text provided'],
	[match('$and', [condition('a', 'x')]), 'Value NaN is outside the valid Int32 range'],
	[match('$and', [condition('a', '02.01.2027', 'Date')]), '02.01.2027 is not in a valid date format'],
	[match('$and', [condition('a', '12.75')]), '12.75 is not a whole number, as a value of the type Int32 has to be'],
	[match('$and', [condition('a', '', 'ObjectId')]), 'An ObjectId is 24 hexadecimal digits'],
])('the choices of a form give %j', (result, expected) => {
	// The error goes first, because a match value that can't be read gives the body '{}' along
	// with its message, and the message is what these rows are about.
	expect(result.error ?? JSON.parse(result.body ?? '')).toEqual(expected);
});

// Two conditions on different fields merge into one object, two on the same field need the $and
// list, and $or keeps its list even for a single condition.
test.each([
	[match('$and', [condition('a', '1'), condition('b', 'x', 'String')]), "{ a: NumberInt('1'), b: 'x' }"],
	[
		match('$and', [condition('a', '1'), condition('a', '2')]),
		"{ $and: [ { a: NumberInt('1') }, { a: NumberInt('2') } ] }",
	],
	[match('$or', [{ ...condition('a', '1'), operator: '$gt' }]), "{ $or: [ { a: { $gt: NumberInt('1') } } ] }"],
	[match('$and', [condition('a', '1')], [inner, unused]), "{ a: NumberInt('1'), $or: [ { b: NumberInt('2') } ] }"],
	[match('$and', [condition('a', '2027-01-02 10:00', 'Date')]), "{ a: ISODate('2027-01-02T10:00:00.000Z') }"],
	[match('$and', [condition('a', 'NaN', 'Double')]), "{ a: Double('NaN') }"],
	[match('$and', [condition('', '')]), '{}'],
])('conditions give %j', ({ body }, expected) => {
	// Line breaks and indentation of the printed text don't matter here, so each run of whitespace
	// becomes one space.
	expect(body?.replace(/\s+/g, ' ')).toBe(expected);
});

// Compares text and not parsed objects: JavaScript objects list integer-like keys first, so
// parsing would move '2021' before 'country' and hide the order under test.
test('fields that are named like numbers keep their place in a sort order', () => {
	const sortFields = ['country', '2021'];
	expect(describeSort(sortFields.map(field => ({ field, direction: 'Asc' }))).body).toBe('{"country":1,"2021":1}');
	expect(describeSubset({ ...subset, sortFields }).body).toContain('"sortBy":{"country":-1,"2021":-1}');
});

// 'soon' can't become a date however long one waits, so a body comes along and the card shows the
// message at once. An empty value gives the error alone.
test('a value that cannot be read is told at once, one that is still missing is not', () => {
	expect(match('$and', [condition('a', 'soon', 'Date')]).body).toBe('{}');
	expect(match('$and', [condition('a', '', 'Date')]).body).toBeUndefined();
});

// Items of arrays, also of nested ones, are visited under the path of the array, which gives 'b.c'
// and 'b.d' without indexes. The field a is null first and 1 later, and keeps the type Null. The
// result is sorted by name, though b is met first.
test('the fields of documents are found at any depth, each once', () => {
	const fields = getFieldsOfDocuments([{ b: [{ c: 1 }, [{ d: 'x' }]], a: null }, { a: 1 }]);
	expect(fields).toEqual([
		{ name: 'a', type: 'Null' },
		{ name: 'b', type: 'Array' },
		{ name: 'b.c', type: 'Int32' },
		{ name: 'b.d', type: 'String' },
	]);
});
