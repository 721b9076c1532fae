import { StateStore } from '@gannet/gannet-app-registry/page';
import { answerPolls } from './answer-polls';
import type { PerformanceActions, PolledCommand } from './performance-actions';
import { pollInterval } from './polls';
import { Timeline } from './timeline';

interface ListState<Item> {
	/** The server has told nothing yet, or nothing new for a while. */
	isLoading: boolean;
	/** Why there is no list. */
	error: Error | null;
	list: readonly Item[];
}

/** Milliseconds without any answer after which the list says that it waits. */
const patience = 3000;

/** A list that is made anew each second. The user sees the one of the moment that they point at in the charts. */
export class PolledListStore<Item> extends StateStore<ListState<Item>> {
	readonly #timeline = new Timeline<ListState<Item>>();
	#isPaused = false;
	/** How much older the moment is that the user points at than the newest one, in milliseconds. */
	#age = 0;
	#latest: Partial<ListState<Item>> = {};

	constructor(private readonly actions: PerformanceActions) {
		super({ isLoading: true, error: null, list: [] });
		actions.pause.listen(() => {
			this.#isPaused = !this.#isPaused;
			this.#timeline.catchUp();
		});
		actions.mouseOver.listen(age => {
			this.#age = age;
			this.#show();
		});
		actions.mouseOut.listen(() => {
			this.#age = 0;
			this.#show();
		});
	}

	/** While nothing is asked, there is still an entry for each second of the charts. */
	protected poll(op: PolledCommand, ask: () => Promise<void>): void {
		let waitsSince: number | undefined;
		answerPolls(this.actions, op, {
			ask: async () => {
				const now = performance.now();
				waitsSince ??= now;
				// What was true before the server got stuck may no longer be.
				if (now - waitsSince >= patience) this.record({ ...this.#latest, isLoading: true });
				try {
					await ask();
				} catch (error) {
					this.record({ error: error as Error });
					throw error;
				} finally {
					waitsSince = undefined;
				}
			},
			rest: () => this.record(this.#latest),
		});
	}

	protected record(entry: Partial<ListState<Item>>, time = performance.now()): void {
		if (!entry.error && this.#timeline.isTooClose(time)) return;
		this.#latest = entry;
		this.#timeline.add(time, { isLoading: false, error: null, list: [], ...entry }, this.#isPaused);
		this.#show();
	}

	#show() {
		const { shown } = this.#timeline;
		const newest = shown.at(-1);
		if (!newest) return;
		// The list may be a little newer than the charts: they get their answers some time after each other.
		const latest = newest.time - this.#age + pollInterval / 2;
		this.setState((shown.findLast(({ time }) => time <= latest) ?? shown[0]).values);
	}
}
