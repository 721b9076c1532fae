/*
 * Sends runs of letters to the list's key handler, with times of its own making, and checks which
 * name each run selects.
 */
import { expect, test } from 'vitest';
import { createFileList } from './file-list';

test('letters typed one after the other are the beginning of a name; one letter goes from name to name', () => {
	const { handleKey, getSelected, show } = createFileList({ canSelectSeveral: false, onSelect() {}, onOpen() {} });
	show(['data', 'notes', 'orders', 'order lines', 'shop'].map(name => ({ name, path: name, isFolder: false })));
	const type = (text: string, start: number) => {
		for (const [index, key] of [...text].entries()) {
			const event = new KeyboardEvent('keydown', { key });
			// The browser sets an event's timeStamp, so an own property covers it; steps of 200 ms
			// stay below the one second that ends a run.
			Object.defineProperty(event, 'timeStamp', { value: start + index * 200 });
			handleKey(event);
		}
		return getSelected()[0]?.name;
	};
	expect(type('order ', 0)).toBe('order lines');
	expect(type('o', 5000)).toBe('orders');
	// The first "o" goes from orders to order lines, the second round to orders again.
	expect(type('oo', 10_000)).toBe('orders');
	expect(type('s', 15_000)).toBe('shop');
	expect(handleKey(new KeyboardEvent('keydown', { key: 'Shift' }))).toBe(false);
});
