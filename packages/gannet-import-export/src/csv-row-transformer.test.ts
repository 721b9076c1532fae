/*
 * Checks how a CSV row becomes a document, from parsing headers into paths to casting cells and
 * refusing columns that collide. Most row tests go through `convert`, which takes a row as an
 * object of headers and cells and returns the document as EJSON text. The last test calls the
 * transformer itself, because an object can't hold the header "a" twice and would move 2020 before
 * 2021.
 */
import { EJSON, Int32 } from '@gannet/bson';
import { expect, test } from 'vitest';
import { CSVRowTransformer } from './csv-row-transformer';
import { findExclusiveColumns } from './exclusive-columns';
import { formatFieldPath, generalizeFieldPath } from './field-path';
import type { FieldType } from './field-types';
import { parseHeaderPath } from './header-path';

// Only digits in brackets make a position, even unclosed as in a[1. Other brackets stay part of
// the name.
test.each([
	['a', ['a']],
	['a.b', ['a', 'b']],
	['a[0].b', ['a', 0, 'b']],
	['a[0][1]', ['a', 0, 1]],
	['a[b]', ['a[b]']],
	['a[b].c', ['a[b]', 'c']],
	['a[]', ['a[]']],
	['a[-1]', ['a[-1]']],
	['a[1', ['a', 1]],
	['a[x', ['a[x']],
	['[0]', ['', 0]],
	['a.', ['a']],
	['', ['']],
	['a..b', ['a', '', 'b']],
	['a[0].b..c', ['a', 0, 'b', 'c']],
])('the header %j is the path %j', (header, path) => {
	const segments = parseHeaderPath(header);
	expect(segments.map(segment => (segment.type === 'field' ? segment.name : segment.index))).toEqual(path);
});

test('paths are written as people write them', () => {
	for (const path of ['a[0].b', '.a', 'a[1][2]']) expect(formatFieldPath(parseHeaderPath(path))).toBe(path);
	expect(['a[0].b[12]', 'a[b]', 'a[]', 'a[007]'].map(generalizeFieldPath)).toEqual(['a[].b[]', 'a[b]', 'a[]', 'a[]']);
});

function convert(cells: Record<string, string>, types: Record<string, FieldType> = {}, ignoreEmptyStrings = true) {
	const headers = Object.keys(cells);
	const paths = headers.map(header => generalizeFieldPath(header));
	// Types are keyed by the generalized path: tags[0] and tags[2] share "tags[]". Without an
	// entry a column is mixed, so each cell is cast by its own look.
	const fieldTypes = new Map(paths.map(path => [path, types[path] ?? 'mixed']));
	const none = new Set<string>();
	const options = { dayFirstFields: none, codeFields: none, ignoreEmptyStrings };
	const transformer = new CSVRowTransformer({ headers, fieldTypes, ...options });
	return EJSON.stringify([...transformer.transform(Object.values(cells))].map(([name, value]) => ({ name, value })));
}

test('a row becomes a document with the documents and lists that its headers name', () => {
	// Nothing fills tags[1], and the gap is written as null. In a mixed column /r/ stays text.
	expect(convert({ 'a.b': '1', x: '', 'tags[0]': 'p', 'a.c': 'true', 'tags[2]': '/r/' })).toBe(
		'[{"name":"a","value":{"b":1,"c":true}},{"name":"tags","value":["p",null,"/r/"]}]',
	);
	// A blank _id is left out even when empty strings count, whereas a blank int becomes null.
	expect(convert({ _id: ' ', a: '', b: '', c: '' }, { _id: 'int', b: 'int', c: 'string' }, false)).toBe(
		'[{"name":"a","value":""},{"name":"b","value":null},{"name":"c","value":""}]',
	);
	expect(convert({ a: '{"x":{"$binary":"AQI=","$type":"00"}}' })).toBe(
		'[{"name":"a","value":{"x":{"$binary":{"base64":"AQI=","subType":"00"}}}}]',
	);
	// The order matters: a.y joins the document that column a has already set. The other way
	// round, a would find its place taken.
	expect(convert({ a: '{"x":1}', 'a.y': '2' })).toBe('[{"name":"a","value":{"x":1,"y":2}}]');
	// Empty strings count here, yet the blank cells are skipped because a filled column excludes
	// theirs.
	expect(convert({ a: '', 'a.b': '1', 'c.d': '', c: '2', 'c.e': '' }, {}, false)).toBe(
		'[{"name":"a","value":{"b":1}},{"name":"c","value":2}]',
	);
});

test.each([
	[{ a: '1', 'a.b': '2' }, {}, 'parent must be an object [Col 1]'],
	[{ 'a.b': '1', a: '2' }, {}, 'another column has its value there [Col 1]'],
	[{ a: 'null', 'a[0]': '2' }, {}, 'parent must be an array [Col 1]'],
	[{ x: '1', 'a[4000000000]': '2' }, {}, 'no list has a position 4000000000 [Col 1]'],
	[{ x: 'abc' }, { x: 'number' }, '"abc" is not a number (found "string") [Col 0]'],
	[{ x: 'abc' }, { x: 'int' }, '"abc" is not a number [Col 0]'],
] as const)("the row %j can't become a document", (cells, types, message) => {
	expect(() => convert(cells, types)).toThrow(message);
});

// Each pair is the first entry of the result: a column and one it excludes.
test.each([
	[
		['fuel', 'size', 'fuel.sys'],
		['fuel', 'fuel.sys'],
	],
	[
		['a.b[0]', 'a.b.c'],
		['a.b[0]', 'a.b.c'],
	],
	[
		['a.b', 'a'],
		['a.b', 'a'],
	],
	[
		['a', 'b', 'a'],
		['a', 'a'],
	],
	[['a.b', 'a.c[0].d', 'a.c[1]', 'a.c[0].e', 'ab'], undefined],
])('of the columns %j no row fills %j', (headers, columns) =>
	expect([...findExclusiveColumns(headers)][0]).toEqual(columns),
);

test('names of every kind are only names, and keep their order', () => {
	const transformer = new CSVRowTransformer({
		headers: ['__proto__.x', '2021', 'left out', '2020', 'a', 'a'],
		dayFirstFields: new Set(),
		codeFields: new Set(),
		ignoreEmptyStrings: true,
		fieldTypes: new Map([
			['__proto__.x', 'int'],
			['2021', 'int'],
			['2020', 'int'],
			['a', 'string'],
		]),
	});
	// "left out" has no type, so its column is skipped, but the cells behind it keep their
	// indexes.
	const document = transformer.transform(['1', '2', '', '3', 'first', 'last']);
	expect([...document]).toEqual([
		['__proto__', new Map([['x', new Int32(1)]])],
		['2021', new Int32(2)],
		['2020', new Int32(3)],
		['a', 'last'],
	]);
	// With plain objects instead of maps, the header __proto__.x could have set x on the prototype
	// of all objects.
	expect('x' in {}).toBe(false);
});
