/** How many points are shown, one for each second. */
export const xLength = 60;

interface Point<Values> {
	/** In milliseconds. */
	time: number;
	/** Stands for the time in which nothing was recorded, which ended with the next point. */
	isGap: boolean;
	values: Values;
}

/** The latest of what is recorded once a second. */
export class Timeline<Values> {
	/** What the user sees: the newest points, or those from before the pause. */
	shown: readonly Point<Values>[] = [];
	#recorded: readonly Point<Values>[] = [];

	/** Whether an answer comes right behind another: those that were held up come all at once. */
	isTooClose(time: number): boolean {
		const last = this.#recorded.at(-1);
		return last !== undefined && Math.abs(time - last.time) < 500;
	}

	add(time: number, values: Values, isPaused: boolean): void {
		let last = this.#recorded.at(-1);
		if (last && time < last.time) {
			// The clock was set back: the times recorded so far lie in its future.
			this.#recorded = [];
			last = undefined;
		}
		const hasGap = last !== undefined && time - last.time > 2000;
		const gap = hasGap ? [{ time: time - 1000, isGap: true, values }] : [];
		this.#recorded = [...this.#recorded, ...gap, { time, isGap: false, values }].slice(-xLength);
		if (!isPaused) this.catchUp();
	}

	catchUp(): void {
		this.shown = this.#recorded;
	}
}
