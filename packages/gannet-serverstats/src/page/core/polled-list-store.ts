import { StateStore } from '@gannet/gannet-app-registry/page';
import type { PerformanceActions } from './performance-actions';
import { Timeline } from './timeline';

interface ListState<Item> {
	/** Why there is no list. */
	error: Error | null;
	list: readonly Item[];
}

/** A list that is made anew each second. The user sees the one of the moment that they point at in the charts. */
export class PolledListStore<Item> extends StateStore<ListState<Item>> {
	readonly #timeline = new Timeline<ListState<Item>>();
	#isPaused = false;
	/** Of the moment that the user points at. Beyond the end is the newest one. */
	#index = Number.POSITIVE_INFINITY;

	constructor(actions: PerformanceActions) {
		super({ error: null, list: [] });
		actions.pause.listen(() => {
			this.#isPaused = !this.#isPaused;
			this.#timeline.catchUp();
		});
		actions.mouseOver.listen(index => {
			this.#index = index;
			this.#show();
		});
		actions.mouseOut.listen(() => {
			this.#index = Number.POSITIVE_INFINITY;
			this.#show();
		});
	}

	protected record(entry: Partial<ListState<Item>>, time = performance.now()): void {
		if (!entry.error && this.#timeline.isTooClose(time)) return;
		this.#timeline.add(time, { error: null, list: [], ...entry }, this.#isPaused);
		this.#show();
	}

	#show() {
		const { shown } = this.#timeline;
		this.setState(shown[Math.min(this.#index, shown.length - 1)]?.values ?? { error: null, list: [] });
	}
}
