import type { Document } from '@gannet/bson';
import type { AggregateOptions, ExplainOptions, SampleOptions, SampleQuery } from '@gannet/data-service-types';
import type * as driver from '@gannet/driver/host';
import { runCancellable } from '../cancellable';
import { type HostDataService, type OperationTable, stageNames } from '../operation';
import type { TakeDocument } from '../pieces';

type Cursor = driver.ExplainableCursor<Document>;
type TimeLimit = { maxTimeMS?: number };
/** Beside what callers say, the way to the page. */
type Execution = ExplainOptions & { take?: TakeDocument };
type Open<Query> = (service: HostDataService, ns: string, query: Query, options?: object) => Cursor;

// What the page gives as options is the driver's too. It takes a session of ours beside them.
const openFind = (service: HostDataService, ns: string, filter: Document, options?: object) =>
	service.collection(ns).find(filter, options as driver.FindOptions);

const openAggregate = (service: HostDataService, ns: string, pipeline: Document[], options?: object) =>
	service.collection(ns).aggregate(pipeline, options as driver.AggregateOptions);

// Besides killing the session, a cancelled call gives up its connection: the server that works on it may be another one than
// the one that is told to kill.

/** An operation that opens a cursor for itself. When it is cancelled, the cursor reads no further. */
const through =
	<Query, T>(open: Open<Query>, read: (cursor: Cursor, execution: Execution, options?: TimeLimit) => Promise<T>) =>
	async (service: HostDataService, ns: string, query: Query, options?: TimeLimit, execution: Execution = {}) => {
		let cursor: Cursor | undefined;
		const run = (session?: driver.ClientSession) => {
			cursor = open(service, ns, query, { ...options, session, signal: execution.abortSignal });
			return read(cursor, execution, options);
		};
		return runCancellable(service, execution.abortSignal, run, async () => cursor?.close());
	};

/** Gives the documents, or hands each over as soon as it is there. */
async function readAll(cursor: Cursor, { take }: Execution): Promise<Document[]> {
	if (!take) return cursor.toArray();
	for await (const document of cursor) await take(document as Uint8Array);
	return [];
}

const defaultVerbosity = 'executionStats';

/** The limit counts for the explanation itself: a detailed one runs the whole query. */
const explain = (cursor: Cursor, { explainVerbosity = defaultVerbosity }: ExplainOptions, options?: TimeLimit) =>
	cursor.explain({ verbosity: explainVerbosity, maxTimeMS: options?.maxTimeMS });

const describeExplain = (
	_: unknown,
	ns: string,
	_query: unknown,
	_options?: unknown,
	execution: ExplainOptions = {},
) => ({ ns, verbosity: execution.explainVerbosity ?? defaultVerbosity });

const describeAggregate = (_: unknown, ns: string, pipeline: Document[], options?: TimeLimit) => ({
	ns,
	stages: stageNames(pipeline),
	maxTimeMS: options?.maxTimeMS,
});

export const reads = {
	find: {
		logId: 1_001_000_060,
		describe: (_, ns, _filter, options) => ({ ns, maxTimeMS: options?.maxTimeMS }),
		run: through(openFind, readAll),
	},
	findCursor: { logId: 1_001_000_043, run: openFind },
	aggregate: { logId: 1_001_000_181, describe: describeAggregate, run: through(openAggregate, readAll) },
	aggregateCursor: { logId: 1_001_000_041, describe: describeAggregate, run: openAggregate },
	explainFind: { logId: 1_001_000_046, describe: describeExplain, run: through(openFind, explain) },
	explainAggregate: { logId: 1_001_000_177, describe: describeExplain, run: through(openAggregate, explain) },

	sample: {
		run: (service, ns, query, options, execution) =>
			service.aggregate(ns, samplePipeline(query), sampleOptions(service, options, execution), execution),
	},
	sampleCursor: {
		run: (service, ns, query, options, execution) =>
			service.aggregateCursor(ns, samplePipeline(query), sampleOptions(service, options, execution)),
	},

	count: {
		logId: 1_001_000_035,
		run: async (service, ns, filter, options, { abortSignal } = {}) =>
			runCancellable(service, abortSignal, session =>
				service
					.collection(ns)
					.countDocuments(filter, { ...(options as driver.CountOptions), session, signal: abortSignal }),
			),
	},
	estimatedCount: {
		logId: 1_001_000_034,
		describe: (_, ns, options) => ({ ns, maxTimeMS: options?.maxTimeMS }),
		run: async (service, ns, options, { abortSignal } = {}) =>
			runCancellable(service, abortSignal, session => {
				const { maxTimeMS = 500, ...rest } = (options ?? {}) as driver.CommandOperationOptions;
				return service.collection(ns).estimatedDocumentCount({ ...rest, maxTimeMS, session, signal: abortSignal });
			}),
	},
} satisfies Partial<OperationTable>;

const samplePipeline = ({ query = {}, size = 1000, fields = {} }: SampleQuery = {}) => [
	...(Object.keys(query).length ? [{ $match: query }] : []),
	{ $sample: { size } },
	...(Object.keys(fields).length ? [{ $project: fields }] : []),
];

function sampleOptions(
	service: HostDataService,
	options: AggregateOptions | undefined,
	{ fallbackReadPreference: readPreference }: SampleOptions = {},
): AggregateOptions {
	const isFixed = service.getConnectionString().searchParams.has('readPreference');
	return { allowDiskUse: true, ...(readPreference && !isFixed && { readPreference }), ...options };
}
