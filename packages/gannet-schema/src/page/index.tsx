/*
 * Registers the schema sub-tab with the collection view and ties its state to the life of the tab.
 * Activation builds the store from the located services, while the views are imported only once
 * they are drawn. One mutable object, current, is shared by the store's services and the cleanup,
 * so that work under way can be ended when the tab goes.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { loadWhenDrawn, openToast } from '@gannet/gannet-components/page';
import { connectionTelemetryLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { fieldStoreServiceLocator } from '@gannet/gannet-field-store/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { queryBarServiceLocator } from '@gannet/gannet-query-bar/page';
import type { ReactNode } from 'react';
import { schemaSamplerName } from '..';
import { getInitialAnalysis } from './state/analysis';
import { initialExport, shareSchema } from './state/export';
import { type SchemaServices, schemaStore } from './state/store';

export {
	type AnalysisError,
	type AnalysisServices,
	analyzeSchema,
	DISTINCT_FIELDS_ABORT_THRESHOLD,
	maxSampleSize,
	toAnalysisError,
} from './analyze-schema';
export { FieldLimitBanner } from './views/field-limit-banner';

/** Active from the start: an item of the menu can ask for the schema before anybody has opened the sub-tab. */
const GannetSchemaPlugin = registerGannetPlugin(
	{
		name: 'GannetSchemaPlugin',
		component: ({ children }: CollectionTabProps & { children?: ReactNode }) => children,
		// Both registries are split off from the services, so the store doesn't receive them; the
		// local one serves here to hear the menu.
		activate(
			{ namespace },
			{ globalAppRegistry: _global, localAppRegistry, ...services },
			{ on, addCleanup, cleanup },
		) {
			const current: SchemaServices['current'] = { shapes: new Map() };
			const activation = schemaStore.activate(
				{ schemaAnalysis: getInitialAnalysis(), schemaExport: initialExport },
				{ ...services, namespace, openToast, current },
			);
			on(localAppRegistry, 'menu-share-schema-json', () => activation.store.dispatch(shareSchema()));
			// Reads current at the moment of closing, so it meets whatever is running then. Each
			// entry may be missing, for instance when nothing has been analysed.
			addCleanup(() => {
				current.analyzing?.abort(new Error('The tab was closed'));
				current.formatting?.abort();
				current.analysis?.release();
			});
			// Stands after the spread, so that deactivating runs the cleanups collected above,
			// whatever activation carries under that name.
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		dataService: dataServiceLocator,
		schemaSampler: createHostServiceLocator(schemaSamplerName),
		logger: createLoggerLocator('GANNET-SCHEMA-UI'),
		track: connectionTelemetryLocator,
		preferences: preferencesLocator,
		fieldStoreService: fieldStoreServiceLocator,
		queryBar: queryBarServiceLocator,
	},
);

/** The sub-tab that shows of what types and values the fields of a collection consist. */
export const SchemaTab: CollectionTabPlugin = {
	name: 'Schema',
	provider: GannetSchemaPlugin,
	content: loadWhenDrawn(async () => (await import('./views/schema')).Schema),
	header: () => <span data-testid="schema-tab-title">Schema</span>,
};
