/*
 * Checks which buttons each row of the list gets, which index they report, and where the focus
 * goes when its row is removed.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ListEditor } from './list-editor';

test('rows have the buttons that they may have; the last row stays', async () => {
	const add = vi.fn();
	const remove = vi.fn();
	// "full" may not be added after, and the first row may not be removed.
	const draw = (items: string[]) => (
		<ListEditor
			items={items}
			renderItem={item => item}
			itemTestId={index => `row-${index}`}
			onAddItem={add}
			onRemoveItem={remove}
			disableAddButton={item => item === 'full'}
			disableRemoveButton={(_, index) => index === 0}
		/>
	);
	const screen = await render(draw(['first', 'full', 'last']));
	const buttons = (index: number) =>
		Array.from(screen.getByTestId(`row-${index}`).element().querySelectorAll('button'), button => button.ariaLabel);
	// One list per row: the first lacks Remove, "full" lacks Add, the last has both.
	expect([0, 1, 2].map(buttons)).toEqual([['Add'], ['Remove'], ['Add', 'Remove']]);
	await screen.getByRole('button', { name: 'Add' }).last().click();
	await screen.getByRole('button', { name: 'Remove' }).first().click();
	// The last Add is in row 2 and the first Remove in row 1, since row 0 has none.
	expect([add.mock.calls, remove.mock.calls]).toEqual([[[2]], [[1]]]);

	await screen.rerender(draw(['full']));
	// "full" rules out Add, and a single row has no Remove.
	expect(buttons(0)).toEqual([]);
});

test('the focus outlives the row that it was in', async () => {
	function List() {
		const [items, setItems] = useState(['a', 'b']);
		return (
			<ListEditor
				items={items}
				renderItem={item => <input aria-label={`host ${item}`} />}
				onAddItem={() => {}}
				onRemoveItem={index => setItems(items.toSpliced(index, 1))}
			/>
		);
	}
	const screen = await render(<List />);
	// The focus is on the button that disappears with row "b"; it has to land in the field of the
	// row that is left.
	await screen.getByRole('button', { name: 'Remove' }).last().click();
	await expect.element(screen.getByLabelText('host a')).toHaveFocus();
});
