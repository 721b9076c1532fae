/*
 * Shows the rename dialog in two steps, first a field for the name and then a confirmation, as the
 * store's state dictates. The component holds no state itself: typing, proceeding and closing are
 * dispatched as actions, and the confirmed submit runs the thunk that renames. A refusal by the
 * server leads back to the first step, where its message appears below the field.
 */
import { Banner, Body, css, FormModal, SpinLoader, spacing, TextInput } from '@gannet/gannet-components/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { type RenameRequest, renameCollection, renameCollectionStore } from './store';

/**
 * Shared by both steps. The outline is off because the confirmation's container takes the focus by
 * script and is no control.
 */
const bodyStyle = css({ display: 'grid', gap: spacing[400], outline: 'none' });
const progressStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });

/**
 * Used both for the check against the known names and for the server's own refusal, so that the
 * two read alike.
 */
const nameConflict = 'This collection name already exists in this database.';

/** Takes the new name of a collection, and asks once more before it counts. */
export function RenameCollectionModal() {
	const isVisible = renameCollectionStore.useSelector(state => state.isVisible);
	const isConfirming = renameCollectionStore.useSelector(state => state.isConfirming);
	const request = renameCollectionStore.useSelector(state => state.request);
	const newName = renameCollectionStore.useSelector(state => state.newName);
	const isRunning = renameCollectionStore.useSelector(state => state.isRunning);
	const error = renameCollectionStore.useSelector(state => state.error);
	const dispatch = renameCollectionStore.useDispatch();
	// Depends on visibility alone, so moving on to the confirmation doesn't count as another
	// screen.
	useTrackOnChange(
		track => {
			if (isVisible) track('Screen', { name: 'rename_collection_modal' });
		},
		[isVisible],
	);

	// Only hides the dialog. A rename that is already running goes on.
	const close = () => dispatch({ type: 'database-collections/rename-collection/CLOSE' });
	const isEdited = newName !== request.initialCollectionName;
	// Both steps return a `FormModal` in the same place, so React keeps one dialog and exchanges
	// its content.
	if (isConfirming) {
		return (
			<FormModal
				open={isVisible}
				isEdited={isEdited}
				title="Confirm rename collection"
				submitButtonText="Yes, rename collection"
				submitDisabled={isRunning}
				onSubmit={() => dispatch(renameCollection())}
				onCancel={close}
				data-testid="rename-collection-modal"
			>
				<Confirmation request={request} newName={newName} isRunning={isRunning} />
			</FormModal>
		);
	}

	// An exact comparison that respects case: with "orders" taken, "Orders" passes here and is
	// left to the server to judge.
	const isTaken = request.takenNames.includes(newName);
	// The server can know of a collection that the list lacked when the dialog opened. Its wording
	// for that is replaced, and other messages are shown unchanged.
	const refusal = error && (/target namespace exists/i.test(error.message) ? nameConflict : error.message);
	// The server's refusal comes first. It goes away with the next keystroke, as a changed name
	// clears the error in the store.
	const complaint = refusal ?? (isTaken ? nameConflict : undefined);
	return (
		<FormModal
			open={isVisible}
			isEdited={isEdited}
			title="Rename collection"
			submitButtonText="Proceed to Rename"
			submitDisabled={newName === '' || !isEdited || isTaken}
			onSubmit={() => dispatch({ type: 'databases-collections/rename-collection/CONFIRMATION_REQUIRED' })}
			onCancel={close}
			data-testid="rename-collection-modal"
		>
			<div className={bodyStyle}>
				<TextInput
					label="New collection name"
					name="collection-name"
					autoFocus
					onFocus={event => event.currentTarget.select()} // the new name takes its place
					spellCheck={false}
					value={newName}
					onChange={({ currentTarget }) =>
						dispatch({
							type: 'databases-collections/rename-collection/CHANGE_NAME',
							newName: currentTarget.value,
						})
					}
				/>
				{complaint && <Banner variant="danger">{complaint}</Banner>}
			</div>
		</FormModal>
	);
}

interface ConfirmationProps {
	request: RenameRequest;
	newName: string;
	/**
	 * Adds the progress line; the submit button is disabled by the dialog around this.
	 */
	isRunning: boolean;
}

/**
 * The ref is a new function on each render, so React calls it again every time, first with null
 * for the old one, hence the `?.`. The focus therefore also returns here when `isRunning` changes.
 * The negative `tabIndex` makes a plain `div` focusable without adding it to the tab order.
 */
function Confirmation({ request, newName, isRunning }: ConfirmationProps) {
	return (
		// The focus comes here, as the field that had it has gone.
		<div ref={element => element?.focus()} tabIndex={-1} className={bodyStyle}>
			<Body>{`Are you sure you want to rename "${request.initialCollectionName}" to "${newName}"?`}</Body>
			<Banner variant="warning">
				Queries and filters that you have typed and not saved will be lost. Tabs with other unsaved changes stay open,
				but nothing can be saved from there any more.
				{request.areSavedQueriesAndAggregationsImpacted && (
					<p>
						<b>
							Additionally, any saved queries or aggregations targeting this collection will need to be remapped to the
							new namespace.
						</b>
					</p>
				)}
			</Banner>
			{isRunning && (
				<div role="status" className={progressStyle}>
					<SpinLoader /> Renaming Collection…
				</div>
			)}
		</div>
	);
}
