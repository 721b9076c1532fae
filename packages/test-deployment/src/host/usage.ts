/*
 * Keeps running totals in memory: operations by kind for the whole server, and time and count by
 * collection. `add` is called once per command, and `totals` turns the sums into a reply.
 */
import { type Document, Long } from '@gannet/bson';

const counters: Record<string, string> = {
	insert: 'insert',
	find: 'query',
	update: 'update',
	delete: 'delete',
	getMore: 'getmore',
};

/** Counts what the clients did, for `serverStatus` and `top`. */
export class Usage {
	readonly startedAt = Date.now();
	bytesIn = 0;
	bytesOut = 0;
	readonly operations: Record<string, number> = { insert: 0, query: 0, update: 0, delete: 0, getmore: 0, command: 0 };
	readonly #collections = new Map<
		string,
		{ read: [time: number, count: number]; write: [time: number, count: number] }
	>();

	add(name: string, namespace: string | undefined, isWrite: boolean, milliseconds: number) {
		// `Object.hasOwn` keeps names such as 'constructor' from finding inherited properties;
		// names without a counter, like 'aggregate', count as 'command'.
		const counter = Object.hasOwn(counters, name) ? (counters[name] as string) : 'command';
		this.operations[counter] = (this.operations[counter] ?? 0) + 1;
		// A command without a namespace counts among the operations only.
		if (!namespace) return;
		const collection = this.#collections.get(namespace) ?? { read: [0, 0], write: [0, 0] };
		const times = collection[isWrite ? 'write' : 'read'];
		// Milliseconds become microseconds: 2.5 adds 2500.
		times[0] += milliseconds * 1000;
		times[1]++;
		// Needed for a namespace's first command, whose entry isn't in the map yet.
		this.#collections.set(namespace, collection);
	}

	/** By collection, in microseconds. */
	get totals(): Document {
		const describe = (time: number, count: number) => ({ time: Long.fromNumber(time), count: Long.fromNumber(count) });
		const entries = [...this.#collections].map(([namespace, { read, write }]) => [
			namespace,
			{
				total: describe(read[0] + write[0], read[1] + write[1]),
				readLock: describe(...read),
				writeLock: describe(...write),
			},
		]);
		return { note: 'all times in microseconds', ...Object.fromEntries(entries) };
	}
}
