/*
 * Runs two kinds of drag in one context: cards that change their order, and use cases from the
 * side panel that are dropped between cards. What is dragged is told by the useCase in its drag
 * data, which is kept in state from start to end. That decides which targets count, whether an
 * overlay is drawn and which action the drop dispatches. Targets are told apart by their ids
 * alone: a prefixed string is a gap, anything else a card.
 */
import {
	type Announcements,
	type CollisionDetection,
	closestCenter,
	DndContext,
	type DragEndEvent,
	DragOverlay,
	KeyboardSensor,
	MouseSensor,
	pointerWithin,
	TouchSensor,
	type UniqueIdentifier,
	useSensor,
	useSensors,
} from '@dnd-kit/core';
import { sortableKeyboardCoordinates } from '@dnd-kit/sortable';
import { type ReactNode, useState } from 'react';
import { shallowEqual } from 'react-redux';
import type { ListPosition } from '../../state/cards';
import { moveCardTo } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { addWizardAfter } from '../../state/wizard';
import type { UseCase } from '../../wizard/use-cases';
import { DraggedUseCase } from '../wizard/side-panel';

const zonePrefix = 'droppable-';

/** Names the place behind a card, or before the first one. */
export const getZoneId = (after: ListPosition) => `${zonePrefix}${after}`;
const isZone = (id: UniqueIdentifier) => String(id).startsWith(zonePrefix);

/** A card goes to the place of another one, a task between two of them. */
const detectCollisions: CollisionDetection = ({ droppableContainers, ...args }) => {
	// A card carries no useCase, so it is matched with cards only, and a use case with gaps only.
	// A use case has to have the pointer inside a gap, so it can be let go elsewhere without
	// effect, whereas a card takes the nearest one.
	const isUseCase = args.active.data.current?.useCase !== undefined;
	const containers = droppableContainers.filter(({ id }) => isZone(id) === isUseCase);
	return (isUseCase ? pointerWithin : closestCenter)({ ...args, droppableContainers: containers });
};

/** Lets the user put stages into another order, and drag tasks from the panel between them. */
export function StageDragContext({ children }: { children: ReactNode }) {
	const dispatch = aggregationsStore.useDispatch();
	// The map builds a new array each time, so without the shallow comparison every change of the
	// store would count as a change of the order.
	const ids = aggregationsStore.useSelector(state => state.cards.map(({ id }) => id), shallowEqual);
	const [dragged, setDragged] = useState<UseCase>();
	// A mouse has to travel 10 pixels before a drag begins, so plain clicks still work. A finger
	// has to rest for 250 milliseconds and stray no more than 5 pixels, which leaves swiping free
	// for scrolling.
	const sensors = useSensors(
		useSensor(MouseSensor, { activationConstraint: { distance: 10 } }),
		useSensor(TouchSensor, { activationConstraint: { delay: 250, tolerance: 5 } }),
		useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
	);
	const drop = ({ active, over }: DragEndEvent) => {
		setDragged(undefined);
		if (!over) return;
		// Clearing the state above doesn't affect this check, since dragged keeps its value from
		// the render. The id "droppable-2" gives 2, and "droppable--1" gives -1, the place before
		// the first card. Cards are moved by position, so their ids are looked up in the list.
		if (dragged) dispatch(addWizardAfter(dragged, Number(String(over.id).slice(zonePrefix.length))));
		else dispatch(moveCardTo(ids.indexOf(Number(active.id)), ids.indexOf(Number(over.id))));
	};
	return (
		<DndContext
			sensors={sensors}
			autoScroll={false}
			collisionDetection={detectCollisions}
			accessibility={{ announcements: createAnnouncements(ids) }}
			onDragStart={({ active }) => setDragged(active.data.current?.useCase)}
			onDragCancel={() => setDragged(undefined)}
			onDragEnd={drop}
		>
			{children}
			<DragOverlay dropAnimation={null}>{dragged && <DraggedUseCase useCase={dragged} />}</DragOverlay>
		</DndContext>
	);
}

/** What screen readers say while a card is moved. */
function createAnnouncements(ids: readonly number[]): Announcements {
	// Positions are spoken from 1: the card at index 2 of five is "3 of 5".
	const placeOf = (id: UniqueIdentifier) => `${ids.indexOf(Number(id)) + 1} of ${ids.length}`;
	return {
		onDragStart: ({ active }) => `Picked up the stage at position ${placeOf(active.id)}.`,
		onDragOver: ({ over }) => (over ? `The stage is at position ${placeOf(over.id)}.` : undefined),
		onDragEnd: ({ over }) => (over ? `The stage was dropped at position ${placeOf(over.id)}.` : undefined),
		onDragCancel: () => 'The stage is where it was.',
	};
}
