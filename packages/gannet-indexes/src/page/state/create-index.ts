import { type Document, ObjectId } from '@gannet/bson';
import type { IndexKeyPair } from '@gannet/data-service-types';
import { describeFailure, type FailedWrite, isRetryableReadError, noteRepetition, VeltoError } from '@gannet/driver';
import { readOnlyMessage } from '@gannet/veltodb-data-service';
import truncate from 'lodash/truncate';
import { openGuidance } from './guidance';
import { type IndexOptions, initialOptions, isCheckbox, type OptionName, readOptions } from './index-options';
import { fetchChangedIndexes, type InProgressIndex } from './regular-indexes';
import type { IndexesAction, IndexesState, IndexesThunk } from './store';

/** One line of the form. Both texts are empty until they are chosen. */
interface KeyField {
	/** Tells the line from others for as long as the form is there. */
	readonly id: number;
	readonly name: string;
	readonly type: string;
}

export interface CreateIndexState {
	/** New with each opening of the dialog. The index goes by it until the server lists it. */
	readonly indexId: string;
	readonly isVisible: boolean;
	readonly error: string | null;
	readonly fields: readonly KeyField[];
	readonly options: IndexOptions;
}

export type CreateIndexAction =
	| { type: 'gannet-indexes/create-index/create-index-shown' }
	| { type: 'gannet-indexes/create-index/create-index-hidden' }
	| { type: 'gannet-indexes/create-index/create-index-form-submitted' }
	| { type: 'gannet-indexes/create-index/error-encountered'; error: string }
	| { type: 'gannet-indexes/create-index/error-cleared' }
	| { type: 'gannet-indexes/create-index/fields/field-added' }
	| { type: 'gannet-indexes/create-index/fields/field-removed'; idx: number }
	| { type: 'gannet-indexes/create-index/fields/field-type-updated'; idx: number; fType: string }
	| { type: 'gannet-indexes/create-index/fields/fields-changed'; fields: readonly KeyField[] }
	| { type: 'gannet-indexes/create-index/option-changed'; name: OptionName; value: string | boolean }
	| { type: 'gannet-indexes/create-index/option-toggled'; name: OptionName; enabled: boolean };

export const createInitialIndex = (): CreateIndexState => ({
	indexId: String(new ObjectId()),
	isVisible: false,
	error: null,
	fields: [{ id: 0, name: '', type: '' }],
	options: initialOptions,
});

/** Whether the dialog holds something that the user has written or chosen. */
export const isIndexEdited = ({ createIndex: { fields, options }, guidance }: IndexesState): boolean =>
	fields.some(({ name, type }) => name || type) ||
	options !== initialOptions ||
	guidance.query !== guidance.initialQuery;

export function reduceCreateIndex(state: CreateIndexState, action: IndexesAction): CreateIndexState {
	const withFields = (fields: readonly KeyField[]) => ({ ...state, fields, error: null });
	switch (action.type) {
		case 'gannet-indexes/create-index/create-index-shown':
			return { ...createInitialIndex(), isVisible: true };
		case 'gannet-indexes/create-index/create-index-hidden':
		case 'gannet-indexes/create-index/create-index-form-submitted':
			return { ...state, isVisible: false };
		case 'gannet-indexes/create-index/error-encountered':
			return { ...state, error: action.error };
		case 'gannet-indexes/create-index/error-cleared':
			return { ...state, error: null };
		case 'gannet-indexes/create-index/fields/field-added': {
			const id = Math.max(...state.fields.map(field => field.id)) + 1;
			return withFields([...state.fields, { id, name: '', type: '' }]);
		}
		case 'gannet-indexes/create-index/fields/field-removed':
			return withFields(state.fields.toSpliced(action.idx, 1));
		case 'gannet-indexes/create-index/fields/field-type-updated':
			return withFields(
				state.fields.map((field, place) => (place === action.idx ? { ...field, type: action.fType } : field)),
			);
		case 'gannet-indexes/create-index/fields/fields-changed':
			return withFields(action.fields);
		case 'gannet-indexes/create-index/option-changed': {
			const enabled = isCheckbox(action.name) || state.options[action.name].enabled;
			return { ...state, options: { ...state.options, [action.name]: { value: action.value, enabled } } };
		}
		case 'gannet-indexes/create-index/option-toggled': {
			const option = { ...state.options[action.name], enabled: action.enabled };
			return { ...state, options: { ...state.options, [action.name]: option } };
		}
		// The error goes, as it was about the suggestion.
		case 'gannet-indexes/create-index/suggested-indexes-requested':
		case 'gannet-indexes/create-index/clear-has-query-changes':
			return { ...state, error: null };
		default:
			return state;
	}
}

/** Opens the dialog, with the query that wants an index if there is one. */
export const openCreateIndex =
	(query?: Document): IndexesThunk =>
	(dispatch, getState) => {
		if (getState().isReadonlyView) return; // the tab says why
		dispatch({ type: 'gannet-indexes/create-index/create-index-shown' });
		dispatch(openGuidance(query));
	};

export const chooseFieldName =
	(place: number, name: string): IndexesThunk =>
	(dispatch, getState) => {
		const { fields } = getState().createIndex;
		if (fields.some((field, other) => other !== place && field.name === name)) {
			dispatch({ type: 'gannet-indexes/create-index/error-encountered', error: 'Index keys must be unique' });
			return;
		}
		const changed = fields.map((field, other) => (other === place ? { ...field, name } : field));
		dispatch({ type: 'gannet-indexes/create-index/fields/fields-changed', fields: changed });
	};

/** What the types of the form are in the key of an index. */
export const keyValues: { readonly [Type in string]?: number | string } = {
	'1 (asc)': 1,
	'-1 (desc)': -1,
	text: 'text',
	'2dsphere': '2dsphere',
};

function readFields(fields: readonly KeyField[]): IndexKeyPair[] {
	return fields.map(({ name, type }) => {
		const value = keyValues[type];
		if (value === undefined) throw new Error(`Unsupported field type: ${type}`);
		return [name, value];
	});
}

/** Milliseconds for which the cloud service may take to list an index that it has accepted. */
const rollingTimeout = 15_000;

/**
 * Asks again whenever the connection breaks or is idle for too long during a long build, and after an election: the servers go
 * on with it, and whoever asks for the same index waits for it. Gives up where three attempts in a row end at once.
 */
async function createDespiteBreaks(create: () => Promise<unknown>): Promise<void> {
	let briefAttempts = 0;
	let isUnsure = false;
	while (true) {
		const start = performance.now();
		try {
			await create();
			return;
		} catch (error) {
			const failure = error as FailedWrite;
			if (isUnsure && !failure.effect) {
				noteRepetition(failure);
				failure.message = describeFailure(failure);
			}
			isUnsure ||= failure.effect !== undefined;
			briefAttempts = performance.now() - start < 1000 ? briefAttempts + 1 : 0;
			// Building may be repeated as freely as a read: what is there already isn't built twice.
			const mayGoOn = error instanceof VeltoError && isRetryableReadError(error);
			if (!mayGoOn || briefAttempts === 3) throw error;
		}
	}
}

const failureId = 'create-index-error';

/** Closes the dialog and creates what it describes. */
export const submitIndex = (): IndexesThunk<Promise<void>> => async (dispatch, getState, services) => {
	const { dataService, rollingIndexesService, track, preferences, openToast, closeToast } = services;
	const { namespace, createIndex, guidance } = getState();
	const { indexId, fields, options: given } = createIndex;
	let key: readonly IndexKeyPair[];
	let options: Document;
	try {
		// Read-only mode is asked about again: the dialog may have been open when the user chose it.
		if (preferences.getPreferences().readOnly) throw new Error(readOnlyMessage);
		key = guidance.currentTab === 'QueryFlow' ? (guidance.indexSuggestions ?? []) : readFields(fields);
		options = readOptions(given);
	} catch (error) {
		const { message } = error as Error;
		dispatch({ type: 'gannet-indexes/create-index/error-encountered', error: message });
		return;
	}
	closeToast(failureId);
	dispatch({ type: 'gannet-indexes/create-index/create-index-form-submitted' });

	const inProgressIndex: InProgressIndex = {
		id: indexId,
		name: options.name ?? key.flat().join('_'),
		fields: key.map(([field, value]) => ({ field, value })),
		status: 'inprogress',
	};
	dispatch({ type: 'gannet-indexes/create-index/index-creation-started', inProgressIndex });
	const hasKind = (kind: string) => key.some(([, value]) => value === kind);
	const properties = {
		unique: options.unique,
		ttl: 'expireAfterSeconds' in options,
		columnstore_index: hasKind('columnstore'),
		has_columnstore_projection: 'columnstoreProjection' in options,
		has_wildcard_projection: 'wildcardProjection' in options,
		custom_collation: 'collation' in options,
		geo: hasKind('2dsphere'),
		skyloft_search: false,
	};
	const rolling = given.buildInRollingProcess.value ? rollingIndexesService : undefined;
	try {
		if (rolling) await rolling.createRollingIndex(namespace, key, options);
		else await createDespiteBreaks(() => dataService.createIndex(namespace, key, options));
	} catch (error) {
		const { message, effect } = error as FailedWrite;
		const isUnsure = effect !== undefined;
		dispatch({ type: 'gannet-indexes/create-index/index-creation-failed', indexId, error: message, isUnsure });
		const title = `Failed to create index "${inProgressIndex.name}"`;
		// The notice cuts the message, which may hold a whole document. The list shows all of it.
		const description = truncate(message, { length: 200, omission: '…' });
		openToast(failureId, { variant: 'important', title, description });
		track('Index Create Failed', properties);
		// The list is fetched after a failure, too: the index may stand there as if it had been built.
		await dispatch(fetchChangedIndexes());
		return;
	}
	dispatch({ type: 'gannet-indexes/create-index/index-creation-succeeded', indexId });
	track('Index Created', properties);
	if (rolling) {
		const type = 'gannet-indexes/create-index/rolling-index-timeout-check';
		setTimeout(() => dispatch({ type, indexId }), rollingTimeout);
	}
	await dispatch(fetchChangedIndexes());
};
