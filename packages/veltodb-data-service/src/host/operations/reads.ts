import type { Document } from '@gannet/bson';
import type { AggregateOptions, SampleOptions, SampleQuery } from '@gannet/data-service-types';
import type * as driver from '@gannet/driver/host';
import { readCancellable, runCancellable } from '../cancellable';
import type { HostDataService, Operation } from '../operation';

// Options that the page gives are the driver's too. It takes a session of ours beside them.
export const findCursor = (service: HostDataService, ns: string, filter: Document, options?: object) =>
	service.collection(ns).find(filter, options as driver.FindOptions);

export const aggregateCursor = (service: HostDataService, ns: string, pipeline: Document[], options?: object) =>
	service.collection(ns).aggregate(pipeline, options as driver.AggregateOptions);

export const find: Operation<'find'> = async (service, ns, filter, options, { abortSignal } = {}) =>
	readCancellable(
		service,
		abortSignal,
		session => findCursor(service, ns, filter, { ...options, session }),
		cursor => cursor.toArray(),
	);

export const explainFind: Operation<'explainFind'> = async (
	service,
	ns,
	filter,
	options,
	{ abortSignal, explainVerbosity = 'executionStats' } = {},
) =>
	readCancellable(
		service,
		abortSignal,
		session => findCursor(service, ns, filter, { ...options, session }),
		cursor => cursor.explain(explainVerbosity),
	);

export const aggregate: Operation<'aggregate'> = async (service, ns, pipeline, options, { abortSignal } = {}) =>
	readCancellable(
		service,
		abortSignal,
		session => aggregateCursor(service, ns, pipeline, { ...options, session }),
		cursor => cursor.toArray(),
	);

export const explainAggregate: Operation<'explainAggregate'> = async (
	service,
	ns,
	pipeline,
	options,
	{ abortSignal, explainVerbosity = 'executionStats' } = {},
) =>
	readCancellable(
		service,
		abortSignal,
		session => aggregateCursor(service, ns, pipeline, { ...options, session }),
		cursor => cursor.explain(explainVerbosity),
	);

export const count: Operation<'count'> = async (service, ns, filter, options, { abortSignal } = {}) =>
	runCancellable(service, abortSignal, session =>
		service.collection(ns).countDocuments(filter, { ...(options as driver.CountOptions), session }),
	);

export const estimatedCount: Operation<'estimatedCount'> = async (service, ns, options, { abortSignal } = {}) =>
	runCancellable(service, abortSignal, session => {
		const { maxTimeMS = 500, ...rest } = (options ?? {}) as driver.CommandOperationOptions;
		return service.collection(ns).estimatedDocumentCount({ ...rest, maxTimeMS, session });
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
