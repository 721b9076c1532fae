/*
 * Measures two things on a diagram of 200 collections: how long it takes to appear, and how much
 * work a frame costs while one collection is dragged. Both go through `withLargeDiagram`, which
 * fills a fresh deployment, leads the program to the diagram, hands its window and the elapsed
 * time to a callback, and closes everything again.
 */
import type { Benchmark } from '@gannet/gannet-bench';
import { startDeployment } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { startProgram } from './program';

const collectionCount = 200;

/**
 * The remainders make values repeat at different rates. Document 100 has the name `name 0`, the
 * city `city 1`, a 0 in `field0` (100 % 2) and a 9 in `field11` (100 % 13).
 */
const createDocument = (index: number) => ({
	number: index,
	name: `name ${index % 50}`,
	address: { street: `street ${index}`, city: `city ${index % 9}`, place: { type: 'Point', coordinates: [index, 1] } },
	lines: [{ sku: `sku ${index}`, price: index / 3, tags: ['a', 'b'] }],
	...Object.fromEntries(Array.from({ length: 12 }, (_, field) => [`field${field}`, index % (field + 2)])),
});

/** Of a large diagram the window shows a part, until it is zoomed out. */
const getShownCollections = (window: Page) => window.getByRole('group', { name: /^collection\d/ });

/** Makes a diagram, and measures something in its tab. `time` is how long it took from the click until it could be seen. */
async function withLargeDiagram(measure: (window: Page, time: number) => number | Promise<number>): Promise<number> {
	const deployment = await startDeployment();
	const documents = Array.from({ length: 300 }, (_, index) => createDocument(index));
	for (let index = 0; index < collectionCount; index++) {
		// Three digits for each number keep one name from being the beginning of another, so a
		// search for `collection100` finds a single group.
		await deployment.run('large', { insert: `collection${String(index).padStart(3, '0')}`, documents });
	}
	const program = await startProgram({ args: ['--enableDataModeling', deployment.connectionString] });
	try {
		const window = await program.getWindow();
		const button = (name: string) => window.getByRole('button', { name, exact: true });
		const choose = async (field: string, option: string) => {
			await window.getByRole('combobox', { name: field }).click();
			await window.getByRole('option', { name: option }).first().click();
			await button('Next').click();
		};
		await button('Data Modeling').click();
		await button('Generate diagram').click();
		await window.getByLabel('New data model name').fill('Large');
		await window.keyboard.press('Enter');
		await choose('Select connection', new URL(deployment.connectionString).host);
		await choose('Select database', 'large');
		// Waits for 200/200 before the clock starts, which keeps the preparation out of the
		// measured time.
		await window.getByText(`${collectionCount}/${collectionCount}`).waitFor();
		const start = performance.now();
		await button('Generate').click();
		// The first visible collection ends the time, as the window needn't show them all.
		await getShownCollections(window).first().waitFor({ timeout: 100_000 });
		return await measure(window, performance.now() - start);
	} finally {
		await program.stop();
		await deployment.close();
	}
}

/** Milliseconds in which the page works for each frame while a collection is moved. Other programs don't count. */
async function drag(window: Page): Promise<number> {
	const nodes = getShownCollections(window);
	await window.mouse.move(800, 400);
	while ((await nodes.count()) < collectionCount) await window.mouse.wheel(0, 100); // as far as it takes to see them all
	// Lets the zoom come to rest, because the position read next has to hold for the whole drag.
	await window.waitForTimeout(500);
	const node = window.getByRole('group', { name: 'collection100' });
	const { x = 0, y = 0 } = (await node.boundingBox()) ?? {};
	const session = await window.context().newCDPSession(window);
	// With `threadTicks` the durations count the time a thread really runs, not the time that
	// passes.
	await session.send('Performance.enable', { timeDomain: 'threadTicks' });
	const getWorkTime = async () => {
		const { metrics } = await session.send('Performance.getMetrics');
		// The metric is in seconds. If it were missing, NaN would spoil the result visibly, where
		// a 0 would look like a very good one.
		return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
	};
	const moveTo = (distance: number) => window.mouse.move(x + 5 + distance, y + 5 + distance);
	await moveTo(0);
	await window.mouse.down();
	// The press and the first 20 pixels come before the count, so starting the drag isn't part of
	// the average.
	await moveTo(20);
	const frames = 100;
	const before = await getWorkTime();
	for (let frame = 0; frame < frames; frame++) {
		await moveTo(20 + frame);
		// A little more than a 60th of a second, so that at 60 Hz the moves don't share a frame.
		await window.waitForTimeout(17);
	}
	const work = (await getWorkTime()) - before;
	await window.mouse.up();
	// An Undo that can be clicked proves that the collection was really moved, not the view or
	// nothing at all.
	await window.getByRole('button', { name: 'Undo', disabled: false }).waitFor();
	return work / frames;
}

export default [
	{
		name: 'data modeling: a diagram of 200 collections is made',
		against: '20 s',
		aim: 1,
		run: async () => ({ ours: await withLargeDiagram((_window, time) => time), beside: 20_000 }),
	},
	{
		name: 'data modeling: work for a frame while one of 200 collections is moved',
		against: 'a 60th of a second',
		aim: 1,
		run: async () => ({ ours: await withLargeDiagram(drag), beside: 1000 / 60 }),
	},
] satisfies Benchmark[];
