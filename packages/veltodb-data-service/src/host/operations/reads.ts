import type { Document } from '@gannet/bson';
import {
	type AggregateOptions,
	type ExplainOptions,
	isWriting,
	type SampleOptions,
	type SampleQuery,
} from '@gannet/data-service-types';
import type * as driver from '@gannet/driver/host';
import { formatSort } from '@gannet/driver/host';
import { runCancellable } from '../cancellable';
import { type HostDataService, type OperationTable, stageNames } from '../operation';
import type { TakeDocument } from '../pieces';

type Cursor = driver.ExplainableCursor<Document>;
type TimeLimit = { maxTimeMS?: number };
/** Beside what callers say, the way to the page. */
type Execution = ExplainOptions & { take?: TakeDocument };
type Open<Query> = (service: HostDataService, ns: string, query: Query, options?: TimeLimit) => Cursor;

/**
 * What the page gives as options is the driver's too. Where the connection string limits the time of every call, the driver
 * heeds no other limit: a shorter one takes its place.
 */
function toDriverOptions({ client }: HostDataService, { maxTimeMS, ...options }: TimeLimit = {}) {
	const { timeoutMS } = client.options;
	if (timeoutMS === undefined) return { ...options, maxTimeMS };
	return { ...options, timeoutMS: maxTimeMS ? Math.min(maxTimeMS, timeoutMS || maxTimeMS) : timeoutMS };
}

const openFind: Open<Document> = (service, ns, filter, options) =>
	service.collection(ns).find(filter, toDriverOptions(service, options) as driver.FindOptions);

const openAggregate: Open<Document[]> = (service, ns, pipeline, options) =>
	service.collection(ns).aggregate(pipeline, toDriverOptions(service, options) as driver.AggregateOptions);

/** Who reads a cursor may take long over it: the limit counts for each batch. */
const forReader =
	<Query>(open: Open<Query>): Open<Query> =>
	(service, ns, query, options) =>
		open(service, ns, query, { ...options, timeoutMode: 'iteration' } as TimeLimit);

/**
 * An operation that opens a cursor for itself. When it is cancelled, the cursor reads no further, and the call gives up
 * its connection: the server may never answer.
 */
const through =
	<Query, T>(
		open: Open<Query>,
		read: (cursor: Cursor, execution: Execution) => Promise<T>,
		writes = (_query: Query) => false,
	) =>
	async (service: HostDataService, ns: string, query: Query, options?: TimeLimit, execution: Execution = {}) => {
		let cursor: Cursor | undefined;
		const run = (session?: driver.ClientSession) => {
			const ours = { session, signal: execution.abortSignal };
			cursor = open(service, ns, query, { ...options, ...ours });
			return read(cursor, execution);
		};
		const stop = async () => cursor?.close();
		return runCancellable(service, execution.abortSignal, run, { stop, isWriting: writes(query) });
	};

/** Gives the documents, or hands each over as soon as it is there. */
async function readAll(cursor: Cursor, { take }: Execution): Promise<Document[]> {
	if (!take) return cursor.toArray();
	for await (const document of cursor) await take(document as Uint8Array);
	return [];
}

const defaultVerbosity = 'executionStats';

/** The limit counts for the explanation itself: a detailed one runs the whole query. */
const explain = (cursor: Cursor, { explainVerbosity = defaultVerbosity }: ExplainOptions) =>
	cursor.explain({ verbosity: explainVerbosity, maxTimeMS: cursor.cursorOptions.maxTimeMS });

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
	findCursor: { logId: 1_001_000_043, run: forReader(openFind) },
	aggregate: {
		logId: 1_001_000_181,
		describe: describeAggregate,
		run: through(openAggregate, readAll, pipeline => isWriting('aggregate', ['', pipeline])),
	},
	aggregateCursor: { logId: 1_001_000_041, describe: describeAggregate, run: forReader(openAggregate) },
	explainFind: { logId: 1_001_000_046, describe: describeExplain, run: through(openFind, explain) },
	explainAggregate: { logId: 1_001_000_177, describe: describeExplain, run: through(openAggregate, explain) },

	sample: {
		run: (service, ns, query, options, execution) =>
			service.aggregate(ns, samplePipeline(query), sampleOptions(service, query, options, execution), execution),
	},
	sampleCursor: {
		run: (service, ns, query, options, execution) =>
			service.aggregateCursor(ns, samplePipeline(query), sampleOptions(service, query, options, execution)),
	},

	count: {
		logId: 1_001_000_035,
		run: async (service, ns, filter, options, { abortSignal } = {}) =>
			runCancellable(service, abortSignal, session =>
				service
					.collection(ns)
					.countDocuments(filter, { ...toDriverOptions(service, options), session, signal: abortSignal }),
			),
	},
	estimatedCount: {
		logId: 1_001_000_034,
		describe: (_, ns, options) => ({ ns, maxTimeMS: options?.maxTimeMS }),
		run: async (service, ns, options, { abortSignal } = {}) =>
			runCancellable(service, abortSignal, session => {
				const limited = toDriverOptions(service, { ...options, maxTimeMS: options?.maxTimeMS ?? 500 });
				return service.collection(ns).estimatedDocumentCount({ ...limited, session, signal: abortSignal });
			}),
	},
} satisfies Partial<OperationTable>;

const samplePipeline = ({ query = {}, sort, skip, limit, size = 1000, fields = {} }: SampleQuery = {}) => [
	...(Object.keys(query).length ? [{ $match: query }] : []),
	...(sort && (skip || limit) && !isNatural(sort) ? [{ $sort: formatSort(sort as driver.Sort) }] : []),
	...(skip ? [{ $skip: skip }] : []),
	// Without an order any documents will do, and chance picks better ones than the first.
	...(limit && (sort || skip) ? [{ $limit: limit }] : []),
	{ $sample: { size: limit ? Math.min(limit, size) : size } },
	...(Object.keys(fields).length ? [{ $project: fields }] : []),
];

/** The order of the documents on the disk, which pipelines take as a hint only. */
const isNatural = (sort: SampleQuery['sort']) => Object.hasOwn(sort ?? {}, '$natural');

function sampleOptions(
	service: HostDataService,
	{ sort, skip, limit }: SampleQuery = {},
	options: AggregateOptions | undefined,
	{ fallbackReadPreference: readPreference }: SampleOptions = {},
): AggregateOptions {
	const isFixed = service.getConnectionString().searchParams.has('readPreference');
	return {
		allowDiskUse: true,
		...(readPreference && !isFixed && { readPreference }),
		...(isNatural(sort) && (skip || limit) && { hint: sort as Document }),
		...options,
	};
}
