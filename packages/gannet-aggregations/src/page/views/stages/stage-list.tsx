import {
	type Announcements,
	closestCenter,
	DndContext,
	type DragEndEvent,
	KeyboardSensor,
	MouseSensor,
	TouchSensor,
	type UniqueIdentifier,
	useSensor,
	useSensors,
} from '@dnd-kit/core';
import { SortableContext, sortableKeyboardCoordinates, verticalListSortingStrategy } from '@dnd-kit/sortable';
import { Button, css, Icon, IconButton, Link, spacing } from '@gannet/gannet-components/page';
import { Fragment, memo, type RefObject, useEffect, useRef } from 'react';
import { shallowEqual } from 'react-redux';
import { stagesDocsLink } from '../../pipeline/stage-docs';
import type { ListPosition } from '../../state/cards';
import { addStageAfter, moveCardTo } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { StageCard } from './stage-card';

const { useDispatch, useSelector } = aggregationsStore;

const listStyle = css({ margin: 0, padding: 0, listStyle: 'none' });
const gapStyle = css({ display: 'grid', placeItems: 'center', padding: spacing[100] });
const endStyle = css({ display: 'grid', justifyItems: 'center', gap: spacing[200], padding: spacing[400] });

/** All stages in their order, which the user can change, and the places for new ones. */
export function StageList() {
	const dispatch = useDispatch();
	const ids = useSelector(state => state.cards.map(({ id }) => id), shallowEqual);
	const list = useRef<HTMLDivElement>(null);
	useFocusOnChange(list, ids);

	const sensors = useSensors(
		useSensor(MouseSensor, { activationConstraint: { distance: 10 } }),
		useSensor(TouchSensor, { activationConstraint: { delay: 250, tolerance: 5 } }),
		useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
	);
	const move = ({ active, over }: DragEndEvent) => {
		if (over) dispatch(moveCardTo(ids.indexOf(Number(active.id)), ids.indexOf(Number(over.id))));
	};
	return (
		<div ref={list}>
			<DndContext
				sensors={sensors}
				autoScroll={false}
				collisionDetection={closestCenter}
				accessibility={{ announcements: createAnnouncements(ids) }}
				onDragEnd={move}
			>
				<SortableContext items={ids} strategy={verticalListSortingStrategy}>
					<ol className={listStyle} data-testid="stage-list">
						{ids.map((id, position) => (
							<Fragment key={id}>
								<li className={gapStyle}>
									<AddStageHere after={position - 1} />
								</li>
								<StageCard id={id} position={position} />
							</Fragment>
						))}
					</ol>
				</SortableContext>
			</DndContext>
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

const AddStageHere = memo(function AddStageHere({ after }: { after: ListPosition }) {
	const dispatch = useDispatch();
	return (
		<IconButton aria-label="Add stage" title="Add stage" onClick={() => dispatch(addStageAfter(after))}>
			<Icon glyph="PlusWithCircle" />
		</IconButton>
	);
});

/** Leads the user to a stage that is new, and to the place of one that is gone. */
function useFocusOnChange(list: RefObject<HTMLDivElement | null>, ids: readonly number[]) {
	const known = useRef(ids);
	useEffect(() => {
		const previous = known.current;
		known.current = ids;
		const added = ids.filter(id => !previous.includes(id));
		const removed = previous.findIndex(id => !ids.includes(id));
		const find = (selector: string) => list.current?.querySelector<HTMLElement>(selector);
		if (added.length === 1 && removed < 0) {
			const card = find(`[data-card-id="${added[0]}"]`);
			card?.scrollIntoView({ behavior: 'smooth', block: 'center' });
			card?.querySelector<HTMLElement>('[role=combobox] input')?.focus({ preventScroll: true });
		} else if (added.length === 0 && removed >= 0) {
			const next = ids[Math.min(removed, ids.length - 1)];
			(find(`[data-card-id="${next}"] [data-handle]`) ?? find('[data-add-stage]'))?.focus();
		}
	}, [list, ids]);
}

/** What screen readers say while a card is moved. */
function createAnnouncements(ids: readonly number[]): Announcements {
	const placeOf = (id: UniqueIdentifier) => `${ids.indexOf(Number(id)) + 1} of ${ids.length}`;
	return {
		onDragStart: ({ active }) => `Picked up the stage at position ${placeOf(active.id)}.`,
		onDragOver: ({ over }) => (over ? `The stage is at position ${placeOf(over.id)}.` : undefined),
		onDragEnd: ({ over }) => (over ? `The stage was dropped at position ${placeOf(over.id)}.` : undefined),
		onDragCancel: () => 'The stage is where it was.',
	};
}
