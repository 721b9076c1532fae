import type { Document } from '@gannet/document-model';
import { css, cx, fontFamilies, palette, spacing, textScales } from '@gannet/kit/page';
import { type RefObject, useEffect, useEffectEvent, useId, useRef } from 'react';
import { showErrorDetails } from '../confirmations/prompts';
import { onlyNewPresses } from '../interaction/only-new-presses';
import { useFocusOnChange } from '../interaction/use-focus-in-place';
import { useDarkMode } from '../theme/dark-mode';
import { Button } from '../wrappers/links';
import { type DocumentEditStatus, useDocumentEditStatus } from './use-document-edit-status';

const { black, blue, gray, green, red, yellow } = palette;

const messages: Partial<Record<DocumentEditStatus, string>> = {
	Modified: 'Document modified.',
	ContainsErrors: 'Update not permitted while document contains errors.',
	UpdateStart: 'Updating document…',
	UpdateBlocked:
		'Document was modified in the background or it no longer exists. Do you wish to continue and possibly overwrite new changes?',
	UpdateSuccess: 'Document updated.',
	Deleting: 'Document flagged for deletion.',
	DeleteStart: 'Removing document…',
	DeleteSuccess: 'Document deleted.',
};

const barStyle = css(textScales.body1, {
	fontFamily: fontFamilies.default,
	// The bar stays in sight below a long document, and below one at the window's edge.
	position: 'sticky',
	bottom: 0,
	zIndex: 1,
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	padding: `${spacing[200]}px ${spacing[200]}px ${spacing[200]}px ${spacing[400]}px`,
	borderBottomLeftRadius: 'inherit',
	borderBottomRightRadius: 'inherit',
});
const noteHeight = 36;
/** A success that goes by itself lies over the document's end: nothing below moves while the user aims at it. */
const passingStyle = css({ boxSizing: 'border-box', height: noteHeight, marginTop: -noteHeight });
const messageStyle = css({ flex: 1, minWidth: 0, overflow: 'auto' });
const buttonsStyle = css({ flex: 'none', display: 'flex', gap: spacing[200], marginLeft: 'auto' });

const colors = (backgroundColor: string, color?: string) => css({ backgroundColor, color });
const warning = { light: colors(yellow.light2, yellow.dark3), dark: colors(yellow.light2, yellow.dark3) };
const danger = { light: colors(red.light2, red.dark3), dark: colors(red.dark3, red.light2) };
const success = { light: colors(green.light2, green.dark3), dark: colors(green.light2, green.dark3) };
const looks: Record<DocumentEditStatus, { light: string; dark: string }> = {
	Initial: warning,
	Editing: { light: colors(gray.light2), dark: colors(black) },
	Modified: warning,
	ContainsErrors: danger,
	UpdateStart: { light: colors(blue.light2, blue.dark3), dark: colors(blue.light2, blue.dark3) },
	UpdateBlocked: danger,
	UpdateError: danger,
	UpdateSuccess: success,
	Deleting: danger,
	DeleteStart: danger,
	DeleteError: danger,
	DeleteSuccess: success,
};

interface DocumentEditActionsFooterProps {
	doc: Document;
	editing: boolean;
	deleting: boolean;
	/** The owner knows of changes that aren't in the document yet. */
	modified?: boolean;
	/** The owner holds a text that is no document. */
	containsErrors?: boolean;
	/** The document is always replaced as a whole. */
	alwaysForceUpdate?: boolean;
	/** Where the footer begins, such as "UpdateSuccess" for a document that was just saved. */
	initialStatus?: DocumentEditStatus;
	/** With `force` changes that others made are overwritten. */
	onUpdate: (force: boolean) => void;
	onDelete: () => void;
	onCancel?: () => void;
}

/** What the owner knows of the document's text matters while it is edited, not while it is saved or deleted. */
function statusToShow(
	status: DocumentEditStatus,
	{ modified, containsErrors }: Pick<DocumentEditActionsFooterProps, 'modified' | 'containsErrors'>,
): DocumentEditStatus {
	const isEdited = ['Initial', 'Editing', 'Modified', 'ContainsErrors'].includes(status);
	if (containsErrors && (isEdited || status === 'UpdateError' || status === 'UpdateBlocked')) return 'ContainsErrors';
	return modified && isEdited ? 'Modified' : status;
}

/** Calls back when the user presses Ctrl and Enter in the document, or on the card around it. */
function useUpdateKey(bar: RefObject<HTMLElement | null>, isShown: boolean, onPress: () => void) {
	const press = useEffectEvent((event: KeyboardEvent) => {
		if (event.key !== 'Enter' || event.isComposing || !(event.ctrlKey || event.metaKey)) return;
		event.preventDefault();
		event.stopPropagation();
		if (!event.repeat) onPress();
	});
	useEffect(() => {
		const { current } = bar;
		const card = isShown ? (current?.closest<HTMLElement>('[role=group]') ?? current?.parentElement) : undefined;
		// The key is heard before editors get it, in which it begins a line.
		card?.addEventListener('keydown', press, true);
		return () => card?.removeEventListener('keydown', press, true);
	}, [bar, isShown]);
}

/** Tells how the editing or deletion of a document goes, and offers what can be done next. */
export function DocumentEditActionsFooter({
	doc,
	editing,
	deleting,
	modified = false,
	containsErrors = false,
	alwaysForceUpdate = false,
	initialStatus,
	onUpdate,
	onDelete,
	onCancel,
}: DocumentEditActionsFooterProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const edit = useDocumentEditStatus(doc, editing, deleting, initialStatus);
	const status = statusToShow(edit.status, { modified, containsErrors });
	const isRunning = status === 'UpdateStart' || status === 'DeleteStart';
	const isDeletion = status === 'Deleting' || status.startsWith('Delete');
	const force = alwaysForceUpdate || status === 'UpdateBlocked';
	const messageId = useId();
	const bar = useRef<HTMLDivElement>(null);
	// The key doesn't overwrite what others have written: that takes the button, which says so.
	useUpdateKey(bar, editing, () => {
		if (status === 'Modified' || status === 'UpdateError') onUpdate(force);
	});
	useFocusOnChange(isDeletion, () => isDeletion && bar.current?.querySelector('button')?.focus(), false);
	if (status === 'Initial') return null;

	const error = status === edit.status ? edit.error : undefined;
	const cancel = () => {
		// A deletion that the user takes back costs no edits.
		if (!(isDeletion && doc.editing)) doc.cancel();
		onCancel?.();
		edit.updateStatus('Initial');
	};
	return (
		<div
			ref={bar}
			data-testid="document-footer"
			data-status={status}
			className={cx(barStyle, status === 'UpdateSuccess' && passingStyle, looks[status][theme])}
		>
			<div id={messageId} role="status" data-testid="document-footer-message" className={messageStyle}>
				{error?.message ?? messages[status]}
			</div>
			{!status.endsWith('Success') && (
				<div className={buttonsStyle} {...onlyNewPresses}>
					{error?.details !== undefined && (
						<Button
							size="xsmall"
							data-testid="edit-actions-footer-error-details-button"
							onClick={() => showErrorDetails({ details: error.details, closeAction: 'close' })}
						>
							VIEW ERROR DETAILS
						</Button>
					)}
					<Button
						size="xsmall"
						aria-describedby={isDeletion ? messageId : undefined}
						data-testid="cancel-button"
						disabled={isRunning}
						onClick={cancel}
					>
						Cancel
					</Button>
					{isDeletion ? (
						<Button size="xsmall" variant="danger" data-testid="delete-button" disabled={isRunning} onClick={onDelete}>
							Delete
						</Button>
					) : (
						<Button
							size="xsmall"
							variant="primary"
							data-testid="update-button"
							disabled={isRunning || status === 'Editing' || status === 'ContainsErrors'}
							onClick={() => onUpdate(force)}
						>
							{force ? 'Replace' : 'Update'}
						</Button>
					)}
				</div>
			)}
		</div>
	);
}
