/*
 * Checks that edits, saving, opening, deleting and generating keep the pipeline and its saved
 * state in step, and that the user is asked or told only when there is reason to. The tests
 * dispatch thunks on a tab of their own from createTab, then look at the state and at the mocked
 * storage and toasts. Where a question may come up, showConfirmationsWith answers in the user's
 * place, and what it returns goes to onTestFinished, so that the answers end with the test.
 */
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useCases } from '../wizard/use-cases';
import { acceptGeneratedPipeline } from './generated-pipeline';
import { changeCollation, changeMaxTimeMS, toggleAutoPreview } from './options';
import { changePipelineMode } from './pipeline-mode';
import { createNewPipeline, deletePipeline, loadPipelines, openPipeline, savePipeline } from './saved-pipelines';
import { addStageAfter, changeStageValue, moveCardTo, removeStage } from './stage-editor';
import { createTab } from './test-tab';
import { addWizardAfter, applyWizard, removeWizard } from './wizard';

// Random edits are applied to the list of cards, and after each one the stages among the cards are
// compared with those of the builder. Checking inside the loop shows the first edit that parts the
// two.
test('the pipeline has the stages of the list in their order, whatever forms stand between them', () => {
	const edits = fc.array(fc.record({ kind: fc.nat(5), at: fc.nat(9), other: fc.nat(9) }), { maxLength: 30 });
	fc.assert(
		fc.property(edits, edits => {
			const { dispatch, getState, getStages, getBuilder } = createTab({
				pipelineText: '[{ $skip: 1 }, { $limit: 1 }]',
			});
			for (const { kind, at, other } of edits) {
				const { cards } = getState();
				const { length } = cards;
				// The remainder brings the random number into the list, and `|| 1` avoids a
				// remainder by 0 when it is empty. The card may be a stage or a form, so the edits
				// below also get ids of the other sort and must keep the order even then.
				const { id } = cards[at % (length || 1)] ?? { id: 0 };
				// Gives -1 to length - 1, where -1 stands for the place before the first card.
				// With two cards, 5 becomes 5 % 3 - 1 = 1, the place after the last.
				if (kind === 0) dispatch(addStageAfter((at % (length + 1)) - 1));
				if (kind === 1) dispatch(addWizardAfter(useCases[0], (at % (length + 1)) - 1));
				if (kind === 2) dispatch(applyWizard(id, '{ "a": 1 }'));
				if (kind === 3) dispatch(removeWizard(id));
				if (kind === 4) dispatch(removeStage(id));
				if (kind === 5 && length) dispatch(moveCardTo(at % length, other % length));
				expect(getStages().map(({ id }) => id)).toEqual(getBuilder().stages.map(({ id }) => id));
				// Stages are numbered from 0 without gaps: forms between them take a place in the
				// list but no number.
				expect(getStages().map(({ idxInPipeline }) => idxInPipeline)).toEqual([...getStages().keys()]);
			}
		}),
	);
});

/**
 * The name has 30 characters, more than the 20 that restorePipeline shows in its warning.
 */
const stored = {
	id: 'b',
	name: 'Of yesterday, with a long name',
	namespace: 'shop.orders',
	autoPreview: true,
	pipelineText: '[{ $match: {} }]',
	lastModified: new Date(0),
};

test('only what is kept counts as saved', async () => {
	const tab = createTab({ pipelineText: '[{ $limit: 1 }]' });
	const { dispatch, getState, getStages, storage, openToast, closeToast, events } = tab;
	const [{ id }] = getStages();
	dispatch(changeStageValue(id, '2'));
	dispatch(changeCollation("{ locale: 'de' }"));
	await dispatch(loadPipelines());
	// Loading the list must not pass for saving: the edits still count as unsaved.
	expect(getState().saved).toMatchObject({ isModified: true, pipelines: [] });

	storage.createOrUpdate.mockRejectedValueOnce(new Error('disk full'));
	await dispatch(savePipeline('Two'));
	const [failureId, failure] = openToast.mock.calls[0] ?? [];
	expect(failure).toMatchObject({ description: 'disk full' });
	expect(getState().saved).toMatchObject({ name: '', isModified: true });
	closeToast.mockClear();

	// Not awaited, so that the next edit falls into the save. savePipeline reads the text before
	// its first await and therefore stores the limit 2; afterwards it finds 3 in the builder and
	// leaves isModified true.
	const save = dispatch(savePipeline('Two'));
	dispatch(changeStageValue(id, '3'));
	await save;
	expect(closeToast).toHaveBeenCalledWith(failureId);
	expect(storage.createOrUpdate.mock.lastCall?.[1]).toMatchObject({
		name: 'Two',
		pipelineText: '[{ $limit: 2 }]',
		collationString: "{ locale: 'de' }",
	});
	expect(getState().saved).toMatchObject({ name: 'Two', isModified: true });
	await dispatch(savePipeline('Two'));
	expect(getState().saved.isModified).toBe(false);
	expect(events).toHaveBeenCalledWith('agg-pipeline-saved', { name: 'Two' });

	const { id: firstId } = getState().saved;
	// A copy under the same name gets "(copy)" added and an id of its own, so the first pipeline
	// stays in the storage.
	await dispatch(savePipeline('Two', true));
	expect(getState().saved.name).toBe('Two (copy)');
	expect(getState().saved.id).not.toBe(firstId);
	dispatch(changePipelineMode('as-text'));
	expect(getState().saved.isModified).toBe(false);
});

test('a generated pipeline gives way to the next one without a question, unless the user has worked on it', async () => {
	const { dispatch, getStages } = createTab();
	const questions: unknown[] = [];
	const refuse: Parameters<typeof showConfirmationsWith>[0] = question => {
		if (question) questions.push(question.request.variant);
		question?.answer(false);
	};
	onTestFinished(showConfirmationsWith(refuse));
	const generate = (pipeline: string) => dispatch(acceptGeneratedPipeline({ aggregation: { pipeline } }));
	await generate('[{ $limit: 1 }]');
	expect(await generate('[{ $limit: 2 }]')).toMatchObject({ shape: ['$limit'] });
	expect(questions).toEqual([]);
	// A generated pipeline is marked as modified and as generated. This edit takes the second mark
	// away, and from then on there is something of the user's to lose.
	dispatch(changeStageValue(getStages()[0].id, '3'));
	expect(await generate('[{ $limit: 4 }]')).toBeUndefined();
	expect(getStages()[0].value).toBe('3');
	// The key that somebody is typing as the question comes falls on "Cancel".
	expect(questions).toEqual(['danger']);
});

test('a generated pipeline is previewed and run as the user has set it', async () => {
	const { dispatch, getState } = createTab();
	// The changed collation counts as an unsaved edit, so a question can come before the pipeline
	// is replaced.
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	dispatch(toggleAutoPreview(false));
	dispatch(changeCollation("{ locale: 'de' }"));
	dispatch(changeMaxTimeMS('7000'));
	const { options } = getState();
	await dispatch(acceptGeneratedPipeline({ aggregation: { pipeline: '[{ $limit: 1 }]' } }));
	expect(getState()).toMatchObject({ options, textEditor: { pipelineText: '[{ $limit: 1 }]' } });
});

test('the user hears of a pipeline that is still there after "Delete", but not of one that was gone already', async () => {
	const { dispatch, storage, openToast } = createTab();
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	// A false from the storage isn't yet a failure. deletePipeline then looks the pipeline up, and
	// reports only if it is still found, as in the second half.
	storage.delete.mockResolvedValue(false);
	await dispatch(deletePipeline(stored.id));
	expect(openToast).not.toHaveBeenCalled();
	storage.loadOne.mockResolvedValue(stored);
	await dispatch(deletePipeline(stored.id));
	expect(openToast).toHaveBeenCalledOnce();
});

test('what others have saved since a pipeline was opened is replaced only when the user says so', async () => {
	const { dispatch, storage } = createTab();
	const asked = vi.fn();
	// Read anew at each question, so the same handler can first refuse and later agree.
	let answer = false;
	onTestFinished(
		showConfirmationsWith(question => {
			if (!question) return;
			asked(question.request.description);
			question.answer(answer);
		}),
	);
	storage.loadOne.mockResolvedValue(stored);
	await dispatch(openPipeline(stored));
	await dispatch(savePipeline(stored.name));
	expect(asked).not.toHaveBeenCalled();
	expect(storage.createOrUpdate).toHaveBeenCalledTimes(1);

	const later = new Date(Date.now() + 1000);
	// The other text is what counts as a change here, since lastModified is left out of the
	// comparison.
	storage.loadOne.mockResolvedValue({ ...stored, pipelineText: '[]', lastModified: later });
	await dispatch(savePipeline(stored.name));
	expect(asked).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(`"${stored.name}" was saved elsewhere`));
	expect(storage.createOrUpdate).toHaveBeenCalledTimes(1);
	answer = true;
	await dispatch(savePipeline(stored.name));
	expect(storage.createOrUpdate).toHaveBeenCalledTimes(2);
});

test('a pipeline that is saved while another one is begun leaves that alone', async () => {
	const { dispatch, getState } = createTab({ pipelineText: '[{ $limit: 1 }]' });
	const save = dispatch(savePipeline('Old'));
	await dispatch(createNewPipeline());
	// The new pipeline has another id by now, so savePipeline doesn't apply the name "Old" to it.
	await save;
	expect(getState()).toMatchObject({ saved: { name: '', isModified: false }, cards: [] });
});

test('a saved pipeline is opened with its settings, and as text when it has errors', async () => {
	const { dispatch, getState, openToast, closeToast } = createTab();
	await dispatch(openPipeline({ ...stored, comments: false, collationString: "{ locale: 'de' }" }));
	expect(getState()).toMatchObject({
		pipelineMode: 'builder-ui',
		cards: [{ stageOperator: '$match' }],
		options: { comments: false, autoPreview: true, collationString: { value: { locale: 'de' } } },
		saved: { id: 'b', isModified: false },
	});
	for (const collationString of [undefined, "{ locale: 'de', strengh: 1 }"]) {
		// Opened first with a valid collation, so that the null below must come from the second
		// opening and can't be left over. Neither opening asks, since a restored pipeline counts
		// as unmodified.
		await dispatch(openPipeline({ ...stored, collationString: "{ locale: 'de' }" }));
		await dispatch(openPipeline({ ...stored, collationString }));
		expect(getState().options.collationString).toMatchObject({ text: collationString ?? '', value: null });
	}
	await dispatch(openPipeline({ ...stored, pipelineText: '[{ $match: }]' }));
	expect(getState()).toMatchObject({ pipelineMode: 'as-text', textEditor: { pipelineText: '[{ $match: }]' } });
	const description = 'Loaded pipeline "Of yesterday, with a…" contains syntax errors';
	expect(openToast).toHaveBeenCalledWith('restore-pipeline-with-errors', expect.objectContaining({ description }));
	// Each opening closes this toast before it reads the text, so the earlier calls have to be
	// forgotten for the check below to mean anything.
	closeToast.mockClear();
	await dispatch(openPipeline(stored));
	expect(closeToast).toHaveBeenCalledWith('restore-pipeline-with-errors');
});
