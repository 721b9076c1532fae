/*
 * Tracks which stage is shown in a dialog of its own and since when, and reports opening and
 * closing as usage events. The thunks read the shared state before they dispatch; the reducer then
 * sets, moves or clears the focus. A stage added from the dialog is created first, because the
 * focus needs its id.
 */
import { isStageItem } from './cards';
import { addStageAfter } from './stage-editor';
import type { AggregationsAction, AggregationsState, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

/** One stage in a dialog of its own. */
export interface FocusMode {
	/** Null while no stage is shown that way. */
	readonly id: number | null;
	/** Milliseconds since the epoch. */
	readonly openedAt: number | null;
}

export type FocusAction =
	| { type: 'gannet-aggregations/focusModeEnabled'; id: number; openedAt: number }
	| { type: 'gannet-aggregations/focusModeDisabled' }
	| { type: 'gannet-aggregations/selectFocusModeStage'; id: number };

export const noFocus: FocusMode = { id: null, openedAt: null };

export function reduceFocusMode(state: FocusMode, action: AggregationsAction): FocusMode {
	switch (action.type) {
		case 'gannet-aggregations/focusModeEnabled':
			return { id: action.id, openedAt: action.openedAt };
		case 'gannet-aggregations/selectFocusModeStage':
			// The opening time stays when the focus moves, so the duration covers the whole stay:
			// opened at 1000, moved at 4000 and closed at 9000 gives 8000.
			return { ...state, id: action.id };
		case 'gannet-aggregations/focusModeDisabled':
			return noFocus;
		default:
			return state;
	}
}

/**
 * Wizard cards don't count: three stages and one open form give 3.
 */
const countStages = ({ cards }: AggregationsState) => cards.filter(isStageItem).length;

export const openFocusMode =
	(id: number): AggregationsThunk =>
	(dispatch, getState) => {
		dispatch(trackEvent('Focus Mode Opened', { num_stages: countStages(getState()) }));
		dispatch({ type: 'gannet-aggregations/focusModeEnabled', id, openedAt: Date.now() });
	};

/** Goes on with a new stage beside the one that is shown. */
export const addStageInFocus =
	(place: 'before' | 'after'): AggregationsThunk =>
	(dispatch, getState) => {
		const { cards, focusMode } = getState();
		const position = cards.findIndex(({ id }) => id === focusMode.id);
		// Positions count wizard cards, too. For a card at position 2, `after` passes 2 and
		// `before` passes 1; for the first card, `before` passes -1.
		const id = dispatch(addStageAfter(place === 'after' ? position : position - 1));
		dispatch({ type: 'gannet-aggregations/selectFocusModeStage', id });
	};

/** Does nothing while no stage is shown that way. */
export const closeFocusMode = (): AggregationsThunk => (dispatch, getState) => {
	const { openedAt } = getState().focusMode;
	// Callers needn't check whether the dialog is open, and a second close sends no second event.
	if (openedAt === null) return;
	const properties = { num_stages: countStages(getState()), duration: Date.now() - openedAt };
	dispatch(trackEvent('Focus Mode Closed', properties));
	dispatch({ type: 'gannet-aggregations/focusModeDisabled' });
};
