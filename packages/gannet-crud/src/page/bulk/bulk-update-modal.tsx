/*
 * Draws the dialog in which one update is written for all the found documents, tried on a sample
 * of them, and then run or saved. Its state lives in the CRUD store: typed text goes out through
 * `updateBulkUpdatePreview`, and `bulkUpdate` gives back the text, a syntax or server error and
 * the preview. `locate` turns a syntax error into a mark in the editor. `BulkUpdatePreview` reads
 * the sample from the store by itself and takes just the count from the dialog. While either error
 * stands, the buttons for running and saving are disabled.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	css,
	cx,
	Description,
	DocumentIcon,
	ErrorBoundary,
	KeylineCard,
	Label,
	Link,
	lateLoaderStyle,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	onlyNewPresses,
	SpinLoader,
	spacing,
} from '@gannet/gannet-components/page';
import { PlacedNamespace } from '@gannet/gannet-connections/page';
import { CodemirrorMultilineEditor, type EditorAnnotation } from '@gannet/gannet-editor/page';
import { useFavoriteQueryStorageAccess } from '@gannet/my-queries-storage/page';
import { useId, useMemo } from 'react';
import { ChangeView } from '../change-view/change-view';
import { useCrudActions, useCrudState } from '../crud-context';
import { getUpdateTitle, hasUnsavedUpdate } from '../store/bulk';
import { InlineSaveQueryModal } from './inline-save-query-modal';
import { ReadonlyFilter, UnappliedTextNotice } from './readonly-filter';

/**
 * Used just with the preview, whose second column needs the room; without it the dialog keeps its
 * usual width.
 */
const wideStyle = css({ width: 'min(1200px, 100%)' });
/** The dialog is as high as it may be: by its content it would grow and shrink with each letter. */
const bodyStyle = css({
	height: 'min(640px, 100vh - 320px)',
	'@media (max-height: 480px)': { height: 'auto' },
});
/**
 * `minmax(0, 1fr)` lets the column become narrower than its content. With a plain `1fr` a long
 * line in the editor would push the grid wider than the dialog.
 */
const columnsStyle = css({
	paddingTop: spacing[400],
	display: 'grid',
	gap: spacing[600],
	gridTemplateColumns: 'minmax(0, 1fr)',
});
/**
 * Below 900px the preview falls under the editor, because the single column of `columnsStyle`
 * stays in force.
 */
const twoColumnsStyle = css({ '@media (min-width: 900px)': { gridTemplateColumns: 'repeat(2, minmax(0, 1fr))' } });
/**
 * `minWidth: 0` is for the same reason as the grid's `minmax(0, …)`: long content has to scroll
 * inside the column and not widen it.
 */
const columnStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[300], minWidth: 0 });
/** The mistake stays in sight below a long update. */
const mistakeStyle = css({ position: 'sticky', bottom: 0 });
const footerStartStyle = css({ marginRight: 'auto', marginLeft: spacing[600] });
const changesStyle = css({ display: 'grid', gap: spacing[200], gridTemplateColumns: 'minmax(0, 1fr)' });
const emptyStyle = css({ display: 'grid', justifyItems: 'center', gap: spacing[200], padding: spacing[600] });

/** Where the user writes an update for all documents that are found, and sees first what it would do. */
export function BulkUpdateModal({ namespace }: { namespace: string }) {
	const { closeBulkUpdateModal, updateBulkUpdatePreview, runBulkUpdate, saveUpdateQuery } = useCrudActions();
	const bulkUpdate = useCrudState(state => state.bulkUpdate);
	const { isOpen, updateText, syntaxError, serverError } = bulkUpdate;
	const filter = useCrudState(state => state.query.filter);
	const count = useCrudState(state => state.count);
	// Decides the width, the fixed height and the second column together. Where it is false,
	// `BulkUpdatePreview` isn't mounted at all.
	const isPreviewed = useCrudState(state => state.isUpdatePreviewSupported);
	const canSave = useFavoriteQueryStorageAccess() !== undefined;
	const editorId = useId();
	// Kept between renders, so that the editor gets a new list of marks when the syntax error
	// changes and not whenever the store redraws the dialog.
	const annotations = useMemo(() => locate(syntaxError), [syntaxError]);
	const title = getUpdateTitle(count);
	// Either error is enough to disable both running and saving. In the body the syntax error goes
	// first: a server error is shown when there is no syntax error.
	const hasError = Boolean(syntaxError ?? serverError);
	// On load the caret goes to the first empty line. In `{\n  $set: {\n\n  },\n}` the double line
	// break is at 11, so the caret is put at 12, between the two breaks. Without an empty line
	// `indexOf` gives -1 and the caret lands at 0, the start of the text.
	return (
		<Modal
			open={isOpen}
			setOpen={() => closeBulkUpdateModal()}
			isEdited={hasUnsavedUpdate(bulkUpdate)}
			initialFocus=".cm-content"
			contentClassName={cx(isPreviewed && wideStyle)}
			data-testid="bulk-update-dialog"
		>
			<ModalHeader title={title} subtitle={<PlacedNamespace namespace={namespace} />} />
			<ModalBody className={cx(isPreviewed && bodyStyle)}>
				<div className={cx(columnsStyle, isPreviewed && twoColumnsStyle)}>
					<div className={columnStyle}>
						<ReadonlyFilter filter={filter} />
						<UnappliedTextNotice />
						<div>
							<Label id={editorId} htmlFor={editorId}>
								Update
							</Label>
							<Description>
								<Link href={makerPage(updateSyntaxPage)} target="_blank">
									Learn more about Update syntax
								</Link>
							</Description>
						</div>
						<CodemirrorMultilineEditor
							aria-labelledby={editorId}
							data-testid="bulk-update-update"
							text={updateText}
							// A new update has an empty line for its first change.
							onLoad={editor => editor.dispatch({ selection: { anchor: updateText.indexOf('\n\n') + 1 } })}
							onChangeText={text => void updateBulkUpdatePreview(text)}
							annotations={annotations}
							minLines={12}
						/>
						{syntaxError && (
							<Banner variant="warning" className={mistakeStyle} data-testid="bulk-update-syntax-error">
								{syntaxError.message}
							</Banner>
						)}
						{!syntaxError && serverError && (
							<Banner variant="danger" className={mistakeStyle} data-testid="bulk-update-server-error">
								{serverError.message}
							</Banner>
						)}
					</div>
					{isPreviewed && <BulkUpdatePreview count={count} />}
				</div>
			</ModalBody>
			<ModalFooter>
				<ModalFooterButton
					variant="primary"
					disabled={hasError}
					data-testid="update-button"
					onClick={() => void runBulkUpdate()}
					{...onlyNewPresses}
				>
					{title}
				</ModalFooterButton>
				<ModalFooterButton data-testid="cancel-button" onClick={() => closeBulkUpdateModal()}>
					Cancel
				</ModalFooterButton>
				{canSave && (
					<div className={footerStartStyle}>
						<InlineSaveQueryModal disabled={hasError} onSave={name => void saveUpdateQuery(name)} />
					</div>
				)}
			</ModalFooter>
		</Modal>
	);
}

const updateSyntaxPage = '/docs/manual/reference/method/db.collection.updateMany/#std-label-update-many-update';

/** Marks the place of a mistake, where it is known. */
function locate(error: (Error & { loc?: { index?: number } }) | undefined): EditorAnnotation[] {
	// Compared with `undefined` below and not tested for truth, since 0 is a real place: a mistake
	// in the very first letter.
	const from = error?.loc?.index;
	// The mark is a point, not a range: index 14 gives `from: 14, to: 14`. An error without a
	// place gives an empty list, and the banner under the editor still tells its message.
	return error && from !== undefined ? [{ from, to: from, severity: 'error', message: error.message }] : [];
}

/**
 * `count` may be `null`, which is not the same as 0: "No results" stands for exactly 0, while
 * `null` still shows the changes there are.
 */
function BulkUpdatePreview({ count }: { count: number | null }) {
	const { changes, untried } = useCrudState(state => state.bulkUpdate.preview);
	const isTrying = useCrudState(state => state.bulkUpdate.isTrying);
	// `untried` is a notice and not an error: it leaves the update button enabled. Its value
	// `'timeout'` has a text of its own, and whatever else it holds gets the one about the server.
	// The error boundary keeps a change that can't be drawn from taking the whole dialog down, and
	// gets `changes` as its subject.
	return (
		<section className={columnStyle} aria-label="Preview" aria-busy={isTrying} data-testid="bulk-update-preview">
			<div>
				<b>Preview</b>{' '}
				{isTrying && (
					<span className={lateLoaderStyle}>
						<SpinLoader />
					</span>
				)}
				<Description>
					(sample of {changes.length} document{changes.length === 1 ? '' : 's'})
				</Description>
			</div>
			{untried && (
				<Banner variant="info">
					{untried === 'timeout'
						? 'Trying the update on a few documents took too long.'
						: 'The server can’t try the update on a few documents.'}{' '}
					It can run all the same.
				</Banner>
			)}
			{count === 0 ? (
				<div className={emptyStyle}>
					<DocumentIcon />
					<b>No results</b>
					Try modifying your query to get results.
				</div>
			) : (
				<ErrorBoundary displayName="The preview" subject={changes}>
					<div className={changesStyle}>
						{changes.map(({ before, after }, index) => (
							<KeylineCard key={index} data-testid="bulk-update-preview-document">
								<ChangeView name={`Change ${index + 1}`} before={before} after={after} />
							</KeylineCard>
						))}
					</div>
				</ErrorBoundary>
			)}
		</section>
	);
}
