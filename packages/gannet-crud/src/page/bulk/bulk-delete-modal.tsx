/*
 * Asks for confirmation before a bulk delete, showing the filter, the number of documents and a
 * sample of them. All of it is read from the crud store, and the buttons only call the store's
 * actions, so the dialog keeps no state of its own and is open just while the bulk delete's status
 * is "open". Focus starts on the cancel button, so that pressing Enter right away doesn't delete
 * anything.
 */
import { Button, css, FormModal, Icon, KeylineCard, spacing } from '@gannet/gannet-components/page';
import { PlacedNamespace } from '@gannet/gannet-connections/page';
import { ReadonlyDocument } from '../cards/readonly-document';
import { useCrudActions, useCrudState } from '../crud-context';
import { getAffected } from '../store/crud-state';
import { ReadonlyFilter, UnappliedTextNotice } from './readonly-filter';

/**
 * The minimum of 0 lets the column get narrower than its content; with a plain 1fr a long unbroken
 * value could stretch it beyond the dialog.
 */
const bodyStyle = css({
	paddingTop: spacing[400],
	display: 'grid',
	gridTemplateColumns: 'minmax(0, 1fr)',
	gap: spacing[400],
});
/**
 * The filter, as the first child, takes the width that the export button leaves, and may shrink
 * below its own content.
 */
const queryStyle = css({
	display: 'flex',
	alignItems: 'flex-end',
	gap: spacing[200],
	'& > :first-child': { flex: 1, minWidth: 0 },
});
/**
 * The sample scrolls within its own height, which keeps the rest of the dialog in view.
 */
const samplesStyle = css({ display: 'grid', gap: spacing[200], maxHeight: 340, overflow: 'auto' });

/** Shows which documents go before they are all deleted at once. */
export function BulkDeleteModal({ namespace }: { namespace: string }) {
	const { closeBulkDeleteDialog, runBulkDelete, openDeleteQueryExportToLanguageDialog } = useCrudActions();
	const { status, previews } = useCrudState(state => state.bulkDelete);
	// Counts all that the delete would hit, whereas `previews` holds just a sample, so the two
	// numbers may differ.
	const affected = useCrudState(getAffected);
	const { filter } = useCrudState(state => state.query);
	// Serves as heading and as the label of the submit button: 1 gives "Delete 1 document", 0
	// gives "Delete 0 documents".
	const title = `Delete ${affected ?? ''} document${affected === 1 ? '' : 's'}`;
	return (
		<FormModal
			open={status === 'open'}
			isEdited={false}
			title={title}
			subtitle={<PlacedNamespace namespace={namespace} />}
			variant="danger"
			submitButtonText={title}
			onSubmit={() => void runBulkDelete()}
			onCancel={closeBulkDeleteDialog}
			initialFocus="[data-testid=cancel-button]"
			data-testid="bulk-delete-modal"
		>
			<div className={bodyStyle}>
				<div className={queryStyle}>
					<ReadonlyFilter filter={filter} />
					<Button
						size="small"
						leftGlyph={<Icon glyph="Code" />}
						data-testid="export-button"
						onClick={openDeleteQueryExportToLanguageDialog}
					>
						Export
					</Button>
				</div>
				<UnappliedTextNotice />
				<b>
					Preview (sample of {previews.length} document{previews.length === 1 ? '' : 's'})
				</b>
				{/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by the keyboard */}
				<section className={samplesStyle} aria-label="Preview" tabIndex={0}>
					{previews.map(document => (
						<KeylineCard key={document.uuid}>
							<ReadonlyDocument doc={document} />
						</KeylineCard>
					))}
				</section>
			</div>
		</FormModal>
	);
}
