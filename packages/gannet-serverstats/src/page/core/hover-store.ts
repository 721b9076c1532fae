import { StateStore } from '@gannet/gannet-app-registry/page';
import type { ChartData, ChartStore } from './chart-store';
import type { PerformanceActions } from './performance-actions';

interface HoverState {
	/** Where in the charts the user points, from 0 on the left to 1 on the right; null while they don't. */
	position: number | null;
	/** Of the point whose values are shown. */
	time: Date | null;
}

const startOf = ({ localTime, xLength }: ChartData) => Number(localTime.at(-1)) - xLength * 1000;

/** Where in the chart a point is. */
export const getPosition = (data: ChartData, index: number): number =>
	(Number(data.localTime[index]) - startOf(data)) / (data.xLength * 1000);

/** The point at a position, or the next one that is no gap; the newest one without a position. */
export function getIndex(data: ChartData, position: number | null): number {
	const { localTime, skip, xLength } = data;
	if (position === null) return localTime.length - 1;
	const time = startOf(data) + position * xLength * 1000;
	return localTime.findIndex(
		(point, index) => index === localTime.length - 1 || (Number(point) >= time && !skip[index]),
	);
}

/** Lets all charts, the clock and the lists show the same moment. */
export class HoverStore extends StateStore<HoverState> {
	readonly #actions: PerformanceActions;
	readonly #charts: readonly ChartStore[];

	constructor(actions: PerformanceActions, charts: readonly ChartStore[]) {
		super({ position: null, time: null });
		this.#actions = actions;
		this.#charts = charts;
		// While the pointer rests, time goes on below it.
		for (const chart of charts) chart.listen(() => this.#follow());
	}

	moveTo(position: number | null): void {
		this.setState({ position });
		if (position === null) this.#actions.mouseOut();
		this.#follow();
	}

	#follow() {
		const data = this.#charts.find(({ state }) => state.localTime.length > 0)?.state;
		if (!data) return;
		const { position } = this.state;
		const index = getIndex(data, position);
		this.setState({ time: data.localTime[index] });
		if (position !== null) this.#actions.mouseOver(Number(data.localTime.at(-1)) - Number(data.localTime[index]));
	}
}
