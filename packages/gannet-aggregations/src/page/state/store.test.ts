/*
 * Runs the thunks of a whole aggregation tab against a data service whose answers a test can
 * replace, or hold back and then release or fail by hand. The tests change the state by
 * dispatching and then look at the state, the requests and the events that follow. Time is faked,
 * so nothing waiting for a pause happens until a test calls pause. getPipelines hands over the
 * pipelines recorded since its previous call, so it is also called just to empty that record.
 */
import { type Document, Int32 } from '@gannet/bson';
import type { CollectionInfo } from '@gannet/data-service-types';
import { findWork } from '@gannet/gannet-components/page';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { isOutputStage, stageOperatorOf } from '../pipeline/stage-table';
import type { StageItem } from './cards';
import { applySettings, changeCollation, changeMaxTimeMS, toggleAutoPreview } from './options';
import { runOutputStage, saveCollection } from './output-stage';
import { changePipelineMode, findError } from './pipeline-mode';
import { refreshPreviews } from './previews';
import {
	cancelAggregation,
	countAggregationDocuments,
	editPipeline,
	explainAggregation,
	exportAggregation,
	fetchAggregationPage,
	runAggregation,
	turnPage,
} from './results';
import { openPipeline, savePipeline } from './saved-pipelines';
import {
	addStageAfter,
	changeStageOperator,
	changeStageValue,
	moveCardTo,
	removeStage,
	setStageDisabled,
} from './stage-editor';
import { createTab, type Setup } from './test-tab';
import { changePipelineText } from './text-editor';
import { updateView } from './update-view';

// Previews wait until the user pauses.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());
/**
 * The async variant also lets promise callbacks run between the timers, so answers that are ready
 * have reached the state when this resolves.
 */
const pause = () => vi.advanceTimersByTimeAsync(1000);

/**
 * A stage without a preview gives undefined, while a preview that found no documents would give an
 * empty list.
 */
const shownIds = ({ previewDocs }: StageItem) => previewDocs?.map(doc => doc.getId());
const limit = { $limit: 10 };

test('each stage shows what the pipeline gives up to it, from the edited one on', async () => {
	const { dispatch, getStages, getPipelines } = createTab({
		pipelineText: '[{ $match: {} }, { $skip: 1 }, { $sort: { a: 1 } }]',
	});
	await pause();
	const [match, skip, sort] = getStages();
	const [first, second] = [{ $match: {} }, { $skip: 1 }];
	// Opening asks four times for three stages: once for the source documents alone, then once for
	// each stage with all stages before it.
	expect(getPipelines()).toEqual([
		...[[limit], [first, limit], [first, second, limit]],
		[first, second, { $sort: { a: 1 } }, limit],
	]);
	// Both edits fall into one pause, so only the second leads to requests, and no pipeline with a
	// $skip of 2 may turn up.
	dispatch(changeStageValue(skip.id, '2'));
	dispatch(changeStageValue(skip.id, '3'));
	// The $match stands before the edited stage, so its input and its preview stay valid.
	expect(getStages().map(({ loading }) => loading)).toEqual([false, true, true]);
	await pause();
	expect(getPipelines()).toEqual([
		[first, { $skip: 3 }, limit],
		[first, { $skip: 3 }, { $sort: { a: 1 } }, limit],
	]);
	dispatch(setStageDisabled(match.id, true));
	// A lone brace can't be read as a stage value, so neither this stage nor the $sort behind it
	// can be previewed. With the $match disabled, nothing is left to ask for.
	dispatch(changeStageValue(skip.id, '{'));
	await pause();
	expect(getPipelines()).toEqual([]);
	expect(getStages().map(shownIds)).toEqual([undefined, undefined, undefined]);
	dispatch(removeStage(skip.id));
	await pause();
	expect(getPipelines()).toEqual([[{ $sort: { a: 1 } }, limit]]);
	// The disabled $match is left out of the request but keeps its index 0 in the pipeline, so the
	// $sort has index 1 and not 0.
	expect(getStages()).toMatchObject([{ disabled: true }, { id: sort.id, idxInPipeline: 1 }]);
	dispatch(toggleAutoPreview(false));
	expect(getStages().map(shownIds)).toEqual([undefined, undefined]);
});

test('a mistake is told at its stage only, in whichever order the answers come', async () => {
	const { dispatch, dataService, getStages } = createTab({
		pipelineText: '[{ $limit: 1 }, { $match: { $or: 1 } }, { $skip: 1 }, { $skip: 2 }]',
	});
	await pause();
	// Held calls are taken up in the order in which they were made, so fetches[1] belongs to the
	// second stage. They have to be there before the refresh asks.
	const fetches = getStages().map(() => dataService.hold('aggregate'));
	dispatch(refreshPreviews());
	await pause();
	const message = '$or must be an array';
	// The answers fail in the order 3, 1, 2. The error first stands at 3, moves to 1 when that
	// fails, and stays there when 2 fails, since 1 comes earlier in the list.
	fetches[3].fail(new Error(message));
	await pause();
	fetches[1].fail(new Error(message));
	await pause();
	fetches[2].fail(new Error(message));
	fetches[0].release();
	await pause();
	expect(getStages().map(({ serverError }) => serverError?.message)).toEqual([
		undefined,
		message,
		undefined,
		undefined,
	]);
	// Stages whose error was cleared in favour of an earlier one must not be left loading.
	expect(getStages().every(({ loading }) => !loading)).toBe(true);
	// What was shown before the mistake doesn't pass for what the stages give now.
	expect(getStages().map(({ previewDocs }) => previewDocs?.length)).toEqual([1, undefined, undefined, undefined]);
});

test('an old preview never lands on another card, nor in the place of a newer one', async () => {
	const { dispatch, dataService, getStages } = createTab({
		pipelineText: '[{ $limit: 1 }, { $limit: 2 }, { $limit: 3 }]',
	});
	await pause();
	// Each document has its own pipeline as its id, so a shown id tells which request it came
	// from.
	const answer = async (_ns: string, pipeline: Document[]) => [{ _id: JSON.stringify(pipeline) }];
	dataService.answers.aggregate = answer;
	const [first, second, third] = getStages();
	// An edit of the first stage asks for all three stages again, so three calls are held.
	const old = [1, 2, 3].map(() => dataService.hold('aggregate'));
	dispatch(changeStageValue(first.id, '4'));
	await pause();
	// The requests must be under way before the cards change, otherwise they would only be
	// replaced during the pause and no old answer could arrive.
	await Promise.all(old.map(({ called }) => called));
	dispatch(removeStage(second.id));
	// The new card takes the position that the removed one had, so an answer matched by position
	// and not by id would land on it.
	dispatch(addStageAfter(0));
	await pause();
	// The old answers come after the newer ones, when they could overwrite them.
	for (const { release } of old) release();
	await pause();
	const [, added] = getStages();
	expect(added).toMatchObject({ empty: true, previewDocs: null, loading: false });
	expect(getStages().map(({ id }) => id)).toEqual([first.id, added.id, third.id]);
	// The old request for the third stage still had the { $limit: 2 } of the removed one, so its
	// id would differ from this.
	expect(shownIds(getStages()[2])).toEqual([JSON.stringify([{ $limit: 4 }, { $limit: 3 }, limit])]);
});

const outputs = ["{ $out: 'copy' }", '{ $merge: { into: "copy" } }'];
const stageTexts = ['{ $match: {} }', '{ $group: { _id: 1 } }', '{ $changeStream: {} }', ...outputs];

test('no preview ever writes or waits for changes, whatever stands in the pipeline', async () => {
	// The numbers run from 0 to 4: kind picks one of five edits, while at and other are used as
	// positions, as a switch or as indexes into the five stageTexts.
	const edits = fc.array(fc.record({ kind: fc.nat(4), at: fc.nat(4), other: fc.nat(4) }), { maxLength: 8 });
	const texts = fc.array(fc.constantFrom(...stageTexts), { minLength: 1, maxLength: 5 });
	await fc.assert(
		fc.asyncProperty(texts, edits, async (texts, edits) => {
			const { dispatch, getState, getStages, getPipelines } = createTab({ pipelineText: `[${texts.join()}]` });
			await pause();
			for (const { kind, at, other } of edits) {
				const { length } = getStages();
				// With no stages, the divisor 1 avoids NaN and the empty object leaves id
				// undefined, so edits that need a stage are passed over.
				const { id } = getStages()[at % (length || 1)] ?? {};
				if (kind === 0) dispatch(changePipelineMode(getState().pipelineMode === 'as-text' ? 'builder-ui' : 'as-text'));
				// 3 and 4 disable the stage, 0 to 2 enable it, so stages are also turned on again.
				if (kind === 1 && id) dispatch(setStageDisabled(id, other > 2));
				if (kind === 2 && length) dispatch(moveCardTo(at % length, other % length));
				if (kind === 3 && id) dispatch(removeStage(id));
				if (kind === 4) dispatch(changePipelineText(`[${stageTexts[at]}, ${stageTexts[other]}]`));
				// Waiting after each edit lets its previews go out. Otherwise only the last state
				// of a series would be put to the test.
				await pause();
			}
			// This covers the requests of every step, the opening included, and not just those of
			// the final state.
			for (const pipeline of getPipelines()) {
				const operators = pipeline.map(stageOperatorOf);
				// The server refuses an output stage anywhere but at the end before it does anything.
				expect(isOutputStage(operators.at(-1) ?? '')).toBe(false);
				// A change stream can only be the first stage, and its cursor would wait for
				// changes that may never come.
				expect(operators[0]).not.toBe('$changeStream');
			}
		}),
		{ numRuns: 40 },
	);
});

test('the text is previewed without its output stage, once for each pipeline that it means', async () => {
	const { dispatch, getState, getPipelines, dataService } = createTab({
		pipelineText: "[{ $match: {} }, { $out: 'a' }]",
	});
	dispatch(changePipelineMode('as-text'));
	await pause();
	// The requests made so far are thrown away, so that the next look shows only what the edit
	// causes.
	getPipelines();
	dispatch(changePipelineText("[ /* all */ { $match: {} }, { $out: 'a' } ]"));
	await pause();
	// Only spaces and a comment differ, so the text means the same pipeline and needs no new
	// request.
	expect(getPipelines()).toEqual([]);
	// The order of the keys decides how $sort works, so the second text is another pipeline.
	// toEqual ignores the order of keys, so what proves the point is that a request was made at
	// all.
	for (const sort of [
		{ a: 1, b: 1 },
		{ b: 1, a: 1 },
	]) {
		dispatch(changePipelineText(`[{ $sort: ${JSON.stringify(sort)} }]`));
		await pause();
		expect(getPipelines()).toEqual([[{ $sort: sort }, limit]]);
	}
	const call = dataService.hold('aggregate');
	// The valid text is broken again within the same pause. Had it counted as previewed, typing it
	// once more would pass for a repetition, and the held call would never be used.
	dispatch(changePipelineText('[{ $match: { a: 1 } }]'));
	dispatch(changePipelineText('[{ $match: { a: '));
	await pause();
	dispatch(changePipelineText('[{ $match: { a: 1 } }]'));
	await pause();
	call.fail(new Error('no'));
	await pause();
	expect(getState().textEditor).toMatchObject({ serverError: new Error('no'), isPreviewStale: true });
	// Applying the settings tries again what has failed.
	dispatch({ type: 'aggregations/settings/SET_SAMPLE_SIZE', value: 0 });
	dispatch(applySettings());
	await pause();
	// A sample size of 0 ends up as a limit of 1, since the server accepts only positive limits.
	expect(getPipelines()).toEqual([[{ $match: { a: 1 } }, { $limit: 1 }]]);
	expect(getState().textEditor).toMatchObject({ serverError: null, isPreviewStale: false });
});

test('a text that is no pipeline is opened as text, and stays there until it is one', () => {
	// The broken text is kept as it was typed, and no cards are made from it.
	const { dispatch, getState } = createTab({ pipelineText: '[{ $match: ' });
	expect(getState()).toMatchObject({ pipelineMode: 'as-text', cards: [], textEditor: { pipelineText: '[{ $match: ' } });
	dispatch(changePipelineMode('builder-ui'));
	// The switch is refused without an error being thrown, so the text can be mended and the
	// switch tried again.
	expect(getState().pipelineMode).toBe('as-text');
	dispatch(changePipelineText('[{ $match: {} }, /* { $limit: 1 } */]'));
	dispatch(changePipelineMode('builder-ui'));
	// A stage inside a comment becomes a disabled card, so it isn't lost on the way from the text
	// to the builder.
	expect(getState().cards).toMatchObject([{ stageOperator: '$match' }, { stageOperator: '$limit', disabled: true }]);
});

test('a new operator brings its template, unless the stage has a text of the user', () => {
	const { dispatch, getStages } = createTab();
	dispatch(addStageAfter());
	const [{ id }] = getStages();
	// The template comes back with its tab stops, such as ${1:number}, for an editor to fill in.
	// The dispatch doesn't write it into the stage.
	expect(dispatch(changeStageOperator(id, '$limit'))).toMatch(/\$\{1:number\}/);
	dispatch(changeStageValue(id, '/**\n * Provide the number of documents.\n */\nnumber'));
	const untouched = getStages()[0].value;
	expect(untouched).toContain('number');
	dispatch(changeStageValue(id, '7'));
	// The 7 is the user's own text, so no template is offered and the value stays under the new
	// operator.
	expect(dispatch(changeStageOperator(id, '$skip'))).toBeUndefined();
	expect(getStages()[0]).toMatchObject({ stageOperator: '$skip', value: '7', syntaxError: null });
});

/** A run over a collection with so many documents. */
async function run(count: number, setup: Setup = { pipelineText: '[{ $match: {} }]' }) {
	const tab = createTab(setup);
	tab.dataService.answers.aggregate = async (_ns, pipeline) => {
		// The server answers a $count over nothing with no document, not with a count of 0, and
		// the fake does the same.
		if (pipeline.at(-1)?.$count) return count ? [{ count: new Int32(count) }] : [];
		const skip = pipeline.find(stage => stage.$skip)?.$skip ?? 0;
		// A page has at most 20 documents. For a count of 45 and a skip of 40, 5 are left with the
		// ids 40 to 44; past the end, Math.max keeps the length at 0.
		return Array.from({ length: Math.min(Math.max(count - skip, 0), 20) }, (_, index) => ({ _id: skip + index }));
	};
	await tab.dispatch(runAggregation());
	// Page number, first id, number of documents, and whether this is the last page.
	const describe = () => {
		const { page, documents, isLast } = tab.getState().aggregation;
		return [page, documents[0]?.getStringId() ?? null, documents.length, isLast];
	};
	return { ...tab, describe };
}

// Only a page that isn't full shows that it is the last. So 40 results need a third, empty page,
// while 45 end on a third page of 5.
test.each([
	[0, [[1, null, 0, true]]],
	[40, [[1, '0', 20, false], [2, '20', 20, false], [3, null, 0, true]]], // biome-ignore format: a line each
	[45, [[1, '0', 20, false], [2, '20', 20, false], [3, '40', 5, true]]], // biome-ignore format: a line each
])('%i results are shown in pages', async (count, pages) => {
	const { dispatch, getState, describe } = await run(count);
	const seen = [describe()];
	while (!getState().aggregation.isLast) {
		dispatch(turnPage(1));
		await pause();
		seen.push(describe());
	}
	expect(seen).toEqual(pages);
	await dispatch(countAggregationDocuments());
	expect(getState().countDocuments).toEqual({ loading: false, count });
});

test('a page that is stopped or fails leaves a way on, with and without a code of the server', async () => {
	const { dispatch, dataService, getState, describe } = await run(45);
	// The first hold is for the page that gets stopped, the second for the one that fails.
	const [stopped, failed] = [dataService.hold('aggregate'), dataService.hold('aggregate')];
	dispatch(turnPage(1));
	await stopped.called;
	// The page number doesn't change before the answer is there, so stopping leaves page 1 and its
	// documents in place.
	expect(getState().aggregation).toMatchObject({ loading: true, page: 1 });
	dispatch(cancelAggregation());
	expect(describe()).toEqual([1, '0', 20, false]);
	dispatch(turnPage(1));
	await failed.called;
	failed.fail(Object.assign(new Error('connection closed'), { errInfo: { a: 1 } }));
	await pause();
	const error = { message: 'connection closed', info: { a: 1 } };
	// Unlike a stopped page, a failed one becomes the current page, without a code in this error,
	// and it can be fetched again.
	expect(getState().aggregation).toMatchObject({ loading: false, page: 2, error });
	await dispatch(fetchAggregationPage(2));
	expect(describe()).toEqual([2, '20', 20, false]);
});

test('the results, their export and their explanation come with the same options', async () => {
	const { dispatch, aggregate, events } = createTab({ pipelineText: '[{ $match: {} }]' });
	dispatch(changeMaxTimeMS('7000'));
	dispatch(changeCollation("{ locale: 'de' }"));
	await dispatch(runAggregation());
	// This change comes after the run. While the results are shown, export and explain must still
	// use the collation of that run; after the return to the editor, the export uses the new one.
	dispatch(changeCollation("{ locale: 'fr' }"));
	dispatch(exportAggregation());
	dispatch(explainAggregation());
	dispatch(editPipeline());
	dispatch(exportAggregation());
	const options = { allowDiskUse: true, maxTimeMS: 7000, collation: { locale: 'de' } };
	// The run adds two options about how values are read. They are no part of what export and
	// explain receive.
	expect(aggregate.mock.lastCall?.[2]).toEqual({ ...options, promoteValues: false, bsonRegExp: true });
	const stages = [{ $match: {} }];
	const exported = { namespace: 'shop.orders', origin: 'aggregations-toolbar' };
	expect(events.mock.calls).toEqual([
		['open-export', { ...exported, aggregation: { stages, options } }],
		['open-explain-plan-modal', { aggregation: { pipeline: stages, ...options } }],
		['open-export', { ...exported, aggregation: { stages, options: { ...options, collation: { locale: 'fr' } } } }],
	]);
});

// For reads, an untouched field gives the limit of the preferences, an emptied one 60 seconds and
// 0 none. Writes are limited only by a number above 0 that the user has typed.
test.each([
	['reads', undefined, 5000],
	['reads', '', 60_000],
	['reads', '0', undefined],
	['writes', undefined, undefined],
	['writes', '', undefined],
	['writes', '0', undefined],
	['writes', '4000', 4000],
])('a pipeline that %s, with %j typed as its time limit, has the limit %s', async (kind, typed, maxTimeMS) => {
	const pipelineText = kind === 'writes' ? "[{ $merge: 'copy' }]" : '[{ $match: {} }]';
	const { dispatch, aggregate } = createTab({ pipelineText, preferences: { maxTimeMS: 5000 } });
	// A pipeline that writes asks for confirmation first, and here it is always given. The handler
	// is taken away when the test ends, so it can't answer for other tests.
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	if (typed !== undefined) dispatch(changeMaxTimeMS(typed));
	await dispatch(runAggregation());
	expect(aggregate.mock.lastCall?.[2]?.maxTimeMS).toBe(maxTimeMS);
});

test('another run, and another pipeline, leave nothing of the old results', async () => {
	const { dispatch, dataService, getState, describe } = await run(20);
	await dispatch(countAggregationDocuments());
	expect(getState().countDocuments.count).toBe(20);
	const stopped = dataService.hold('aggregate');
	// Not awaited yet, since the held call would keep it from ending before it is cancelled.
	const again = dispatch(runAggregation());
	await stopped.called;
	// The count belongs to the former results and goes when the run starts, not only when it has
	// succeeded.
	expect(getState().countDocuments).toEqual({ loading: false });
	dispatch(cancelAggregation());
	await again;
	expect(getState().aggregation).toMatchObject({ documents: [], error: { message: 'The run was stopped.' } });
	// A step of 0 asks for the current page again, which is the way on after a stopped run.
	dispatch(turnPage(0));
	await pause();
	expect(describe()).toEqual([1, '0', 20, false]);

	const other = { id: 'b', name: 'Other', namespace: 'shop.orders', pipelineText: '[]', lastModified: new Date() };
	const pipeline = { ...other, autoPreview: true };
	await dispatch(openPipeline(pipeline));
	expect(getState()).toMatchObject({ workspace: 'builder', aggregation: { documents: [] } });

	dispatch(changePipelineMode('as-text'));
	await pause();
	expect(getState().textEditor.previewDocs).not.toBeNull();
	await dispatch(openPipeline({ ...pipeline, pipelineText: '[{ $match: ' }));
	await pause();
	// The new text can't be parsed, so no preview will replace the old documents. They have to go
	// when the pipeline is opened.
	expect(getState().textEditor.previewDocs).toBeNull();
});

test('a write that is stopped does not pass for a finished one', async () => {
	const tab = createTab({ pipelineText: "[{ $merge: 'copy' }]" });
	const { dispatch, dataService, getState, events, openToast, closeToast } = tab;
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	const call = dataService.hold('aggregate');
	const run = dispatch(runAggregation());
	await call.called;
	dispatch(cancelAggregation());
	await run;
	expect(getState().aggregation).toMatchObject({
		loading: false,
		error: { message: expect.stringContaining('stopped') },
	});
	// The event is sent although the run was stopped, because the server may have written some
	// documents by then.
	expect(events.mock.calls).toEqual([['documents-written', { ns: 'shop.copy' }]]);
	dispatch(editPipeline());
	expect(getState()).toMatchObject({ workspace: 'builder', aggregation: { error: null } });
	// The user has seen the error in the results, so going back to the editor needs no further
	// notice.
	expect(openToast).not.toHaveBeenCalled();

	const left = dataService.hold('aggregate');
	void dispatch(runAggregation());
	await left.called;
	// This time the user leaves while the write is under way. No result view is left to show how
	// it ended, so a toast has to say it.
	dispatch(editPipeline());
	const title = expect.stringContaining('may have stayed');
	expect(openToast).toHaveBeenCalledExactlyOnceWith(expect.any(String), expect.objectContaining({ title }));
	await dispatch(runAggregation());
	// The first argument of openToast is the id of the toast, and the next run closes the toast by
	// that id.
	expect(closeToast).toHaveBeenLastCalledWith(openToast.mock.calls[0]?.[0]);
});

test('closing the tab ends its requests', async () => {
	const { closing, dataService, dispatch, getState } = createTab({ pipelineText: '[{ $match: {} }]' });
	const call = dataService.hold('aggregate');
	void dispatch(runAggregation());
	// The called promise resolves to the arguments of the request, whose fourth one holds the
	// abort signal.
	const [, , , options] = (await call.called) as [string, Document[], object, { abortSignal: AbortSignal }];
	closing.abort();
	expect(options.abortSignal.aborted).toBe(true);
	await pause();
	// An end caused by closing the tab isn't reported as an error, unlike one caused by
	// cancelling.
	expect(getState().aggregation.error).toBeNull();
});

test('a write goes on when the tab is closed, and its failure is told', async () => {
	const write = { pipelineText: "[{ $merge: 'copy' }]" };
	const { closing, dataService, dispatch, openToast } = createTab(write);
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	const call = dataService.hold('aggregate');
	const run = dispatch(runAggregation());
	await call.called;
	// A read would end here. The write is still waiting for its answer, so its failure can only be
	// told outside the tab.
	closing.abort();
	call.fail(new Error('disk full'));
	await run;
	const title = 'The results could not be written to shop.copy';
	const told = expect.objectContaining({ title, description: 'disk full' });
	expect(openToast).toHaveBeenCalledExactlyOnceWith(expect.any(String), told);
	// Another tab on the same source closes the toast when it runs, so the notice isn't tied to
	// the tab that opened it.
	const next = createTab(write);
	await next.dispatch(runAggregation());
	expect(next.closeToast).toHaveBeenCalledExactlyOnceWith(openToast.mock.calls[0]?.[0]);
	const other = createTab({ ...write, namespace: 'shop.returns' });
	await other.dispatch(runAggregation());
	expect(other.closeToast).not.toHaveBeenCalledWith(openToast.mock.calls[0]?.[0]); // it is about another source
});

test.each([true, false])('nothing is written in read-only mode (general run: %s)', async hasRun => {
	const preferences = { readOnly: true, enableAggregationBuilderRunPipeline: hasRun };
	const { dispatch, getPipelines } = createTab({ pipelineText: "[{ $out: 'copy' }]", preferences });
	await pause();
	// The previews of the builder are discarded, so what is compared below comes from the text
	// mode and the two attempts to write.
	getPipelines();
	dispatch(changePipelineMode('as-text'));
	await dispatch(runAggregation());
	await dispatch(saveCollection());
	await pause();
	// What is left is one preview of the source, with the $out taken off. Neither the run nor the
	// saving has sent anything.
	expect(getPipelines()).toEqual([[limit]]);
});

test('an output stage that is run by itself waits until the collation can be read, and asks as a run does', async () => {
	// One answer is used for each question. The unreadable collation must not lead to a question,
	// or it would use up the refusal and the next write would go through.
	const answers = [false, true, true];
	onTestFinished(showConfirmationsWith(question => question?.answer(answers.shift() ?? false)));
	const preferences = { enableAggregationBuilderRunPipeline: false };
	const { dispatch, dataService, getPipelines, getStages } = createTab({
		pipelineText: "[{ $out: 'copy' }]",
		preferences,
	});
	// The pause lets waiting previews go out first and getPipelines then drops them, so that only
	// the output run is returned.
	const write = async () => {
		await pause();
		getPipelines();
		await dispatch(runOutputStage(getStages()[0].id));
		return getPipelines();
	};
	// The server knows no collation field called strengh, so the collation counts as unreadable
	// and the stage isn't run.
	dispatch(changeCollation("{ locale: 'de', strengh: 1 }"));
	expect(await write()).toEqual([]);
	dispatch(changeCollation("{ locale: 'de', strength: 1 }"));
	expect(await write()).toEqual([]);
	expect(await write()).toEqual([[{ $out: 'copy' }]]);

	const call = dataService.hold('aggregate');
	const run = dispatch(runOutputStage(getStages()[0].id));
	await call.called;
	// The write is listed as work only as long as it lasts, so the entry must be gone after the
	// release.
	expect(findWork('a')).toEqual(['the pipeline that writes to shop.copy']);
	call.release();
	await run;
	expect(findWork('a')).toEqual([]);
});

test('a view is saved once it has the new pipeline, and stays unsaved when that fails', async () => {
	const view = { editViewName: 'shop.paid', pipeline: [{ $match: { state: 'paid' } }] };
	const { dispatch, dataService, getState, getStages, events, openCollectionWorkspace } = createTab({ view });
	dispatch(changeStageValue(getStages()[0].id, "{ state: 'open' }"));
	// Saving the pipeline under a name doesn't change the view, so the view must still count as
	// modified afterwards.
	await dispatch(savePipeline('A copy for later'));
	await dispatch(updateView());
	expect(getState().updateViewError).toMatch(/^Error: /);
	expect(getState().saved.isModified).toBe(true);
	expect(events).not.toHaveBeenCalledWith('view-edited', 'shop.paid');
	// With an unsure effect the view may have been changed despite the error. So the event is
	// sent, while the changes still count as unsaved.
	dataService.hold('updateCollection').fail(Object.assign(new Error('closed'), { effect: 'unsure' }));
	await dispatch(updateView());
	expect(getState()).toMatchObject({ updateViewError: 'Error: closed', saved: { isModified: true } });
	expect(events).toHaveBeenLastCalledWith('view-edited', 'shop.paid');
	// Without this, the event of the failed attempt would satisfy the check after the successful
	// one.
	events.mockClear();
	// Previews come in the meantime.
	const updateCollection = vi.fn(async () => pause().then(() => ({})));
	dataService.answers.updateCollection = updateCollection;
	await dispatch(updateView());
	expect(updateCollection).toHaveBeenCalledWith('shop.paid', {
		viewOn: 'orders',
		pipeline: [{ $match: { state: 'open' } }],
	});
	expect(getState()).toMatchObject({ updateViewError: null, saved: { isModified: false } });
	expect(events).toHaveBeenCalledWith('view-edited', 'shop.paid');
	expect(openCollectionWorkspace).toHaveBeenCalledWith('a', 'shop.paid');
});

test('a view that others have changed meanwhile is replaced only when the user says so', async () => {
	// A plain object puts keys that look like integers first, so 2021 would come before b and the
	// sort would mean something else. A Map keeps the order of insertion.
	const sort = new Map([['b', new Int32(1)]]).set('2021', new Int32(-1));
	const view = {
		editViewName: 'shop.paid',
		pipeline: [{ $match: { total: new Int32(5) } }, { $sort: sort }],
	};
	const { dispatch, dataService, getStages } = createTab({ view });
	expect(getStages().map(({ value }) => value)).toEqual(['{ total: 5 }', '{ b: 1, "2021": -1 }']);
	const answers = [false, true];
	onTestFinished(showConfirmationsWith(question => question?.answer(answers.shift() ?? false)));
	// This stands for the view on the server: collectionInfo reads it, updateCollection replaces
	// its pipeline, and the test changes it to play another user.
	const stored: { view_on: string; pipeline: Document[] } = { view_on: 'orders', pipeline: view.pipeline };
	dataService.answers.collectionInfo = async () => stored as Partial<CollectionInfo> as CollectionInfo;
	const updateCollection = vi.fn(async (_ns: string, { pipeline }: Document) => {
		stored.pipeline = pipeline;
		return {};
	});
	dataService.answers.updateCollection = updateCollection;
	// Returns the total that is stored after the attempt, which shows whether the view was
	// replaced.
	const update = async (total: string) => {
		dispatch(changeStageValue(getStages()[0].id, `{ total: ${total} }`));
		await dispatch(updateView());
		return stored.pipeline[0].$match.total;
	};
	// After its own update the tab must know the new pipeline as the stored one. Otherwise the
	// second update would take it for a change by others and ask.
	expect([await update('6'), await update('7')]).toEqual([6, 7]);
	stored.pipeline = [{ $match: { total: new Int32(1) } }, { $sort: { a: 1, b: 1 } }];
	// The refusal leaves the stored 1 in place. The next attempt asks again, as the difference is
	// still there, and then writes 9.
	expect([await update('8'), await update('9')]).toEqual([new Int32(1), 9]);
	// Both answers are used up, so there were at least two questions, and the updates to 6 and 7
	// had not taken the first one.
	expect(answers).toEqual([]);
});

test('previews compare as the collation says, which nobody can change for a view', async () => {
	const getCollations = async ({ aggregate }: ReturnType<typeof createTab>) => {
		await pause();
		// The first request is the preview of the source documents, which is left out here.
		const collations = aggregate.mock.calls.slice(1).map(([, , options]) => options?.collation);
		aggregate.mockClear();
		return collations;
	};
	const tab = createTab({ pipelineText: '[{ $match: {} }]' });
	expect(await getCollations(tab)).toEqual([undefined]);
	tab.dispatch(changeCollation("{ locale: 'de' }"));
	tab.dispatch(changeCollation("{ locale: 'de', strengh: 1 }"));
	await pause();
	// The second collation can't be read, so previews keep to the last readable one, while
	// findError reports the mistake.
	expect(tab.aggregate.mock.lastCall?.[2]).toMatchObject({ collation: { locale: 'de' } });
	expect(findError(tab.getState())).toBe('The collation has errors.');

	// A view without a collation compares by the simple one, which is passed explicitly. The
	// version that comes with a stored collation is left out of the request.
	for (const [collation, used] of [
		[undefined, { locale: 'simple' }],
		[{ locale: 'fr', version: '57.1' }, { locale: 'fr' }],
	]) {
		const tab = createTab({ view: { editViewName: 'shop.paid', pipeline: [{ $match: {} }], collation } });
		// For a view this change has no effect, so the previews below still use the view's own
		// collation.
		tab.dispatch(changeCollation("{ locale: 'de' }"));
		expect(await getCollations(tab)).toEqual([used]);
	}
});
