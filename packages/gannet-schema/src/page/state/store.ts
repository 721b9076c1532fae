/*
 * Joins the states of the analysis and of the export into one store, and names the services that
 * their thunks work with. Every action passes through both reducers, and each returns its part
 * unchanged for actions it does not know. That is why the action types carry different prefixes.
 */
import type { QueryBarService } from '@gannet/collection-tab-contracts';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { openToast } from '@gannet/gannet-components/page';
import type { FieldStoreService } from '@gannet/gannet-field-store/page';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { AnalysisServices, SchemaAnalysis } from '../analyze-schema';
import type { DrawnShapes } from '../map/geo-filter';
import { type AnalysisAction, reduceAnalysis, type SchemaAnalysisState } from './analysis';
import { type ExportAction, reduceExport, type SchemaExportState } from './export';

interface SchemaState {
	readonly schemaAnalysis: SchemaAnalysisState;
	readonly schemaExport: SchemaExportState;
}

export type SchemaAction = AnalysisAction | ExportAction;

export interface SchemaServices extends AnalysisServices {
	namespace: string;
	queryBar: Pick<QueryBarService, 'getLastAppliedQuery'>;
	fieldStoreService: Pick<FieldStoreService, 'updateFieldsFromSchema'>;
	track: TrackFunction;
	openToast: typeof openToast;
	/**
	 * Working objects that thunks change in place. They are no part of the state, so a change here
	 * does not render anything; an action has to be dispatched for that.
	 */
	current: {
		/** Stops the analysis that is under way. */
		analyzing?: AbortController;
		/**
		 * Stays after the run has ended; aborting it then has no effect on the finished text.
		 */
		formatting?: AbortController;
		/** The last analysis that succeeded. */
		analysis?: SchemaAnalysis;
		/** What is drawn on the maps of the tab. */
		readonly shapes: DrawnShapes;
	};
}

export type SchemaThunk<Result = void> = FeatureThunk<Result, SchemaState, SchemaServices, SchemaAction>;

export const schemaStore = createFeatureStore<SchemaState, SchemaServices, SchemaAction>((state, action) => ({
	schemaAnalysis: reduceAnalysis(state.schemaAnalysis, action),
	schemaExport: reduceExport(state.schemaExport, action),
}));
