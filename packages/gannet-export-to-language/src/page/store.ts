import type { QueryExportMode } from '@gannet/collection-tab-contracts';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import { parse } from '@gannet/shell-literal-parser';
import type { Choices } from './translate';

export const queryParts = ['filter', 'project', 'sort', 'collation', 'hint', 'skip', 'limit', 'maxTimeMS'] as const;

/** What is translated, as texts in the shell's syntax. */
export type InputExpression =
	| ({ exportMode: QueryExportMode; filter: string } & Partial<Record<(typeof queryParts)[number], string>>)
	| { exportMode: 'Pipeline'; aggregation: string; collation?: string };

interface ExportState {
	modalOpen: boolean;
	/** Stays after the dialog has closed. */
	inputExpression: InputExpression;
	/** What the code connects to. */
	uri: string;
	namespace: string;
	choices: Choices;
}

type ExportAction =
	| { type: 'export-to-language/OPEN_MODAL'; inputExpression: InputExpression }
	| { type: 'export-to-language/CLOSE_MODAL' }
	| { type: 'export-to-language/Choose'; choices: Partial<Choices> };

interface Services {
	track: TrackFunction;
}

type ExportThunk = FeatureThunk<void, ExportState, Services, ExportAction>;

export const exportStore = createFeatureStore<ExportState, Services, ExportAction>((state, action) => {
	switch (action.type) {
		case 'export-to-language/OPEN_MODAL':
			return { ...state, modalOpen: true, inputExpression: action.inputExpression };
		case 'export-to-language/CLOSE_MODAL':
			return { ...state, modalOpen: false };
		case 'export-to-language/Choose':
			return { ...state, choices: { ...state.choices, ...action.choices } };
		default:
			return state;
	}
});

export const initialExpression: InputExpression = { exportMode: 'Query', filter: '' };
export const initialChoices: Choices = {
	outputLanguage: 'python',
	includeImports: false,
	includeDrivers: false,
	useBuilders: false,
};

const eventNames = {
	Query: 'Query',
	'Delete Query': 'Delete',
	'Update Query': 'Update',
	Pipeline: 'Aggregation',
} as const;

export const openModal =
	(inputExpression: InputExpression): ExportThunk =>
	(dispatch, getState, { track }) => {
		const wasOpen = getState().modalOpen;
		dispatch({ type: 'export-to-language/OPEN_MODAL', inputExpression });
		if (wasOpen) return;
		track(`${eventNames[inputExpression.exportMode]} Export Opened`, () => countStages(inputExpression));
		track('Screen', { name: 'export_to_language_modal' });
	};

/** `properties` say how the copied code was made. */
export const reportCopy =
	(properties: Record<string, unknown>): ExportThunk =>
	(_dispatch, getState, { track }) => {
		const { inputExpression } = getState();
		track(`${eventNames[inputExpression.exportMode]} Exported`, () => ({
			...properties,
			...countStages(inputExpression),
		}));
	};

function countStages(input: InputExpression) {
	return 'aggregation' in input ? { num_stages: countPipelineStages(input.aggregation) } : {};
}

/** -1 for what isn't a list of stages. */
export function countPipelineStages(pipeline: string): number {
	try {
		const stages = parse(pipeline, { mode: 'loose' });
		return Array.isArray(stages) ? stages.length : -1;
	} catch {
		return -1;
	}
}
