/*
 * Measures how the program copes with large documents: painting a page, scrolling, switching to
 * JSON and typing in it. `withCollection` gives every measurement its own deployment and program
 * with the collection already open, and closes them afterwards. Most timing runs as a script
 * inside the page, so that messages between the test and the window don't count.
 */
import type { Document } from '@gannet/bson';
import { VeltoClient } from '@gannet/driver/host';
import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { startDeployment } from '@gannet/test-deployment/host';
import type { Page } from 'playwright';
import { startProgram } from './program';
import { startWorkClock } from './work-time';

const rounds = 15;

/** A document of this many kB, in parts of 100 bytes. */
const createDocument = (kilobytes: number): Document => ({
	name: 'document',
	parts: Array.from({ length: kilobytes * 10 }, (_, index) => ({ index, text: 'x'.repeat(56), size: 0.5 })),
});

interface Collection {
	client: VeltoClient;
	window: Page;
}

/** Opens a collection of such documents in the program, with all of them on one page. */
async function withCollection<Result>(
	documents: { count: number; kilobytes: number },
	run: (collection: Collection) => Promise<Result>,
): Promise<Result> {
	const deployment = await startDeployment();
	const client = await new VeltoClient(deployment.connectionString).connect();
	for (let index = 0; index < documents.count; index++) {
		// Documents are made and sent one by one, so the 100 MB of the largest collection needn't
		// be in memory together.
		await client.db('shop').collection('large').insertOne(createDocument(documents.kilobytes));
	}
	const program = await startProgram({ args: [deployment.connectionString] });
	try {
		const window = await program.getWindow();
		window.setDefaultTimeout(60_000);
		// Has to be set before the collection is opened, as its first page should already hold all
		// the documents.
		await window.evaluate(`localStorage.setItem('gannet_crud-max_docs_per_page', '${documents.count}')`);
		await window.getByText('shop', { exact: true }).click();
		await window.getByRole('gridcell', { name: 'large', exact: true }).click();
		await window.locator('[data-testid=document-list-item]').first().waitFor();
		// Without `await` the `finally` block would close everything while the measurement still
		// runs.
		return await run({ client, window });
	} finally {
		await program.stop();
		await client.close();
		await deployment.close();
	}
}

/** From the click on Find until the documents are painted, in milliseconds. */
const findDocuments = (window: Page) =>
	window.evaluate<number>(`new Promise(resolve => {
		const queryBar = document.querySelector('[data-testid=query-bar]');
		const start = performance.now();
		new MutationObserver((_, observer) => {
			observer.disconnect();
			requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
		}).observe(queryBar, { attributeFilter: ['data-result-id'] });
		queryBar.querySelector('[type=submit]').click();
	})`);

const paintFirstPage = () =>
	withCollection({ count: 25, kilobytes: 10 }, async ({ client, window }): Promise<Comparison> => {
		// Whatever else the machine does makes some rounds look worse than they are.
		const best = { ours: Number.POSITIVE_INFINITY, beside: Number.POSITIVE_INFINITY };
		for (let round = 0; round < rounds; round++) {
			// The clock in the page stops in a timer that is set within an animation frame. Such a
			// timer normally runs after the frame is painted, so the time includes layout and
			// painting, not only the arrival of the result.
			best.ours = Math.min(best.ours, await findDocuments(window));
			const start = performance.now();
			// The same 25 documents, fetched by the driver without any window. Both sides take
			// turns in each round, so a slow spell of the machine hits them alike.
			await client.db('shop').collection('large').find({}, { limit: 25 }).toArray();
			best.beside = Math.min(best.beside, performance.now() - start);
		}
		return best;
	});

/** How long it takes to scroll through 100 documents, frame by frame. */
const scrollThrough = (kilobytes: number) =>
	withCollection({ count: 100, kilobytes }, ({ window }) =>
		window.evaluate<number>(`(async () => {
			const list = document.querySelector('[data-testid=document-list] [data-testid=virtual-list-inner-container]');
			const scroller = list.parentElement;
			const nextFrame = () => new Promise(requestAnimationFrame);
			const start = await nextFrame();
			let now = start;
			while (scroller.scrollTop + scroller.clientHeight < scroller.scrollHeight - 1) {
				scroller.scrollTop += 50;
				now = await nextFrame();
			}
			if (now === start) throw new Error('There is nothing to scroll');
			return now - start;
		})()`),
	);

/** Milliseconds for which the page is busy at a stretch after an action in it. */
const measureBusiness = (window: Page, action: string) =>
	window.evaluate<number>(`(async () => {
		const nextTask = () => new Promise(resolve => setTimeout(resolve));
		await nextTask();
		let last = performance.now();
		let longest = 0;
		${action};
		for (const end = last + 5000; last < end; ) {
			await nextTask();
			const now = performance.now();
			longest = Math.max(longest, now - last);
			last = now;
		}
		return longest;
	})()`);

/**
 * `measureBusiness` sets one timer after another for five seconds and keeps the longest gap
 * between two. Gaps of 4, 430 and 5 ms give 430, since no timer can run while the page is busy.
 * The clock is read before the click, so work done within the click counts as well.
 */
const showAsJSON = () =>
	withCollection({ count: 25, kilobytes: 1000 }, ({ window }) =>
		measureBusiness(window, `document.querySelector('[aria-label="E-JSON View"]').click()`),
	);

const typeInLargeJSON = () =>
	withCollection({ count: 1, kilobytes: 5000 }, async ({ window }) => {
		await window.getByLabel('E-JSON View').click();
		const card = window.getByTestId('document-json-item');
		await card.hover();
		await card.getByRole('button', { name: 'Edit', exact: true }).click();
		// Puts the cursor into the value of `name`, near the start of the text, so the letters
		// change a string and the JSON stays valid.
		await card.getByText('"document"').click();
		// Work left over from opening the editor should be done before the clock is read, or it
		// would be charged to the letters.
		await window.waitForTimeout(3000);
		const getWorkTime = await startWorkClock(window);
		const letters = 10;
		const start = await getWorkTime();
		await window.keyboard.type('a'.repeat(letters), { delay: 50 });
		// An average over ten letters, so one slow key doesn't decide the result.
		return ((await getWorkTime()) - start) / letters;
	});

export default [
	{
		name: '25 documents of 1 MB shown as JSON: longest block in ms',
		against: '450 ms',
		aim: 1,
		run: async () => ({ ours: await showAsJSON(), beside: 450 }),
	},
	{
		name: 'a key in 5 MB of JSON, in ms of work',
		against: '50 ms',
		aim: 1,
		run: async () => ({ ours: await typeInLargeJSON(), beside: 50 }),
	},
	{
		name: 'first page of 25 documents of 10 kB, painted',
		against: 'their bytes in the host',
		aim: 100,
		run: paintFirstPage,
	},
	{
		name: '100 documents of 1 MB, scrolled through',
		against: '100 documents of 1 kB',
		aim: 2,
		// Every 50 pixels wait for a frame, so the time grows with the height of the list and with
		// each frame that comes late. The two runs follow one another and never compete for the
		// machine.
		run: async () => ({ ours: await scrollThrough(1000), beside: await scrollThrough(1) }),
	},
] satisfies Benchmark[];
