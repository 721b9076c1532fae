/*
 * Runs the plugin in a rendered collection tab against a fake data service and checks what people
 * see in the dialog. `open` sets up the tab and returns functions that emit the same event to
 * which the plugin listens, so a test first replaces an answer of the service and then emits. The
 * cases cover a good plan, a query that failed on the server, a wide tree, overlapping and
 * cancelled runs, and pipelines whose answer can't be read or never comes.
 */
import type { Document } from '@gannet/bson';
import type { CollectionTabEvents, Registry } from '@gannet/collection-tab-contracts';
import { FakeDataService } from '@gannet/data-service-types';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ExplainPlanModal } from '.';

/**
 * Renders one tab on `shop.orders` with the dialog's plugin and a second plugin that exists to get
 * hold of the tab's registry, since events have to be emitted there to reach the dialog.
 */
async function open(dataService = new FakeDataService({ shop: { orders: {} } }), preferences = {}) {
	let registry: Registry<CollectionTabEvents> | undefined;
	const Listener = registerGannetPlugin(
		{
			name: 'Listener',
			component: () => null,
			activate(_props: object, { localAppRegistry }) {
				// Leaks the registry out of the activation for the emitters below.
				registry = localAppRegistry;
				return { store: {}, deactivate() {} };
			},
		},
		{},
	);
	await renderTestWindow({
		collectionTabs: { modals: [ExplainPlanModal, Listener] },
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders' }],
		dataService,
		preferences,
	});
	// Without this wait the optional calls below could find no registry, and the event would be
	// dropped silently.
	await expect.poll(() => registry).toBeTruthy();
	const explain = (filter: Document) =>
		registry?.emit('open-explain-plan-modal', {
			query: { filter, maxTimeMS: 60_000 },
		});
	// The nulls stand for options left empty; the store drops them and puts its default time limit
	// in place.
	const explainPipeline = (pipeline: Document[]) =>
		registry?.emit('open-explain-plan-modal', { aggregation: { pipeline, collation: null, maxTimeMS: null } });
	return { dataService, explain, explainPipeline };
}

const indexScan = { stage: 'IXSCAN', indexName: 'a_1', isMultiKey: false, keyPattern: { a: 1 } };
/**
 * The root's estimate of 1500 ms includes the 300 ms of its input, which leaves 1200 ms for the
 * root itself: the '1.2 s' that the first test expects.
 */
const explainOf = (nReturned: number) => ({
	explainVersion: '1',
	queryPlanner: { namespace: 'shop.orders', winningPlan: indexScan },
	executionStats: {
		nReturned,
		totalDocsExamined: 7,
		executionTimeMillis: 1500,
		executionStages: {
			stage: 'FETCH',
			nReturned,
			executionTimeMillisEstimate: 1500,
			inputStage: { ...indexScan, nReturned: 7, executionTimeMillisEstimate: 300 },
		},
	},
});

const dialog = page.getByRole('dialog', { name: 'Explain Plan' });
const summary = page.getByTestId('explain-plan-summary');
const stages = page.getByTestId('explain-stage');

test('a plan is shown as a tree whose stages open one at a time, with the index that was used', async () => {
	// The preference of 5000 differs from the 60,000 that the query carries, and the call is
	// expected to carry the latter.
	const { dataService, explain } = await open(undefined, { maxTimeMS: 5000 });
	const calls: unknown[][] = [];
	dataService.answers.explainFind = async (...args) => {
		calls.push(args);
		return explainOf(3);
	};
	explain({ a: 1 });
	await expect.element(summary).toHaveTextContent('3 documents returned');
	await expect.element(dialog.getByRole('status')).toHaveTextContent('The plan is shown.');
	expect(calls).toMatchObject([
		['shop.orders', { a: 1 }, { maxTimeMS: 60_000 }, { explainVerbosity: 'executionStats' }],
	]);
	// `toMatchObject` lets extra properties pass, so the absence of a sort needs a check of its
	// own.
	expect(calls[0][2]).not.toHaveProperty('sort');
	await expect.element(summary).toHaveTextContent('Query used the following index:');
	await expect.element(page.getByTestId('explain-index-keys')).toHaveTextContent('a');
	await expect.element(stages.nth(0)).toHaveTextContent('1.2 s');
	await expect.element(stages.nth(1)).toHaveTextContent('Index Name: a_1Multi Key Index: no');

	// Focus starts on the close button, so one step back is expected to reach the second stage,
	// which Enter then opens.
	await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}');
	await expect.element(stages.nth(1).getByRole('button', { expanded: true })).toHaveFocus();
	await expect.element(page.getByRole('textbox', { name: 'Details of the stage' })).toHaveTextContent('"indexName"');
	// Opening the first stage has to collapse the second.
	await stages.nth(0).click();
	await expect.element(stages.nth(1).getByRole('button', { expanded: false })).toBeVisible();
	// One stage is still open here, so its details are part of what is checked in both themes.
	for (const theme of ['light', 'dark'] as const) {
		await setSystemTheme(theme);
		await expectAccessible(`a plan in the ${theme} theme`);
	}

	await userEvent.click(page.getByText('Raw Output'));
	await expect.element(page.getByRole('textbox', { name: 'Raw output' })).toHaveTextContent('"queryPlanner"');
	await userEvent.keyboard('{Escape}');
	await expect.element(dialog).not.toBeInTheDocument();
});

test('a query that the server gave up is not shown as one that found nothing', async () => {
	const { dataService, explain } = await open();
	// Takes the statistics out of the answer so that the failure can be merged into them. The call
	// itself succeeds; the failure is told by `executionSuccess` inside the answer.
	const { executionStats, ...answer } = explainOf(0);
	const failure = { executionSuccess: false, errorMessage: 'Sort exceeded memory limit of 104857600 bytes' };
	dataService.answers.explainFind = async () => ({ ...answer, executionStats: { ...executionStats, ...failure } });
	explain({});
	// Expects the general sentence and the server's own message in the same banner.
	await expect.element(dialog.getByText(/could not finish this query.* Sort exceeded memory limit/)).toBeVisible();
	await expect.element(stages.first()).toBeVisible();
});

test('a wide plan opens at its root', async () => {
	const { dataService, explain } = await open();
	const inputStages = Array.from({ length: 12 }, () => indexScan);
	dataService.answers.explainFind = async () => ({
		...explainOf(1),
		executionStats: { executionStages: { stage: 'OR', inputStages } },
	});
	explain({});
	// A ratio of 1 asks for the whole root to be in the viewport, although twelve inputs make the
	// tree wide.
	await expect.element(stages.filter({ hasText: 'OR' })).toBeInViewport({ ratio: 1 });
});

test('only the last of several runs counts, and closing cancels it', async () => {
	const { dataService, explain } = await open();
	let returned = 0;
	// Numbers the answers in the order in which they are made, so the text of the summary tells
	// which one is on display.
	dataService.answers.explainFind = async () => explainOf(++returned);
	const first = dataService.hold('explainFind');
	explain({ a: 1 });
	// The signal travels in the fourth argument, next to the verbosity.
	const [, , , { abortSignal }] = (await first.called) as [string, Document, Document, { abortSignal: AbortSignal }];
	explain({ a: 2 });
	await expect.element(summary).toHaveTextContent('1 documents returned');
	expect(abortSignal.aborted).toBe(true);
	// The first run may finish only now, after the second has been shown, and must not replace its
	// result.
	first.release();
	await expect.element(summary).toHaveTextContent('1 documents returned');

	// This call is held and not released, so the dialog is still loading when its button, then
	// labelled 'Cancel', is clicked.
	const third = dataService.hold('explainFind');
	explain({ a: 3 });
	await third.called;
	await dialog.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(dialog).not.toBeInTheDocument();
	explain({ a: 4 });
	await expect.element(summary).toBeVisible();
	// The cancelled run must not leave an error behind in the dialog that the next run opens.
	await expect.element(dialog.getByRole('alert')).not.toBeInTheDocument();
});

test('a pipeline is explained without the stage that writes, and an answer that nobody can read is shown as it is', async () => {
	const { dataService, explainPipeline } = await open();
	const pipelines: Document[][] = [];
	dataService.answers.explainAggregate = async (_ns, pipeline) => {
		pipelines.push(pipeline);
		// Has none of the fields of a plan, so reading it fails while the raw answer remains to be
		// shown.
		return { stages: [{ $unknown: 'answer' }] };
	};
	explainPipeline([{ $match: {} }, { $out: 'copy' }]);
	await expect.element(dialog.getByText('Visual explain plan is not supported')).toBeVisible();
	await expect.element(page.getByRole('textbox', { name: 'Raw output' })).toHaveTextContent('"$unknown": "answer"');
	await expect.element(summary).not.toBeInTheDocument();
	// `$out` must not reach the server, as explaining is not meant to write.
	expect(pipelines).toEqual([[{ $match: {} }]]);

	// Here the request itself fails, so there is no raw answer and the message stands alone,
	// without the control that switches views.
	dataService.answers.explainAggregate = async () => {
		throw new Error('not authorized');
	};
	explainPipeline([]);
	await expect.element(dialog.getByText('not authorized')).toBeVisible();
	await expect.element(page.getByTestId('explain-view-type-control')).not.toBeInTheDocument();
});
