/*
 * Flips whether the side panel is open and keeps that flag both in the store and in localStorage.
 * The action carries no value: the reducer inverts its own copy, while the thunk stores the result
 * it worked out from the same state just before.
 */
import { stageOperatorsForMode } from './pipeline-mode';
import type { AggregationsAction, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

/** The panel begins as the user has left it in any tab. */
const storageKey = 'is_aggregation_side_panel_open';

export interface SidePanelAction {
	type: 'gannet-aggregations/sidePanelToggled';
}

/**
 * A browser without an entry gives null, which reads as closed.
 */
export const readSidePanel = () => localStorage.getItem(storageKey) === 'true';

export const reduceSidePanel = (isOpen: boolean, action: AggregationsAction): boolean =>
	action.type === 'gannet-aggregations/sidePanelToggled' ? !isOpen : isOpen;

export const toggleSidePanel = (): AggregationsThunk => (dispatch, getState) => {
	const isOpen = !getState().isSidePanelOpen;
	if (isOpen) {
		dispatch(trackEvent('Aggregation Side Panel Opened', { num_stages: stageOperatorsForMode(getState()).length }));
	}
	localStorage.setItem(storageKey, String(isOpen));
	dispatch({ type: 'gannet-aggregations/sidePanelToggled' });
};
