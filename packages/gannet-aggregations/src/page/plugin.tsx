/*
 * Registers the aggregation tab as a plugin and ties its store to the rest of the app. On
 * activation it gathers the facts about the collection and has the store made from them. From then
 * on, events come in from the app registry, the collection model and the optional hand-over store,
 * and are turned into actions for the tab's own store. What is registered through `addCleanup` is
 * tied to the tab's deactivation.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { collectionModelLocator, veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import { closeToast, openToast, protectWork } from '@gannet/gannet-components/page';
import {
	connectionInfoRefLocator,
	connectionScopedAppRegistryLocator,
	connectionTelemetryLocator,
	dataServiceLocator,
} from '@gannet/gannet-connections/page';
import { AiPrompt, skyloftAiServiceLocator } from '@gannet/gannet-generative-ai/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { pipelineStorageLocator } from '@gannet/my-queries-storage/page';
import { activateAggregations } from './state/activate';
import { acceptGeneratedPipeline, takeFromQuery } from './state/generated-pipeline';
import { handOverStore } from './state/hand-over';
import { editorViewTypeOf } from './state/pipeline-mode';
import { hasUnsavedChanges } from './state/saved-pipelines';
import { Aggregations } from './views/aggregations';

/** The pipeline of one collection's tab. */
export const GannetAggregations = registerGannetPlugin(
	{
		name: 'GannetAggregations',
		component: (_props: CollectionTabProps) => <Aggregations />,
		activate(
			props: CollectionTabProps,
			{ ai, handOver, instance, collection, ...services },
			{ on, addCleanup, cleanup, signal },
		) {
			const { connectionInfoRef, workspaces, globalAppRegistry } = services;
			// A view has no number of documents, though the server says 0.
			const countDocuments = () => (props.isReadonly ? undefined : collection.document_count);
			// The count is only a snapshot here; the `change:status` listener below sends later
			// ones.
			const facts = { ...props, env: instance.env, documentCount: countDocuments() };
			const aiPrompt: AiPrompt | undefined =
				ai &&
				new AiPrompt(
					{
						kind: 'aggregation',
						namespace: props.namespace,
						// `getState` and `dispatch` are declared further down, so these callbacks
						// may run only after the store has been activated. Calling them while
						// `AiPrompt` is being constructed would throw a ReferenceError.
						getEditorViewType: () => editorViewTypeOf(getState()),
						accept: content => dispatch(acceptGeneratedPipeline(content)),
					},
					{ ...services, ai },
				);
			const activation = activateAggregations(facts, { ...services, aiPrompt, openToast, closeToast }, signal);
			const { dispatch, getState } = activation.store;

			const takeGenerated = () => {
				const generated = handOver?.getState().generated;
				if (!generated) return;
				// Has to make `generated` empty before anything else: this dispatch can call
				// `takeGenerated` again through the subscription, and only the check above stops
				// it from taking the same pipeline twice.
				handOver.dispatch({ type: 'gannet-aggregations/GeneratedFromQuery' });
				void dispatch(takeFromQuery(generated));
			};
			addCleanup(handOver?.subscribe(takeGenerated));
			// The subscription tells of later changes only, so a pipeline that was handed over
			// before this tab opened is fetched here.
			takeGenerated();

			const followWrite = () => dispatch({ type: 'gannet-aggregations/PreviewsOutdated' });
			const followWriteTo = (ns: string, { connectionId }: { connectionId: string }) => {
				// The registry is shared by all connections, and two of them can have a namespace
				// of the same name, so the connection is compared as well.
				const isHere = connectionId === connectionInfoRef.current.id;
				// A write to the source of a view changes the view's results too. With a view
				// `shop.recent` on `shop.orders`, a write to either outdates the previews.
				if (isHere && [props.namespace, props.sourceName].includes(ns)) followWrite();
			};
			on(globalAppRegistry, 'refresh-data', followWrite);
			on(globalAppRegistry, 'documents-written', ({ ns }, about) => followWriteTo(ns, about));
			on(globalAppRegistry, 'view-edited', followWriteTo);
			on(collection, 'change:status', (_model: unknown, status: string) => {
				// Other statuses are passed over, so the count in the store changes only once the
				// collection's data is ready.
				if (status !== 'ready') return;
				const type = 'gannet-aggregations/collection-stats/CollectionStatsFetched';
				dispatch({ type, documentCount: countDocuments() });
			});
			// The callback gives false when nothing is unsaved, and otherwise the words that name
			// the work at stake. It reads the state at each call, so it needs no update when the
			// pipeline changes.
			addCleanup(
				protectWork(
					() => hasUnsavedChanges(getState()) && `the unsaved pipeline of ${props.namespace}`,
					workspaces.tabId,
				),
			);
			// `deactivate` stands after the spread so that it wins over one that the activation
			// brings.
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		ai: skyloftAiServiceLocator,
		handOver: createServiceLocator(handOverStore.useOptionalStore, 'handOverLocator'),
		dataService: dataServiceLocator,
		workspaces: workspacesServiceLocator,
		instance: veltoDBInstanceLocator,
		preferences: preferencesLocator,
		logger: createLoggerLocator('GANNET-AGGREGATIONS-UI'),
		track: connectionTelemetryLocator,
		pipelineStorage: pipelineStorageLocator,
		connectionInfoRef: connectionInfoRefLocator,
		collection: collectionModelLocator,
		connectionScopedAppRegistry: connectionScopedAppRegistryLocator,
	},
);
