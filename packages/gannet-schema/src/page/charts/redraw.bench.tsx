/*
 * Measures how long a chart of dates takes to show a changed filter and sets that beside the
 * length of one frame. The chart is drawn once untimed, then each round moves the lower bound of
 * the filter.
 */
import type { Benchmark } from '@gannet/gannet-bench';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { parseSchema } from '@gannet/veltodb-schema';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { Distribution } from './distribution';

const frame = 1000 / 60;
const rounds = 20;

/** Milliseconds that the chart of a thousand dates takes to show what another filter selects, layout included. */
async function redraw(): Promise<number> {
	const dates = Array.from({ length: 1000 }, (_, index) => new Date(1.7e12 + index * 3_600_000));
	const { fields } = await parseSchema(dates.map(at => ({ at })));
	const [type] = fields[0].types;
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	const draw = (condition?: unknown) => {
		// Without flushSync React could render after the clock has been read.
		flushSync(() =>
			root.render(
				<GannetComponentsProvider>
					<Distribution kind="date" field="at" type={type} width={700} condition={condition} changeQuery={() => {}} />
				</GannetComponentsProvider>,
			),
		);
		// Reading the box forces the layout, so that its cost is part of the time.
		place.getBoundingClientRect();
	};
	draw();
	const times: number[] = [];
	for (let round = 0; round < rounds; round++) {
		const start = performance.now();
		draw({ $gte: dates[round * 40] });
		times.push(performance.now() - start);
	}
	// The last round starts at date 19 * 40 = 760, which leaves 240 selected lines.
	if (place.querySelectorAll('[aria-selected=true]').length !== 1000 - (rounds - 1) * 40)
		throw new Error('wrong lines');
	root.unmount();
	place.remove();
	// The median, here the eleventh of 20 sorted times, so single slow rounds don't count.
	return times.sort((a, b) => a - b)[rounds >> 1];
}

export default [
	{
		name: 'schema: a card of 1,000 dates shows another filter',
		against: 'a frame',
		aim: 1,
		run: async () => ({ ours: await redraw(), beside: frame }),
	},
] satisfies Benchmark[];
