/*
 * Holds the state of the data modeling page and the contract for the code that changes it. Each
 * dispatched action passes through five reducers, one for each part of the state, so a single
 * action can move several parts together: the start of an analysis sets `step` to `ANALYZING` and
 * resets the progress at once. The reducers are pure. Connecting, sampling, storing and showing
 * toasts are left to thunks, which get the services as their third argument and report back
 * through actions.
 */
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import type { closeToast, openToast } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { SchemaSampler } from '@gannet/gannet-schema';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { DiagramLayout } from '../..';
import type { DataModelStorage } from '../storage';
import type { AnalysisOptions, DataModelingAction, ExportFormat, Step } from './actions';
import { type DiagramState, reduceDiagram } from './diagram-reducer';
import { type GenerateDiagramWizardState, initialWizard, reduceWizard } from './wizard-reducer';

/**
 * The counters only go up while an analysis runs. They and `error` keep their last values after it
 * ends, until the next start replaces the whole object.
 */
interface AnalysisProgressState {
	/** What the analysis that was started last is about. */
	readonly currentAnalysisOptions: AnalysisOptions | null;
	readonly samplesFetched: number;
	readonly schemasAnalyzed: number;
	/** Why it has failed. */
	readonly error?: Error;
}

interface ExportDiagramState {
	readonly isModalOpen: boolean;
	readonly isExporting: boolean;
	/** Stays chosen for the next time. */
	readonly exportFormat?: ExportFormat;
}

export interface DataModelingState {
	readonly step: Step;
	readonly generateDiagramWizard: GenerateDiagramWizardState;
	readonly analysisProgress: AnalysisProgressState;
	readonly diagram: DiagramState | null;
	readonly exportDiagram: ExportDiagramState;
}

/**
 * Mutable, unlike the state. The holder itself is shared through the services, so a controller
 * that one thunk puts in `current` can be reached by another without passing through the store.
 */
interface ControllerHolder {
	current: AbortController | null;
}

export interface DataModelingServices {
	connections: Pick<ConnectionsService, 'connect' | 'getConnectionById' | 'getDataServiceForConnection'>;
	instanceManager: Pick<VeltoDBInstancesManager, 'getVeltoDBInstanceForConnection'>;
	dataModelStorage: DataModelStorage;
	schemaSampler: SchemaSampler;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	diagramLayout: DiagramLayout;
	track: TrackFunction;
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
	openToast: typeof openToast;
	closeToast: typeof closeToast;
	cancelAnalysisControllerRef: ControllerHolder;
	cancelExportControllerRef: ControllerHolder;
}

/**
 * `Result` is what dispatching the thunk returns: asynchronous ones use `Promise<void>`, so that a
 * caller can wait for them.
 */
export type DataModelingThunk<Result = void> = FeatureThunk<
	Result,
	DataModelingState,
	DataModelingServices,
	DataModelingAction
>;

function reduceStep(state: Step, action: DataModelingAction): Step {
	switch (action.type) {
		case 'data-modeling/analysis-stats/ANALYZING_COLLECTIONS_START':
			return 'ANALYZING';
		case 'data-modeling/analysis-stats/ANALYSIS_FAILED':
			return 'ANALYSIS_FAILED';
		case 'data-modeling/analysis-stats/ANALYSIS_CANCELED':
			return 'ANALYSIS_CANCELED';
		case 'data-modeling/analysis-stats/ANALYSIS_FINISHED':
		case 'data-modeling/diagram/OPEN_DIAGRAM':
			return 'EDITING';
		case 'data-modeling/generate-diagram-wizard/CANCEL_CREATE_NEW_DIAGRAM':
		case 'data-modeling/generate-diagram-wizard/CONNECTION_FAILED':
		case 'data-modeling/generate-diagram-wizard/COLLECTIONS_FETCH_FAILED':
			return 'NO_DIAGRAM_SELECTED';
		// Only the loss of the open diagram leaves the editor. Deleting another one from the list
		// keeps the current step.
		case 'data-modeling/diagram/DELETE_DIAGRAM':
			return action.isCurrent ? 'NO_DIAGRAM_SELECTED' : state;
		default:
			return state;
	}
}

const initialProgress: AnalysisProgressState = { currentAnalysisOptions: null, samplesFetched: 0, schemasAnalyzed: 0 };

function reduceProgress(state: AnalysisProgressState, action: DataModelingAction): AnalysisProgressState {
	switch (action.type) {
		case 'data-modeling/analysis-stats/ANALYZING_COLLECTIONS_START': {
			// Everything in the action except its type becomes the options, so a field added to
			// the start action shows up here by itself.
			const { type: _, ...currentAnalysisOptions } = action;
			// Starting from `initialProgress` rather than `state` sets both counters to 0 and
			// drops the `error` of an earlier run, as the initial object has no such key.
			return { ...initialProgress, currentAnalysisOptions };
		}
		// The counters stay as they were, so they still tell how far the analysis got.
		case 'data-modeling/analysis-stats/ANALYSIS_FAILED':
			return { ...state, error: action.error };
		case 'data-modeling/analysis-stats/NAMESPACE_SAMPLE_FETCHED':
			return { ...state, samplesFetched: state.samplesFetched + 1 };
		case 'data-modeling/analysis-stats/NAMESPACE_SCHEMA_ANALYZED':
			return { ...state, schemasAnalyzed: state.schemasAnalyzed + 1 };
		default:
			return state;
	}
}

function reduceExport(state: ExportDiagramState, action: DataModelingAction): ExportDiagramState {
	switch (action.type) {
		case 'data-modeling/export-diagram/MODAL_OPENED':
			return { ...state, isModalOpen: true };
		// Closing the dialog doesn't touch `isExporting`: that flag is cleared by
		// `EXPORT_COMPLETED`, which also closes the dialog.
		case 'data-modeling/export-diagram/MODAL_CLOSED':
			return { ...state, isModalOpen: false };
		case 'data-modeling/export-diagram/FORMAT_SELECTED':
			return { ...state, exportFormat: action.format };
		case 'data-modeling/export-diagram/EXPORT_STARTED':
			return { ...state, isExporting: true };
		case 'data-modeling/export-diagram/EXPORT_COMPLETED':
			return { ...state, isExporting: false, isModalOpen: false };
		default:
			return state;
	}
}

/**
 * The reducer below reads `state.step` and its siblings without defaults, so it needs a complete
 * state like this one from the first action on.
 */
export const initialState: DataModelingState = {
	step: 'NO_DIAGRAM_SELECTED',
	generateDiagramWizard: initialWizard,
	analysisProgress: initialProgress,
	diagram: null,
	exportDiagram: { isModalOpen: false, isExporting: false },
};

export const dataModelingStore = createFeatureStore<DataModelingState, DataModelingServices, DataModelingAction>(
	(state, action) => ({
		step: reduceStep(state.step, action),
		generateDiagramWizard: reduceWizard(state.generateDiagramWizard, action),
		analysisProgress: reduceProgress(state.analysisProgress, action),
		diagram: reduceDiagram(state.diagram, action),
		exportDiagram: reduceExport(state.exportDiagram, action),
	}),
);
