/*
 * Lists the cards of the pipeline with a gap before each one and after the last, where stages are
 * added or use cases dropped. The list itself follows only the ids, and each item fetches its own
 * card, so typing in one stage leaves the others alone. Items register as sortable and gaps as
 * droppable, and the drag context around them handles the drop. After each change of the ids an
 * effect compares them with the previous ones and moves the focus.
 */
import { useDndContext, useDroppable } from '@dnd-kit/core';
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { Button, css, cx, Icon, IconButton, Link, palette, spacing } from '@gannet/gannet-components/page';
import { Fragment, memo, type RefObject, useEffect, useRef } from 'react';
import { shallowEqual } from 'react-redux';
import { stagesDocsLink } from '../../pipeline/stage-docs';
import type { ListPosition } from '../../state/cards';
import { addStageAfter } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { WizardCard } from '../wizard/wizard-card';
import { getZoneId } from './drag-context';
import { StageCard } from './stage-card';

const { useDispatch, useSelector, useStore } = aggregationsStore;

const listStyle = css({ margin: 0, padding: 0, listStyle: 'none' });
const itemStyle = css({ position: 'relative' });
const draggedStyle = css({ zIndex: 1 });
const endStyle = css({ display: 'grid', justifyItems: 'center', gap: spacing[200], padding: spacing[400] });

/** All stages in their order, and the places for new ones. */
export function StageList() {
	const dispatch = useDispatch();
	// The shallow comparison is what keeps the list still: the map gives a new array each time,
	// but equal ids count as no change.
	const ids = useSelector(state => state.cards.map(({ id }) => id), shallowEqual);
	const list = useRef<HTMLDivElement>(null);
	useFocusOnCards(list, ids);
	return (
		<div ref={list}>
			<SortableContext items={ids} strategy={verticalListSortingStrategy}>
				<ol className={listStyle} data-testid="stage-list">
					{ids.map((id, position) => (
						<Fragment key={id}>
							<Gap after={position - 1} hasButton />
							<ListedCard id={id} position={position} />
						</Fragment>
					))}
					<Gap after={ids.length - 1} />
				</ol>
			</SortableContext>
			<div className={endStyle}>
				<Button
					variant="primary"
					leftGlyph={<Icon glyph="Plus" />}
					data-add-stage
					onClick={() => dispatch(addStageAfter())}
				>
					Add stage
				</Button>
				<Link href={stagesDocsLink} target="_blank">
					Learn more about aggregation pipeline stages
				</Link>
			</div>
		</div>
	);
}

/** The list isn't drawn again when a stage changes, only the stage is. */
const ListedCard = memo(function ListedCard({ id, position }: { id: number; position: ListPosition }) {
	// The card is looked up by id, not by position, so the item keeps to its card when the order
	// changes. If no card has the id, the item stays empty.
	const card = useSelector(state => state.cards.find(card => card.id === id));
	const sortable = useSortable({ id });
	const { setNodeRef, transform, transition, isDragging } = sortable;
	return (
		<li
			ref={setNodeRef}
			className={cx(itemStyle, isDragging && draggedStyle)}
			style={{ transform: CSS.Translate.toString(transform), transition }}
			data-card-id={id}
			data-place={id}
		>
			{card?.type === 'stage' && <StageCard card={card} position={position} sortable={sortable} />}
			{card?.type === 'wizard' && <WizardCard card={card} position={position} sortable={sortable} />}
		</li>
	);
});

const gapStyle = css({
	display: 'grid',
	placeItems: 'center',
	boxSizing: 'border-box',
	minHeight: spacing[400],
	padding: spacing[100],
});
const markStyle = css({ width: '100%', height: 2, backgroundColor: palette.blue.base });

/** The place between two cards, where a task from the panel can be dropped. */
const Gap = memo(function Gap({ after, hasButton = false }: { after: ListPosition; hasButton?: boolean }) {
	const dispatch = useDispatch();
	// Gaps take part only while a use case is dragged. When a card is moved they are disabled and
	// show no mark.
	const isUseCaseDragged = useDndContext().active?.data.current?.useCase !== undefined;
	// The id carries the position to the drop handler, which reads it back. The gap before the
	// first card has after = -1.
	const { setNodeRef, isOver } = useDroppable({ id: getZoneId(after), disabled: !isUseCaseDragged });
	return (
		<li ref={setNodeRef} className={gapStyle}>
			{isOver ? (
				<div className={markStyle} />
			) : (
				hasButton && (
					<IconButton aria-label="Add stage" title="Add stage" onClick={() => dispatch(addStageAfter(after))}>
						<Icon glyph="PlusWithCircle" />
					</IconButton>
				)
			)}
		</li>
	);
});

/** Leads the user to a card that is new, and to the place of one that is gone. */
function useFocusOnCards(list: RefObject<HTMLDivElement | null>, ids: readonly number[]) {
	const { getState } = useStore();
	// Starting with the current ids means that nothing counts as new when the list is first drawn,
	// so opening it doesn't move the focus.
	const known = useRef(ids);
	useEffect(() => {
		const previous = known.current;
		// The ids are remembered before the check for focus mode. Otherwise a card added there
		// would be taken for new at a later change of the list.
		known.current = ids;
		// Focus mode hides the list, so the focus stays there.
		if (getState().focusMode.id !== null) return;
		const added = ids.filter(id => !previous.includes(id));
		// This is the index in the old list, which tells where the gap has opened. It is -1 if
		// nothing has gone, as after a mere change of order.
		const removed = previous.findIndex(id => !ids.includes(id));
		const find = (selector: string) => list.current?.querySelector<HTMLElement>(selector);
		// Only a single new card is followed. When several come at once, as with a replaced
		// pipeline, no one card is the obvious place to go.
		if (added.length === 1) {
			const card = find(`[data-card-id="${added[0]}"]`);
			card?.scrollIntoView({ behavior: 'smooth', block: 'center' });
			// The focus skips how conditions are joined, which stands before the first of them and matters only later.
			const form = card?.querySelector('[data-wizard-start]') ?? card?.querySelector('[data-wizard-form]');
			// A wizard with a form gets the focus in its first control, any other card in the
			// input of its combobox. The card is already scrolling smoothly, so the focus mustn't
			// scroll by itself.
			const first = form ? 'input, select, textarea, button' : '[role=combobox] input';
			(form ?? card)?.querySelector<HTMLElement>(first)?.focus({ preventScroll: true });
		} else if (added.length === 0 && removed >= 0 && document.activeElement === document.body) {
			// Focus moves only if it has fallen back to the body, so a user who is elsewhere isn't
			// disturbed. Removing 7 from 5, 7, 9 leads to 9, and removing 9 leads to 7. With no
			// card left the index is -1, nothing is found and the add button gets the focus.
			const next = ids[Math.min(removed, ids.length - 1)];
			(find(`[data-card-id="${next}"] [data-handle]`) ?? find('[data-add-stage]'))?.focus();
		}
	}, [list, ids, getState]);
}
