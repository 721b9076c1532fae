import { Banner, css, FormModal, spacing, TextInput } from '@gannet/gannet-components/page';
import { useLayoutEffect, useState } from 'react';
import { renameItem } from '../state/edit-item';
import { myQueriesStore } from '../state/store';

const bodyStyle = css({ display: 'grid', gap: spacing[400] });

/** Takes the new name of a saved item. */
export function EditItemModal() {
	const { isOpen, item, error } = myQueriesStore.useSelector(state => state.editItem);
	const dispatch = myQueriesStore.useDispatch();
	const [name, setName] = useState('');
	useLayoutEffect(() => {
		if (isOpen && item) setName(item.name);
	}, [isOpen, item]);
	return (
		<FormModal
			open={isOpen}
			isEdited={name !== item?.name}
			title={`Rename ${item?.type}`}
			submitButtonText="Update"
			submitDisabled={name === '' || name === item?.name}
			onSubmit={() => dispatch(renameItem(name))}
			onCancel={() => dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/editItemCancelled' })}
		>
			<div className={bodyStyle}>
				<TextInput
					label="Name"
					autoFocus
					onFocus={event => event.currentTarget.select()} // the new name takes its place
					spellCheck={false}
					value={name}
					onChange={({ currentTarget }) => setName(currentTarget.value)}
				/>
				{error && <Banner variant="danger">{error}</Banner>}
			</div>
		</FormModal>
	);
}
