import type { ConnectionInfo } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import type { AppRegistry, ConnectionScopedAppRegistry, TabRegistry } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { closeToast, openToast } from '@gannet/gannet-components/page';
import type { AiPrompt } from '@gannet/gannet-generative-ai/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { PipelineStorage } from '@gannet/my-queries-storage/page';
import type { Environment } from '@gannet/query-vocabulary';
import type { PipelineBuilder } from '../pipeline/pipeline-builder';
import type { Card } from './cards';
import { type FocusAction, type FocusMode, reduceFocusMode } from './focus-mode';
import { type InputDocuments, type InputDocumentsAction, reduceInputDocuments } from './input-documents';
import { type Insights, type InsightsAction, reduceInsights } from './insights';
import type { LatestCalls } from './latest-calls';
import { type OptionsAction, type PipelineOptions, reduceOptions } from './options';
import { type OutputStage, type OutputStageAction, reduceOutputStage } from './output-stage';
import { type PipelineMode, type PipelineReplacement, reducePipelineMode } from './pipeline-mode';
import {
	type Aggregation,
	type Count,
	type ResultsAction,
	reduceAggregation,
	reduceCount,
	reduceWorkspace,
	type Workspace,
} from './results';
import { reduceSaved, type SavedAction, type SavedState } from './saved-pipelines';
import { reduceSidePanel, type SidePanelAction } from './side-panel';
import { reduceCards, type StageEditorAction } from './stage-editor';
import { reduceTextEditor, type TextEditor, type TextEditorAction } from './text-editor';
import { reduceUpdateViewError, type UpdateViewAction } from './update-view';
import type { WizardAction } from './wizard';

/** Everything about one pipeline. While the user edits stages, the cards are the truth; otherwise the text is. */
export interface AggregationsState {
	readonly namespace: string;
	readonly serverVersion: string;
	readonly env: Environment;
	readonly isTimeSeries: boolean;
	readonly isSearchIndexesSupported: boolean;
	/** The collection that the tab's view is made of. */
	readonly sourceName: string | null;
	/** The view whose pipeline this is. */
	readonly editViewName: string | null;
	/** Missing while it isn't known. */
	readonly collectionStats: { readonly document_count?: number };
	readonly pipelineMode: PipelineMode;
	readonly cards: readonly Card[];
	readonly textEditor: TextEditor;
	/** The run that the text editor offers where there is no other one. */
	readonly outputStage: OutputStage;
	readonly options: PipelineOptions;
	readonly saved: SavedState;
	/** That view as it was last read from the server or written to it, as a text. */
	readonly storedView: string | null;
	readonly updateViewError: string | null;
	/** Something has changed since the latest previews. */
	readonly isOutdated: boolean;
	readonly inputDocuments: InputDocuments;
	readonly insights: Insights;
	/** The list of tasks that a form helps with. */
	readonly isSidePanelOpen: boolean;
	readonly focusMode: FocusMode;
	readonly workspace: Workspace;
	readonly aggregation: Aggregation;
	readonly countDocuments: Count;
}

export type AggregationsAction =
	| { type: 'gannet-aggregations/PreviewsOutdated' | 'gannet-aggregations/PreviewsRenewed' }
	| { type: 'gannet-aggregations/collection-stats/CollectionStatsFetched'; documentCount?: number }
	| PipelineReplacement
	| StageEditorAction
	| WizardAction
	| SidePanelAction
	| FocusAction
	| TextEditorAction
	| OutputStageAction
	| OptionsAction
	| SavedAction
	| UpdateViewAction
	| InputDocumentsAction
	| InsightsAction
	| ResultsAction;

export interface AggregationsServices {
	/** Holds the stages and the text. Whoever changes it dispatches the action for the state afterwards. */
	pipelineBuilder: PipelineBuilder;
	/** The requests for previews, by the ids of their stages. */
	previews: LatestCalls<number | 'text' | 'pause'>;
	calls: LatestCalls<'results' | 'count' | 'explain' | 'inputDocuments'>;
	dataService: DataService;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	logger: Logger;
	track: TrackFunction;
	openToast: typeof openToast;
	closeToast: typeof closeToast;
	workspaces: WorkspacesService;
	/** Missing where pipelines can't be generated. */
	aiPrompt?: AiPrompt;
	/** Without it pipelines can't be saved. */
	pipelineStorage?: PipelineStorage;
	connectionInfoRef: { readonly current: ConnectionInfo };
	globalAppRegistry: Pick<AppRegistry, 'emit'>;
	connectionScopedAppRegistry: ConnectionScopedAppRegistry;
	localAppRegistry: Pick<TabRegistry, 'emit'>;
}

export type AggregationsThunk<Result = void> = FeatureThunk<
	Result,
	AggregationsState,
	AggregationsServices,
	AggregationsAction
>;

const reduce = (state: AggregationsState, action: AggregationsAction): AggregationsState => ({
	...state,
	collectionStats:
		action.type === 'gannet-aggregations/collection-stats/CollectionStatsFetched'
			? { document_count: action.documentCount }
			: state.collectionStats,
	pipelineMode: reducePipelineMode(state.pipelineMode, action),
	cards: reduceCards(state.cards, action),
	textEditor: reduceTextEditor(state.textEditor, action),
	outputStage: reduceOutputStage(state.outputStage, action),
	options: reduceOptions(state.options, action),
	saved: reduceSaved(state.saved, action),
	storedView: action.type === 'aggregations/update-view/VIEW_UPDATED' ? action.storedView : state.storedView,
	updateViewError: reduceUpdateViewError(state.updateViewError, action),
	isOutdated:
		action.type === 'gannet-aggregations/PreviewsOutdated' ||
		(action.type !== 'gannet-aggregations/PreviewsRenewed' && state.isOutdated),
	inputDocuments: reduceInputDocuments(state.inputDocuments, action),
	insights: reduceInsights(state.insights, action),
	isSidePanelOpen: reduceSidePanel(state.isSidePanelOpen, action),
	focusMode: reduceFocusMode(state.focusMode, action),
	workspace: reduceWorkspace(state.workspace, action),
	aggregation: reduceAggregation(state.aggregation, action),
	countDocuments: reduceCount(state.countDocuments, action),
});

export const aggregationsStore = createFeatureStore<AggregationsState, AggregationsServices, AggregationsAction>(
	reduce,
);
