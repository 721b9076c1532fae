/*
 * Shows the stage that the store's focus mode names in a full-screen dialog, with its editor
 * between input and output, or alone when previews are off. The dialog has no open state of its
 * own: it is open as long as the id finds a stage among the cards. Going to another stage changes
 * that id, and the editor, keyed by it, is mounted afresh. Edits are dispatched to the store, so
 * closing has nothing to save or discard.
 */
import { css, cx, HorizontalRule, Link, Modal, rafraf, spacing } from '@gannet/gannet-components/page';
import { type EditorHandle, goOnInEditor } from '@gannet/gannet-editor/page';
import { useCallback, useEffect, useMemo, useRef } from 'react';
import { getStageDocsLink, stagesDocsLink } from '../../pipeline/stage-docs';
import { isStageItem, type StageItem } from '../../state/cards';
import { addStageInFocus, closeFocusMode } from '../../state/focus-mode';
import { changeStageOperator } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { ResizableColumn } from '../resizable-column';
import { StageEditor } from '../stages/stage-editor';
import { StageOperatorSelect } from '../stages/stage-operator-select';
import { StageInput, StageOutput } from './focus-panes';
import { FocusToolbar } from './focus-toolbar';

const { useDispatch, useSelector } = aggregationsStore;

const dialogStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	boxSizing: 'border-box',
	height: '100%',
	padding: spacing[400],
});
const bodyStyle = css({ position: 'relative', flex: 1, display: 'flex', minHeight: 0 });
const paneStyle = css({
	boxSizing: 'border-box',
	height: '100%',
	padding: `${spacing[100]}px ${spacing[300]}px`,
	overflowY: 'auto',
});
const lastPaneStyle = css({ flex: 1, minWidth: 0, padding: `${spacing[100]}px ${spacing[300]}px`, overflowY: 'auto' });
// In a small window, or a large type, the editor has all the room to itself.
const whenSmall = '@media (width < 900px)';
/**
 * This only hides the panes: they stay mounted and come back when the window grows.
 */
const previewStyle = css({ [whenSmall]: { display: 'none' } });
/**
 * Widths set elsewhere, even inline ones, yield to the important rules here. The slider goes too,
 * as there is no neighbour left to share the room with.
 */
const editorColumnStyle = css({
	[whenSmall]: { width: '100% !important', maxWidth: 'none !important', '& > [role=slider]': { display: 'none' } },
});
const editorStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[200], height: '100%' });
const operatorStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[300] });
const textStyle = css({ flex: 1, minHeight: 0 });

/** One stage in a dialog as large as the window, between what it gets and what it gives. */
export function FocusMode() {
	const dispatch = useDispatch();
	// Without a match this is undefined, which closes the dialog. So it also closes if the stage
	// in focus is removed from the cards.
	const card = useSelector(({ cards, focusMode }) => cards.find(({ id }) => id === focusMode.id));
	// The two layouts hold the editor at different places in the tree, so switching previews on or
	// off mounts it anew despite its key, and the focus is set again.
	const autoPreview = useSelector(state => state.options.autoPreview);
	return (
		<Modal
			fullScreen
			open={isStageItem(card)}
			setOpen={() => dispatch(closeFocusMode())}
			isEdited={false} // the stage stays in the pipeline
			aria-label="Stage in focus mode"
			data-testid="focus-mode"
		>
			{isStageItem(card) && (
				<div className={dialogStyle}>
					<FocusToolbar card={card} />
					<HorizontalRule />
					<div className={bodyStyle}>
						{autoPreview ? (
							<>
								<ResizableColumn
									initialWidth="25%"
									minWidth="15%"
									maxWidth="40%"
									title="Width of the input"
									className={previewStyle}
								>
									<div className={paneStyle}>
										<StageInput card={card} />
									</div>
								</ResizableColumn>
								<ResizableColumn
									initialWidth="50%"
									minWidth="20%"
									maxWidth="70%"
									title="Width of the editor"
									className={editorColumnStyle}
								>
									<div className={paneStyle}>
										<FocusedEditor key={card.id} card={card} />
									</div>
								</ResizableColumn>
								<div className={cx(lastPaneStyle, previewStyle)}>
									<StageOutput card={card} />
								</div>
							</>
						) : (
							<div className={lastPaneStyle}>
								<FocusedEditor key={card.id} card={card} />
							</div>
						)}
					</div>
				</div>
			)}
		</Modal>
	);
}

function FocusedEditor({ card }: { card: StageItem }) {
	const dispatch = useDispatch();
	const editor = useRef<EditorHandle>(null);
	const { id, stageOperator, disabled } = card;
	const container = useRef<HTMLDivElement>(null);
	// The effect below has no dependencies and so keeps the value from mounting: choosing an
	// operator later doesn't set off another move of the focus. For another stage the key brings a
	// new mount, and with it a new decision.
	const isNew = !stageOperator;
	// The focus goes into the stage's text, and of a new stage to its operator.
	useEffect(
		() =>
			rafraf(() => {
				const first = isNew ? '[role=combobox] input' : '.cm-content';
				container.current?.querySelector<HTMLElement>(first)?.focus();
			}),
		[],
	);
	// The dispatch comes first, and its result goes to the editor helper together with the handle,
	// so that work can continue in the text after a new operator is chosen.
	const changeOperator = useCallback(
		(operator: string) => goOnInEditor(editor, dispatch(changeStageOperator(id, operator))),
		[dispatch, id],
	);
	// Memoized so that the editor gets the same array at each render. Returning true tells it that
	// the key is dealt with, which keeps its other bindings for that key from running.
	const commands = useMemo(() => {
		const run = () => {
			dispatch(addStageInFocus('before'));
			return true;
		};
		// The key is taken from the editor, which elsewhere lays out its text with it.
		return [{ key: 'Mod-Shift-b', run }];
	}, [dispatch]);
	return (
		<div ref={container} className={editorStyle}>
			<div className={operatorStyle}>
				<StageOperatorSelect value={stageOperator} disabled={disabled} onChange={changeOperator} />
				<Link href={stageOperator ? getStageDocsLink(stageOperator) : stagesDocsLink} target="_blank">
					Open docs
				</Link>
			</div>
			<div className={textStyle}>
				<StageEditor ref={editor} card={card} elementId="focus-mode-stage-editor" commands={commands} />
			</div>
		</div>
	);
}
