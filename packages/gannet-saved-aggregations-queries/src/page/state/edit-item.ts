/*
 * Keeps the state of the rename dialog and carries out the renaming. A click on an item fills the
 * state, typing changes the name in it, and `renameItem` stores that name, then closes the dialog
 * and reloads the list. A failure leaves the dialog open with the reason.
 */
import { fetchItems, type SavedItem, updateItem } from './saved-items';
import type { MyQueriesAction, MyQueriesThunk } from './store';

/** The dialog that renames an item. It keeps showing the item while it closes. */
export interface EditItemState {
	isOpen: boolean;
	item: SavedItem | null;
	/** The new name, as far as it is typed. */
	name: string;
	/** Why the last attempt failed. */
	error: string | null;
}

export type EditItemAction =
	| { type: 'gannet-saved-aggregations-queries/edit-item/editItemClicked'; item: SavedItem }
	| { type: 'gannet-saved-aggregations-queries/edit-item/nameChanged'; name: string }
	| { type: 'gannet-saved-aggregations-queries/edit-item/editItemCancelled' }
	| { type: 'gannet-saved-aggregations-queries/edit-item/editItemFailed'; error: string }
	| { type: 'gannet-saved-aggregations-queries/edit-item/editItemUpdated' };

export const initialEditItem: EditItemState = { isOpen: false, item: null, name: '', error: null };

export function reduceEditItem(state: EditItemState, action: MyQueriesAction): EditItemState {
	switch (action.type) {
		case 'gannet-saved-aggregations-queries/edit-item/editItemClicked':
			// Replaces the whole state, so neither a name nor an error of an earlier dialog is
			// left over.
			return { isOpen: true, item: action.item, name: action.item.name, error: null };
		case 'gannet-saved-aggregations-queries/edit-item/nameChanged':
			return { ...state, name: action.name };
		case 'gannet-saved-aggregations-queries/edit-item/editItemFailed':
			return { ...state, error: action.error };
		case 'gannet-saved-aggregations-queries/edit-item/editItemCancelled':
		case 'gannet-saved-aggregations-queries/edit-item/editItemUpdated':
			// Only `isOpen` changes; clearing the item here would empty the dialog while it is
			// still closing.
			return { ...state, isOpen: false };
		default:
			return state;
	}
}

export const renameItem = (): MyQueriesThunk<Promise<void>> => async (dispatch, getState) => {
	const { item, name } = getState().editItem;
	if (!item) return;
	// `updateItem` hands back the reason of a failure instead of throwing it.
	const error = await dispatch(updateItem(item, 'name', name));
	if (error) {
		dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/editItemFailed', error });
		return;
	}
	dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/editItemUpdated' });
	// Comes after the closing, so the dialog doesn't wait for the list.
	await dispatch(fetchItems());
};
