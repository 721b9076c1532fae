import { useSortable } from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { css, cx, KeylineCard, palette, rafraf, spacing } from '@gannet/gannet-components/page';
import type { EditorHandle } from '@gannet/gannet-editor/page';
import { memo, useRef } from 'react';
import type { ListPosition, StageItem } from '../../state/cards';
import { aggregationsStore } from '../../state/store';
import { ResizableColumn } from '../resizable-column';
import { StageEditor } from './stage-editor';
import { StagePreview } from './stage-preview';
import { StageToolbar } from './stage-toolbar';

const { red, yellow } = palette;

const itemStyle = css({ position: 'relative' });
const draggedStyle = css({ zIndex: 1 });
const warningStyle = css({ borderColor: yellow.base });
const errorStyle = css({ borderColor: red.base });
const bodyStyle = css({ position: 'relative', display: 'flex', minHeight: 200 });
const wideStyle = css({ flex: 1, minWidth: 0 });
const editorColumnStyle = css({ paddingRight: spacing[100] });
const disabledStyle = css({ opacity: 0.6 });

interface StageCardProps {
	card: StageItem;
	position: ListPosition;
}

/** One stage. It is moved by its toolbar. */
export const StageCard = memo(function StageCard({ card, position }: StageCardProps) {
	const sortable = useSortable({ id: card.id });
	const { setNodeRef, transform, transition, isDragging } = sortable;
	const hasSyntaxError = card.syntaxError !== null && card.stageOperator !== '' && card.value !== '';
	return (
		<li
			ref={setNodeRef}
			className={cx(itemStyle, isDragging && draggedStyle)}
			style={{ transform: CSS.Translate.toString(transform), transition }}
			data-card-id={card.id}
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
	const startEditing = (template?: string) =>
		rafraf(() => {
			editor.current?.focus();
			if (template) editor.current?.applySnippet(template);
		});
	return (
		<>
			<StageToolbar card={card} position={position} sortable={sortable} onOperatorChange={startEditing} />
			{!card.collapsed && (
				<div className={cx(bodyStyle, card.disabled && disabledStyle)}>
					{autoPreview ? (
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
							<div className={wideStyle}>
								<StagePreview card={card} />
							</div>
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
