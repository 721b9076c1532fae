/*
 * Tests the aggregations tab as a user meets it, in a rendered window with a fake data service.
 * The function open draws the tab with a given pipeline and records each pipeline that the service
 * is asked to aggregate, previews and runs alike. Tests then compare that record with what the
 * screen shows, or hold a call to look at the moments in between. Keyboard focus and the messages
 * in status elements are checked throughout, as they are part of how the tab is used without a
 * mouse.
 */
import type { Document } from '@gannet/bson';
import { FakeDataService } from '@gannet/data-service-types';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { setCodemirrorEditorValue } from '@gannet/gannet-editor/page';
import type { AllPreferences } from '@gannet/gannet-preferences-model';
import { MyQueriesStorageProvider } from '@gannet/my-queries-storage/page';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import { expect, test } from 'vitest';
import { type Locator, userEvent } from 'vitest/browser';
import { AggregationsTab } from '.';
import { useCases } from './wizard/use-cases';

/**
 * Draws a window with one tab for shop.orders. The count of documents can be set apart from the
 * documents themselves, so that a large collection needs no data.
 */
async function open(initialPipelineText: string, preferences: Partial<AllPreferences> = {}, document_count = 1) {
	const dataService = new FakeDataService({ shop: { orders: { documents: [{ _id: 1 }], document_count } } });
	const pipelines: Document[][] = [];
	dataService.answers.aggregate = async (_ns, pipeline) => {
		// Recorded before an answer is chosen, so pipelines whose result is empty are listed too.
		pipelines.push(pipeline);
		// Counting the results is a pipeline of its own that ends in $count. Its 7 differs from
		// the one document below, so a test can tell the total from the page shown.
		if (pipeline.at(-1)?.$count) return [{ count: 7 }];
		// A pipeline with $out gives back no documents, as on a real server.
		return pipeline.some(stage => stage.$out) ? [] : [{ _id: 1, state: 'paid' }];
	};
	dataService.answers.explainAggregate = async () => ({});
	const screen = await renderTestWindow({
		collectionTabs: { tabs: [AggregationsTab] },
		services: tabs => <MyQueriesStorageProvider backend={createMemoryBackend()}>{tabs}</MyQueriesStorageProvider>,
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders', initialPipelineText }],
		dataService,
		preferences,
	});
	await expect.element(screen.getByTestId('aggregations')).toBeVisible();
	// Polls, because previews are asked for some time after the text changes. The match has to be
	// exact, including a $limit that the tab appends.
	const isAsked = (pipeline: Document[]) => expect.poll(() => pipelines).toContainEqual(pipeline);
	return {
		screen,
		dataService,
		pipelines,
		isAsked,
		readOrder: () => readOrder(screen.getByTestId('pipeline-summary')),
	};
}

/**
 * Reads the operators from the list items of the summary, in the order of the page.
 */
const readOrder = (summary: Locator) => [...summary.element().querySelectorAll('li')].map(stage => stage.textContent);
/**
 * Replaces the text of an editor at once, without key presses. The helper wants the element around
 * the textbox that carries data-codemirror.
 */
const write = (editor: Locator, text: string) =>
	setCodemirrorEditorValue(editor.element().closest('[data-codemirror]') as HTMLElement, text);

const write$out = "[{ $match: { a: 1 } }, { $out: 'copy' }]";

test('exactly the pipeline runs that the user has confirmed', async () => {
	const { screen, dataService, pipelines } = await open(write$out);
	// Held, so that the pipeline can be edited between the click on Run and the question.
	const lookup = dataService.hold('collectionInfo');
	await screen.getByRole('button', { name: 'Run aggregation' }).click();
	await lookup.called;
	// The server is slow to say whether the collection exists, and the user goes on writing.
	await write(screen.getByRole('textbox', { name: 'Body of stage 1' }), '{ a: 2 }');
	lookup.release();
	const question = screen.getByRole('dialog', { name: 'A write operation will occur' });
	// The fake service knows only shop.orders, so shop.copy counts as new here.
	await expect.element(question).toHaveTextContent('execute a $out operation, creating "shop.copy" on ');
	// The harmless button has the focus: whoever presses Enter without reading writes nothing.
	await expect.element(question.getByRole('button', { name: 'Cancel' })).toHaveFocus();
	await question.getByRole('button', { name: 'Yes, run pipeline' }).click();
	await expect.element(screen.getByText('Results persisted in shop.copy namespace')).toBeVisible();
	// The editor says { a: 2 } by now, but what runs is the pipeline with { a: 1 } for which the
	// question was asked. The filter leaves out previews, which are recorded in the same list.
	expect(pipelines.filter(pipeline => pipeline.some(stage => stage.$out))).toEqual([
		[{ $match: { a: 1 } }, { $out: 'copy' }],
	]);

	await screen.getByRole('button', { name: 'Edit' }).click();
	const refuse = async () => {
		throw new Error('not authorized');
	};
	// A collection that the server doesn't list, with documents that can be read, and without the right to read them.
	dataService.answers.collectionInfo = async () => null;
	// With no entry for the collection, finding a document proves that it exists, and a refusal
	// leaves it open. Both must lead to the stronger warning about overwriting.
	for (const find of [async () => [{ _id: 1 }], refuse]) {
		dataService.answers.find = find;
		await screen.getByRole('button', { name: 'Run aggregation' }).click();
		await expect.element(question).toHaveTextContent('overwriting "shop.copy"');
		await question.getByRole('button', { name: 'Cancel' }).click();
		// The locator would match the old dialog in the next round as well, so that one has to be
		// gone first.
		await expect.element(question).not.toBeInTheDocument();
	}
	// Still the one run from above: neither of the two cancelled questions has led to another.
	expect(pipelines.filter(pipeline => pipeline.some(stage => stage.$out))).toHaveLength(1);
});

test('previews say where their groups may lack documents', async () => {
	const pipeline = "[{ $match: {} }, { $group: { _id: '$a' } }, { $sort: { _id: 1 } }, { $out: 'copy' }]";
	// The limit itself is tested and the first count beyond it: 100000 documents are all counted,
	// so no note is due, while 100001 are one too many. The numbers 1 and 2 are the positions of
	// $group and of the $sort that works on its groups.
	for (const [count, stages] of [
		[100_000, []],
		[100_001, [1, 2]],
	] as const) {
		const { screen } = await open(pipeline, {}, count);
		const note = 'Groups count at most the first 100000 documents here. A run counts all.';
		const previews = screen.getByTestId('stage-preview');
		// Gives the positions of the previews that carry the note, counted from 0. An empty array
		// adds nothing to the result of flatMap.
		const findNotes = () =>
			previews.elements().flatMap((preview, stage) => (preview.textContent.includes(note) ? stage : []));
		// The notes are read once and without waiting, so all four previews must be there before.
		await expect.poll(() => previews.elements().length).toBe(4);
		expect(findNotes()).toEqual(stages);
		await screen.getByRole('button', { name: 'Open stage in focus mode' }).nth(1).click();
		const output = screen.getByTestId('stage-output');
		await expect.element(output).toBeVisible();
		// stages.length && 1 is 0 for no stages and 1 for two, the number of notes expected in a
		// single preview.
		expect(output.getByText(note).elements()).toHaveLength(stages.length && 1);
		// The input of $group comes from $match, where no groups have been made yet.
		expect(screen.getByTestId('stage-input').getByText(note).elements()).toEqual([]);
		await userEvent.keyboard('{Escape}');
		await screen.getByRole('tab', { name: 'Text' }).click();
		await expect.element(screen.getByTestId('pipeline-preview')).toBeVisible();
		expect(screen.getByTestId('pipeline-preview').getByText(note).elements()).toHaveLength(stages.length && 1);
		// The next round draws a window of its own, and its locators must not find elements of
		// this one.
		await screen.unmount();
	}
});

// Looks at aria-disabled, which says to assistive technology that the button can't be used.
test('a pipeline that writes cannot be run in read-only mode', async () => {
	const { screen } = await open(write$out, { readOnly: true });
	await expect
		.element(screen.getByRole('button', { name: 'Run aggregation' }))
		.toHaveAttribute('aria-disabled', 'true');
});

test('a pipeline becomes a view only where one can write', async () => {
	const { screen, dataService } = await open('[{ $match: {} }]');
	// Opens the menu, reads it and closes it again, so that it can be called repeatedly by the
	// poll below.
	const readMenu = async () => {
		await screen.getByRole('button', { name: 'Save', exact: true }).click();
		await expect.element(screen.getByRole('menuitem', { name: 'Save as' })).toBeVisible();
		const items = screen.getByRole('menuitem').elements();
		await userEvent.keyboard('{Escape}');
		return items.map(item => item.textContent);
	};
	expect(await readMenu()).toContain('Create view');
	// The same connection now leads to a secondary of a replica set, which takes no writes. The
	// menu has to follow without the tab being opened anew.
	dataService.changeTopology('Single', ['RSSecondary']);
	await expect.poll(readMenu).not.toContain('Create view');
});

// While the results are on the screen, nobody sees the previews, and asking for them would be work
// for the server without use.
test('what others write is previewed once somebody sees it', async () => {
	const { screen, pipelines, isAsked } = await open('[{ $match: {} }]');
	const preview = [{ $match: {} }, { $limit: 10 }];
	await isAsked(preview);
	await screen.getByRole('button', { name: 'Run aggregation' }).click();
	await expect.element(screen.getByTestId('aggregation-results')).toBeVisible();
	// Empties the array in place, since the fake service goes on pushing to this very object.
	pipelines.length = 0;
	globalAppRegistry.emit('documents-written', { ns: 'shop.orders' }, { connectionId: 'a' });
	await expect.element(screen.getByTestId('aggregation-results')).toBeVisible();
	expect(pipelines).toEqual([]);
	await screen.getByRole('button', { name: 'Edit' }).click();
	// The preview is made up for as soon as the stages are back on the screen.
	await isAsked(preview);
});

// One long walk through the tab with the keyboard. Each part relies on the state and the focus
// that the part before has left.
test('a pipeline is written and run by keys, and what comes of it is told', async () => {
	const { screen, dataService, isAsked } = await open('[{ $match: {} }]');
	const body = screen.getByRole('textbox', { name: 'Body of stage 1' });
	// Looks in elements with the role status, whose changes screen readers announce by themselves.
	const tells = (text: string) =>
		expect.element(screen.getByRole('status').filter({ hasText: text })).toBeInTheDocument();
	await body.click();
	// Selects the whole body and types over it. Two numbers in a row are no expression, so the
	// second is the unexpected token.
	await userEvent.keyboard('{Control>}a{/Control}5 5');
	const error = screen.getByRole('note').filter({ hasText: 'Unexpected token' });
	await expect.element(error).toBeVisible();
	// While one is still typing, the error is only shown as a note; announcing it at each key
	// would disturb.
	expect(screen.getByRole('status').filter({ hasText: 'Unexpected token' }).elements()).toEqual([]);
	await userEvent.keyboard('{Control>}{Enter}{/Control}');
	await tells('The pipeline has errors.');
	await expect.element(body).toHaveTextContent('5 5');
	// Leaving the editor is the moment at which the error of the stage is announced.
	screen.getByRole('button', { name: 'Save', exact: true }).element().focus();
	await tells('Unexpected token');

	await write(body, '{ a: 1 }');
	await body.click();
	await userEvent.keyboard('{Control>}{Enter}{/Control}');
	await tells('Showing 1 – 1');
	// The run was started from the editor, which the results replace. Without a new place the
	// focus would be lost.
	await expect.element(screen.getByRole('button', { name: 'Run aggregation' })).toHaveFocus();
	// A run asks for a page of 20 documents, a preview for 10, which tells the two apart in the
	// record.
	await isAsked([{ $match: { a: 1 } }, { $limit: 20 }]);
	screen.getByRole('button', { name: 'count results' }).element().focus();
	await userEvent.keyboard('{Enter}');
	await tells('Showing 1 – 1 of 7');
	// The button that was pressed gives way to this one, and the focus has to pass over to it.
	await expect.element(screen.getByRole('button', { name: 'Refresh document count' })).toHaveFocus();

	await isAsked([{ $match: { a: 1 } }, { $limit: 10 }]); // or the preview would be held
	const stopped = dataService.hold('aggregate');
	await screen.getByRole('button', { name: 'Run aggregation' }).click();
	await stopped.called;
	// The range of the earlier run must not stand beside a run that has no results yet.
	await expect.element(screen.getByTestId('aggregation-results-range')).not.toBeInTheDocument();
	screen.getByRole('button', { name: 'Stop' }).element().focus();
	// After the stop the focus must be near enough for one Tab to reach the button for another
	// try.
	await userEvent.keyboard('{Enter}{Tab}');
	await expect.element(screen.getByRole('button', { name: 'RETRY' })).toHaveFocus();

	screen.getByRole('button', { name: 'Edit' }).element().focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByRole('button', { name: 'Run aggregation' })).toHaveFocus();
	await screen.getByRole('button', { name: 'Open stage in focus mode' }).click();
	const dialog = screen.getByRole('dialog', { name: 'Stage in focus mode' });
	await expect.element(dialog.getByRole('textbox', { name: 'Body of stage 1' })).toHaveFocus();
	// Adds a stage before the one in focus mode and goes to it, so the old stage 1 is found as
	// stage 2 below.
	await userEvent.keyboard('{Control>}{Shift>}b{/Shift}{/Control}');
	await expect.element(dialog.getByText('Stage 1: select')).toBeVisible();
	await expect.element(screen.getByRole('textbox', { name: 'Body of stage 2' })).toHaveTextContent('{ a: 1 }');
	// Whoever chooses the operator types on at once.
	await expect.element(dialog.getByRole('combobox').getByRole('textbox')).toHaveFocus();
	// Typed in one go: Enter takes the operator, and 57 must already land in the body.
	await userEvent.keyboard('$limit{Enter}57');
	await expect.element(dialog.getByRole('textbox', { name: 'Body of stage 1' })).toHaveTextContent(/57$/);
});

test('stages are moved, added and deleted by the keyboard, and the focus stays with them', async () => {
	const { screen, readOrder } = await open('[{ $match: {} }, { $sort: { a: 1 } }, { $limit: 1 }]');
	await expect.poll(readOrder).toEqual(['$match', '$sort', '$limit']);
	const handle = screen.getByRole('button', { name: 'Stage 3' });
	(handle.element() as HTMLElement).focus();
	// Space picks the stage up, the arrow moves it and space drops it. Waiting for each
	// announcement keeps the next key from coming before the last one has worked.
	for (const [key, announcement] of [
		[' ', 'The stage is at position 3 of 3.'],
		['{ArrowUp}', 'The stage is at position 2 of 3.'],
		[' ', 'The stage was dropped at position 2 of 3.'],
	] as const) {
		await userEvent.keyboard(key);
		await expect.element(screen.getByText(announcement)).toBeInTheDocument();
	}
	await expect.poll(readOrder).toEqual(['$match', '$limit', '$sort']);
	// The focus has moved along with the stage, from handle 3 to handle 2.
	await expect.element(screen.getByRole('button', { name: 'Stage 2' })).toHaveFocus();

	// nth counts from 0, so this is the second card, $limit, which has just been moved there.
	const options = screen.getByTestId('stage-card').nth(1).getByRole('button', { name: 'Options' });
	await options.click();
	await screen.getByRole('menuitem', { name: 'Delete stage' }).click();
	await expect.poll(readOrder).toEqual(['$match', '$sort']);
	// The focus goes to the stage that takes the place of the deleted one, here $sort.
	await expect.element(screen.getByRole('button', { name: 'Stage 2' })).toHaveFocus();
	// The first of these buttons stands above all stages, so the new stage becomes stage 1.
	await screen.getByRole('button', { name: 'Add stage' }).first().click();
	await userEvent.keyboard('$cou{Enter}');
	await expect.poll(readOrder).toEqual(['$count', '$match', '$sort']);
	await expect.element(screen.getByRole('textbox', { name: 'Body of stage 1' })).toHaveFocus();
	await userEvent.keyboard('n');
	// Only n was typed. The quotes belong to the body of $count, and the cursor has to stand
	// between them.
	await expect.element(screen.getByRole('textbox', { name: 'Body of stage 1' })).toHaveTextContent("'n'");
});

test('a form of the wizard is given up only with a question once something is chosen there', async () => {
	const { screen } = await open('[]');
	const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
	// Answers a question with Cancel and waits until it is gone, after which the form must be as
	// it was.
	const refuse = async (title: string, text: string) => {
		const question = screen.getByRole('dialog', { name: title });
		await expect.element(question).toHaveTextContent(text);
		await question.getByRole('button', { name: 'Cancel' }).click();
		await expect.element(question).not.toBeInTheDocument();
	};
	const asText = screen.getByRole('tab', { name: 'Text' });
	const addForm = () => screen.getByTestId('aggregation-side-panel').getByText('Join documents').click();
	await press('Toggle Stage Wizard');
	await addForm();
	// Nothing is filled in yet, so the change to text goes through without a question. A second
	// form is added afterwards for the part that does ask.
	await asText.click();
	await screen.getByRole('tab', { name: 'Stages' }).click();
	await addForm();

	const name = screen.getByRole('textbox', { name: 'Name of the array' });
	await name.fill('customers');
	await asText.click();
	await refuse('Are you sure you want to edit the pipeline as text?', 'will be lost');
	await press('Create new');
	await refuse('Are you sure you want to create a new pipeline?', 'abandon unsaved changes');
	await screen.getByTestId('workspace-tab-button').hover();
	await press('Close Tab');
	// Closing the tab asks in a dialog that is recognised by its text, not by a title.
	await refuse('', 'the unsaved pipeline of shop.orders');
	// Three questions were cancelled, and the form still has what was typed.
	await expect.element(name).toHaveValue('customers');
	await press('Hide Stage Wizard'); // it would be open in the next tab, too
});

test.each(['light', 'dark'] as const)('every part of the tab is accessible in the %s theme', async theme => {
	await setSystemTheme(theme);
	// The value of a is missing, so the tab starts with the text and its errors, the first state
	// to be examined.
	const { screen } = await open("[{ $match: { a: } }, { $out: 'copy' }]");
	const press = (name: string) => screen.getByRole('button', { name }).first().click();
	await expect.element(screen.getByTestId('pipeline-text-errors')).toBeVisible();
	await expectAccessible('errors of a text');
	// The text has to be valid before the stages can be shown. $out at the end brings the question
	// and the message about persisted results into the run below.
	await write(screen.getByRole('textbox', { name: 'Pipeline' }), "[{ $match: {} }, { $search: {} }, { $out: 'copy' }]");
	await screen.getByRole('tab', { name: 'Stages' }).click();
	await expect.element(screen.getByTestId('stage-card').first()).toBeVisible();
	await press('More Options');
	await expectAccessible('stages');
	await press('More Settings');
	await expectAccessible('settings');
	await userEvent.keyboard('{Escape}');
	// Closing the settings gives the focus back to the button that opened them.
	await expect.element(screen.getByRole('button', { name: 'More Settings' })).toHaveFocus();

	await press('Toggle Stage Wizard');
	// Adds a card for each use case, so that every form of the wizard is on the page when it is
	// examined.
	for (const { title } of useCases) await screen.getByTestId('aggregation-side-panel').getByText(title).click();
	await expect.element(screen.getByTestId('wizard-card').nth(useCases.length - 1)).toBeInTheDocument();
	await expectAccessible('wizard');
	await press('Hide Stage Wizard');
	await expect.element(screen.getByRole('button', { name: 'Toggle Stage Wizard' })).toHaveFocus();

	await press('Open stage in focus mode');
	await expect.element(screen.getByTestId('focus-mode-toolbar')).toBeVisible();
	await expectAccessible('focus mode');
	await userEvent.keyboard('{Escape}');

	await press('Open saved pipelines');
	await expect.element(screen.getByText('No saved pipelines found.')).toBeVisible();
	await expectAccessible('saved pipelines');
	await userEvent.keyboard('{Escape}');

	await press('Run aggregation');
	await press('Yes, run pipeline');
	await expect.element(screen.getByText('Results persisted in')).toBeVisible();
	await expectAccessible('results');
});
