/*
 * Shows the rename dialog from the `editItem` slice and sends typing, submitting and cancelling
 * back as actions, with no state of its own. When `renameItem` fails, the dialog stays open with
 * the reason, so the user can try again.
 */
import { Banner, css, FormModal, spacing, TextInput } from '@gannet/gannet-components/page';
import { renameItem } from '../state/edit-item';
import { myQueriesStore } from '../state/store';

const bodyStyle = css({ display: 'grid', gap: spacing[400] });

/** Takes the new name of a saved item. */
export function EditItemModal() {
	// There may be no item, hence the optional access below. Names are compared exactly: " Paid "
	// differs from "Paid" and can be submitted.
	const { isOpen, item, name, error } = myQueriesStore.useSelector(state => state.editItem);
	const dispatch = myQueriesStore.useDispatch();
	return (
		<FormModal
			open={isOpen}
			isEdited={name !== item?.name}
			title={`Rename ${item?.type}`}
			submitButtonText="Update"
			submitDisabled={name === '' || name === item?.name}
			onSubmit={() => dispatch(renameItem())}
			onCancel={() => dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/editItemCancelled' })}
		>
			<div className={bodyStyle}>
				<TextInput
					label="Name"
					autoFocus
					onFocus={event => event.currentTarget.select()} // the new name takes its place
					spellCheck={false}
					value={name}
					onChange={({ currentTarget }) =>
						dispatch({
							type: 'gannet-saved-aggregations-queries/edit-item/nameChanged',
							name: currentTarget.value,
						})
					}
				/>
				{error && <Banner variant="danger">{error}</Banner>}
			</div>
		</FormModal>
	);
}
