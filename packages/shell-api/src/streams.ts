/*
 * Sends the commands for stream processors and turns good replies into StreamProcessor objects or
 * lists. Through the proxy of newInstance, a name that isn't a member gives the processor of that
 * name, without asking the server. A reply that isn't ok is handed back to the script instead of
 * being thrown; errors are thrown for arguments that fail the checks made here. process joins the
 * steps: it starts a processor, prints its samples and drops it in the end.
 */
import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { Database } from './database/database';
import { DatabaseGlobal } from './framework/database-global';
import { addHiddenDataProperty, asPrintable, shellApiType } from './framework/markers';
import { registerClass } from './framework/register-class';
import { invalidArgument } from './helpers/errors';
import { withoutAbsent } from './helpers/options';
import { isOk, StreamProcessor } from './stream-processor';

/**
 * An empty array is refused like a value that is no array, before any command is sent.
 */
function checkPipeline(pipeline: unknown): void {
	if (Array.isArray(pipeline) && pipeline.length) return;
	throw new VeltoshInvalidInputError('Invalid pipeline', CommonErrors.InvalidArgument, pipeline);
}

/** A list that is shown as the server has sent it. */
const asListResult = (list: unknown[], records: Document[]) =>
	addHiddenDataProperty(addHiddenDataProperty(list, shellApiType, 'StreamsListResult'), asPrintable, () => records);

/** Looks after stream processors. Scripts name it `sp`; each processor is a member of it. */
export class Streams extends DatabaseGlobal {
	/**
	 * Only an instance made here has processors as members; one from the constructor lacks the
	 * proxy.
	 */
	static newInstance(database: Database): Streams {
		return new Proxy(new Streams(database), {
			get(streams, name) {
				// Members win over processors: one named "process" can only be had by
				// getProcessor("process"). Without a receiver in Reflect.get, getters run on the
				// real object and not on the proxy.
				if (name in streams) return Reflect.get(streams, name);
				// Code that probes an object, for Symbol.toPrimitive for instance, must not be
				// handed a processor, and neither must a look for an internal member that isn't
				// there.
				return typeof name === 'symbol' || name.startsWith('_') ? undefined : new StreamProcessor(streams, name);
			},
		});
	}

	override [asPrintable](): string {
		return 'Skyloft Stream Processing';
	}

	/** Gives the server's reply, whatever it says. */
	_run(command: Document): Promise<Document> {
		// Goes to the admin database, whatever database is the current one.
		return this._velto._serviceProvider.runCommand('admin', withoutAbsent(command), {});
	}

	getProcessor(name: string): StreamProcessor {
		return new StreamProcessor(this, name);
	}

	/** Shows what a pipeline yields, by a processor that lives as long. */
	async process(pipeline: Document[], options?: Document): Promise<Document | undefined> {
		checkPipeline(pipeline);
		const reply = await this._run({ processStreamProcessor: pipeline, options });
		if (!isOk(reply)) return reply;
		const processor = new StreamProcessor(this, reply.name);
		// Keeps the promise of the first drop. An interrupt and the finally block can both call
		// drop; they then share one command and wait for the same end.
		let dropping: Promise<unknown> | undefined;
		const drop = () => {
			dropping ??= this._run({ dropStreamProcessor: reply.name }).catch(() => {}); // the server drops it in time
			return dropping;
		};
		// drop is handed over as the second argument too, so that an interrupt can start it while
		// the loop is still waiting for the server.
		return this._instanceState.interrupted.withOverrideInterruptBehavior(async () => {
			try {
				return await processor._sampleFrom(reply.cursorId);
			} finally {
				// Reached when sampling ends, is refused or throws. The await keeps process from
				// settling before the drop is over.
				await drop();
			}
		}, drop);
	}

	async createStreamProcessor(
		name: string,
		pipeline: Document[],
		options?: Document,
	): Promise<StreamProcessor | Document> {
		// A name of nothing but blanks is refused, but blanks around a name are sent along
		// untrimmed.
		if (typeof name !== 'string' || !name.trim()) throw invalidArgument(`Invalid processor name: ${name}`);
		checkPipeline(pipeline);
		const reply = await this._run({ createStreamProcessor: name, pipeline, options });
		return isOk(reply) ? this.getProcessor(name) : reply;
	}

	async listStreamProcessors(filter?: Document): Promise<unknown> {
		const reply = await this._run({ listStreamProcessors: 1, filter });
		if (!isOk(reply)) return reply;
		const records: Document[] = reply.streamProcessors;
		// Scripts get processors they can call, while the display shows the server's records, with
		// the details that a processor doesn't hold.
		return asListResult(
			records.map(({ name }) => this.getProcessor(name)),
			records,
		);
	}

	async listConnections(filter?: Document): Promise<unknown> {
		const reply = await this._run({ listStreamConnections: 1, filter });
		// Connections have no class of their own, so the same records serve as the list and as its
		// display.
		return isOk(reply) ? asListResult(reply.connections, reply.connections) : reply;
	}
}
registerClass(Streams, {
	name: 'Streams',
	methods: {
		getProcessor: {},
		process: { returnsPromise: true },
		createStreamProcessor: { returnsPromise: true },
		listStreamProcessors: { returnsPromise: true },
		listConnections: { returnsPromise: true },
	},
});
