import { css, cx, KeylineCard, palette, spacing, useIsNear } from '@gannet/gannet-components/page';
import { type EditorHandle, goOnInEditor } from '@gannet/gannet-editor/page';
import { useCallback, useRef } from 'react';
import type { ListPosition, StageItem } from '../../state/cards';
import { aggregationsStore } from '../../state/store';
import { ResizableColumn } from '../resizable-column';
import { useRunKey } from '../use-run-key';
import type { Sortable } from './dragging';
import { StageEditor } from './stage-editor';
import { StagePreview } from './stage-preview';
import { StageToolbar } from './stage-toolbar';

const { red, yellow } = palette;

const warningStyle = css({ borderColor: yellow.base });
const errorStyle = css({ borderColor: red.base });
/** As high as a row of documents, so that nothing moves when they appear. */
const bodyStyle = css({
	position: 'relative',
	display: 'flex',
	minHeight: 232,
	borderRadius: '0 0 8px 8px',
	overflow: 'hidden',
});
/** A narrow card takes the room that the preview needs from the editor. */
const wideStyle = css({ flex: 1, minWidth: 108 });
const editorColumnStyle = css({ flexShrink: 1, paddingRight: spacing[100] });
const disabledStyle = css({ opacity: 0.6 });

interface StageCardProps {
	card: StageItem;
	position: ListPosition;
	sortable: Sortable;
}

/** One stage. It is moved by its toolbar. */
export function StageCard({ card, position, sortable }: StageCardProps) {
	const hasSyntaxError = card.syntaxError !== null && card.stageOperator !== '' && card.value !== '';
	const autoPreview = aggregationsStore.useSelector(state => state.options.autoPreview);
	const editorId = `aggregations-stage-editor-${position}`;
	const editor = useRef<EditorHandle>(null);
	const commands = useRunKey();
	const startEditing = useCallback((template?: string) => goOnInEditor(editor, template), []);
	// Previews are drawn near the window only: a long pipeline has a thousand documents. Editors stay: they know what
	// can be undone.
	const [body, isNear] = useIsNear<HTMLDivElement>();
	const hasBeenNear = useRef(false);
	// A new stage has its editor at once: whoever has added it may type faster than it scrolls into view.
	hasBeenNear.current ||= isNear || card.empty;
	return (
		<KeylineCard
			className={cx(hasSyntaxError && warningStyle, card.serverError && errorStyle)}
			data-testid="stage-card"
		>
			<StageToolbar card={card} position={position} sortable={sortable} onOperatorChange={startEditing} />
			{!card.collapsed && (
				<div ref={body} className={cx(bodyStyle, card.disabled && disabledStyle)}>
					{!hasBeenNear.current ? null : autoPreview ? (
						<>
							<ResizableColumn
								initialWidth={388}
								minWidth={200}
								maxWidth="92%"
								title="Width of the editor"
								className={editorColumnStyle}
							>
								<StageEditor ref={editor} card={card} elementId={editorId} commands={commands} />
							</ResizableColumn>
							<div className={wideStyle}>{isNear && <StagePreview card={card} />}</div>
						</>
					) : (
						<div className={wideStyle}>
							<StageEditor ref={editor} card={card} elementId={editorId} commands={commands} />
						</div>
					)}
				</div>
			)}
		</KeylineCard>
	);
}
