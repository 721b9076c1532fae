/*
 * Tests the controls by clicking them in the browser and the sorting as a plain function on small
 * arrays. The component in the first test copies the hook's state to an outer variable at each
 * render, where the test reads it after each step.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { type SortState, useSortControls } from './sort-controls';
import { sortItems } from './use-sorted-items';

const options = [
	{ name: 'name', label: 'Name' },
	{ name: 'date', label: 'Last modified' },
];

test('the user chooses field and order', async () => {
	let state: SortState | undefined;
	function List({ isDisabled }: { isDisabled?: boolean }) {
		const [controls, current] = useSortControls(options, { isDisabled });
		state = current;
		return controls;
	}
	const screen = await render(<List />);
	expect(state).toEqual({ name: 'name', order: 1 });
	// The button is named after the present order, not the one that a click leads to.
	await screen.getByRole('button', { name: 'SortAscending' }).click();
	expect(state).toEqual({ name: 'name', order: -1 });
	await screen.getByRole('button', { name: /Sort by/ }).click();
	await screen.getByRole('option', { name: 'Last modified' }).click();
	expect(state).toEqual({ name: 'date', order: -1 });
	await screen.rerender(<List isDisabled />);
	// Disabled controls report no field and the ascending order, whatever the user chose before.
	expect(state).toEqual({ name: null, order: 1 });
});

test('items without the field come last in both orders', () => {
	// By character code "ä" would come after "c"; here it has to come before "b". The items
	// without a value keep the order they were given in, even when the rest is turned round.
	const items = [{ n: 'b' }, {}, { n: 'ä' }, { n: 'c' }, { n: null }];
	expect(sortItems(items, { name: 'n', order: 1 }).map(({ n }) => n)).toEqual(['ä', 'b', 'c', undefined, null]);
	expect(sortItems(items, { name: 'n', order: -1 }).map(({ n }) => n)).toEqual(['c', 'b', 'ä', undefined, null]);
	expect(sortItems(items, { name: null, order: 1 })).toEqual(items);
});

test('a comparator settles the order alone', () => {
	const compare = vi.fn((a: number, b: number) => b - a);
	const items = [{ n: 1 }, { n: 10 }, { n: 9 }];
	// Descending order doesn't reverse the comparator: b − a alone already gives 10, 9, 1.
	expect(sortItems(items, { name: 'n', order: -1 }, { n: compare })).toEqual([{ n: 10 }, { n: 9 }, { n: 1 }]);
	expect(compare.mock.calls[0]).toHaveLength(3);
	expect(sortItems(items, { name: 'n', order: -1 })).toEqual([{ n: 10 }, { n: 9 }, { n: 1 }]);
	// Numbers are compared as numbers; as text, 10 would come before 9.
	expect(sortItems(items, { name: 'n', order: 1 })).toEqual([{ n: 1 }, { n: 9 }, { n: 10 }]);
});
