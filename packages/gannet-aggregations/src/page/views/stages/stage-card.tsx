import { useSortable } from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { css, cx, KeylineCard, palette, rafraf, spacing } from '@gannet/gannet-components/page';
import type { EditorHandle } from '@gannet/gannet-editor/page';
import { memo, useCallback, useRef } from 'react';
import { isStageItem, type ListPosition, type StageItem } from '../../state/cards';
import { aggregationsStore } from '../../state/store';
import { ResizableColumn } from '../resizable-column';
import { useIsNear } from '../use-is-near';
import { StageEditor } from './stage-editor';
import { StagePreview } from './stage-preview';
import { StageToolbar } from './stage-toolbar';

const { red, yellow } = palette;

const itemStyle = css({ position: 'relative' });
const draggedStyle = css({ zIndex: 1 });
const warningStyle = css({ borderColor: yellow.base });
const errorStyle = css({ borderColor: red.base });
/** As high as a row of documents, so that nothing moves when they appear. */
const bodyStyle = css({ position: 'relative', display: 'flex', minHeight: 232 });
const wideStyle = css({ flex: 1, minWidth: 0 });
const editorColumnStyle = css({ paddingRight: spacing[100] });
const disabledStyle = css({ opacity: 0.6 });

interface StageCardProps {
	card: StageItem;
	position: ListPosition;
}

/** One stage. It is moved by its toolbar. The list isn't drawn again when a stage changes, only the stage is. */
export const StageCard = memo(function StageCard({ id, position }: { id: number; position: ListPosition }) {
	const card = aggregationsStore.useSelector(state => state.cards.find(card => card.id === id));
	const sortable = useSortable({ id });
	const { setNodeRef, transform, transition, isDragging } = sortable;
	if (!isStageItem(card)) return null;
	const hasSyntaxError = card.syntaxError !== null && card.stageOperator !== '' && card.value !== '';
	return (
		<li
			ref={setNodeRef}
			className={cx(itemStyle, isDragging && draggedStyle)}
			style={{ transform: CSS.Translate.toString(transform), transition }}
			data-card-id={id}
			data-testid="stage-card"
		>
			<KeylineCard className={cx(hasSyntaxError && warningStyle, card.serverError && errorStyle)}>
				<StageContent card={card} position={position} sortable={sortable} />
			</KeylineCard>
		</li>
	);
});

function StageContent({ card, position, sortable }: StageCardProps & { sortable: ReturnType<typeof useSortable> }) {
	const autoPreview = aggregationsStore.useSelector(state => state.options.autoPreview);
	const editor = useRef<EditorHandle>(null);
	const startEditing = useCallback((template?: string) => {
		rafraf(() => {
			editor.current?.focus();
			if (template) editor.current?.applySnippet(template);
		});
	}, []);
	// A long pipeline would draw a thousand documents that nobody sees. Editors stay: they know what can be undone.
	const [body, isNear] = useIsNear<HTMLDivElement>();
	const hasBeenNear = useRef(false);
	hasBeenNear.current ||= isNear;
	return (
		<>
			<StageToolbar card={card} position={position} sortable={sortable} onOperatorChange={startEditing} />
			{!card.collapsed && (
				<div ref={body} className={cx(bodyStyle, card.disabled && disabledStyle)}>
					{!hasBeenNear.current ? null : autoPreview ? (
						<>
							<ResizableColumn
								initialWidth={388}
								minWidth={260}
								maxWidth="92%"
								title="Width of the editor"
								className={editorColumnStyle}
							>
								<StageEditor ref={editor} card={card} position={position} />
							</ResizableColumn>
							<div className={wideStyle}>{isNear && <StagePreview card={card} />}</div>
						</>
					) : (
						<div className={wideStyle}>
							<StageEditor ref={editor} card={card} position={position} />
						</div>
					)}
				</div>
			)}
		</>
	);
}
