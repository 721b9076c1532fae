/*
 * Checks the clipboard text of a query: a lone filter stands bare, in its typed form if that
 * parses, and anything else goes into an object without the empty options.
 */
import { expect, test } from 'vitest';
import { printForClipboard, type QueryProperties } from '.';

test.each<[QueryProperties, string]>([
	[{ filter: { a: 1 } }, '{\n  a: 1\n}'],
	[{ filter: { t: new Date(0) }, texts: { filter: '{ t: new Date() }' } }, '{ t: new Date() }'],
	[{ filter: { a: 1 }, texts: { filter: '{ a: ' } }, '{\n  a: 1\n}'],
	[
		{ filter: { a: 1 }, sort: {}, limit: 5, texts: { filter: '{\n  a: 1\n}', limit: '5' } },
		'{\n  filter: {\n    a: 1\n  },\n  limit: 5\n}',
	],
	[{ filter: {}, limit: 5 }, '{\n  limit: 5\n}'],
])('%j is copied as %j', (query, text) => {
	expect(printForClipboard(query)).toBe(text);
});
