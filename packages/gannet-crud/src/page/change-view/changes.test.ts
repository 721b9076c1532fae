/*
 * Checks how getChanges matches up two documents, by drawing its tree of changes as lines of text.
 * Each row of the table goes through getChanges and then draw, which walks the tree depth first
 * and puts a parent's line before those of its members. A line holds the sign, the nesting, the
 * name and the shown value, so one list of lines covers order, types and indexes together.
 */
import { type Document, Double, Int32 } from '@gannet/bson';
import { expect, test } from 'vitest';
import { getChanges, getEffectiveType, getShownSide, type ItemChange, type PropertyChange } from './changes';

/** One line for each node: "+" for what was added, "-" for what was removed, "~" for what has changed. */
function draw(changes: readonly (PropertyChange | ItemChange)[], indent = ''): string[] {
	return changes.flatMap(change => {
		// The effective type counts, so that fields inside a removed record get a "-" as well.
		const sign = { added: '+', removed: '-', changed: '~', unchanged: ' ' }[getEffectiveType(change)];
		const members = change.items ?? change.properties;
		const name = 'objectKey' in change ? change.objectKey : change.index;
		// A changed value is drawn as it was before: b going from "y" to "z" gives "~b: y".
		const value = members ? '' : `${getShownSide(change).value}`.slice(0, 30);
		// The sign stands before the indent, which keeps the signs in the first column at any
		// depth.
		return [`${sign}${indent}${name}: ${value}`, ...draw(members ?? [], `${indent} `)];
	});
}

/**
 * range(1001) is one item over maxComparedItems, so such a list is compared as a single text.
 */
const range = (length: number) => Array.from({ length }, (_, index) => index);

// An added item bears its new index and a removed one its old index, but one that stays bears its
// place in the merged list: the last record that stays has 4, as four changes come before it.
test.each<[string, before: Document, after: Document, string[]]>([
	['a changed value', { a: 'x', b: 'y' }, { a: 'x', b: 'z' }, [' a: x', '~b: y']],
	['a changed type', { a: new Int32(1) }, { a: new Double(1) }, ['~a: new Int32(1)']],
	[
		'texts that become a date and a pattern',
		{ a: '2020-01-02T00:00:00.000Z', b: '/x/' },
		{ a: new Date('2020-01-02'), b: /x/ },
		['~a: 2020-01-02T00:00:00.000Z', '~b: /x/'],
	],
	['a text that becomes a record', { a: 'x' }, { a: { b: 1 } }, ['-a: x', '+a: ', '+ b: 1']],
	['a new field inside', { a: { b: 1 } }, { a: { b: 1, c: 2 } }, [' a: ', '  b: 1', '+ c: 2']],
	['a record that is gone', { a: { b: { c: 1 } } }, {}, ['-a: ', '- b: ', '-  c: 1']],
	['an item between others', { a: [1, 2] }, { a: [1, 3, 2] }, [' a: ', '  0: 1', '+ 1: 3', '  2: 2']],
	['an item in place of others', { a: [1, 2] }, { a: [2] }, [' a: ', '- 0: 1', '  1: 2']],
	[
		'records in nested lists',
		{ a: [[{ b: 1 }], 5] },
		{ a: [[{ b: 2 }], 5] },
		[' a: ', '+ 0: ', '+  0: ', '+   b: 2', '- 0: ', '-  0: ', '-   b: 1', '  2: 5'],
	],
	[
		'records that stay where others leave and come',
		{ a: [{ b: 1 }, { b: 2 }, { b: 3 }, { b: 3 }] },
		{ a: [{ b: 2 }, { b: 4 }, { b: 3 }] },
		[' a: ', '- 0: ', '-  b: 1', '  1: ', '   b: 2', '+ 1: ', '+  b: 4', '- 2: ', '-  b: 3', '  4: ', '   b: 3'],
	],
	[
		'fields with names that records inherit',
		JSON.parse('{ "constructor": 1, "__proto__": 2, "a": { "__proto__": { "b": 1 } } }'),
		JSON.parse('{ "toString": 1, "a": { "__proto__": { "b": 2 } } }'),
		['-constructor: 1', '-__proto__: 2', ' a: ', '  __proto__: ', '~  b: 1', '+toString: 1'],
	],
	['a value of no type', { a: undefined, b: undefined }, { a: null }, ['~a: Undefined()', '-b: Undefined()']],
	['nothing', { a: [{ b: 1 }] }, { a: [{ b: 1 }] }, [' a: ', '  0: ', '   b: 1']],
	[
		'a long list, also beside a short one',
		{ a: range(100_000), b: [range(1001)], c: range(1001), d: range(1001) },
		{ a: range(100_001).slice(1), b: [range(1001)], c: [], d: 5 },
		[
			'~a: Array([0,1,2,3,4,5,6,7,8,9,10,',
			' b: ',
			'  0: Array([0,1,2,3,4,5,6,7,8,9,10,',
			'~c: Array([0,1,2,3,4,5,6,7,8,9,10,',
			'~d: Array([0,1,2,3,4,5,6,7,8,9,10,',
		],
	],
])('%s', (_name, before, after, expected) => {
	expect(draw(getChanges(before, after))).toEqual(expected);
});
