import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { collectionModelLocator, veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import { openToast } from '@gannet/gannet-components/page';
import {
	connectionInfoRefLocator,
	connectionScopedAppRegistryLocator,
	dataServiceLocator,
} from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { pipelineStorageLocator } from '@gannet/my-queries-storage/page';
import { activateAggregations } from './state/activate';
import { refreshInputDocuments } from './state/input-documents';
import { Aggregations } from './views/aggregations';

/** The pipeline of one collection's tab. */
export const GannetAggregations = registerGannetPlugin(
	{
		name: 'GannetAggregations',
		component: (_props: CollectionTabProps) => <Aggregations />,
		activate(props: CollectionTabProps, { instance, collection, ...services }, { on, addCleanup, cleanup, signal }) {
			const { connectionInfoRef, workspaces, globalAppRegistry } = services;
			// A view has none, though the server says 0.
			const countDocuments = () => (props.isReadonly ? undefined : collection.document_count);
			const facts = { ...props, env: instance.env, documentCount: countDocuments() };
			const activation = activateAggregations(facts, { ...services, openToast }, signal);
			const { dispatch, getState } = activation.store;

			const refresh = () => void dispatch(refreshInputDocuments());
			on(globalAppRegistry, 'refresh-data', refresh);
			on(globalAppRegistry, 'import-finished', ({ ns }, { connectionId }) => {
				if (connectionId === connectionInfoRef.current.id && ns === props.namespace) refresh();
			});
			on(collection, 'change:status', (_model: unknown, status: string) => {
				if (status !== 'ready') return;
				const type = 'gannet-aggregations/collection-stats/CollectionStatsFetched';
				dispatch({ type, documentCount: countDocuments() });
			});
			const isSaved = () => !getState().saved.isModified;
			addCleanup(workspaces.onTabReplace?.(isSaved));
			addCleanup(workspaces.onTabClose?.(isSaved));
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
