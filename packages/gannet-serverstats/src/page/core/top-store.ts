import type { DataService } from '@gannet/data-service-types';
import { StateStore } from '@gannet/gannet-app-registry/page';
import { debug } from '@gannet/gannet-logging';
import type { VeltoDBInstance } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import isEmpty from 'lodash/isEmpty';
import round from 'lodash/round';
import type { PerformanceActions } from './performance-actions';
import { PolledListStore } from './polled-list-store';

export interface HotCollection {
	/** The namespace. */
	collectionName: string;
	/** How much of the time of all processors it took; null when nobody knows how many there are. */
	loadPercent: number | null;
	/** How much of its own time was spent reading and writing. */
	loadPercentRead: number;
	loadPercentWrite: number;
}

/** In microseconds, since the server started. */
interface Times {
	total: number;
	readLock: number;
	writeLock: number;
}

interface Sample {
	/** Milliseconds of the page's clock. */
	time: number;
	host: string | undefined;
	times: ReadonlyMap<string, Times>;
}

type Totals = Record<string, Record<keyof Times, { time: number }>>;

const print = debug.extend('server-stats:top-store');
const nothing: Times = { total: 0, readLock: 0, writeLock: 0 };

/** The collections that took the most time since the previous answer. */
export class TopStore extends PolledListStore<HotCollection> {
	/** Tells whether some collections are missing. */
	readonly completeness = new StateStore({ topUnableToRetrieveSomeCollections: false });
	#previous: Sample | undefined;

	constructor(
		actions: PerformanceActions,
		dataService: Pick<DataService, 'top' | 'isVeltos'>,
		instance: Pick<VeltoDBInstance, 'host'>,
	) {
		super(actions);
		const isVeltos = dataService.isVeltos();
		if (isVeltos) {
			this.record({ error: new Error("Routers don't know the command") });
			return;
		}
		this.poll('top', async () => {
			const { totals = {}, host } = await dataService.top();
			this.#add({ time: performance.now(), host, times: this.#readTimes(totals) }, instance.host.cpu_cores);
		});
	}

	#readTimes(totals: Totals) {
		const times = new Map<string, Times>();
		for (const [namespace, value] of Object.entries(totals)) {
			if (namespace === 'note' || new Namespace(namespace).specialish) continue;
			const { total, readLock, writeLock } = value;
			if (total && readLock && writeLock) {
				times.set(namespace, { total: total.time, readLock: readLock.time, writeLock: writeLock.time });
			} else if (isEmpty(value)) this.completeness.setState({ topUnableToRetrieveSomeCollections: true });
			else print('Error: top response from DB missing fields', value);
		}
		return times;
	}

	#add(sample: Sample, cores: number | undefined) {
		const previous = this.#previous;
		const elapsed = sample.time - (previous?.time ?? 0);
		// Of answers that come together, the time between them is unknown.
		if (previous && elapsed < 500) return;
		this.#previous = sample;
		// Another server has counters of its own.
		if (previous?.host !== sample.host || !previous) return;
		const used = [...sample.times].map(([collectionName, times]) => {
			const before = previous.times.get(collectionName) ?? nothing;
			// A server that was started again counts from 0.
			const time = Math.max(0, times.total - before.total);
			const shareOf = (lock: 'readLock' | 'writeLock') =>
				time === 0 ? 0 : round(((times[lock] - before[lock]) / time) * 100);
			return {
				collectionName,
				loadPercent: cores ? round((100 * time) / (elapsed * 1000 * cores), 2) : null,
				loadPercentRead: shareOf('readLock'),
				loadPercentWrite: shareOf('writeLock'),
				time,
			};
		});
		const list = used
			.sort((a, b) => (b.loadPercent ?? b.time) - (a.loadPercent ?? a.time))
			.map(({ time: _, ...collection }) => collection);
		this.record({ list }, sample.time);
	}
}
