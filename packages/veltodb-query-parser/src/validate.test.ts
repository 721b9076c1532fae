/*
 * These tests pin down what the query parser makes of the text in each query field. `validate`
 * answers with a value, a default or false and doesn't throw for bad input, while the parsing
 * functions below it throw or give an empty string. Results are compared by structure, so a date
 * must come back as a real `Date`.
 */
import { ObjectId } from '@gannet/bson';
import { expect, test } from 'vitest';
import parseQuery, { COLLATION_OPTIONS, parseFilter, parseProject, validate } from './index';

const defaults = {
	filter: {},
	project: null,
	sort: null,
	collation: null,
	skip: 0,
	limit: 0,
	maxTimeMS: 60_000,
	number: 0,
};

// The keys serve as field names, so `number` reaches its validator just as `skip` does. Even `{}`
// counts as empty for the numeric fields and gives their default.
test.each(Object.entries(defaults))('an empty %s is its default', (field, value) => {
	for (const input of [null, undefined, '', ' \n', '{}', ' {} ']) expect(validate(field, input)).toEqual(value);
});

// A sort with the key 2021 must come back as pairs: a JavaScript object would move that
// integer-like key before `country` and so change the sort. `MaxTimeMS` works because only the
// first letter of a name is raised.
test.each<[field: string, input: string | number, value: unknown]>([
	['filter', "{ a: 1, b: { $gt: ISODate('2020-01-01') } } // recent", { a: 1, b: { $gt: new Date('2020-01-01') } }],
	['filter', '{ t: new Date(5).getTime() }', { t: 5 }],
	['filter', '{ a: foo }', false],
	['filter', '{ a: 1', false],
	['project', '{ a: 1 }', { a: 1 }],
	['project', '[1]', [1]],
	['project', '5', false],
	['project', "ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b')", false],
	['sort', '{ a: 1, b: -1 }', { a: 1, b: -1 }],
	[
		'sort',
		"[['a', 1], ['b', 'desc']]",
		[
			['a', 1],
			['b', 'desc'],
		],
	],
	[
		'sort',
		'{ country: 1, 2021: -1 }',
		[
			['country', 1],
			['2021', -1],
		],
	],
	['sort', "{ score: { $meta: 'textScore' } }", { score: { $meta: 'textScore' } }],
	['sort', '[]', []],
	['sort', 'null', null],
	['sort', "' '", null],
	['sort', "{ a: 'up' }", false],
	['sort', '{ a: 2 }', false],
	['sort', "[['a']]", false],
	['sort', '5', false],
	['collation', "{ locale: 'fr', strength: 2 }", { locale: 'fr', strength: 2 }],
	['collation', "{ locale: 'de@collation=phonebook' }", { locale: 'de@collation=phonebook' }],
	['collation', "{ locale: 'fr', strength: 2, version: '57.1' }", { locale: 'fr', strength: 2 }],
	['collation', "{ locale: 'xx' }", false],
	['collation', "{ strength: '2' }", false],
	['collation', '{ constructor: 1 }', false],
	['collation', '5', false],
	['skip', '05', 5],
	['skip', '0', 0],
	['limit', 5, 5],
	['MaxTimeMS', '100', 100],
	...['5.0', '-1', '1e3', ' 5', 'x'].map((text): [string, string, false] => ['skip', text, false]),
	['hint', '{ a: 1 }', false],
])('%s %s', (field, input, value) => {
	expect(validate(field, input)).toEqual(value);
});

test('parsing tells what is wrong instead', () => {
	// An unknown name doesn't throw but gives an empty string; `validate` turns both outcomes into
	// false.
	expect(parseFilter('{ a: foo }')).toBe('');
	expect(() => parseFilter('{ a: 1')).toThrow(SyntaxError);
	expect(() => parseProject("{ a: ObjectId('x') }")).toThrow();
	expect(parseQuery('{ a: 1 }')).toEqual({ a: 1 });
	// A second argument, even null, changes the result from the bare filter to an object with a
	// key for each part.
	expect(parseQuery('{ a: 1 }', '{ b: 1 }')).toEqual({ filter: { a: 1 }, project: { b: 1 } });
	expect(parseQuery('{ a: 1 }', null)).toEqual({ filter: { a: 1 }, project: null });
	expect(() => parseQuery('')).toThrow(SyntaxError);
});

test('each default is its own document', () => {
	const filter = parseFilter('');
	// If the default were shared, this id would turn up in the next empty filter.
	filter.a = new ObjectId();
	expect(parseFilter('')).toEqual({});
});

test('the locales', () => {
	const { locale } = COLLATION_OPTIONS;
	expect([locale.length, locale[4], locale.at(-1)]).toEqual([153, 'ar@collation=compat', 'simple']);
});
