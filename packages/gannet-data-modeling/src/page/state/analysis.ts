/*
 * Makes a diagram from live collections: it samples each one, turns the samples into schemas, has
 * the host place the nodes, and then puts the result into the store and saves it. Progress,
 * failure and cancelling reach the store as actions, so callers needn't handle errors. The
 * controller in the shared ref is what connects a running analysis with the action that cancels
 * it.
 */
import type { CollectionSchema } from '@gannet/data-model-log';
import { capMaxTimeMSAtPreferenceLimit } from '@gannet/gannet-preferences-model';
import { layoutDiagram } from '../canvas/layout-diagram';
import { diagramNodeFromCollection } from '../canvas/records';
import type { AnalysisOptions } from './actions';
import { saveDiagram } from './diagram';
import type { DataModelingThunk } from './store';

/** Documents of each collection. */
const sampleSize = 100;

/** Finds out what the documents of a namespace look like, in the form of the server's rules. */
const analyzeNamespace =
	(namespace: string, dataServiceId: number, signal: AbortSignal): DataModelingThunk<Promise<CollectionSchema>> =>
	async (dispatch, _getState, { schemaSampler, preferences }) => {
		const maxTimeMS = capMaxTimeMSAtPreferenceLimit(preferences);
		// Only types are needed, so the host keeps no long values.
		const options = { signal, maxTimeMS, storedValuesLengthLimit: 1 };
		const { id } = await schemaSampler.sampleSchema(dataServiceId, namespace, { size: sampleSize }, options);
		// From here on the host holds a sample under this id, which has to be released after a
		// failure or a cancel as well.
		try {
			dispatch({ type: 'data-modeling/analysis-stats/NAMESPACE_SAMPLE_FETCHED', namespace });
			let text = '';
			// The text comes in pieces that aren't valid JSON by themselves, so it is parsed when
			// the last one is in.
			for await (const piece of await schemaSampler.formatSchema(id, 'veltoDBJSON', { signal })) text += piece;
			dispatch({ type: 'data-modeling/analysis-stats/NAMESPACE_SCHEMA_ANALYZED', namespace });
			return JSON.parse(text).$jsonSchema;
		} finally {
			schemaSampler.releaseSchema(id).catch(() => {}); // the host has gone, and the schema with it
		}
	};

/** Makes a new diagram of live collections. */
export const analyzeCollections =
	(options: AnalysisOptions): DataModelingThunk<Promise<void>> =>
	async (dispatch, _getState, services) => {
		const { connections, diagramLayout, track, cancelAnalysisControllerRef } = services;
		const { name, connectionId, database, collections } = options;
		// Two controllers tell a cancel by the user from the end of the run. Both stop the host's
		// work through the joined signal, but only the first makes the catch below report a cancel
		// instead of a failure.
		const cancelled = new AbortController();
		const ended = new AbortController();
		const signal = AbortSignal.any([cancelled.signal, ended.signal]);
		cancelAnalysisControllerRef.current = cancelled;
		dispatch({ type: 'data-modeling/analysis-stats/ANALYZING_COLLECTIONS_START', ...options });
		try {
			const { id } = connections.getDataServiceForConnection(connectionId);
			const analyzed = await Promise.all(
				collections.map(async collection => {
					const ns = `${database}.${collection}`;
					// The new message names the collection that failed. Wrapping the error hides
					// no cancel, because the catch below asks the controller and not the error.
					const schema = await dispatch(analyzeNamespace(ns, id, signal)).catch(cause => {
						throw new Error(`${ns} could not be read: ${cause.message}`, { cause });
					});
					return { ns, schema };
				}),
			);
			// The places are all zero for now; the layout needs just the ids and the sizes, which
			// follow from the number of fields.
			const nodes = analyzed.map(({ ns, schema }) =>
				diagramNodeFromCollection({ ns, jsonSchema: schema, indexes: [], displayPosition: [0, 0] }),
			);
			const positions = new Map((await layoutDiagram(diagramLayout, nodes, [])).map(node => [node.id, node.position]));
			// The layout isn't given the signal, so a cancel during it is noticed here, before the
			// diagram gets into the store.
			signal.throwIfAborted();
			dispatch({
				type: 'data-modeling/analysis-stats/ANALYSIS_FINISHED',
				name,
				connectionId,
				collections: analyzed.map(each => ({ ...each, position: positions.get(each.ns) ?? { x: 0, y: 0 } })),
				relations: [],
			});
			track('Data Modeling Diagram Created', { num_collections: collections.length });
			// Saving comes after the dispatch that puts the new diagram into the state, and the
			// analysis doesn't wait for it.
			void dispatch(saveDiagram());
		} catch (error) {
			if (cancelled.signal.aborted) {
				dispatch({ type: 'data-modeling/analysis-stats/ANALYSIS_CANCELED' });
				return;
			}
			const { log, veltoLogId } = services.logger;
			log.error(veltoLogId(1_001_000_350), 'DataModeling', 'Failed to analyze schema', { err: error });
			dispatch({ type: 'data-modeling/analysis-stats/ANALYSIS_FAILED', error: error as Error });
		} finally {
			ended.abort(); // after the first failure nobody needs the other samples
			// Another analysis may have put its own controller here in the meantime, and clearing
			// that would leave it impossible to cancel.
			if (cancelAnalysisControllerRef.current === cancelled) cancelAnalysisControllerRef.current = null;
		}
	};

export const cancelAnalysis =
	(): DataModelingThunk =>
	(_dispatch, _getState, { cancelAnalysisControllerRef }) => {
		cancelAnalysisControllerRef.current?.abort();
		cancelAnalysisControllerRef.current = null;
	};

export const retryAnalysis = (): DataModelingThunk => (dispatch, getState) => {
	const { currentAnalysisOptions } = getState().analysisProgress;
	// Starts over with the same name, connection and collections; without options in the state
	// nothing happens.
	if (currentAnalysisOptions) void dispatch(analyzeCollections(currentAnalysisOptions));
};
