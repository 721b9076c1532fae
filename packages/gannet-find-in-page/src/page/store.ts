import { windowEndpoint } from '@gannet/ferrule-ipc';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';

interface FindState {
	/** The bar is shown. */
	enabled: boolean;
	searchTerm: string;
	/** Places are marked in the page, and the next search goes on from the last one. */
	searching: boolean;
	/** The page doesn't have the text. */
	isMissing: boolean;
}

type FindAction =
	{ type: 'TOGGLE_STATUS' | 'STOP_FIND' | 'FIND' | 'MISSING' } | { type: 'SEARCH_TERM'; searchTerm: string };
type FindThunk = FeatureThunk<void, FindState, undefined, FindAction>;

function reduce(state: FindState, action: FindAction): FindState {
	switch (action.type) {
		case 'TOGGLE_STATUS':
			return { ...state, enabled: !state.enabled };
		case 'SEARCH_TERM':
			return { ...state, searchTerm: action.searchTerm, isMissing: false };
		case 'STOP_FIND':
			return { ...state, searching: false };
		case 'FIND':
			return { ...state, searching: true, isMissing: false };
		case 'MISSING':
			return { ...state, isMissing: true };
		default:
			return state;
	}
}

export const findStore = createFeatureStore<FindState, undefined, FindAction>(reduce);

export const activateFind = () =>
	findStore.activate({ enabled: false, searchTerm: '', searching: false, isMissing: false }, undefined);

const clearMarks = () => void windowEndpoint?.call('app:stop-find-in-page', 'clearSelection');

export const setSearchTerm = (searchTerm: string): FindAction => ({ type: 'SEARCH_TERM', searchTerm });

const stopFind = (): FindThunk => dispatch => {
	clearMarks();
	dispatch({ type: 'STOP_FIND' });
};

/** Goes to the next place of the text, or to the one before. */
export const find =
	(forward: boolean): FindThunk =>
	(dispatch, getState) => {
		const { searchTerm, searching: findNext } = getState();
		if (!searchTerm) return dispatch(stopFind());
		dispatch({ type: 'FIND' });
		windowEndpoint?.call('app:find-in-page', searchTerm, { forward, findNext }).then(isFound => {
			if (isFound === false && getState().searchTerm === searchTerm) dispatch({ type: 'MISSING' });
		});
	};

export const closeBar = (): FindThunk => dispatch => {
	dispatch(stopFind());
	dispatch(setSearchTerm(''));
	dispatch({ type: 'TOGGLE_STATUS' });
};

/** Shows the bar or hides it. */
export const toggleBar = (): FindThunk => (dispatch, getState) => {
	if (getState().enabled) {
		clearMarks();
		dispatch(setSearchTerm(''));
	}
	dispatch({ type: 'TOGGLE_STATUS' });
};
