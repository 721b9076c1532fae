/*
 * Drives the query bar in a real browser, by mouse, keyboard and hand-made events. `open` renders
 * a collection tab whose plugin and content are the query bar, and the mocks `onApply` and
 * `onReset` receive the queries it hands out. The stored queries lie in a memory backend that the
 * window shares with the test, so a test can save queries before the window opens or while it is
 * open. Mocks and backend are renewed before each test, as many checks count calls or list
 * entries.
 */
import type { AppliedQuery } from '@gannet/collection-tab-contracts';
import { FakeDataService } from '@gannet/data-service-types';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import type { FileBackend } from '@gannet/gannet-user-data';
import { MyQueriesStorageProvider, type QueryProperties, RecentQueryStorage } from '@gannet/my-queries-storage/page';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { QueryBarComponent, QueryBarPlugin } from '..';

/**
 * The typed parameter gives `mock.calls` its type, so a test can read the filter of a call without
 * a cast.
 */
const onApply = vi.fn((_query: AppliedQuery) => {});
const onReset = vi.fn();
let backend: FileBackend;
beforeEach(() => {
	vi.clearAllMocks();
	backend = createMemoryBackend();
});

const tab = {
	name: 'Documents',
	provider: ({ children }: { children?: ReactNode }) => children,
	header: () => 'Documents',
	content: () => (
		<div style={{ flex: 1 }}>
			<QueryBarComponent source="crud" buttonLabel="Find" onApply={onApply} onReset={onReset} />
		</div>
	),
} as const;

/**
 * The earlier queries are saved before the window is rendered, so that it finds them when it
 * loads. A query may bring its own `_ns`, because it is spread last.
 */
async function open({ recents = [] as QueryProperties[] } = {}) {
	for (const query of recents) await new RecentQueryStorage(backend).saveQuery({ _ns: 'shop.orders', ...query });
	await renderTestWindow({
		collectionTabs: { queryBar: QueryBarPlugin, tabs: [tab] },
		services: tabs => <MyQueriesStorageProvider backend={backend}>{tabs}</MyQueriesStorageProvider>,
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders' }],
		dataService: new FakeDataService({ shop: { orders: {} } }),
		preferences: { maxTimeMS: 5000 },
	});
}
/**
 * Without `exact`, a name also matches as part of a longer one and in any case of letters.
 */
const option = (name: string) => page.getByRole('textbox', { name, exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** Enters an empty editor, which gives itself braces. */
async function enter(name: string) {
	await option(name).click();
	// The braces come some frames after the focus. Typing before they stand would take the other
	// way, in which they are put around the typed text.
	await expect.element(option(name)).toHaveTextContent('{}');
}

test('the user types a query, runs it with Enter and resets it', async () => {
	await open();
	await expect.element(button('Reset query')).toHaveAttribute('aria-disabled', 'true');
	await enter('Filter');
	await userEvent.keyboard('a: ');
	// So far the text reads `{a: }`, which can't be parsed.
	await expect.element(button('Find')).toHaveAttribute('aria-disabled', 'true');
	await userEvent.keyboard('{Enter}');
	expect(onApply).not.toHaveBeenCalled();
	const reason = page.getByRole('alert');
	await expect.element(reason).toHaveTextContent(/^Filter: .+ An example: { field: 'value' }$/);
	await userEvent.keyboard('1');
	await expect.element(reason).not.toBeInTheDocument();
	await userEvent.keyboard('{Enter}');
	// A limit that is not given is applied as 0.
	expect(onApply.mock.calls).toMatchObject([[{ filter: { a: 1 }, limit: 0 }]]);

	await button('More Options').click();
	// The limit from the preferences shows as a placeholder, not as a value of the query.
	await expect.element(option('Max Time MS')).toHaveAttribute('placeholder', '5000');
	await option('Limit').fill('5');
	// The key that accepts what an input method has written runs nothing.
	const accept = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true });
	option('Limit').element().dispatchEvent(accept);
	expect(onApply).toHaveBeenCalledOnce();
	await userEvent.keyboard('{Enter}');
	expect(onApply.mock.lastCall).toMatchObject([{ filter: { a: 1 }, limit: 5 }]);
	await option('Limit').fill('-5');
	await userEvent.keyboard('{Enter}');
	await expect.element(reason).toHaveTextContent('Limit: This has to be a whole number.');
	await button('Reset query').click();
	// Resetting hands out the defaults, although a filter and an unreadable limit were still
	// entered.
	expect(onReset.mock.calls).toMatchObject([[{ filter: {}, limit: 0 }]]);
	await expect.element(option('Limit')).toHaveValue('');
});

// Two runs of `a: 1`, one save from outside and two runs of `b: 1` are to leave two entries.
test('a query is recorded once, whoever runs it twice', async () => {
	await open();
	await enter('Filter');
	await userEvent.keyboard('a: 1{Enter}{Enter}');
	await new RecentQueryStorage(backend).saveQuery({ _ns: 'shop.orders', filter: { b: 1 } }); // in another tab
	await option('Filter').fill('{ b: 1 }');
	await button('Find').dblClick();
	await button('Open query history').click();
	// The list may still be loading when the panel opens, so its length is polled.
	await expect.poll(() => page.getByTestId('query-history').getByRole('listitem').length).toBe(2);
});

test('the braces also come around what quick hands have typed before them', async () => {
	await open();
	await expect.element(option('Filter')).toBeVisible();
	// Focus is given by script and the letter inserted in the same task. The delayed step that
	// adds braces then finds `a` instead of an empty editor; simulated keys could arrive too late
	// for that.
	(option('Filter').element() as HTMLElement).focus();
	document.execCommand('insertText', false, 'a');
	await expect.element(option('Filter')).toHaveTextContent('{a}');
	await userEvent.keyboard(': 1{Enter}');
	expect(onApply.mock.calls).toMatchObject([[{ filter: { a: 1 } }]]);
});

test('fields that are typed over a whole filter get their braces when it runs, other texts are left alone', async () => {
	await open();
	await enter('Filter');
	// Selecting all replaces the braces, too, so the new text has none until Enter adds them.
	await userEvent.keyboard('a: 1{Enter}{Control>}a{/Control}b: 2, c: "x"{Enter}');
	await expect.element(option('Filter')).toHaveTextContent('{b: 2, c: "x"}');
	expect(onApply.mock.lastCall).toMatchObject([{ filter: { b: 2, c: 'x' } }]);
	// `NaN` has no colon, and the other two don't become a document by a pair of braces around
	// them. A doubled `{{` is how `userEvent` writes one literal brace, which the comparison below
	// has to undo.
	for (const text of ['NaN', 'b: 2}, {{c: 3', 'f() {{ return "a: 1" }']) {
		await userEvent.keyboard(`{Control>}a{/Control}${text}{Enter}`);
		await expect.element(page.getByRole('alert')).toBeVisible();
		await expect.element(option('Filter')).toHaveTextContent(text.replaceAll('{{', '{'));
	}
	// The two calls are those from before the loop, so none of the refused texts was run.
	expect(onApply).toHaveBeenCalledTimes(2);
	for (const pair of ['[]', '{}']) {
		// The opening sign is doubled as an escape and typed once. The closing one has to merge
		// with the one that the editor adds by itself.
		await userEvent.keyboard(`{Control>}a{/Control}${pair[0].repeat(2)}${pair[1]}`);
		// `toBe` compares the whole text, whereas `toHaveTextContent` would be content with a part
		// and miss a second pair.
		expect(option('Filter').element().textContent).toBe(pair);
	}
	await userEvent.keyboard('{Enter}');
	expect(onApply.mock.lastCall).toMatchObject([{ filter: {} }]);
	await userEvent.keyboard('{Control>}a{/Control}d: 4');
	await button('Find').click({ force: true }); // it is disabled until the editor is left
	// Leaving the editor gives `d: 4` its braces, which makes the query readable in time for the
	// click.
	expect(onApply.mock.lastCall).toMatchObject([{ filter: { d: 4 } }]);
});

test('whoever types the braces has one pair, and neither Enter nor Tab chooses an earlier query', async () => {
	await open({ recents: [{ filter: { a: 12 } }] });
	await enter('Filter');
	// A click beside empty braces puts the cursor between them, where the typed brace must not
	// open a second pair.
	await option('Filter').click(); // behind the braces
	await userEvent.keyboard('{{');
	await userEvent.keyboard('a: 1');
	// The completion has to be showing, or the rest would prove nothing about Enter and Tab.
	await expect.element(page.getByRole('option', { name: /a: 12/ })).toBeVisible();
	await userEvent.keyboard('}');
	await expect.element(option('Filter')).toHaveTextContent(/^\{a: 1\}$/);
	await userEvent.keyboard('{Enter}');
	expect(onApply.mock.calls).toMatchObject([[{ filter: { a: 1 } }]]);
	// `toMatchObject` lets additional fields pass, so the filter is compared once more in full.
	expect(onApply.mock.calls[0][0].filter).toEqual({ a: 1 });

	// Tab has to move the focus on and leave the text as it is.
	await userEvent.tab();
	await expect.element(button('Reset query')).toHaveFocus();
	await expect.element(option('Filter')).toHaveTextContent(/^\{a: 1\}$/);
});

// The first text is a whole document and takes the place of the braces, without its line break.
// The second is readable once it stands between them, so the editor's own paste is left to insert
// it. The third is Extended JSON and is rewritten in shell syntax.
test.each([
	['{ b: 2 }\n', '{ b: 2 }'],
	['b: 2', '{b: 2}'],
	['{ "b": { "$numberInt": "2" } }', '{ "b": NumberInt(\'2\') }'],
])('%j is pasted between the empty braces as %s', async (pasted, text) => {
	await open();
	await enter('Filter');
	const clipboardData = new DataTransfer();
	clipboardData.setData('text/plain', pasted);
	// It has to be cancelable, as the handler prevents the editor's own paste when it replaces the
	// braces itself.
	const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
	option('Filter').element().dispatchEvent(event);
	await expect.element(option('Filter')).toHaveTextContent(text);
	await userEvent.keyboard('{Enter}');
	expect(onApply.mock.calls).toMatchObject([[{ filter: { b: 2 } }]]);
});

test('an earlier query comes back from the history, gets a name and is deleted', async () => {
	await open({ recents: [{ filter: { b: 2 } }] });
	await button('Open query history').click();
	const panel = page.getByTestId('query-history');
	await panel.getByText('2', { exact: true }).click();
	await userEvent.keyboard('{Escape}');
	await expect.element(option('Filter')).toHaveTextContent('{ b: 2 }');
	// Choosing an earlier query fills the editor but doesn't run it.
	expect(onApply).not.toHaveBeenCalled();

	await button('Open query history').click();
	await panel.getByRole('button', { name: 'Favorite Query' }).click();
	// Escape closes the panel in the middle of the name. The rest is typed after opening it again,
	// and `tw` and `os` make `twos` only if the draft was kept and the cursor stands behind it.
	await userEvent.keyboard('tw{Escape}');
	await expect.element(panel).not.toBeInTheDocument();
	await button('Open query history').click(); // the name is still there
	await expect.element(panel.getByRole('textbox', { name: 'Name' })).toHaveFocus();
	await userEvent.keyboard('os{Enter}');
	await expect.element(panel.getByRole('button', { name: 'twos' })).toBeVisible();
	// Enter in the name field saves the favorite; it must not submit the query bar.
	expect(onApply).not.toHaveBeenCalled();
	await panel.getByRole('button', { name: 'Delete Query from List' }).click();
	// The button of the dialog needs `exact`, since its name is also the beginning of `Delete
	// Query from List`.
	await page.getByRole('button', { name: 'Delete Query', exact: true }).click();
	await expect.element(panel.getByText('Your favorite queries will appear here.')).toBeVisible();
	// Confirming in the dialog must not count as a click outside that closes the panel.
	await expect.element(button('Open query history')).toHaveAttribute('aria-expanded', 'true');
});

test('a double click deletes one recent query, not the next one, too', async () => {
	await open({ recents: [1, 2, 3].map(b => ({ filter: { b } })) });
	await button('Open query history').click();
	const trash = page.getByTestId('query-history').getByRole('button', { name: 'Delete Query from List' });
	await expect.poll(() => trash.length).toBe(3);
	// The next one has come to the place of the deleted one when the mouse is pressed again.
	const click = (detail: number) =>
		trash
			.first()
			.element()
			.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
	// `detail` carries the click count, 1 and then 2 for a double click. Sending the events by
	// hand lets the test wait in between until the list has moved up.
	click(1);
	await expect.poll(() => trash.length).toBe(2);
	click(2);
	// A deletion would take effect a little later, so a check made at once would pass even if a
	// second query were about to go.
	await new Promise(resolve => setTimeout(resolve, 50));
	expect(trash.length).toBe(2);
});

// The stored update has a fixed date and a plain 7. `new Date()` and `NumberLong(7)` can therefore
// only come from the saved text.
test('the history shows an update as it was typed', async () => {
	const updateText = '{ $set: { at: new Date(), n: NumberLong(7) } }';
	await open({ recents: [{ update: { $set: { at: new Date(0), n: 7 } }, updateText }] });
	await button('Open query history').click();
	await expect.element(page.getByTestId('query-history')).toHaveTextContent(updateText);
});

test('an empty editor offers earlier queries to whoever comes by key, and after a click covers nothing', async () => {
	await open({ recents: [{ filter: { a: 1 }, limit: 5 }] });
	const earlier = page.getByRole('option', { name: /a: 1.*limit: 5/ });
	await enter('Filter');
	await new Promise(resolve => setTimeout(resolve, 200)); // a list would have opened by now
	await expect.element(earlier).not.toBeInTheDocument();
	// Leaving by key and coming back makes this a focus by key, which opens the list that the
	// click before did not.
	await userEvent.tab({ shift: true });
	await userEvent.tab();
	await earlier.click();
	await expect.element(option('Filter')).toHaveTextContent('{ a: 1 }');
	// A filter from the history brings the other options of its query along, here the limit of 5.
	await expect.element(option('Limit')).toHaveValue('5');
	await button('Fewer Options').click();
	// The limit is hidden now but still applies, which the button tells in its title.
	await expect.element(button('More Options')).toHaveAttribute('title', 'Set: Limit.');
	// No list opens after the click, so Enter reaches the form and runs the query. The single call
	// below also shows that choosing the completion ran nothing.
	await option('Filter').click();
	await userEvent.keyboard('{Enter}');
	expect(onApply.mock.calls).toMatchObject([[{ filter: { a: 1 }, limit: 5 }]]);
});
