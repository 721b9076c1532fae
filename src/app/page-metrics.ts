import { track } from '@gannet/gannet-telemetry';

/** Shifts closer than this belong together, for as long as the whole lasts no longer than the second figure. */
const shiftGapMS = 1000;
const longestShiftsMS = 5000;

type LayoutShift = PerformanceEntry & { value: number; hadRecentInput: boolean };

/**
 * Tells, with each batch of shifts, the worst that the page has moved under its reader within a few seconds. What an input
 * moves was to be expected. Keeps none of them: there are thousands in a day.
 */
export function createShiftMeter() {
	let worst = 0;
	let sum = 0;
	let first = Number.NEGATIVE_INFINITY;
	let last = first;
	return (shifts: Pick<LayoutShift, 'startTime' | 'value' | 'hadRecentInput'>[]): number => {
		for (const { startTime, value, hadRecentInput } of shifts) {
			if (hadRecentInput) continue;
			if (startTime - last > shiftGapMS || startTime - first > longestShiftsMS) {
				first = startTime;
				sum = 0;
			}
			last = startTime;
			sum += value;
			worst = Math.max(worst, sum);
		}
		return worst;
	};
}

function observe<Entry extends PerformanceEntry>(type: string, onEntries: (entries: Entry[]) => void) {
	const observer = new PerformanceObserver(list => onEntries(list.getEntries() as Entry[]));
	observer.observe({ type, buffered: true });
	return observer;
}

/** Records how soon this window showed something and answered, and how calmly it did. */
export function recordPageMetrics(): void {
	const record = (name: string, value: number) => track(name, { value });

	observe('paint', entries => {
		const paint = entries.find(({ name }) => name === 'first-contentful-paint');
		if (paint) record('First Contentful Paint', paint.startTime);
	});

	let largestPaint: PerformanceEntry | undefined;
	const paints = observe('largest-contentful-paint', entries => {
		largestPaint = entries.at(-1);
	});
	const recordLargestPaint = () => {
		paints.disconnect();
		if (largestPaint) record('Largest Contentful Paint', largestPaint.startTime);
		largestPaint = undefined;
	};
	// The first input ends the measuring: what is drawn after it is an answer to it.
	observe<PerformanceEventTiming>('first-input', ([input]) => {
		if (!input) return;
		record('First Input Delay', input.processingStart - input.startTime);
		recordLargestPaint();
	});

	const measureShifts = createShiftMeter();
	let worstShifts = 0;
	const shiftObserver = observe<LayoutShift>('layout-shift', entries => {
		worstShifts = measureShifts(entries);
	});
	// The figures are sent when the page is hidden: once a window has closed, nothing can be.
	const recordAtLeaving = () => {
		if (document.visibilityState !== 'hidden') return;
		document.removeEventListener('visibilitychange', recordAtLeaving);
		recordLargestPaint();
		shiftObserver.disconnect();
		record('Cumulative Layout Shift', worstShifts);
	};
	document.addEventListener('visibilitychange', recordAtLeaving);
}
