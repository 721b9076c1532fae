import { type Document, Double, Int32 } from '@gannet/bson';
import { expect, test } from 'vitest';
import { getChanges, getEffectiveType, getShownSide, type ItemChange, type PropertyChange } from './changes';

/** One line for each node: "+" for what was added, "-" for what was removed, "~" for what has changed. */
function draw(changes: readonly (PropertyChange | ItemChange)[], indent = ''): string[] {
	return changes.flatMap(change => {
		const sign = { added: '+', removed: '-', changed: '~', unchanged: ' ' }[getEffectiveType(change)];
		const members = change.items ?? change.properties;
		const name = 'objectKey' in change ? change.objectKey : change.index;
		const value = members ? '' : `${getShownSide(change).value}`;
		return [`${sign}${indent}${name}: ${value}`, ...draw(members ?? [], `${indent} `)];
	});
}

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
	['nothing', { a: [{ b: 1 }] }, { a: [{ b: 1 }] }, [' a: ', '  0: ', '   b: 1']],
])('%s', (_name, before, after, expected) => {
	expect(draw(getChanges(before, after))).toEqual(expected);
});
