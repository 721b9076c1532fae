/*
 * Measures how long a component takes to appear once its code has arrived, and sets that beside a
 * fixed 50 ms.
 */
import type { Benchmark } from '@gannet/gannet-bench';
import { createRoot } from 'react-dom/client';
import { loadWhenDrawn } from './load-when-drawn';

/** Milliseconds from the moment at which the code of a component is there until it is drawn. */
async function drawLoaded(): Promise<number> {
	let loaded = 0;
	// Made anew for each run, since a component that was loaded before would be drawn at once. The
	// clock starts after the 30 ms wait, so that wait isn't counted.
	const Late = loadWhenDrawn(async () => {
		await new Promise(resolve => setTimeout(resolve, 30));
		loaded = performance.now();
		return () => 'Drawn';
	});
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	root.render(<Late />);
	// Looks once per frame, so the result is only as fine as a frame.
	while (!place.textContent) await new Promise(requestAnimationFrame);
	const time = performance.now() - loaded;
	root.unmount();
	place.remove();
	return time;
}

export default [
	{
		name: 'a map or another part that was loaded when it was drawn, until it shows',
		against: '50 ms',
		aim: 1,
		run: async () => ({ ours: await drawLoaded(), beside: 50 }),
	},
] satisfies Benchmark[];
