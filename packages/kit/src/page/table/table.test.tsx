/*
 * Browser tests of the table: sorting, expanding, clicks, the sticky head and virtual rows. Most
 * of them draw Fruits, a small model table whose name cell reports each of its renders to a shared
 * mock, and then compare the texts of the body rows in DOM order. The virtualizer is a
 * hand-written stub, which keeps its numbers easy to check.
 */
import type { Row as EngineRow } from '@tanstack/react-table';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Cell } from './cell';
import { ModelTable } from './model-table';
import { Row } from './row';
import { Table, TableBody } from './table';
import { type PalisadeTable, type TableRecord, type TableVirtualizer, usePalisadeTable } from './use-palisade-table';

interface Fruit extends TableRecord<Fruit> {
	name: string;
	price: number;
}

/**
 * Kept outside the component, because a new array on each render would make the engine build new
 * row objects, and the memoized rows would all be drawn again.
 */
const data: Fruit[] = [
	{ name: 'cherry', price: 3, renderExpandedContent: row => <p>about {row.original.name}</p> },
	{ name: 'apple', price: 1, subRows: [{ name: 'red apple', price: 1 }] },
	{ name: 'banana', price: 2 },
];
/**
 * Shared by the whole file, so a test that counts renders has to clear it first.
 */
const drawn = vi.fn();
function Name({ row }: { row: EngineRow<Fruit> }) {
	drawn(row.original.name);
	return row.original.name;
}
const columns = [
	{ accessorKey: 'name', header: 'Name', enableSorting: true, size: 200, cell: Name },
	{ accessorKey: 'price', header: 'Price' },
];

function Fruits({ virtual, selected = {} }: { virtual?: TableVirtualizer; selected?: Record<string, boolean> }) {
	const table: PalisadeTable<Fruit> = usePalisadeTable({ data, columns, state: { rowSelection: selected } });
	// The hook returns a fresh copy of the table on each render, so this assignment leaves the
	// engine's own object alone.
	table.virtual = virtual;
	return <ModelTable table={table} style={{ width: 350 }} />;
}

/**
 * The header row has no such attribute and is left out; rows with expanded content have it and are
 * counted.
 */
const rowTexts = () => [...document.querySelectorAll('[data-palid=pal-table-row]')].map(row => row.textContent);

test('sorts by a column, whose button shows how', async () => {
	const screen = await render(<Fruits />);
	expect(screen.getByRole('button', { name: /Sort by/ }).elements()).toHaveLength(1);
	const header = screen.getByRole('columnheader', { name: 'Name' }).element();
	expect(header.getBoundingClientRect().width).toBeCloseTo(200, 0);
	const button = screen.getByRole('button', { name: 'Sort by Name' });
	const orders = [];
	// The clicks go through ascending, descending and unsorted; the third one brings back the
	// order of the data and takes aria-sort away.
	for (let click = 0; click < 3; click++) {
		await button.click();
		orders.push([header.ariaSort, ...rowTexts()]);
	}
	expect(orders).toEqual([
		['ascending', 'apple1', 'banana2', 'cherry3'],
		['descending', 'cherry3', 'banana2', 'apple1'],
		[null, 'cherry3', 'apple1', 'banana2'],
	]);
});

test('an expanded row turns its arrow and shows what it holds; the others are not drawn again', async () => {
	const screen = await render(<Fruits />);
	// Names match by part, so after expanding, "about cherry" and "red apple" would match as well;
	// first() keeps to the record's own row.
	const [cherry, apple] = ['cherry', 'apple'].map(name => screen.getByRole('row', { name }).first());
	if (!cherry || !apple) throw new Error('the rows are missing');
	// Forgets the first render, so that the calls checked below come from the click alone.
	drawn.mockClear();
	await cherry.getByRole('button', { name: 'Expand row' }).click();
	expect(rowTexts()).toEqual(['cherry3', 'about cherry', 'apple1', 'banana2']);
	expect(document.querySelector('td[colspan="2"]')?.textContent).toBe('about cherry');
	expect(drawn.mock.calls).toEqual([['cherry']]);
	const arrow = cherry.getByRole('button', { name: 'Collapse row' });
	// Polled, since the turn may take a moment to finish. The matrix is a quarter turn clockwise.
	await expect
		.poll(() => getComputedStyle(arrow.element().querySelector('svg') as Element).transform)
		.toBe('matrix(0, 1, -1, 0, 0, 0)');

	await apple.getByRole('button', { name: 'Expand row' }).click();
	expect(rowTexts()).toEqual(['cherry3', 'about cherry', 'apple1', 'red apple1', 'banana2']);
	const child = screen.getByRole('cell', { name: 'red apple' }).element();
	expect([child.parentElement?.dataset.depth, getComputedStyle(child).paddingLeft]).toEqual(['1', '52px']);
	// Closes cherry while apple stays open, which shows that the rows expand independently.
	await arrow.click();
	expect(rowTexts()).toEqual(['cherry3', 'apple1', 'red apple1', 'banana2']);
});

test('plain rows can be clicked, by keyboard, too, unless they are disabled', async () => {
	const onClick = vi.fn();
	const screen = await render(
		<Table shouldTruncate={false}>
			<TableBody>
				<Row disabled onClick={onClick}>
					<Cell>one</Cell>
				</Row>
				<Row onClick={onClick}>
					<Cell>two</Cell>
				</Row>
			</TableBody>
		</Table>,
	);
	// With force the click does not wait for the element to accept it, as a disabled row might
	// not.
	await screen.getByText('one').click({ force: true });
	expect(onClick).not.toHaveBeenCalled();
	await screen.getByText('two').click();
	expect(onClick).toHaveBeenCalledOnce();
	// The click may already have focused the row; going one step back and one forward shows that
	// the Tab key reaches it.
	await userEvent.tab({ shift: true });
	await userEvent.tab();
	await expect.element(screen.getByRole('row', { name: 'two' })).toHaveFocus();
});

test('its head throws a shadow once the top is out of view', async () => {
	const Tall = () => {
		// Makes the page tall enough to scroll the table's top out of view.
		const [height] = useState(3000);
		return (
			<div style={{ height }}>
				<Fruits />
			</div>
		);
	};
	const screen = await render(<Tall />);
	const table = screen.getByRole('table');
	await expect.element(table).toHaveAttribute('data-is-sticky', 'false');
	window.scrollTo(0, 100);
	await expect.element(table).toHaveAttribute('data-is-sticky', 'true');
	// Puts the page back, so the scroll position does not leak into later tests.
	window.scrollTo(0, 0);
});

test('with a virtualizer it keeps the place of the rows out of sight', async () => {
	const measureElement = vi.fn();
	// One item of 40px in the middle of 120px: 40px are missing before it, and 120 - 80 = 40px
	// after it.
	const virtual = {
		getVirtualItems: () => [{ index: 1, start: 40, end: 80 }],
		getTotalSize: () => 120,
		measureElement,
	};
	await render(<Fruits virtual={virtual} selected={{ 1: true }} />);
	expect(rowTexts()).toEqual(['apple1']);
	const row = document.querySelector('[data-palid=pal-table-row]');
	// The row's element itself has to reach the virtualizer, through the merged refs.
	expect(measureElement).toHaveBeenCalledWith(row);
	expect([row?.getAttribute('data-index'), row?.getAttribute('data-selected')]).toEqual(['1', 'true']);
	expect([...document.querySelectorAll('tbody[aria-hidden]')].map(spacer => spacer.clientHeight)).toEqual([40, 40]);
});
