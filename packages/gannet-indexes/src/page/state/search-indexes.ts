/*
 * Keeps the list of search indexes and the two dialogs that create and edit them, and carries out
 * the user's changes on the server. A thunk dispatches a started action, asks the data service and
 * then dispatches a success or a failure, which the reducer turns into the status of the list or
 * the flags of a dialog. After a change the thunk first counts it in the state and then fetches,
 * so that a fetch already under way doesn't end with an outdated list. The edit dialog remembers
 * the definition it began with, and saving compares that with what the server holds by then.
 */
import type { Document } from '@gannet/bson';
import type { SearchIndex } from '@gannet/data-service-types';
import { confirmReplacement, showConfirmation } from '@gannet/gannet-components/page';
import { readSettled } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';
import {
	countChange,
	endFetch,
	type FetchedList,
	type FetchReason,
	failFetch,
	type IndexChange,
	isInFlight,
	notFetched,
	startChange,
	startFetch,
} from './fetching';
import type { IndexesAction, IndexesThunk } from './store';

/** What the user writes in a dialog. */
export interface SearchIndexForm {
	readonly name: string;
	readonly type: 'search' | 'vectorSearch';
	/** The definition, which may be unfinished. */
	readonly text: string;
}

interface Dialog {
	readonly isModalOpen: boolean;
	/** The server has been asked. */
	readonly isBusy: boolean;
	/**
	 * Set by a failed attempt. It goes when the next attempt starts or the dialog closes.
	 */
	readonly error?: string;
	readonly form: SearchIndexForm;
	/** What it was opened with. */
	readonly initialForm: SearchIndexForm;
}

interface UpdateDialog extends Dialog {
	/** What the index was made of when the user began to change it. */
	readonly editedDefinition?: Document;
}

export interface SearchIndexes extends FetchedList<SearchIndex> {
	readonly createIndex: Dialog;
	readonly updateIndex: UpdateDialog;
}

export type SearchIndexDialogName = 'createIndex' | 'updateIndex';

/**
 * The text has bare keys and a trailing comma, which JSON.parse would refuse. Whatever turns the
 * form into a definition has to accept this looser syntax.
 */
const newIndex: SearchIndexForm = {
	name: 'default',
	type: 'search',
	text: `{
  mappings: {
    dynamic: true,
  },
}`,
};

/**
 * Spread over a dialog, this leaves its form as it was. The error has to be named as undefined,
 * since a spread without that key would keep the old message.
 */
const closed = { isModalOpen: false, isBusy: false, error: undefined };
/**
 * Both forms are the same object at first, so a dialog that has just been opened doesn't count as
 * edited.
 */
const open = (form: SearchIndexForm): Dialog => ({ isModalOpen: true, isBusy: false, form, initialForm: form });

export const noSearchIndexes: SearchIndexes = {
	...notFetched,
	createIndex: { ...open(newIndex), ...closed },
	updateIndex: { ...open(newIndex), ...closed },
};

/** Whether the dialog holds something that the user has written. */
export const isSearchIndexEdited = ({ form, initialForm }: Dialog): boolean =>
	form.name !== initialForm.name || form.text !== initialForm.text;

export const getSearchIndexTitle = (dialog: SearchIndexDialogName, { name, type }: SearchIndexForm): string =>
	dialog === 'createIndex'
		? 'Create Skyloft Search Index'
		: `Edit ${type === 'vectorSearch' ? 'Vector Search' : 'Search'} Index "${name}"`;

export type SearchIndexesAction =
	| { type: 'gannet-indexes/search-indexes/fetch-search-indexes-started'; reason: FetchReason }
	| { type: 'gannet-indexes/search-indexes/fetch-search-indexes-succeeded'; indexes: readonly SearchIndex[] }
	| { type: 'gannet-indexes/search-indexes/fetch-search-indexes-failed'; error: string }
	| { type: 'gannet-indexes/search-indexes/index-change-started'; change: IndexChange }
	| { type: 'gannet-indexes/search-indexes/index-changed'; name?: string }
	| {
			type: 'gannet-indexes/search-indexes/form-changed';
			dialog: SearchIndexDialogName;
			changes: Partial<SearchIndexForm>;
	  }
	| { type: 'gannet-indexes/search-indexes/create-search-index-opened' }
	| { type: 'gannet-indexes/search-indexes/create-search-index-closed' }
	| { type: 'gannet-indexes/search-indexes/create-search-index-started' }
	| { type: 'gannet-indexes/search-indexes/create-search-index-failed'; error: string }
	| { type: 'gannet-indexes/search-indexes/create-search-index-succeeded' }
	| { type: 'gannet-indexes/search-indexes/update-search-index-opened'; indexName: string }
	| { type: 'gannet-indexes/search-indexes/update-search-index-closed' }
	| { type: 'gannet-indexes/search-indexes/update-search-index-started' }
	| { type: 'gannet-indexes/search-indexes/update-search-index-failed'; error: string }
	| { type: 'gannet-indexes/search-indexes/update-search-index-succeeded' };

/**
 * Gets the actions of the whole store and returns the same state object for those that aren't
 * about search indexes.
 */
export function reduceSearchIndexes(state: SearchIndexes, action: IndexesAction): SearchIndexes {
	const create = (changes: Partial<Dialog>) => ({ ...state, createIndex: { ...state.createIndex, ...changes } });
	const update = (changes: Partial<UpdateDialog>) => ({ ...state, updateIndex: { ...state.updateIndex, ...changes } });
	switch (action.type) {
		case 'gannet-indexes/search-indexes/fetch-search-indexes-started':
			return startFetch(state, action.reason);
		case 'gannet-indexes/search-indexes/fetch-search-indexes-succeeded':
			return endFetch(state, action.indexes);
		case 'gannet-indexes/search-indexes/fetch-search-indexes-failed':
			return failFetch(state, action.error);
		case 'gannet-indexes/search-indexes/index-change-started':
			return startChange(state, action.change);
		case 'gannet-indexes/search-indexes/index-changed':
			return countChange(state, action.name);
		case 'gannet-indexes/search-indexes/form-changed': {
			// Only `form` is replaced. `initialForm` has to stay, because the comparison of the
			// two tells whether the user would lose something.
			const form = { ...state[action.dialog].form, ...action.changes };
			return action.dialog === 'createIndex' ? create({ form }) : update({ form });
		}
		case 'gannet-indexes/search-indexes/create-search-index-opened':
			return create(open(newIndex));
		case 'gannet-indexes/search-indexes/create-search-index-started':
			return create({ isBusy: true, error: undefined });
		case 'gannet-indexes/search-indexes/create-search-index-failed':
			return create({ isBusy: false, error: action.error });
		case 'gannet-indexes/search-indexes/create-search-index-closed':
		case 'gannet-indexes/search-indexes/create-search-index-succeeded':
			return create(closed);
		// Builds the dialog anew instead of merging into the last one, so no error or edited
		// definition of another index is left over. For a name that isn't in the list the text is
		// "{}", the type is "search" and `editedDefinition` is undefined.
		case 'gannet-indexes/search-indexes/update-search-index-opened': {
			const { indexName: name } = action;
			const index = state.indexes.find(index => index.name === name);
			const editedDefinition = index?.latestDefinition;
			// An index whose type is absent or unknown is treated as "search".
			const type = index?.type === 'vectorSearch' ? 'vectorSearch' : 'search';
			const text = JSON.stringify(editedDefinition ?? {}, null, 2);
			return { ...state, updateIndex: { ...open({ name, type, text }), editedDefinition } };
		}
		case 'gannet-indexes/search-indexes/update-search-index-started':
			return update({ isBusy: true, error: undefined });
		case 'gannet-indexes/search-indexes/update-search-index-failed':
			return update({ isBusy: false, error: action.error });
		case 'gannet-indexes/search-indexes/update-search-index-closed':
		case 'gannet-indexes/search-indexes/update-search-index-succeeded':
			return update(closed);
		default:
			return state;
	}
}

/** Does nothing while an earlier fetch is under way. */
export const fetchSearchIndexes =
	(reason: FetchReason): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService }) => {
		const { isReadonlyView, isWritable, namespace, searchIndexes } = getState();
		// For a view or a server that can't be written to, nothing is dispatched and the status
		// stays what it was. The regular indexes differ here: for a view they report an empty list
		// as a success.
		if (isReadonlyView || !isWritable || isInFlight(searchIndexes)) return;
		dispatch({ type: 'gannet-indexes/search-indexes/fetch-search-indexes-started', reason });
		try {
			// The count of changes is read from the current state at each call. The
			// `searchIndexes` above is a snapshot from before the fetch and would never show that
			// an index was changed meanwhile.
			const indexes = await readSettled(
				() => getState().searchIndexes.changes,
				() => dataService.getSearchIndexes(namespace),
			);
			dispatch({ type: 'gannet-indexes/search-indexes/fetch-search-indexes-succeeded', indexes });
		} catch (error) {
			const { message } = error as Error;
			dispatch({ type: 'gannet-indexes/search-indexes/fetch-search-indexes-failed', error: message });
		}
	};

/** Shows what the user has done to an index, also when the list is just being fetched. */
const fetchChangedSearchIndexes =
	(name?: string): IndexesThunk<Promise<void>> =>
	dispatch => {
		// This has to come before the fetch. If another fetch is under way, the one below returns
		// at once, and the raised count is what makes the running one read the list again.
		dispatch({ type: 'gannet-indexes/search-indexes/index-changed', name });
		return dispatch(fetchSearchIndexes('REFRESH'));
	};

/**
 * The keys are compared with the whole message. A longer message that merely contains one of them
 * is shown as it is.
 */
const knownErrors = new Map([
	['InvalidIndexSpecificationOption', 'Invalid index definition.'],
	['IndexAlreadyExists', 'This index name is already in use. Please choose another one.'],
]);
const describeError = ({ message }: Error) => knownErrors.get(message) ?? message;

const shortToast = { dismissible: true, timeout: 5000 };

export interface SearchIndexDescription {
	name: string;
	/** Missing where the server knows one type only. */
	type?: string;
	definition: Document;
}

export const createSearchIndex =
	({ name, type, definition }: SearchIndexDescription): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, openToast, track }) => {
		const properties = { skyloft_search: true, type };
		dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-started' });
		// The dialog is already busy at this point, so the failure is also what makes it usable
		// again. An empty name is neither sent to the server nor tracked.
		if (!name) {
			const error = 'Please enter the name of the index.';
			dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-failed', error });
			return;
		}
		// Only the request stands in the try block. An error thrown further down isn't reported as
		// a failed creation, since the index has been accepted by then.
		try {
			// Without a type the spread adds nothing, so the request has no `type` key at all.
			await dataService.createSearchIndex(getState().namespace, { name, definition, ...(type && { type }) });
		} catch (cause) {
			const error = describeError(cause as Error);
			dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-failed', error });
			track('Index Create Failed', properties);
			return;
		}
		dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-succeeded' });
		track('Index Created', properties);
		openToast('search-index-creation-in-progress', {
			variant: 'progress',
			title: `Your index ${name} is in progress.`,
			...shortToast,
		});
		dispatch({ type: 'gannet-indexes/index-list/index-view-changed', view: 'search-indexes' });
		// No name is passed, as no started change was recorded for this index, unlike when one is
		// dropped.
		await dispatch(fetchChangedSearchIndexes());
	};

export const updateSearchIndex =
	({ name, definition }: SearchIndexDescription): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, openToast, track, signal }) => {
		const { namespace, searchIndexes } = getState();
		const current = searchIndexes.indexes.find(index => index.name === name);
		// Saving what the list already shows closes the dialog without a request. An index that is
		// not in the list gives undefined here, so its update goes on.
		if (isEqual(current?.latestDefinition, definition)) {
			dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-closed' });
			return;
		}
		dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-started' });
		try {
			// `known` is what the user began with, not what the list shows now. Polling may have
			// brought a newer definition into the list since, and comparing with that one would
			// hide that somebody else made the change.
			const isConfirmed = await confirmReplacement({
				known: searchIndexes.updateIndex.editedDefinition,
				wanted: definition,
				async read() {
					// Asks the server instead of the state, because the list may be older than the
					// latest change. An index that is gone gives undefined.
					const stored = await dataService.getSearchIndexes(namespace);
					return stored.find(index => index.name === name)?.latestDefinition;
				},
				question: {
					title: 'Are you sure you want to replace the index definition?',
					description: `"${name}" was changed elsewhere since you began to edit it. That change would be lost.`,
					buttonText: 'Replace',
					signal,
				},
			});
			// A refusal is handled as a failure: the dialog stays open with the user's text, and
			// another attempt asks again.
			if (!isConfirmed) {
				const error = 'The index has been changed meanwhile. Yours is not saved.';
				dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-failed', error });
				return;
			}
			await dataService.updateSearchIndex(namespace, name, definition);
		} catch (cause) {
			// Errors from reading the stored definition end up here as well as those from the
			// update itself.
			const error = describeError(cause as Error);
			dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-failed', error });
			return;
		}
		dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-succeeded' });
		track('Index Edited', { skyloft_search: true });
		openToast('search-index-update-in-progress', {
			variant: 'progress',
			title: `Your index ${name} is being updated.`,
			...shortToast,
		});
		await dispatch(fetchChangedSearchIndexes());
	};

const dropFailureId = 'search-index-delete-failed';

/** Drops a search index for whoever types its name. */
export const dropSearchIndex =
	(name: string): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, openToast, closeToast, track, signal }) => {
		const isConfirmed = await showConfirmation({
			variant: 'danger',
			title: `Are you sure you want to drop "${name}" from Cluster?`,
			description: 'If you drop this index, all queries using it will no longer function.',
			requiredInputText: name,
			buttonText: 'Drop Index',
			signal,
		}).catch(() => false); // taken back with the tab
		if (!isConfirmed) return;
		// The toast of an earlier failure goes only after the user has confirmed, so it can still
		// be read while the question is open.
		closeToast(dropFailureId);
		// Marks the index as being dropped before the request is sent. Both ways out below pass
		// the name on when they count the change.
		dispatch({ type: 'gannet-indexes/search-indexes/index-change-started', change: { name, change: 'dropping' } });
		try {
			await dataService.dropSearchIndex(getState().namespace, name);
		} catch (error) {
			openToast(dropFailureId, {
				variant: 'warning',
				title: 'Failed to drop index.',
				description: (error as Error).message,
			});
			await dispatch(fetchChangedSearchIndexes(name)); // it may be gone all the same
			return;
		}
		track('Index Dropped', { skyloft_search: true });
		openToast('search-index-delete-in-progress', {
			variant: 'progress',
			title: `Your index ${name} is being deleted.`,
			...shortToast,
		});
		// The toast speaks of a deletion in progress, so this fetch may still find the index; a
		// later poll then takes it off the list.
		await dispatch(fetchChangedSearchIndexes(name));
	};
