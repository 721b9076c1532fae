/*
 * Joins two connections by a channel pair in one process, serves a `Jobs` object at one end and
 * calls it through a remote at the other. The tests follow a call through its whole life: its
 * answer or error, an abort, functions passed as arguments, answers read item by item, and the
 * loss of the channel. Several of them make an extra `add` call mainly for its round trip, which
 * lets what was sent before it arrive first.
 */
import {
	connect,
	createChannelPair,
	LostCallError,
	remote,
	serve,
	serveOnDemand,
	serviceName,
} from '@gannet/ferrule-ipc';
import { expect, test } from 'vitest';

interface ClimbOptions {
	onProgress(step: number): void;
	askForName(): Promise<string>;
}

interface Jobs {
	add(a: number, b: number): Promise<number>;
	run(name: string, options: { signal?: AbortSignal }): Promise<string>;
	count(end: number): Promise<AsyncIterable<number>>;
	fail(): Promise<void>;
	climb(steps: number, options: ClimbOptions): Promise<string>;
}

const jobsName = serviceName<Jobs>('Jobs');

function setUp(overrides: Partial<Jobs> = {}) {
	const { ends, close } = createChannelPair();
	const [here, there] = [connect(ends[0]), connect(ends[1])];
	/** How each run ended, by its name. */
	const aborted: Record<string, unknown> = {};
	class JobsImplementation implements Jobs {
		private offset = 0;
		private report = (_step: number) => {};
		async add(a: number, b: number) {
			this.report(-1); // after the answer, so nobody hears it
			return a + b + this.offset;
		}
		run(name: string, { signal }: { signal?: AbortSignal }) {
			return new Promise<string>((_, reject) => {
				const end = () => {
					aborted[name] = signal?.reason;
					reject(signal?.reason);
				};
				// A signal that has already aborted fires no event any more, so without this check
				// the run would never end.
				if (signal?.aborted) end();
				signal?.addEventListener('abort', end);
			});
		}
		async count(end: number) {
			return (async function* () {
				for (let i = 0; i < end; i++) yield i;
			})();
		}
		async fail() {
			throw new TypeError('no');
		}
		async climb(steps: number, { onProgress, askForName }: ClimbOptions) {
			for (let step = 1; step <= steps; step++) onProgress(step);
			// Keeps the function beyond its call, so that a later `add` can try to report through
			// it.
			this.report = onProgress;
			return `${await askForName()} is up`;
		}
	}
	// The overrides become own properties of the object and hide the class's methods of the same
	// name.
	serve(there, jobsName, Object.assign(new JobsImplementation(), overrides));
	return { jobs: remote(here, jobsName), close, aborted };
}

test('a call gives the answer or the error of the method', async () => {
	const { jobs } = setUp();
	expect(await jobs.add(1, 2)).toBe(3);
	await expect(jobs.fail()).rejects.toThrow(TypeError);
	// The remote passes this name on like any other method's, and it is the serving end that
	// refuses it, as `constructor` is not counted among the methods.
	await expect((jobs as unknown as { constructor(): Promise<void> }).constructor()).rejects.toThrow('No handler');
});

test('whatever a method throws, its call ends', async () => {
	const { jobs } = setUp({
		async fail() {
			// Even turning this value into text throws, yet the caller must still get an error.
			throw { toString: () => expect.unreachable() };
		},
	});
	await expect(jobs.fail()).rejects.toThrow('');
});

test('an abort signal stops its own call alone', async () => {
	const { jobs, aborted } = setUp();
	const [first, second] = [new AbortController(), new AbortController()];
	const one = jobs.run('one', { signal: first.signal });
	const two = jobs.run('two', { signal: second.signal });
	first.abort();
	await expect(one).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }));
	expect(aborted).toHaveProperty('one');
	expect(aborted).not.toHaveProperty('two');
	second.abort(new Error('enough'));
	await expect(two).rejects.toThrow('enough');
	await expect(jobs.run('three', { signal: AbortSignal.abort() })).rejects.toThrow();
});

test('functions among the arguments hear how far the call is, and answer, until it has ended', async () => {
	const { jobs } = setUp();
	const steps: Record<string, number[]> = { Ada: [], Bob: [] };
	const climb = (name: string, count: number) =>
		jobs.climb(count, { onProgress: step => steps[name]?.push(step), askForName: async () => name });
	expect(await Promise.all([climb('Ada', 3), climb('Bob', 2)])).toEqual(['Ada is up', 'Bob is up']);
	// `add` reports -1 through the function kept from a climb; that climb has ended, so no list
	// may gain a -1.
	await jobs.add(1, 1);
	expect(steps).toEqual({ Ada: [1, 2, 3], Bob: [1, 2] });
	const fail = () => Promise.reject(new RangeError('no name'));
	await expect(jobs.climb(0, { onProgress() {}, askForName: fail })).rejects.toThrow(RangeError);
});

test('a service can be made by its first call', async () => {
	const { ends } = createChannelPair();
	const [here, there] = [connect(ends[0]), connect(ends[1])];
	let loads = 0;
	serveOnDemand(there, jobsName, async () => {
		loads++;
		return { add: async (a: number, b: number) => a + b } as Jobs;
	});
	const { add } = remote(here, jobsName);
	expect(loads).toBe(0);
	// Both calls come before the service is loaded and must share one load.
	expect(await Promise.all([add(1, 2), add(3, 4)])).toEqual([3, 7]);
	expect(loads).toBe(1);
});

test('an answer in pieces waits for its reader and ends when the reader leaves', async () => {
	let made = 0;
	let left = false;
	const { jobs } = setUp({
		async count() {
			return (async function* () {
				try {
					while (true) yield made++;
				} finally {
					left = true;
				}
			})();
		},
	});
	const seen: number[] = [];
	for await (const item of await jobs.count(0)) {
		await jobs.add(1, 1); // all that is under way has arrived
		// At item 0 no more than 4 items may have been made, so the endless generator runs at most
		// 3 ahead of its reader.
		expect(made).toBeLessThanOrEqual(item + 4);
		seen.push(item);
		if (item === 9) break;
	}
	expect(seen).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
	// Leaving the loop must end the generator at the other end too; the round trip gives that time
	// to happen.
	await jobs.add(1, 1);
	expect(left).toBe(true);
});

test('a failure in the middle of an answer reaches its reader', async () => {
	const { jobs } = setUp({
		async count() {
			return (async function* () {
				yield 1;
				throw new RangeError('cursor lost');
			})();
		},
	});
	const items = (await jobs.count(0))[Symbol.asyncIterator]();
	expect(await items.next()).toEqual({ value: 1, done: false });
	await expect(items.next()).rejects.toThrow('cursor lost');
});

test('what the other end can’t read fails its own call', async () => {
	// No regular expression can be built from the source '(', so whoever builds it anew gets a
	// SyntaxError.
	const unreadable = () => Object.defineProperty(/a/, 'source', { value: '(' }) as unknown;
	const { jobs } = setUp({
		add: async () => unreadable() as number,
		async count() {
			return (async function* () {
				yield unreadable() as number;
			})();
		},
	});
	await expect(jobs.run(unreadable() as string, {})).rejects.toThrow(SyntaxError);
	await expect(jobs.add(1, 2)).rejects.toThrow(SyntaxError);
	await expect((await jobs.count(1))[Symbol.asyncIterator]().next()).rejects.toThrow(SyntaxError);
	// The connection has outlived the three failures and still carries other errors.
	await expect(jobs.fail()).rejects.toThrow(TypeError);
});

test('a closed channel ends what runs and what waits', async () => {
	const { jobs, close, aborted } = setUp();
	const run = jobs.run('one', { signal: new AbortController().signal });
	// Makes sure the run has begun at the other end, since a call that never began fails with a
	// different error.
	await jobs.add(1, 1);
	close();
	await expect(run).rejects.toThrow(LostCallError);
	expect(aborted.one).toBeInstanceOf(Error);
	await expect(jobs.add(1, 2)).rejects.not.toThrow(LostCallError); // it has never begun
});
