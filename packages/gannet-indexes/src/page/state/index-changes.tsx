/*
 * Carries out the changes a user can make to an existing index: dropping, hiding and unhiding.
 * Each asks for confirmation, notes the change as started, calls the server and then fetches the
 * list again, even after a failure. Failures end up in a toast instead of being thrown to the
 * caller.
 */
import { showConfirmation } from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';
import { fetchChangedIndexes } from './regular-indexes';
import type { IndexesThunk } from './store';

const dropFailureId = 'drop-index-error';

/** Drops an index for whoever types its name. */
export const dropIndex =
	(name: string): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, openToast, closeToast, track, signal }) => {
		const { namespace, regularIndexes } = getState();
		// A name that has left the list ends here, before any dialog is shown.
		if (!regularIndexes.indexes.some(index => index.name === name)) return;
		track('Screen', { name: 'drop_index_modal' });
		const isConfirmed = await showConfirmation({
			variant: 'danger',
			title: 'Drop Index',
			description: `Are you sure you want to drop index "${name}"?`,
			requiredInputText: name,
			buttonText: 'Drop',
			signal,
		}).catch(() => false); // taken back with the tab
		if (!isConfirmed) return;
		closeToast(dropFailureId);
		// Dispatched only after the confirmation, so a cancelled dialog leaves no pending change
		// behind.
		dispatch({ type: 'gannet-indexes/regular-indexes/index-change-started', change: { name, change: 'dropping' } });
		try {
			await dataService.dropIndex(namespace, name);
		} catch (error) {
			openToast(dropFailureId, {
				variant: 'important',
				title: `Failed to drop index "${name}"`,
				description: (error as Error).message,
			});
			await dispatch(fetchChangedIndexes(name)); // it may be gone all the same
			return;
		}
		track('Index Dropped', { skyloft_search: false });
		openToast('drop-index-success', { variant: 'success', title: `Index "${name}" dropped`, timeout: 3000 });
		await dispatch(fetchChangedIndexes(name));
	};

/**
 * Functions of a node, not of a string, so that the name can be set in bold within the sentence.
 */
const descriptions: { readonly [Action in 'hide' | 'unhide']: (name: ReactNode) => ReactNode } = {
	hide: name => (
		<>
			The index {name} will no longer be visible to the query planner and cannot be used to support a query. If the
			impact is negative, you can unhide this index.
		</>
	),
	unhide: name => (
		<>
			The index {name} will become visible to the query planner and can be used to support a query. If the impact is
			negative, you can hide this index.
		</>
	),
};

/** Says whether the server may use an index. */
export const changeVisibility =
	(name: string, action: 'hide' | 'unhide'): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, openToast, closeToast, signal }) => {
		// Unlike a drop, this can be undone, so the name needn't be typed.
		const isConfirmed = await showConfirmation({
			title: `${action === 'hide' ? 'Hiding' : 'Unhiding'} \`${name}\``,
			description: descriptions[action](<b>{name}</b>),
			signal,
		}).catch(() => false);
		if (!isConfirmed) return;
		// One id per direction: a new attempt to hide closes the notice "hide-index-error" but
		// leaves "unhide-index-error" open.
		const failureId = `${action}-index-error`;
		closeToast(failureId);
		// Serves both as the pending change in the list and as the verb in the failure message.
		const change = action === 'hide' ? 'hiding' : 'unhiding';
		dispatch({ type: 'gannet-indexes/regular-indexes/index-change-started', change: { name, change } });
		try {
			// Hiding "a_1" sends { name: 'a_1', hidden: true }, and unhiding sends the same with
			// false.
			const index = { name, hidden: action === 'hide' };
			await dataService.updateCollection(getState().namespace, { index });
		} catch (error) {
			openToast(failureId, {
				variant: 'warning',
				title: `Failed to ${action} the index`,
				description: `An error occurred while ${change} the index. ${(error as Error).message}`,
			});
		}
		// Reached after success and failure alike, as the catch block doesn't return. In dropIndex
		// it must, or a failed drop would be announced as done.
		await dispatch(fetchChangedIndexes(name));
	};
