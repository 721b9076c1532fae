/*
 * Runs the Validation tab in a rendered test window against a fake data service, and checks what
 * the user sees and what gets stored. Each test calls open, which puts the tab beside a second
 * one, wraps the answers of the service and hands back the screen with short helpers. The tests
 * then steer the timing: hold keeps an answer back until release, and replaced answers make the
 * service fail. The array saved records what is stored, by the tab and by the test itself alike.
 */
import { type Document, Int32, ObjectId } from '@gannet/bson';
import { type CollectionInfo, FakeDataService } from '@gannet/data-service-types';
import { serve } from '@gannet/ferrule-ipc';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { setCodemirrorEditorValue } from '@gannet/gannet-editor/page';
import { type SchemaSampler, schemaSamplerName } from '@gannet/gannet-schema';
import { expect, test } from 'vitest';
import { ValidationTab } from '.';

const metadata = { field_types: {}, geo_data: false, optional_field_count: 0, schema_depth: 1, variable_type_count: 0 };
const generated = '{\n  "$jsonSchema": {}\n}';

/**
 * Gives the tests a place to go, so that the content of the Validation tab is taken down and drawn
 * again on return.
 */
const otherTab: CollectionTabPlugin = {
	name: 'Documents',
	provider: ({ children }) => children,
	content: () => null,
	header: () => 'Documents',
};

type Info = CollectionInfo | null;

/**
 * Without a validator the collection starts with no rules. sampleSchema replaces the sampling
 * behind generated rules, and answerTab may change what the tab reads, or throw.
 */
async function open(
	validator?: Document,
	sampleSchema?: SchemaSampler['sampleSchema'],
	answerTab = (info: Info): Info => info,
) {
	const sampler: SchemaSampler = {
		sampleSchema: sampleSchema ?? (async () => ({ id: 1, metadata })),
		readSchema: async () => (async function* () {})(),
		formatSchema: async () =>
			(async function* () {
				yield generated;
			})(),
		releaseSchema: async () => {},
	};
	const orders = { validation: validator ? { validator } : null };
	const dataService = new FakeDataService({ shop: { orders } });
	// Taken before the replacement below, which calls it; looked up later, it would be the
	// replacement itself and call itself without end.
	const { collectionInfo } = dataService.answers;
	// The frame of the collection asks first.
	let calls = 0;
	dataService.answers.collectionInfo = async (...args) => {
		const info = (await collectionInfo?.(...args)) ?? null;
		// Counted up once the answer is in, so the first passes untouched and answerTab gets those
		// from the second on.
		return ++calls === 1 ? info : answerTab(info);
	};
	const saved: Document[] = [];
	dataService.answers.updateCollection = async (_ns, rules = {}) => {
		saved.push(rules);
		// Merged over what is there, so that an update with only a level keeps the validator.
		orders.validation = { ...orders.validation, ...rules } as typeof orders.validation;
		return {};
	};
	const screen = await renderTestWindow({
		collectionTabs: { tabs: [ValidationTab, otherTab] },
		serveHost: page => serve(page, schemaSamplerName, sampler),
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders', initialSubtab: 'Validation' }],
		dataService,
		preferences: { enableExportSchema: true },
	});
	const editor = screen.getByRole('textbox', { name: 'Validation rules' });
	const write = (text: string) =>
		setCodemirrorEditorValue(editor.element().closest('[data-codemirror]') as HTMLElement, text);
	const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
	const apply = async () => {
		await press('Apply');
		const question = screen.getByRole('dialog');
		await expect.element(question).toHaveTextContent('shop.orders on ');
		await question.getByRole('button', { name: 'Confirm' }).click();
	};
	return { screen, dataService, saved, editor, write, press, apply };
}

const owner = new ObjectId('65920080a1b2c3d4e5000001');

test('rules keep their values when others are added, and what is typed meanwhile stays', async () => {
	const { screen, dataService, saved, editor, write, press, apply } = await open({
		owner,
		size: { $gt: new Int32(1) },
	});
	await expect.element(editor).toHaveTextContent("owner: ObjectId('65920080a1b2c3d4e5000001')");
	await press('Edit rules');
	await expect.element(editor).toHaveFocus();
	await expect.element(screen.getByRole('button', { name: 'Apply' })).not.toBeInTheDocument();
	// Only the first owner is replaced, so "{ owner: " becomes "{ paid: true, owner: " and the
	// rest stays as the editor wrote it.
	await write(`${editor.element().textContent?.replace('owner', 'paid: true, owner')}`);
	// Applying reads the rules before it stores and again afterwards. With both answers held, the
	// test can type between the store and the second answer.
	const [look, reload] = [1, 2].map(() => dataService.hold('collectionInfo'));
	await apply();
	look.release();
	// The second read starts after the store, so saved is filled by now.
	await reload.called;
	// The rules went through the text of the editor: the ObjectId is one again, and Int32(1) has
	// become the plain number 1.
	expect(saved).toEqual([
		{ validator: { paid: true, owner, size: { $gt: 1 } }, validationAction: 'error', validationLevel: 'strict' },
	]);
	await press('Edit rules');
	await write('{ paid: false }');
	reload.release();
	// The text is right already, so without the wait the check would pass before a late answer
	// could overwrite it.
	await new Promise(resolve => setTimeout(resolve, 50)); // the answer has arrived
	await expect.element(editor).toHaveTextContent('{ paid: false }');

	const closeTab = async () => {
		await screen.getByRole('tab', { name: 'orders' }).hover();
		await screen.getByRole('button', { name: 'Close Tab' }).click();
	};
	// The typed rules aren't stored, so closing raises the question of protectWork. After Cancel
	// in the editor nothing is unsaved, and the tab closes at once.
	await closeTab();
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to close the tab?' });
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(question).not.toBeInTheDocument();
	await press('Cancel');
	await expect.element(editor).toHaveTextContent('paid: true');
	await closeTab();
	await expect.element(editor).not.toBeInTheDocument();
});

test('rules that somebody else has stored meanwhile are not replaced unseen', async () => {
	const { screen, dataService, saved, editor, write, press, apply } = await open({ owner });
	// Goes through the same replaced answer as the tab, so it adds to saved as well.
	const storeElsewhere = (validator: Document) => dataService.updateCollection('shop.orders', { validator });
	await expect.element(editor).toHaveTextContent('owner');
	const selectLevel = async () => {
		await press('Edit rules');
		await screen.getByRole('button', { name: 'Level' }).click();
		await screen.getByRole('option', { name: 'Moderate' }).click();
	};
	await selectLevel();
	await storeElsewhere({ owner, paid: true });
	// Another look at the tab reads the new rules, but doesn't show them to somebody who edits the old ones.
	await screen.getByRole('tab', { name: 'Documents' }).click();
	await expect.element(editor).not.toBeInTheDocument();
	await screen.getByRole('tab', { name: 'Validation' }).click();
	await apply();
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to replace the rules?' });
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(question).not.toBeInTheDocument();
	// The one entry is that of storeElsewhere; the cancelled replacement has added none.
	expect(saved).toHaveLength(1);
	await press('Cancel');
	await expect.element(editor).toHaveTextContent('paid: true');

	await selectLevel();
	await apply();
	await expect.element(screen.getByText('New validation rules applied')).toBeVisible();
	// Without the validator: somebody may be storing another one.
	expect(saved.at(-1)).toEqual({ validationAction: 'error', validationLevel: 'moderate' });

	// An answer that got lost leaves the user's own rules there, which is no change of somebody else.
	await press('Edit rules');
	await write('{ paid: 1 }');
	// Int32(1) is stored where the editor has a plain 1, and the two have to count as the same
	// rules.
	await storeElsewhere({ paid: new Int32(1) });
	// Taken after storeElsewhere, which has made it 3: two stores from elsewhere and the one of
	// the level. Applying makes it 4.
	const { length } = saved;
	await apply();
	await expect.poll(() => saved.length).toBe(length + 1);
});

test('the first rules, if somebody else has made them, are there to be read', async () => {
	const { screen, dataService, editor, press } = await open();
	await expect.element(screen.getByText('Create validation rules')).toBeVisible();
	await dataService.updateCollection('shop.orders', { validator: { owner } });
	await screen.getByRole('tab', { name: 'Documents' }).click();
	await screen.getByRole('tab', { name: 'Validation' }).click();
	// The empty answer had turned editing on. reduceEditMode turns it off again when rules arrive
	// where there were none, so the editor opens for reading.
	await expect.element(editor).toHaveAttribute('aria-readonly', 'true');
	await press('Edit rules');
	await expect.element(editor).toHaveFocus();
});

test('rules that could not be read cannot be replaced', async () => {
	// Used up one by one: the first read throws, the second finds no collection, and from the
	// third on shift gives undefined, which lets the real answer through.
	const refusals = [new Error('connection timed out'), null];
	const { screen, editor, press } = await open({ owner }, undefined, answer => {
		const refusal = refusals.shift();
		if (refusal) throw refusal;
		return refusal === null ? null : answer;
	});
	await expect.element(screen.getByText(/connection timed out/)).toBeVisible();
	// An invitation here would let rules be made over those that couldn't be read.
	await expect.element(screen.getByText('Add rule')).not.toBeInTheDocument();
	await press('Try again');
	await expect.element(screen.getByText(/does not list this collection/)).toBeVisible();
	await press('Try again');
	await expect.element(editor).toHaveTextContent('owner');
});

test('rules that the server refuses stay in the editor, with its reason', async () => {
	const { screen, dataService, editor, write, press, apply } = await open({ owner });
	dataService.answers.updateCollection = async () => {
		throw new Error('unknown top level operator: $size');
	};
	await press('Edit rules');
	await write('{ $size: 1 }');
	await apply();
	await expect.element(screen.getByText('unknown top level operator: $size')).toBeVisible();
	await expect.element(editor).toHaveTextContent('{ $size: 1 }');
});

test('a stopped generation leaves everything as it was; a finished one is there to be reviewed', async () => {
	const finish: (() => void)[] = [];
	const { screen, editor, press } = await open(
		undefined,
		(_id, _ns, _query, { signal } = {}) =>
			new Promise((resolve, reject) => {
				// Without this rejection the stopped run would wait for ever, and
				// generateValidationRules starts no other while one is running.
				signal?.addEventListener('abort', () => reject(signal.reason));
				finish.push(() => resolve({ id: 1, metadata }));
			}),
	);
	await press('Generate rules');
	await press('Stop');
	await press('Generate rules');
	await expect.element(screen.getByTestId('generating-rules')).toBeVisible();
	await expect.poll(() => finish).toHaveLength(2);
	// Index 1 is the second run, as the stopped one still has its entry at 0.
	finish[1]();
	// The lines of the editor are joined without their breaks, and the two spaces of the indent
	// count as one, which gives this text.
	await expect.element(editor).toHaveTextContent('{ "$jsonSchema": {}}');
	await expect.element(screen.getByTestId('validation-action-message')).toHaveTextContent('Rules generated.');
	await expect.element(screen.getByTestId('validation-level-selector')).toHaveTextContent('Moderate');
	await press('Cancel');
	await expect.element(editor).toHaveTextContent('{}');
	await press('Generate rules');
	await expect.element(screen.getByTestId('generate-rules-button')).toBeVisible();
	await press('Edit rules');
	await press('Cancel');
	await expect.element(screen.getByText('Rules generated.')).not.toBeInTheDocument();
});

test('documents of an earlier preview are not shown', async () => {
	const { screen, dataService, write, press } = await open({ owner });
	// In the order of the requests: two for the first preview, two for the second.
	const [valid, invalid, newValid, newInvalid] = [1, 2, 3, 4].map(() => dataService.hold('aggregate'));
	const answers = [[{ _id: 'old' }], [{ _id: 'old' }], [{ _id: 'new' }], []];
	dataService.answers.aggregate = async () => answers.shift() ?? [];
	await press('Edit rules');
	await press('Preview documents');
	await invalid.called;
	await write('{ paid: true }');
	await press('Preview documents');
	// The second argument of the call is the pipeline: the rules serve as the filter over a sample
	// of at most 10,000 documents, and one hit is enough.
	expect((await newValid.called)[1]).toEqual([
		{ $sample: { size: 10_000 } },
		{ $match: { paid: true } },
		{ $limit: 1 },
	]);
	valid.release();
	invalid.release();
	await new Promise(resolve => setTimeout(resolve, 50)); // both have arrived
	await expect.element(screen.getByTestId('document-preview')).not.toBeInTheDocument();
	const failed = screen.getByTestId('notmatching-documents');
	await expect.element(failed).toHaveTextContent('Searching…');
	newValid.release();
	newInvalid.release();
	await expect.element(screen.getByTestId('matching-documents')).toHaveTextContent('new');
	await expect.element(failed).toHaveTextContent('No Preview Documents');

	await press('Cancel'); // the rules are others again
	dataService.answers.aggregate = async () => {
		throw new Error('operation exceeded time limit');
	};
	await press('Preview documents');
	await expect.element(failed).toHaveTextContent('operation exceeded time limit');
	// Replaced before the click, so that the new try gets a document.
	dataService.answers.aggregate = async () => [{ _id: 'late' }];
	await failed.getByRole('button', { name: 'Try again' }).click();
	await expect.element(failed).toHaveTextContent('late');
});

test.each(['light', 'dark'] as const)('every part of the tab is accessible in the %s theme', async theme => {
	await setSystemTheme(theme);
	const { screen, dataService, press } = await open();
	dataService.answers.aggregate = async () => [{ _id: 1 }];
	await expect.element(screen.getByText('Create validation rules')).toBeVisible();
	await expectAccessible('invitation');
	await press('Add rule');
	await expect.element(screen.getByRole('textbox', { name: 'Validation rules' })).toHaveFocus();
	await press('Preview documents');
	// Both previews get the same document, so without first the locator would match two elements.
	await expect.element(screen.getByTestId('document-preview').first()).toBeVisible();
	await expectAccessible('editor');
});
