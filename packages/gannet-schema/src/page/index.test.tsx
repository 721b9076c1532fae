/*
 * Tests the schema sub-tab in a real browser window, with a fake host in place of the service that
 * samples. Each test opens the window through one helper, replaces the sampler methods it cares
 * about, and then works the page by role, label or test id. Methods that wait for a signal from
 * the test make late, cancelled and overlapping answers repeatable. The expected shares and counts
 * follow from the generated documents, so a change to those changes the numbers in the tests.
 */
import { Decimal128, type Document, Double, Int32, Long, Timestamp } from '@gannet/bson';
import { FakeDataService } from '@gannet/data-service-types';
import { serve } from '@gannet/ferrule-ipc';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import type { AllPreferences } from '@gannet/gannet-preferences-model';
import { QueryBarPlugin } from '@gannet/gannet-query-bar/page';
import { MyQueriesStorageProvider } from '@gannet/my-queries-storage/page';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import { parseSchema } from '@gannet/veltodb-schema';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Locator, userEvent } from 'vitest/browser';
import { calculateSchemaMetadata, type SchemaSampler, schemaSamplerName } from '..';
import { splitSchema } from '../schema-parts';
import { SchemaTab } from '.';

// The choice of how to export is kept in localStorage and would otherwise carry over from one test
// into the next.
beforeEach(() => localStorage.clear());

/**
 * Seven top-level fields, with values that repeat at different rates: each size occurs 20 times in
 * 60 (33%), each colour 10 times, each city once. The name with a dot is there because a filter
 * can't address it, and the dates are an hour apart, so they cover two and a half days.
 */
const documents = Array.from({ length: 60 }, (_, index) => ({
	_id: new Int32(index),
	size: new Int32(index % 3),
	color: ['red', 'green', 'blue', 'grey', 'black', 'white'][index % 6],
	'a.b': new Int32(index % 2),
	place: { city: `City ${index}`, type: 'Point', coordinates: [new Int32(index), new Int32(1)] },
	at: new Date(Date.UTC(2024, 0, 1, index)),
	marks: [new Int32(index % 3), new Int32(5)],
}));

/** Analyses the documents as the host does. */
function createSampler(documents: Document[]): SchemaSampler {
	// Parsed once and kept as a promise that both methods below await. The query isn't looked at,
	// so the page shows 60 documents whatever the filter says; tests of the query look at the
	// arguments of the call instead.
	const schema = parseSchema(documents, { countTexts: true });
	return {
		sampleSchema: async () => ({ id: 1, metadata: calculateSchemaMetadata(await schema) }),
		readSchema: async () => splitSchema(await schema),
		async formatSchema(_id, format) {
			return (async function* () {
				yield JSON.stringify({ format });
			})();
		},
		releaseSchema: async () => {},
	};
}

/**
 * Given preferences replace the default ones as a whole and aren't merged with them, so a test
 * that passes its own has to name each one it needs.
 */
async function open({
	sampler = {} as Partial<SchemaSampler>,
	preferences = { enableExportSchema: true, showInsights: true } as Partial<AllPreferences>,
} = {}) {
	const screen = await renderTestWindow({
		collectionTabs: { queryBar: QueryBarPlugin, tabs: [SchemaTab] },
		// Later properties win: a test that overrides one method keeps the working default of the
		// others.
		serveHost: page => serve(page, schemaSamplerName, { ...createSampler(documents), ...sampler }),
		services: tabs => <MyQueriesStorageProvider backend={createMemoryBackend()}>{tabs}</MyQueriesStorageProvider>,
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders', initialSubtab: 'Schema' }],
		dataService: new FakeDataService({ shop: { orders: {} } }),
		preferences,
	});
	const analyze = () => screen.getByRole('button', { name: 'Analyze schema' }).click();
	const filter = screen.getByRole('textbox', { name: 'Filter' });
	/** The empty filter gives itself braces when it is entered. */
	const fillFilter = async (text: string) => {
		// Clicking first lets the editor put in its braces; waiting for them keeps them from
		// arriving after the text and mixing with it.
		await filter.click();
		await expect.element(filter).toHaveTextContent('{}');
		await filter.fill(text);
	};
	return { screen, analyze, filter, fillFilter };
}

/** Moves the mouse over a chart the way a hand does. */
async function drag(from: Locator, to: Locator, steps = 4) {
	// The centre of each element, in the coordinates of the window that pointer events use.
	const [start, end] = [from, to].map(locator => {
		const { left, top, width, height } = locator.element().getBoundingClientRect();
		return { x: left + width / 2, y: top + height / 2 };
	});
	// The events go to the listbox around the option and not to the option itself, so the chart
	// has to find the bar from clientX. The height stays that of the start.
	const send = (type: string, x: number) =>
		(from.element().closest('[role=listbox]') as Element).dispatchEvent(
			new PointerEvent(type, { bubbles: true, button: 0, pointerId: 1, clientX: x, clientY: start.y }),
		);
	send('pointerdown', start.x);
	// Evenly spaced moves that end exactly on the target: from 10 to 50 in four steps they are at
	// 20, 30, 40 and 50. The bars in between are passed on the way, as with a real mouse.
	for (let step = 1; step <= steps; step++) send('pointermove', start.x + ((end.x - start.x) * step) / steps);
	send('pointerup', end.x);
}

test('the first analysis, too, takes the query that stands there, and none that can’t be read', async () => {
	const sampleSchema = vi.fn(createSampler(documents).sampleSchema);
	const { screen, analyze, filter } = await open({ sampler: { sampleSchema } });
	// Selects what is in the editor and types over it. Real key presses are used instead of fill,
	// so that the query stands there as typed and hasn't been applied.
	const type = async (text: string) => {
		await filter.click();
		await userEvent.keyboard('{Control>}a{/Control}');
		await userEvent.keyboard(text);
	};
	// A bare word is no filter: the message has to appear and the host must not be asked.
	await type('size');
	await analyze();
	await expect.element(screen.getByText(/^Filter: /)).toBeVisible();
	expect(sampleSchema).not.toHaveBeenCalled();
	// In the syntax of userEvent two opening braces type a single one. The closing brace isn't
	// typed; the test counts on the editor to add it.
	await type('{{size: 1');
	await analyze();
	await expect.element(screen.getByText('7 fields in 60 documents')).toBeInTheDocument();
	expect(JSON.stringify(sampleSchema.mock.calls)).toContain('"size":1');
});

test('values are put into the filter by pointer and keyboard, and charts show what it selects', async () => {
	const { screen, analyze, filter } = await open();
	Element.prototype.setPointerCapture = () => {}; // no real pointer has the ids of the test
	await analyze();
	await expect.element(screen.getByText('7 fields in 60 documents')).toHaveRole('status');
	/** However the editor has laid it out. */
	const expectFilter = (text: string) =>
		expect.poll(() => filter.element().textContent?.replace(/\s/g, '')).toContain(text);
	const sizes = screen.getByRole('listbox', { name: 'Values of size' });
	const size = (name: string) => sizes.getByRole('option', { name });
	const getTop = () => size('1').element().getBoundingClientRect().top;
	// Hovering may scroll the bar into view, so its position is measured only afterwards, as the
	// reference for the check further down.
	await size('1').hover();
	const top = getTop();
	await size('1').click();
	await expectFilter('{size:NumberInt("1")}');
	await expect.element(size('1')).toHaveAttribute('aria-selected', 'true');
	await userEvent.keyboard('{ArrowRight}');
	// The label and the share follow each other without a space: the value 2 with 33%, as 20 of 60
	// documents have it.
	await expect.element(screen.getByRole('tooltip')).toHaveTextContent('233%');
	// Shift extends the choice from the bar that was clicked, 1, to the one the arrow key has
	// reached, 2, which turns the single value into a range.
	await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
	await expectFilter('{size:{$gte:NumberInt("1"),$lte:NumberInt("2")}}');
	// A new drag replaces the range before it: the upper end falls from 2 to 1.
	await drag(size('0'), size('1'));
	await expectFilter('{size:{$gte:NumberInt("0"),$lte:NumberInt("1")}}');
	// The filter has more lines now.
	await expect.poll(() => Math.abs(getTop() - top)).toBeLessThan(2);

	// Both ends of the range have to hold for one element.
	await screen
		.getByTestId('schema-field')
		.filter({ hasText: 'marks' })
		.getByRole('button', { name: 'Int32 (100%)' })
		.click();
	const marks = screen.getByRole('listbox', { name: 'Values of marks' });
	await drag(marks.getByRole('option', { name: '0' }), marks.getByRole('option', { name: '2' }));
	await expectFilter('marks:{$elemMatch:{$gte:NumberInt("0"),$lte:NumberInt("2")}}');
	// The bar for 1 was neither the start nor the end of the drag; it counts as selected because
	// it lies within 0 to 2.
	await expect.element(marks.getByRole('option', { name: '1' })).toHaveAttribute('aria-selected', 'true');

	// Texts have no range to fill in, so the filter lists each bar from the start to the end of
	// the drag, with green between them.
	const colors = screen.getByRole('listbox', { name: 'Values of color' });
	await drag(colors.getByRole('option', { name: 'red' }), colors.getByRole('option', { name: 'blue' }));
	await expectFilter('color:{$in:["red","green","blue"]}');
	// A filter would look for "b" inside of "a".
	const dotted = screen.getByRole('listbox', { name: 'Values of a.b' });
	const before = filter.element().textContent;
	// The click is forced, so the browser doesn't first check whether the bar can take it. Another
	// click follows before the filter is compared, which gives a wrong change the time to show up.
	await dotted.getByRole('option', { name: '1' }).click({ force: true });
	await screen.getByRole('button', { name: 'Expand Document Schema' }).click();
	expect(filter.element().textContent).toBe(before);
	// Every document has a city of its own, so the test takes the first button and checks only how
	// the value begins. The path holds a dot and therefore needs quotes.
	await screen.getByRole('button', { name: 'Add City' }).first().click();
	await expectFilter('"place.city":"City');
});

test('a text has its share of all values, also when rarer ones have no bar', async () => {
	// Each fourth document has Lyon, 125 of 500 or 25%. The other 375 cities occur once each, far
	// more than the 100 bars that are drawn. A share counted from the drawn bars alone would come
	// out higher: 125 of 224, about 56%.
	const documents = Array.from({ length: 500 }, (_, index) => ({ city: index % 4 ? `City ${index}` : 'Lyon' }));
	const { screen, analyze } = await open({ sampler: createSampler(documents) });
	await analyze();
	const cities = screen.getByRole('listbox', { name: 'Values of city' });
	await cities.getByRole('option', { name: 'Lyon' }).hover();
	await expect.element(screen.getByRole('tooltip')).toHaveTextContent('Lyon25%');
	expect(cities.getByRole('option').elements()).toHaveLength(100);
	await expect.element(screen.getByText('12.5%')).toBeVisible();
});

test('after a look at another tab the fields stand where they were, as far open as they were', async () => {
	// A single document with 40 nested fields makes a list long enough to scroll, and each of them
	// can be expanded.
	const fields = Array.from({ length: 40 }, (_, index) => [`field ${index}`, { a: new Int32(index) }]);
	const { screen, analyze } = await open({ sampler: createSampler([Object.fromEntries(fields)]) });
	await analyze();
	const field = screen.getByTestId('schema-field').filter({ hasText: 'field 30' });
	await field.getByRole('button', { name: 'Expand Document Schema' }).click();
	field.element().scrollIntoView();
	const getTop = () => field.element().getBoundingClientRect().top;
	const top = getTop();
	await screen.getByRole('button', { name: 'Create new tab' }).click();
	// The content of a tab that isn't shown is taken out of the page, so position and open state
	// have to be kept elsewhere.
	await expect.element(field).not.toBeInTheDocument();
	// A user who only passes by leaves before the fields are back in their place.
	const [first, second] = screen.getByRole('tab', { name: 'orders' }).elements() as HTMLElement[];
	// Goes back, away and back again. Only a microtask passes between the clicks, so the browser
	// can't paint and nothing that waits for a frame has run.
	for (const tab of [first, second, first]) {
		tab.click();
		await Promise.resolve(); // drawn by then, but not painted
	}
	// Checked at once, without polling: field 30 must be there in the first drawing, although it
	// is far down the list.
	expect(field.elements(), 'among the fields that are painted first').toHaveLength(1);
	await expect.element(field.getByRole('button', { name: 'Collapse Document Schema' })).toBeInTheDocument();
	await expect.poll(() => Math.abs(getTop() - top)).toBeLessThan(2);
});

test('however rare types are, their names can be read within their column', async () => {
	// Eight types that occur once each, 1 of 500 or 0.2%. Past the end of this list the lookup
	// gives undefined and an Int32 steps in, which makes nine types in all.
	const rare = ['a', true, new Date(), /a/, new Double(0.5), new Long(1), new Decimal128('1'), new Timestamp(1n)];
	const documents = Array.from({ length: 500 }, (_, index) => ({ size: rare[index] ?? new Int32(index) }));
	const { screen, analyze } = await open({ sampler: createSampler(documents) });
	await analyze();
	const types = screen.getByTestId('schema-field-type-list');
	await expect.element(types.getByRole('button', { name: 'String (0.2%)' })).toBeVisible();
	const { right } = types.element().getBoundingClientRect();
	const names = [...types.element().querySelectorAll('button > :first-child')];
	expect(names).toHaveLength(9);
	// A name whose content is wider than its box is cut off. None may be, and the next check makes
	// sure that none sticks out of the column on the right either.
	expect(names.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)).toEqual([]);
	expect(Math.max(...names.map(name => name.getBoundingClientRect().right))).toBeLessThanOrEqual(right);
});

test('an analysis can be stopped while it samples; failures tell what to do', async () => {
	let answer: (error?: Error) => void = () => {};
	// Stays open until the page aborts it or the test answers. Each call puts its own reject into
	// answer, so that answer belongs to the latest analysis.
	const sampleSchema: SchemaSampler['sampleSchema'] = (_id, _ns, _query, { signal } = {}) =>
		new Promise((_resolve, reject) => {
			signal?.addEventListener('abort', () => reject(signal.reason));
			answer = error => reject(error);
		});
	const { screen, analyze } = await open({ sampler: { sampleSchema } });
	await analyze();
	await screen.getByRole('button', { name: 'Stop' }).click();
	await expect.element(screen.getByTestId('schema-toolbar-error-message')).toHaveTextContent('Analysis cancelled');
	// Both failures come as a rejection of the same call: one is told by its code, the other by
	// its text, and each has a message of its own.
	for (const [error, testId] of [
		[Object.assign(new Error('slow'), { code: 50 }), 'schema-toolbar-timeout-message'],
		[new Error('Schema analysis aborted: Fields count above 1000'), 'schema-toolbar-complexity-abort-message'],
	] as const) {
		await analyze();
		// Stop shows that the new analysis has begun. Answering earlier could hit the promise of
		// the previous one, which is already settled.
		await expect.element(screen.getByRole('button', { name: 'Stop' })).toBeVisible();
		answer(error);
		await expect.element(screen.getByTestId(testId)).toBeVisible();
	}
	const banner = screen.getByTestId('schema-toolbar-complexity-abort-message');
	await banner.getByRole('button', { name: 'Close' }).click();
	await expect.element(banner).not.toBeInTheDocument();
});

test('a result that arrives after Stop is not shown, and is released', async () => {
	let send = () => {};
	const releaseSchema = vi.fn(async () => {});
	// Sampling succeeds at once and only the reading hangs, so Stop comes when the host already
	// holds a result under an id.
	const readSchema: SchemaSampler['readSchema'] = async () => {
		await new Promise<void>(resolve => {
			send = resolve;
		});
		return splitSchema({ count: 0, fields: [] });
	};
	const { screen, analyze } = await open({ sampler: { readSchema, releaseSchema } });
	await analyze();
	await screen.getByRole('button', { name: 'Stop' }).click();
	send();
	await expect.element(screen.getByTestId('schema-toolbar-error-message')).toHaveTextContent('Analysis cancelled');
	await expect.element(screen.getByText('Explore your schema')).toBeVisible();
	// The id is the one that sampleSchema gave. Releasing it twice would fail here as well as not
	// releasing it.
	expect(releaseSchema).toHaveBeenCalledExactlyOnceWith(1);
});

test('a query that is applied during an analysis takes the place of the one before', async () => {
	// Each call leaves its resolver here in the order of the calls, so the test can let the first
	// and the second analysis finish separately.
	const answers: (() => void)[] = [];
	const { sampleSchema: sample } = createSampler(documents);
	const sampleSchema = vi.fn<SchemaSampler['sampleSchema']>(async (...args) => {
		await new Promise<void>(resolve => answers.push(resolve));
		return sample(...args);
	});
	const { screen, analyze, fillFilter } = await open({ sampler: { sampleSchema } });
	await analyze();
	await expect.element(screen.getByRole('button', { name: 'Stop' })).toBeVisible();
	await fillFilter('{ size: 1 }');
	await screen.getByRole('button', { name: 'Analyze', exact: true }).click();
	// The same query is applied once more while it is being analysed. That must not start a third
	// call: the second answer has to be enough to finish.
	await screen.getByRole('button', { name: 'Analyze', exact: true }).click();
	await expect.poll(() => answers).toHaveLength(2);
	expect(sampleSchema.mock.calls[1][2]).toMatchObject({ query: { size: 1 } });
	// The answer of the replaced analysis comes first and must change nothing: the page is still
	// busy until the second one arrives.
	answers[0]();
	await expect.element(screen.getByRole('button', { name: 'Stop' })).toBeVisible();
	answers[1]();
	await expect.element(screen.getByTestId('schema-analysis-message')).toBeVisible();
	await expect.element(screen.getByText(/The schema content is outdated/)).not.toBeInTheDocument();
});

test('what Documents would show is what is analysed', async () => {
	const { sampleSchema: sample } = createSampler(documents);
	const sampleSchema = vi.fn(sample);
	// No sort is typed in this test, so the one expected below can come only from this preference.
	const preferences = { defaultSortOrder: '{ _id: -1 }' as const };
	const { screen, fillFilter } = await open({ sampler: { sampleSchema }, preferences });
	await fillFilter('{ size: 1 }');
	await screen.getByRole('button', { name: 'More Options' }).click();
	const type = (name: string, text: string) => screen.getByRole('textbox', { name, exact: true }).fill(text);
	await type('Collation', "{ locale: 'de' }");
	await type('Index Hint', '{ size: 1 }');
	await type('Skip', '3');
	await type('Limit', '10');
	await screen.getByRole('button', { name: 'Analyze', exact: true }).click();
	await expect.poll(() => sampleSchema.mock.calls.length).toBe(1);
	// The query and the options are the third and fourth arguments. What selects documents goes
	// into the former; collation and hint, which say how to run it, go into the latter.
	const [, , query, options] = sampleSchema.mock.calls[0];
	expect(query).toMatchObject({ query: { size: 1 }, sort: { _id: -1 }, skip: 3, limit: 10 });
	expect(options).toMatchObject({ collation: { locale: 'de' }, hint: { size: 1 }, countTexts: true });
});

test('the menu shares the schema the way that the user has chosen', async () => {
	const { screen } = await open();
	// Waits until the sub-tab is drawn, so that its plugin is listening before the event is sent.
	await expect.element(screen.getByText('Explore your schema')).toBeVisible();
	globalAppRegistry.emit('menu-share-schema-json');
	await screen.getByText('Do not show me this message again').click();
	await screen.getByRole('button', { name: 'Try new Export' }).click();
	const error = screen.getByTestId('schema-export-error-message');
	await expect.element(error).toHaveTextContent('Please analyze the collection');
	expect(localStorage.getItem('schemaExportLegacyModalChoice')).toBe('export');
	await userEvent.keyboard('{Escape}');
	await expect.element(error).not.toBeInTheDocument();
	// The second time no question comes in between: the choice is remembered and leads straight to
	// the export, which still lacks an analysis.
	globalAppRegistry.emit('menu-share-schema-json');
	await expect.element(error).toBeVisible();
});

test('the export saves nothing while it makes another form', async () => {
	let finish = () => {};
	// Only the expanded form hangs, so the test can switch away from it while it is being made.
	// The text comes in two pieces, and the closing quote shows that the dialog joins them.
	const formatSchema: SchemaSampler['formatSchema'] = async (_id, format) => {
		if (format === 'expandedJSON')
			await new Promise<void>(resolve => {
				finish = resolve;
			});
		return (async function* () {
			yield `"${format}`;
			yield '"';
		})();
	};
	const { screen, analyze } = await open({ sampler: { formatSchema } });
	await analyze();
	await screen.getByRole('button', { name: 'Export Schema' }).click();
	const dialog = screen.getByRole('dialog');
	const text = dialog.getByRole('textbox', { name: 'JSON Schema' });
	await expect.element(text).toHaveTextContent('"standardJSON"');
	await dialog.getByText('Expanded').click();
	await expect.element(dialog.getByRole('button', { name: 'Export..' })).toHaveAttribute('aria-disabled', 'true');
	await dialog.getByText('VeltoDB').click();
	await expect.element(text).toHaveTextContent('"veltoDBJSON"');
	// The expanded form arrives after the other one is shown; the name of the saved file below
	// proves which form is still chosen.
	finish();
	let saved: HTMLAnchorElement | undefined;
	// Catches the link that starts the download, so that no file is saved. Anchors inherit click
	// from HTMLElement, so deleting this property afterwards brings the inherited method back.
	HTMLAnchorElement.prototype.click = function () {
		saved = this;
	};
	onTestFinished(() => void Reflect.deleteProperty(HTMLAnchorElement.prototype, 'click'));
	await dialog.getByRole('button', { name: 'Export..' }).click();
	await expect.element(dialog).not.toBeInTheDocument();
	expect(saved?.download).toBe('schema-shop-orders-veltoDBJSON.json');
});

// Checks three states in turn, since each shows parts the others don't: the invitation, the fields
// with an expanded document and a selected bar, and the export dialog.
test.each(['light', 'dark'] as const)('every part of the tab is accessible in the %s theme', async theme => {
	// Set before the window opens, so that the first drawing already has the colours under test.
	await setSystemTheme(theme);
	const { screen, analyze } = await open();
	await expect.element(screen.getByText('Explore your schema')).toBeVisible();
	await expectAccessible('invitation');
	await analyze();
	await screen.getByRole('button', { name: 'Expand Document Schema' }).click();
	await screen.getByRole('listbox', { name: 'Values of color' }).getByRole('option', { name: 'red' }).click();
	await expectAccessible('fields');
	await screen.getByRole('button', { name: 'Export Schema' }).click();
	await expect.element(screen.getByRole('textbox', { name: 'JSON Schema' })).toBeVisible();
	await expectAccessible('export');
});
