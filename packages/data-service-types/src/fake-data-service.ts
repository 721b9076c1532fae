/*
 * Plays a connected deployment without a server. Every operation goes from a method that
 * `addOperations` installs through `#answer`, which picks the function to run, and `#pass`, which
 * waits if a test holds that call. `connect` and `disconnect` use the same gate, then flip the
 * connected flag that `#answer` checks. The topology getters read one stored description, which
 * `changeTopology` replaces.
 */
import type { Document } from '@gannet/bson';
import { ConnectionString } from '@gannet/connection-string';
import type { ServerType, TopologyType } from '@gannet/driver';
import { Emitter, raceWithAbort } from '@gannet/gannet-utils';
import type { DataService, DataServiceEvents, DocumentCursor } from './data-service';
import { createAnswers, type FakeDatabases } from './fake-answers';
import { addOperations } from './operation-traits';
import type { FindOptions, Operations } from './operations';
import type { CSFLEMode, TopologyDescription } from './records';

type Answers = Operations & Pick<DataService, 'getUpdatedSecrets'>;
type Holdable = keyof Answers | 'connect' | 'disconnect';

interface HeldCall {
	/** Fulfils with the call's arguments as soon as there is a call. */
	readonly called: Promise<unknown[]>;
	/** Lets the call go on. */
	release(): void;
	fail(error: Error): void;
}

/** The constructor adds the operations. */
const OperatedEmitter = Emitter as new () => Emitter<DataServiceEvents> & Operations;

/**
 * A data service for tests, connected from the start, whose deployment is a record in memory. A test may change the
 * `databases` at any time, set `answers` of its own, and `hold` calls back to settle them in the order it wants to try.
 */
export class FakeDataService extends OperatedEmitter implements DataService {
	readonly id = 0;
	readonly answers: Partial<Answers>;
	csfleMode: CSFLEMode = 'unavailable';
	/**
	 * Holds not yet met by a call, oldest first. Two holds of `find` catch the next two calls of
	 * it, in that order.
	 */
	readonly #held: { name: Holdable; pass(args: unknown[]): Promise<void> }[] = [];
	readonly #reauthenticationHandlers: (() => Promise<void>)[] = [];
	#isConnected = true;
	#topology = describeTopology('Single', ['Standalone']);

	constructor(
		readonly databases: FakeDatabases = {},
		readonly connectionString = 'veltodb://localhost:27017',
	) {
		super();
		this.answers = { ...createAnswers(databases), getUpdatedSecrets: async () => ({}) };
		// Installs the operations on the instance itself. A name found on the object or its
		// prototypes is skipped, so a subclass keeps a method it defines.
		addOperations(this, (name, args) => this.#answer(name, args));
	}

	/** Keeps the next call of a method waiting. */
	hold(name: Holdable): HeldCall {
		const call = withResolvers<unknown[]>();
		const gate = withResolvers<void>();
		// Without this handler, a `fail` before any call would count as an unhandled rejection.
		// The held call still gets the error, since it awaits `gate.promise` itself.
		gate.promise.catch(() => {}); // it may fail before there is a call
		this.#held.push({
			name,
			pass(args) {
				call.resolve(args);
				return gate.promise;
			},
		});
		return { called: call.promise, release: gate.resolve, fail: gate.reject };
	}

	changeTopology(type: TopologyType, servers: ServerType[]): void {
		// Stored before the event goes out, so a listener that asks `isWritable` or the other
		// getters sees the new state.
		this.#topology = describeTopology(type, servers);
		this.emit('topologyDescriptionChanged', { newDescription: this.#topology });
	}

	/** Asks as the real one does when the tokens have expired. */
	async requestReauthentication(): Promise<void> {
		// One after another: a handler that rejects ends the loop and the request.
		for (const handler of this.#reauthenticationHandlers) await handler();
	}

	async connect({ signal }: { signal?: AbortSignal } = {}) {
		// The flag changes only after the gate, so a held, failed or aborted connect leaves it as
		// it was. It starts as true, so a test of the unconnected state must disconnect first.
		await this.#pass('connect', [{ signal }], signal);
		this.#isConnected = true;
	}
	async disconnect() {
		await this.#pass('disconnect', []);
		this.#isConnected = false;
		// Event listeners don't survive a disconnect, but the reauthentication handlers do.
		for (const name of this.eventNames()) this.removeAllListeners(name);
	}
	isConnected() {
		return this.#isConnected;
	}
	addReauthenticationHandler(handler: () => Promise<void>) {
		this.#reauthenticationHandlers.push(handler);
	}
	/**
	 * Not among the operations that `addOperations` knows, so it needs a method of its own to
	 * reach `#answer`.
	 */
	getUpdatedSecrets() {
		return this.#answer('getUpdatedSecrets', []) as ReturnType<Answers['getUpdatedSecrets']>;
	}

	getConnectionOptions() {
		return { connectionString: this.connectionString };
	}
	getConnectionString() {
		return new ConnectionString(this.connectionString);
	}
	getLastSeenTopology() {
		return this.#topology;
	}
	getCurrentTopologyType() {
		return this.#topology.type;
	}
	isWritable() {
		// False when there are no servers.
		return [...this.#topology.servers.values()].some(({ isWritable }) => isWritable);
	}
	isVeltos() {
		return this.#topology.type === 'Sharded';
	}
	getCSFLEMode() {
		return this.csfleMode;
	}
	setCSFLEEnabled(enabled: boolean) {
		this.csfleMode = enabled ? 'enabled' : 'disabled';
	}
	configuredKMSProviders(): string[] {
		return [];
	}

	/**
	 * Nothing is read until the cursor is iterated, so holds, answers and errors apply from then
	 * on, not when the cursor is made.
	 */
	findCursor(ns: string, filter: Document, options?: FindOptions) {
		return createCursor(() => this.find(ns, filter, options));
	}
	aggregateCursor(...args: Parameters<DataService['aggregateCursor']>) {
		return createCursor(() => this.aggregate(...args));
	}
	sampleCursor(...args: Parameters<DataService['sampleCursor']>) {
		return createCursor(() => this.sample(...args));
	}

	/** Gives what `answers` holds under the method's name at the call, also when that is held back. */
	async #answer(name: keyof Answers, args: unknown[]): Promise<unknown> {
		const answer = this.answers[name] as ((...args: unknown[]) => Promise<unknown>) | undefined;
		// The signal is looked for in the last argument only; `?? {}` covers calls without
		// arguments or with a trailing undefined.
		const { abortSignal } = (args.at(-1) ?? {}) as { abortSignal?: AbortSignal };
		await this.#pass(name, args, abortSignal);
		// Checked after the wait: if `find` is held, `disconnect` finishes and the hold is then
		// released, the call fails here.
		if (!this.#isConnected) throw new Error('Client not yet initialized [CRUD]');
		if (!answer) throw new Error(`The fake data service has no answer to ${name}: set answers.${name}`);
		return answer(...args);
	}

	async #pass(name: Holdable, args: unknown[], signal?: AbortSignal): Promise<void> {
		const index = this.#held.findIndex(held => held.name === name);
		// Removing the entry makes a hold good for one call. This runs before any await, so calls
		// claim holds in the order they are made, and an aborted call has used up its hold.
		const passage = index < 0 ? Promise.resolve() : this.#held.splice(index, 1)[0].pass(args);
		await (signal ? raceWithAbort(passage, signal) : passage);
	}
}

const writableTypes: ServerType[] = ['Standalone', 'Veltos', 'RSPrimary'];

function describeTopology(type: TopologyType, serverTypes: ServerType[]): TopologyDescription {
	const servers = serverTypes.map((type, index) => {
		// Ports count up from 27017, so a third server gets `localhost:27019`. Distinct addresses
		// keep servers of the same type apart as map keys.
		const address = `localhost:${27017 + index}`;
		return [address, { address, type, tags: {}, isWritable: writableTypes.includes(type), error: null }] as const;
	});
	return { type, setName: type.startsWith('ReplicaSet') ? 'rs0' : null, servers: new Map(servers) };
}

function createCursor(read: () => Promise<Document[]>): DocumentCursor {
	return {
		async *[Symbol.asyncIterator]() {
			// Reads the whole result at once and again for each iteration; `close` doesn't stop a
			// read.
			yield* await read();
		},
		close: async () => {},
	};
}

function withResolvers<T>() {
	let resolve!: (value: T) => void;
	let reject!: (error: Error) => void;
	// The executor runs at once, so both functions are set before the return.
	const promise = new Promise<T>((onResolve, onReject) => {
		resolve = onResolve;
		reject = onReject;
	});
	return { promise, resolve, reject };
}
