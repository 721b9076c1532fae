import type { Document } from '@gannet/bson';
import type { AggregateOptions, ExplainOptions, SampleOptions, SampleQuery } from '@gannet/data-service-types';
import type * as driver from '@gannet/driver/host';
import { runCancellable } from '../cancellable';
import type { HostDataService, Operation } from '../operation';

// What the page gives as options is the driver's too. It takes a session of ours beside them.
export const findCursor = (service: HostDataService, ns: string, filter: Document, options?: object) =>
	service.collection(ns).find(filter, options as driver.FindOptions);

export const aggregateCursor = (service: HostDataService, ns: string, pipeline: Document[], options?: object) =>
	service.collection(ns).aggregate(pipeline, options as driver.AggregateOptions);

export const defaultVerbosity = 'executionStats';

type Cursor = driver.ExplainableCursor<Document>;
type TimeLimit = { maxTimeMS?: number };
type Open<Query> = (service: HostDataService, ns: string, query: Query, options?: object) => Cursor;

// Besides killing the session, a cancelled call gives up its connection: the server that works on it may be another one than
// the one that is told to kill.

/** An operation that opens a cursor for itself. When it is cancelled, the cursor reads no further. */
const through =
	<Query, T>(open: Open<Query>, read: (cursor: Cursor, execution: ExplainOptions, options?: TimeLimit) => Promise<T>) =>
	async (service: HostDataService, ns: string, query: Query, options?: TimeLimit, execution: ExplainOptions = {}) => {
		let cursor: Cursor | undefined;
		const run = (session?: driver.ClientSession) => {
			cursor = open(service, ns, query, { ...options, session, signal: execution.abortSignal });
			return read(cursor, execution, options);
		};
		return runCancellable(service, execution.abortSignal, run, async () => cursor?.close());
	};

const readAll = (cursor: Cursor) => cursor.toArray();
/** The limit counts for the explanation itself: a detailed one runs the whole query. */
const explain = (cursor: Cursor, { explainVerbosity = defaultVerbosity }: ExplainOptions, options?: TimeLimit) =>
	cursor.explain({ verbosity: explainVerbosity, maxTimeMS: options?.maxTimeMS });

export const find = through(findCursor, readAll);
export const aggregate = through(aggregateCursor, readAll);
export const explainFind = through(findCursor, explain);
export const explainAggregate = through(aggregateCursor, explain);

export const count: Operation<'count'> = async (service, ns, filter, options, { abortSignal } = {}) =>
	runCancellable(service, abortSignal, session =>
		service
			.collection(ns)
			.countDocuments(filter, { ...(options as driver.CountOptions), session, signal: abortSignal }),
	);

export const estimatedCount: Operation<'estimatedCount'> = async (service, ns, options, { abortSignal } = {}) =>
	runCancellable(service, abortSignal, session => {
		const { maxTimeMS = 500, ...rest } = (options ?? {}) as driver.CommandOperationOptions;
		return service.collection(ns).estimatedDocumentCount({ ...rest, maxTimeMS, session, signal: abortSignal });
	});

export const sample: Operation<'sample'> = (service, ns, query, options, execution) =>
	service.aggregate(ns, samplePipeline(query), sampleOptions(service, options, execution), execution);

export const sampleCursor: Operation<'sampleCursor'> = (service, ns, query, options, execution) =>
	service.aggregateCursor(ns, samplePipeline(query), sampleOptions(service, options, execution));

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
