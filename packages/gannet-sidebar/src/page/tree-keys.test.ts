/*
 * Checks which row a key leads to, or which rows it toggles, on a small tree drawn as text. The
 * drawing is parsed into rows once, and each case names its starting row by id.
 */
import { expect, test } from 'vitest';
import { findKeyAction, type TreeRow } from './tree-keys';

/** Rows by their indentation; "+" can be expanded, "-" is, "…" is still being loaded. */
const rows = `
- home
  + admin
  - shop
      orders
      Items
      …
  + stock
  store
+ work
  …
`
	.trim()
	.split('\n')
	.map((line): TreeRow => {
		const [, indentation, sign, name] = /^( *)([+-]?) ?(.*)$/.exec(line) ?? [];
		// Leaves stand two columns further in, where their parent's siblings have a sign: 6 spaces
		// give 6 / 2 + 1 - 1 = 3.
		const level = indentation.length / 2 + 1 - (indentation.length === 6 ? 1 : 0);
		// The whole line serves as id, as its indentation tells the two placeholders apart.
		if (name === '…') return { id: line, type: 'placeholder', level };
		const isExpanded = sign ? sign === '-' : undefined;
		return { id: name, type: 'item', name, level, setSize: 1, posInSet: 1, isExpanded };
	});

// An empty object means that the key is handled but changes nothing; undefined means that it isn't
// handled. Moves skip placeholders, and a letter's search wraps around, from "store" to "shop".
test.each<[key: string, from: string, expected: { target?: string; toggled?: string[] } | undefined]>([
	['Home', 'Items', { target: 'home' }],
	['End', 'home', { target: 'work' }],
	['ArrowDown', 'Items', { target: 'stock' }],
	['ArrowDown', 'work', {}],
	['ArrowUp', 'stock', { target: 'Items' }],
	['ArrowUp', 'home', {}],
	['ArrowRight', 'admin', { toggled: ['admin'] }],
	['ArrowRight', 'shop', { target: 'orders' }],
	['ArrowRight', 'orders', {}],
	['ArrowLeft', 'shop', { toggled: ['shop'] }],
	['ArrowLeft', 'Items', { target: 'shop' }],
	['ArrowLeft', 'stock', { target: 'home' }],
	['ArrowLeft', 'work', {}],
	['*', 'shop', { toggled: ['admin', 'stock'] }],
	['*', 'home', { toggled: ['work'] }],
	['s', 'shop', { target: 'stock' }],
	['s', 'store', { target: 'shop' }],
	['I', 'home', { target: 'Items' }],
	['w', 'work', {}],
	['1', 'home', undefined],
	['Tab', 'home', undefined],
])('%s on %s', (key, from, expected) => {
	const index = rows.findIndex(({ id }) => id === from);
	const action = findKeyAction(rows, index, key);
	expect(action && { target: action.target?.name, toggled: action.toggled?.map(({ name }) => name) }).toEqual(
		expected && { target: undefined, toggled: undefined, ...expected },
	);
});
