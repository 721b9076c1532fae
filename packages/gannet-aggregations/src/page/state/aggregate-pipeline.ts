import type { Document } from '@gannet/bson';
import { protectWork } from '@gannet/gannet-components/page';
import { DEFAULT_MAX_TIME_MS } from '@gannet/veltodb-query-parser';
import { getDestinationNamespace, isWriting } from '../pipeline/stage-table';
import type { AggregationsThunk } from './store';

interface AggregateOptions {
	signal?: AbortSignal;
	/** Takes the place of the collation that the user has set for the tab. */
	collation?: Document | null;
	skip?: number;
	limit?: number;
}

/** Everything that this tab asks the server for passes here. Numbers keep their types. */
export const aggregatePipeline =
	(pipeline: readonly Document[], options: AggregateOptions = {}): AggregationsThunk<Promise<Document[]>> =>
	(_dispatch, getState, { dataService }) => {
		const { namespace, options: chosen } = getState();
		const { signal, collation = chosen.collationString.value, skip, limit } = options;
		const { maxTimeMS, isMaxTimeTyped } = chosen;
		// A limit that nobody has typed would end a write halfway.
		const time = isWriting(pipeline) ? isMaxTimeTyped && maxTimeMS : (maxTimeMS ?? DEFAULT_MAX_TIME_MS);
		const stages = [...pipeline, ...(skip ? [{ $skip: skip }] : []), ...(limit ? [{ $limit: limit }] : [])];
		return dataService.aggregate(
			namespace,
			stages,
			{
				promoteValues: false,
				allowDiskUse: true,
				bsonRegExp: true,
				...(time && { maxTimeMS: time }),
				...(collation && { collation }),
			},
			{ abortSignal: signal },
		);
	};

/** Names the notice of a write that failed or was stopped. The next one from the same source to the same place closes it. */
export const getWriteNoticeId =
	(pipeline: readonly Document[]): AggregationsThunk<string> =>
	(_dispatch, getState, { connectionInfoRef }) => {
		const { namespace } = getState();
		const destination = getDestinationNamespace(namespace, pipeline.at(-1));
		return `failed-write--${connectionInfoRef.current.id}--${namespace}--${destination}`;
	};

/** Runs a pipeline that writes, and tells the window what was written to. When it is stopped or fails, a part may be. */
export const writeWithPipeline =
	(pipeline: readonly Document[], options?: AggregateOptions): AggregationsThunk<Promise<Document[]>> =>
	async (dispatch, getState, { connectionScopedAppRegistry, connectionInfoRef, calls, openToast, closeToast }) => {
		const ns = getDestinationNamespace(getState().namespace, pipeline.at(-1));
		const noticeId = dispatch(getWriteNoticeId(pipeline));
		closeToast(noticeId);
		const work = `the pipeline that writes to ${ns ?? 'a collection'}`;
		const release = protectWork(() => work, connectionInfoRef.current.id); // it goes on without its tab
		try {
			const documents = await dispatch(aggregatePipeline(pipeline, options));
			connectionScopedAppRegistry.emit('agg-pipeline-out-executed', ns);
			return documents;
		} catch (error) {
			if (calls.isClosed) {
				const title = `The results could not be written${ns ? ` to ${ns}` : ''}`;
				openToast(noticeId, { title, description: (error as Error).message, variant: 'warning' });
			}
			throw error;
		} finally {
			release();
			if (ns) connectionScopedAppRegistry.emit('documents-written', { ns });
		}
	};
