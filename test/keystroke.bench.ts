/*
 * Measures the work that one typed letter causes in three editors and sets it beside a limit in
 * milliseconds. Each run starts its own deployment and program, opens the orders and lets a begin
 * function put the cursor inside a quoted value. What that function returns is the editor in which
 * the letters must turn up. The stage variant builds on the text variant, so both type into the
 * same pipeline.
 */
import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { Locator, Page } from 'playwright';
import { startProgram } from './program';
import { startWorkClock } from './work-time';

const letters = 10;

/** Types where the cursor is, in a tab that the given function has prepared. Completion and painting count, too. */
async function measureKeystroke(prepare: (window: Page) => Promise<Locator>, beside: number): Promise<Comparison> {
	const deployment = await startDemoDeployment();
	const program = await startProgram({ args: [deployment.connectionString] });
	try {
		const window = await program.getWindow();
		await window
			.getByRole('treeitem', { name: new URL(deployment.connectionString).host, exact: true, expanded: true })
			.click();
		for (const name of ['shop', 'orders']) await window.getByRole('gridcell', { name, exact: true }).click();
		const editor = await prepare(window);

		const getWorkTime = await startWorkClock(window);
		const typeLetters = async () => {
			const start = await getWorkTime();
			await window.keyboard.type('a'.repeat(letters), { delay: 50 });
			// The mean of one round: 120 ms of work for ten letters would give 12.
			return ((await getWorkTime()) - start) / letters;
		};
		// What else runs on the machine slows some of them down.
		const rounds: number[] = [];
		// The rounds follow one another and extend the same word; their minimum is what gets
		// reported.
		while (rounds.length < 6) rounds.push(await typeLetters());
		// Sixty letters in a row prove that all keys reached this editor. The 6 has to match the
		// number of rounds.
		await editor.getByText('a'.repeat(6 * letters)).waitFor();
		return { ours: Math.min(...rounds), beside };
	} finally {
		await program.stop();
		await deployment.close();
	}
}

/** A filter above a page of documents. */
async function beginFilter(window: Page) {
	// The documents have to be counted before the measurement, or their loading would be part of
	// it.
	await window.getByTestId('documents-count-display').getByText('of 5000').waitFor();
	const filter = window.getByRole('textbox', { name: 'Filter' });
	await filter.click();
	await filter.getByText('{}').waitFor();
	// Ends within an open quote, so the measured letters become part of a string.
	await window.keyboard.type("'shipping.country': { $in: ['DE', 'FR', 'IT'] }, status: '", { delay: 20 });
	return filter;
}

/**
 * The index makes each stage different, from a number above 0 to one above 99.
 */
const stages = Array.from({ length: 100 }, (_, index) => `{ $match: { status: 'paid', number: { $gt: ${index} } } }`);

/** The first of a hundred stages, in the text of the whole pipeline. */
async function beginPipelineText(window: Page) {
	await window.getByRole('tab', { name: 'Aggregations' }).click();
	await window.getByRole('tab', { name: 'Text' }).click();
	const editor = window.getByRole('textbox', { name: 'Pipeline' });
	await editor.click();
	await window.keyboard.press('Control+A');
	await window.keyboard.insertText(`[\n${stages.join(',\n')}\n]`);
	await window.getByText('Sample of 10 documents').waitFor();
	// From the bracket on the first line, one step down and 21 to the right lead to just behind
	// the quote, before "paid".
	await window.keyboard.press('Control+Home');
	await window.keyboard.press('ArrowDown');
	for (const _ of "{ $match: { status: '") await window.keyboard.press('ArrowRight');
	return editor;
}

/** The same stage in its card, above those of the others. */
async function beginStage(window: Page) {
	await beginPipelineText(window);
	await window.getByRole('tab', { name: 'Stages' }).click();
	const editor = window.getByRole('textbox', { name: 'Body of stage 1', exact: true });
	// Once the last card has its preview, the work of building a hundred of them is over.
	await window.getByTestId('stage-preview').last().getByText('Sample of 10 documents').waitFor();
	await editor.click();
	await window.keyboard.press('Control+Home');
	// The card leaves out the operator, so 11 steps are enough here.
	for (const _ of '{ status: "') await window.keyboard.press('ArrowRight');
	return editor;
}

/**
 * About 16.7 ms, the time of one frame at 60 per second.
 */
const frame = 1000 / 60;

export default [
	{ name: 'a keystroke in the filter', against: 'a frame', aim: 1, run: () => measureKeystroke(beginFilter, frame) },
	{
		name: 'a keystroke in the text of 100 stages',
		against: '50 ms',
		aim: 1,
		run: () => measureKeystroke(beginPipelineText, 50),
	},
	{
		name: 'a keystroke in the first of 100 stages',
		against: '50 ms',
		aim: 1,
		run: () => measureKeystroke(beginStage, 50),
	},
] satisfies Benchmark[];
