import type { Document } from '@gannet/bson';
import { capMaxTimeMSAtPreferenceLimit } from '@gannet/gannet-preferences-model';
import { isCollationValid, stringify, withPlainNumbers } from '@gannet/veltodb-query-parser';
import { fetchExplainForPipeline } from './insights';
import { refreshPreviews } from './previews';
import type { AggregationsAction, AggregationsThunk } from './store';

declare const counted: unique symbol;
/** How many documents a preview shows. */
type PreviewSize = number & { readonly [counted]?: 'shown' };
/** How many documents reach a stage of a preview that reads all of them before it gives any. */
type SampleSize = number & { readonly [counted]?: 'read' };

interface CollationString {
	readonly text: string;
	/** The last one that could be read. */
	readonly value: Document | null;
	readonly isValid: boolean;
	/** Whether this is the collation of an edited view: servers can't change that. */
	readonly isFixed?: boolean;
}

/** What the panel of settings shows. Nothing of it counts before the user applies it. */
interface PendingSettings {
	readonly isExpanded: boolean;
	readonly isCommentMode: boolean;
	readonly isDirty: boolean;
	/** Null while the field is empty. */
	readonly sampleSize: PreviewSize | null;
	/** Null while the field is empty. */
	readonly limit: SampleSize | null;
}

/** How the pipeline is edited, previewed and run. */
export interface PipelineOptions {
	/** New stages come with comments that explain them. */
	readonly comments: boolean;
	/** Stages show their results by themselves. */
	readonly autoPreview: boolean;
	readonly collationString: CollationString;
	/** How long the server may take, 0 for as long as it wants. At first it is the upper limit of the user's settings. */
	readonly maxTimeMS: number | null;
	/** Whether the user has typed the time limit. Only then it also ends what writes, which stays half done. */
	readonly isMaxTimeTyped: boolean;
	readonly limit: PreviewSize;
	readonly largeLimit: SampleSize;
	readonly settings: PendingSettings;
}

type SettingsType<Name extends string> = `aggregations/settings/${Name}`;

export type OptionsAction =
	| { type: SettingsType<'TOGGLE_IS_EXPANDED' | 'TOGGLE_COMMENT_MODE' | 'APPLY_SETTINGS'> }
	| { type: SettingsType<'SET_SAMPLE_SIZE'>; value: PreviewSize | null }
	| { type: SettingsType<'SET_LIMIT'>; value: SampleSize | null }
	| { type: 'aggregations/collation/COLLATION_STRING_CHANGED'; value: string }
	| { type: 'aggregations/max-time-ms/MAX_TIME_MS_CHANGED'; maxTimeMS: number | null }
	| { type: 'gannet-aggregations/autoPreviewToggled'; value: boolean };

export const defaultOptions: PipelineOptions = {
	comments: true,
	autoPreview: true,
	collationString: { text: '', value: null, isValid: true },
	maxTimeMS: null,
	isMaxTimeTyped: false,
	limit: 10,
	largeLimit: 100_000,
	settings: { isExpanded: false, isCommentMode: true, isDirty: false, sampleSize: 10, limit: 100_000 },
};

function readCollation(text: string, previous: CollationString): CollationString {
	if (previous.isFixed) return previous;
	const value = isCollationValid(text);
	return value === false ? { ...previous, text, isValid: false } : { text, value, isValid: true };
}

/** A view without a collation compares like `simple`, whatever the collection does that it shows. */
export function fixCollation(collation: Document | null): CollationString {
	// The version is left out: servers add that of their library.
	const { version: _, ...value } = collation ?? { locale: 'simple' };
	return { text: stringify(withPlainNumbers(value)) ?? '', value, isValid: true, isFixed: true };
}

export function reduceOptions(state: PipelineOptions, action: AggregationsAction): PipelineOptions {
	const { settings, comments, limit, largeLimit } = state;
	const edit = (changes: Partial<PendingSettings>) => ({ ...state, settings: { ...settings, ...changes } });
	switch (action.type) {
		case 'aggregations/settings/TOGGLE_IS_EXPANDED': {
			// The panel begins with the settings that are in force.
			const inForce = { isCommentMode: comments, sampleSize: limit, limit: largeLimit, isDirty: false };
			return edit({ isExpanded: !settings.isExpanded, ...inForce });
		}
		case 'aggregations/settings/TOGGLE_COMMENT_MODE':
			return edit({ isCommentMode: !settings.isCommentMode, isDirty: true });
		case 'aggregations/settings/SET_SAMPLE_SIZE':
			return edit({ sampleSize: action.value, isDirty: true });
		case 'aggregations/settings/SET_LIMIT':
			return edit({ limit: action.value, isDirty: true });
		case 'aggregations/settings/APPLY_SETTINGS':
			return {
				...edit({ isDirty: false }),
				comments: settings.isCommentMode,
				limit: Math.max(settings.sampleSize ?? defaultOptions.limit, 1),
				largeLimit: Math.max(settings.limit ?? defaultOptions.largeLimit, 1),
			};
		case 'aggregations/collation/COLLATION_STRING_CHANGED':
			return { ...state, collationString: readCollation(action.value, state.collationString) };
		case 'aggregations/max-time-ms/MAX_TIME_MS_CHANGED':
			return { ...state, maxTimeMS: action.maxTimeMS, isMaxTimeTyped: true };
		case 'gannet-aggregations/autoPreviewToggled':
			return { ...state, autoPreview: action.value };
		case 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed':
			return { ...defaultOptions, collationString: readCollation('', state.collationString) };
		case 'gannet-aggregations/pipeline-builder/pipeline-ai/LoadGeneratedPipeline':
			return { ...state, comments: true };
		case 'aggregations/saved-pipeline/RESTORE_PIPELINE': {
			const { collationString = '', comments = true, autoPreview = false } = action.storedOptions;
			// The collation of the pipeline that was open before goes, also when this one's can't be read.
			const none = readCollation('', state.collationString);
			return { ...state, comments, autoPreview, collationString: readCollation(collationString, none) };
		}
		default:
			return state;
	}
}

/** The number that a field holds, null when it is empty. */
export function readCount(text: string): number | null {
	const value = Number.parseInt(text, 10);
	return Number.isNaN(value) ? null : Math.max(value, 0);
}

export const changeMaxTimeMS =
	(text: string): AggregationsThunk =>
	(dispatch, _getState, { preferences }) => {
		const value = readCount(text);
		const maxTimeMS = value && (capMaxTimeMSAtPreferenceLimit(preferences, value) ?? null);
		dispatch({ type: 'aggregations/max-time-ms/MAX_TIME_MS_CHANGED', maxTimeMS });
	};

export const changeCollation =
	(value: string): AggregationsThunk =>
	(dispatch, getState) => {
		const { value: previous } = getState().options.collationString;
		dispatch({ type: 'aggregations/collation/COLLATION_STRING_CHANGED', value });
		if (getState().options.collationString.value === previous) return;
		dispatch(refreshPreviews());
		void dispatch(fetchExplainForPipeline());
	};

export const toggleAutoPreview =
	(value: boolean): AggregationsThunk =>
	dispatch => {
		dispatch({ type: 'gannet-aggregations/autoPreviewToggled', value });
		dispatch(refreshPreviews());
	};

export const applySettings = (): AggregationsThunk => dispatch => {
	dispatch({ type: 'aggregations/settings/APPLY_SETTINGS' });
	dispatch({ type: 'aggregations/settings/TOGGLE_IS_EXPANDED' });
	dispatch(refreshPreviews());
};
