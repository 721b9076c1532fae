/*
 * Draws the dialog in which a view gets its name, wholly from the state of createViewStore.
 * Typing, submitting and cancelling go back to that store as actions or as the createView thunk,
 * so the component keeps nothing itself. The dialog is open as long as a request is there, which
 * is why closing it means setting the request to null.
 */
import { Banner, css, FormModal, SpinLoader, spacing, TextInput } from '@gannet/gannet-components/page';
import { createView, createViewStore } from './store';

const bodyStyle = css({ display: 'grid', gap: spacing[400] });
const progressStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });

export function CreateViewModal() {
	const dispatch = createViewStore.useDispatch();
	const request = createViewStore.useSelector(state => state.request);
	const name = createViewStore.useSelector(state => state.name);
	const isRunning = createViewStore.useSelector(state => state.isRunning);
	const error = createViewStore.useSelector(state => state.error);
	// A request with duplicateOf gets the title for duplicates; one with a source, and the closed
	// dialog, get the other.
	return (
		<FormModal
			open={request !== null}
			isEdited={name !== ''}
			title={request && 'duplicateOf' in request.view ? 'Duplicate View' : 'Create a View'}
			submitButtonText="Create"
			submitDisabled={isRunning}
			onSubmit={() => void dispatch(createView())}
			onCancel={() => dispatch({ type: 'aggregations/create-view/Close' })}
			data-testid="create-view-modal"
		>
			<div className={bodyStyle}>
				<TextInput
					label="Name"
					name="name"
					value={name}
					onChange={({ currentTarget }) =>
						dispatch({ type: 'aggregations/create-view/name/ChangeName', name: currentTarget.value })
					}
				/>
				{error && <Banner variant="danger">{error.message}</Banner>}
				{isRunning && (
					<div className={progressStyle}>
						<SpinLoader /> Creating view…
					</div>
				)}
			</div>
		</FormModal>
	);
}
