import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { collectionModelLocator, veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import {
	connectionInfoRefLocator,
	connectionScopedAppRegistryLocator,
	dataServiceLocator,
} from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { capMaxTimeMSAtPreferenceLimit } from '@gannet/gannet-preferences-model';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { pipelineStorageLocator } from '@gannet/my-queries-storage/page';
import { Namespace } from '@gannet/veltodb-ns';
import { toJSString } from '@gannet/veltodb-query-parser';
import { PipelineBuilder } from './pipeline/pipeline-builder';
import { toStageItem } from './state/cards';
import { noInputDocuments, refreshInputDocuments } from './state/input-documents';
import { noInsights } from './state/insights';
import { LatestCalls } from './state/latest-calls';
import { defaultOptions } from './state/options';
import { idleOutputStage } from './state/output-stage';
import { modeFor } from './state/pipeline-mode';
import { refreshPreviews } from './state/previews';
import { noAggregation } from './state/results';
import { unsavedPipeline } from './state/saved-pipelines';
import { aggregationsStore } from './state/store';
import { emptyTextEditor } from './state/text-editor';
import { Aggregations } from './views/aggregations';

/** The pipeline of one collection's tab. */
export const GannetAggregations = registerGannetPlugin(
	{
		name: 'GannetAggregations',
		component: (_props: CollectionTabProps) => <Aggregations />,
		activate(
			{ namespace, serverVersion, isTimeSeries, sourceName, editViewName, pipeline, pipelineText }: CollectionTabProps,
			{ instance, collection, ...services },
			{ on, addCleanup, cleanup, signal },
		) {
			if (editViewName && !pipeline) {
				throw new Error('Option `editViewName` can be used only if `pipeline` is provided');
			}
			if (!new Namespace(namespace).collection) {
				throw new Error("Aggregation plugin doesn't support database namespaces");
			}
			const { preferences, connectionInfoRef, workspaces, globalAppRegistry } = services;
			const pipelineBuilder = new PipelineBuilder(pipeline ? toJSString(pipeline) : pipelineText);
			const { source, syntaxErrors } = pipelineBuilder;
			const { maxTimeMS } = preferences.getPreferences();

			const activation = aggregationsStore.activate(
				{
					...{ namespace, serverVersion, isTimeSeries, env: instance.env },
					...{ sourceName: sourceName ?? null, editViewName: editViewName ?? null },
					collectionStats: { document_count: collection.document_count },
					pipelineMode: modeFor(pipelineBuilder, 'builder-ui'),
					cards: pipelineBuilder.stages.map(toStageItem),
					textEditor: {
						...emptyTextEditor,
						...{ pipelineText: source, pipeline: pipelineBuilder.pipeline ?? [], syntaxErrors },
					},
					options: { ...defaultOptions, maxTimeMS: capMaxTimeMSAtPreferenceLimit(preferences, maxTimeMS || null) },
					...{ outputStage: idleOutputStage, saved: unsavedPipeline, updateViewError: null, insights: noInsights },
					...{ inputDocuments: noInputDocuments, workspace: 'builder' },
					...{ aggregation: noAggregation, countDocuments: { loading: false } },
				},
				{ ...services, pipelineBuilder, previews: new LatestCalls(signal), calls: new LatestCalls(signal) },
			);
			const { dispatch, getState } = activation.store;

			const refresh = () => void dispatch(refreshInputDocuments());
			on(globalAppRegistry, 'refresh-data', refresh);
			on(globalAppRegistry, 'import-finished', ({ ns }, { connectionId }) => {
				if (connectionId === connectionInfoRef.current.id && ns === namespace) refresh();
			});
			on(collection, 'change:status', (_model: unknown, status: string) => {
				if (status !== 'ready') return;
				const type = 'gannet-aggregations/collection-stats/CollectionStatsFetched';
				dispatch({ type, documentCount: collection.document_count });
			});
			const isSaved = () => !getState().saved.isModified;
			addCleanup(workspaces.onTabReplace?.(isSaved));
			addCleanup(workspaces.onTabClose?.(isSaved));

			refresh();
			dispatch(refreshPreviews());
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		dataService: dataServiceLocator,
		workspaces: workspacesServiceLocator,
		instance: veltoDBInstanceLocator,
		preferences: preferencesLocator,
		logger: createLoggerLocator('GANNET-AGGREGATIONS-UI'),
		track: telemetryLocator,
		pipelineStorage: pipelineStorageLocator,
		connectionInfoRef: connectionInfoRefLocator,
		collection: collectionModelLocator,
		connectionScopedAppRegistry: connectionScopedAppRegistryLocator,
	},
);
