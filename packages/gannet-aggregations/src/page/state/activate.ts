/*
 * Turns what a tab was opened with into the first state of its store. The pipeline goes through a
 * `PipelineBuilder` first, and the text, the cards and the syntax errors in the state are all
 * taken from that one builder, so they agree at the start. The same builder is then handed to the
 * store as a service. A saved aggregation is restored by a dispatch afterwards, since that needs a
 * working store.
 */
import type { Document } from '@gannet/bson';
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { capMaxTimeMSAtPreferenceLimit } from '@gannet/gannet-preferences-model';
import type { SavedPipeline } from '@gannet/my-queries-storage/page';
import type { Environment } from '@gannet/query-vocabulary';
import { Namespace } from '@gannet/veltodb-ns';
import { stringify, withPlainNumbers } from '@gannet/veltodb-query-parser';
import { PipelineBuilder } from '../pipeline/pipeline-builder';
import { layOut } from '../pipeline/stage-texts';
import { toStageItem } from './cards';
import { noFocus } from './focus-mode';
import { noInputDocuments, showChanges } from './input-documents';
import { noInsights } from './insights';
import { LatestCalls } from './latest-calls';
import { defaultOptions, fixCollation } from './options';
import { idleOutputStage } from './output-stage';
import { modeFor } from './pipeline-mode';
import { noAggregation } from './results';
import { restorePipeline, unsavedPipeline } from './saved-pipelines';
import { readSidePanel } from './side-panel';
import { type AggregationsServices, aggregationsStore } from './store';
import { emptyTextEditor } from './text-editor';
import { printView } from './update-view';

/**
 * Only the first three, and `env`, have to be given. `pipeline` holds stages as values and
 * `pipelineText` as written; when both are there, `pipeline` wins.
 */
type Facts = Pick<CollectionTabProps, 'namespace' | 'serverVersion' | 'isTimeSeries'> &
	Partial<
		Pick<
			CollectionTabProps,
			| 'sourceName'
			| 'editViewName'
			| 'collation'
			| 'pipeline'
			| 'pipelineText'
			| 'aggregation'
			| 'isSearchIndexesSupported'
		>
	> & {
		env: Environment;
		documentCount?: number;
	};

/**
 * An empty text is fine as a result: the builder reads a blank source as an empty list.
 */
const printStages = (pipeline: Document[]) => layOut(stringify(withPlainNumbers(pipeline)) ?? '');

/** Makes the store of one tab, with the pipeline that the tab was opened with. The signal ends everything but writes. */
export function activateAggregations(
	{ namespace, env, documentCount, editViewName, collation, pipeline, pipelineText, sourceName, ...facts }: Facts,
	services: Omit<AggregationsServices, 'pipelineBuilder' | 'previews' | 'calls'>,
	closing: AbortSignal,
) {
	// The stages of the view are needed below as `storedView`, the printed form of the view as it
	// was when the tab opened.
	if (editViewName && !pipeline) {
		throw new Error('Option `editViewName` can be used only if `pipeline` is provided');
	}
	// `shop.orders` passes, while `shop` alone has no collection part and is refused before
	// anything is made.
	if (!new Namespace(namespace).collection) {
		throw new Error("Aggregation plugin doesn't support database namespaces");
	}
	const { preferences } = services;
	// With neither form given, the builder falls back to `[]`. A `pipelineText` with syntax errors
	// doesn't throw here: the builder keeps the text and its errors, has no stages and a null
	// `pipeline`, so the tab opens with no cards and an empty list in the text editor's state.
	const pipelineBuilder = new PipelineBuilder(pipeline ? printStages(pipeline) : pipelineText);
	const { source, syntaxErrors } = pipelineBuilder;
	// The collation is set only when a view is edited; otherwise the default options stand.
	// Previews and other calls each get their own `LatestCalls`, both bound to the same closing
	// signal.
	const activation = aggregationsStore.activate(
		{
			namespace,
			env,
			serverVersion: facts.serverVersion,
			isTimeSeries: facts.isTimeSeries,
			isSearchIndexesSupported: facts.isSearchIndexesSupported ?? false,
			sourceName: sourceName ?? null,
			editViewName: editViewName ?? null,
			collectionStats: { document_count: documentCount },
			pipelineMode: modeFor(pipelineBuilder, 'builder-ui'),
			cards: pipelineBuilder.stages.map(toStageItem),
			textEditor: {
				...emptyTextEditor,
				pipelineText: source,
				pipeline: pipelineBuilder.pipeline ?? [],
				syntaxErrors,
			},
			options: {
				...defaultOptions,
				maxTimeMS: capMaxTimeMSAtPreferenceLimit(preferences) ?? null,
				...(editViewName && { collationString: fixCollation(collation ?? null) }),
			},
			outputStage: idleOutputStage,
			saved: unsavedPipeline,
			storedView: editViewName && pipeline ? printView(namespace, pipeline) : null,
			updateViewError: null,
			insights: noInsights,
			isOutdated: false,
			inputDocuments: noInputDocuments,
			workspace: 'builder',
			focusMode: noFocus,
			isSidePanelOpen: readSidePanel(),
			aggregation: noAggregation,
			countDocuments: { loading: false },
		},
		{ ...services, pipelineBuilder, previews: new LatestCalls(closing), calls: new LatestCalls(closing) },
	);
	const { dispatch } = activation.store;
	// While a view is edited, its own pipeline must stay, so a saved aggregation is ignored then.
	if (facts.aggregation && !editViewName) dispatch(restorePipeline(facts.aggregation as SavedPipeline));
	dispatch(showChanges());
	return activation;
}
