/*
 * Measures how long the first drawing of a plan of 500 stages takes in a real document, from
 * rendering to finished layout, and sets the best run beside a fixed 200 ms.
 */
import type { Benchmark } from '@gannet/gannet-bench';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { Stage } from '../..';
import { PlanTree } from './plan-tree';

/** A tree of so many stages, each fed by up to three others. */
function createStage(count: number): Stage {
	const rest = count - 1;
	// The sizes add up to the rest: 499 becomes 167, 166 and 166. Zeros are dropped, which ends
	// the recursion.
	const sizes = [Math.ceil(rest / 3), Math.ceil((rest - 1) / 3), Math.floor(rest / 3)].filter(size => size > 0);
	const figures = { nReturned: count, executionTimeMillisEstimate: count * 10 };
	if (sizes.length === 0) return { stage: 'IXSCAN', indexName: 'a_1', isMultiKey: false, ...figures };
	return { stage: 'OR', ...figures, inputStages: sizes.map(createStage) };
}

function drawPlan(): number {
	const executionStages = createStage(500);
	const place = document.body.appendChild(document.createElement('div'));
	place.style.height = '600px';
	const root = createRoot(place);
	const start = performance.now();
	flushSync(() =>
		root.render(
			<GannetComponentsProvider>
				<PlanTree executionStages={executionStages} />
			</GannetComponentsProvider>,
		),
	);
	// Reading the box forces the browser to do the layout now, so that its cost falls within the
	// measured time.
	place.getBoundingClientRect();
	const time = performance.now() - start;
	root.unmount();
	place.remove();
	return time;
}

export default [
	{
		name: 'a plan of 500 stages drawn',
		against: '200 ms',
		aim: 1,
		// The fastest of five runs is the one least disturbed by other work.
		run: () => ({ ours: Math.min(...Array.from({ length: 5 }, drawPlan)), beside: 200 }),
	},
] satisfies Benchmark[];
