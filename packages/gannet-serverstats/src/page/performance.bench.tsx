/*
 * Measures what the performance charts cost in drawing time and in memory. Both measurements build
 * a page without a server and push made-up answers straight into serverStatsStore.replied, so no
 * poll and no waiting is counted. Each checks that the charts really held or drew what was
 * expected before it gives a figure, and throws otherwise.
 */
import { FakeDataService } from '@gannet/data-service-types';
import type { Benchmark } from '@gannet/gannet-bench';
import { PalisadeProvider } from '@gannet/gannet-components/page';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { VeltoDBInstance } from '@gannet/instance-model';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createPerformance } from './core/performance';
import { PerformanceContext } from './views/performance-context';
import { ChartComponent } from './views/real-time-line-chart';

/** Milliseconds at 60 frames a second. */
const frame = 1000 / 60;
const secondsOfADay = 86_400;

function createPage() {
	const instance = new VeltoDBInstance({ preferences: new ReadOnlyPreferenceAccess() });
	const page = createPerformance({ dataService: new FakeDataService(), instance });
	let second = 0;
	const tick = () => {
		second++;
		// The remainder makes the growth uneven: 295 at second 5, 354 at second 6, 350 at second
		// 7.
		const count = second * 50 + (second % 7) * 9;
		page.serverStatsStore.replied(
			{
				localTime: new Date(second * 1000),
				opcounters: {
					insert: count,
					query: count * 2,
					update: count,
					delete: count,
					command: count * 3,
					getmore: count,
				},
				globalLock: {
					activeClients: { readers: second % 5, writers: second % 3 },
					currentQueue: { readers: second % 2, writers: 0 },
				},
				network: { bytesIn: count * 900, bytesOut: count * 5000 },
				connections: { current: 10 + (second % 4) },
				mem: { virtual: 3000, resident: 1500, mapped: 100 },
			},
			false,
		);
	};
	return { page, tick };
}

/** The median time from an answer of the server until all charts are laid out anew. */
function drawTicks() {
	const { page, tick } = createPage();
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	// Mounts the charts at once, so that the first tick already has something to redraw.
	flushSync(() =>
		root.render(
			<PalisadeProvider>
				<PerformanceContext value={page}>
					{Object.entries(page.chartStores).map(([name, store]) => (
						<ChartComponent key={name} store={store} />
					))}
				</PerformanceContext>
			</PalisadeProvider>,
		),
	);
	// Of the 120 times the first 60 are dropped; of the rest, sorted, index 30 is the upper of the
	// two in the middle.
	const times = Array.from({ length: 120 }, () => {
		const start = performance.now();
		// Without flushSync React could put the drawing off until after the clock is read.
		flushSync(tick);
		// Asking for the box makes the browser do the layout now, within the measured time.
		place.getBoundingClientRect();
		return performance.now() - start;
	});
	// Counted before the unmount empties the place. Paths without a d attribute don't count, so
	// empty charts can't pass as fast ones.
	const lines = place.querySelectorAll('path.line[d]').length;
	root.unmount();
	place.remove();
	if (lines !== 16) throw new Error(`${lines} of 16 lines were drawn`);
	// The first minute has fewer points.
	return times.slice(60).sort((a, b) => a - b)[30];
}

/** Bytes on the heap after a day and after an hour, without garbage. */
function measureMemory() {
	// Neither is in the standard types: gc exists only where the engine exposes it, and
	// performance.memory only in Chromium.
	const { gc, performance } = globalThis as unknown as {
		gc(): void;
		performance: { memory: { usedJSHeapSize: number } };
	};
	const { page, tick } = createPage();
	const run = (seconds: number) => {
		for (let second = 0; second < seconds; second++) tick();
		const points = Object.values(page.chartStores).map(({ state }) => state.localTime.length);
		// The longest chart must hold exactly 60 points, or the comparison would measure a growing
		// history.
		if (Math.max(...points) !== 60) throw new Error('The charts show another time than a minute');
		gc();
		return performance.memory.usedJSHeapSize;
	};
	// Has to run first: 3600 ticks, after which the day's 86400 go on with the same page.
	const beside = run(secondsOfADay / 24);
	return { ours: run(secondsOfADay), beside };
}

export default [
	{
		name: 'one tick of all performance charts, drawn',
		against: 'a frame',
		aim: 1,
		run: () => ({ ours: drawTicks(), beside: frame }),
	},
	{
		name: "memory after a day's ticks of all performance charts",
		against: 'that after an hour',
		aim: 1.1,
		run: measureMemory,
	},
] satisfies Benchmark[];
