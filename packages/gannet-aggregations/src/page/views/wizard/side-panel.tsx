/*
 * Lists the wizard's tasks, narrowed by a search text, and lets the user pick one in two ways. A
 * click or Enter dispatches addWizardAfter with the use case, while a drag with the pointer hands
 * the same use case to dnd-kit as data for whoever handles the drop. DraggedUseCase is the copy
 * shown during such a drag and shares its text with the list entry. The search text is local
 * state, so it is gone once the panel unmounts.
 */
import { useDraggable } from '@dnd-kit/core';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Badge,
	Body,
	css,
	cx,
	Icon,
	IconButton,
	KeylineCard,
	Link,
	SearchInput,
	Subtitle,
	spacing,
} from '@gannet/gannet-components/page';
import { useState } from 'react';
import { toggleSidePanel } from '../../state/side-panel';
import { aggregationsStore } from '../../state/store';
import { addWizardAfter } from '../../state/wizard';
import { type UseCase, useCases } from '../../wizard/use-cases';
import { ResizableColumn } from '../resizable-column';

const columnStyle = css({ padding: `0 ${spacing[400]}px ${spacing[400]}px ${spacing[100]}px` });
const panelStyle = css({
	display: 'grid',
	gridTemplateColumns: 'minmax(0, 1fr)',
	alignContent: 'start',
	gap: spacing[300],
	boxSizing: 'border-box',
	height: '100%',
	padding: spacing[300],
	overflowY: 'auto',
});
const headerStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' });
const listStyle = css({ display: 'grid', gap: spacing[200], margin: 0, padding: 0, listStyle: 'none' });
const useCaseStyle = css({ padding: spacing[300] });
const badgeStyle = css({ marginLeft: spacing[200] });
/**
 * The entry stays in its place, faded, while the copy moves with the pointer.
 */
const draggedStyle = css({ opacity: 0.5 });
const overlayStyle = css({ cursor: 'grabbing' });

/** The tasks that a form helps with, to be chosen or dragged into the list of stages. */
export function AggregationSidePanel() {
	const dispatch = aggregationsStore.useDispatch();
	const [text, setText] = useState('');
	// The search minds upper and lower case and looks at both title and operator: 'Sort' is found
	// in a title, 'sort' in '$sort'. An empty text is part of every string, so the whole list
	// shows at first.
	const found = useCases.filter(({ title, stageOperator }) => title.includes(text) || stageOperator.includes(text));
	return (
		<ResizableColumn
			initialWidth="25%"
			minWidth={220}
			maxWidth="50%"
			edge="LEFT"
			title="Width of the wizard"
			className={columnStyle}
		>
			<KeylineCard className={panelStyle} data-testid="aggregation-side-panel">
				<div className={headerStyle}>
					<Subtitle as="h2">Stage Wizard</Subtitle>
					<IconButton
						aria-label="Hide Stage Wizard"
						title="Hide Stage Wizard"
						onClick={() => dispatch(toggleSidePanel())}
					>
						<Icon glyph="X" />
					</IconButton>
				</div>
				<SearchInput
					size="small"
					aria-label="Search for a Stage"
					placeholder="Search for a Stage"
					value={text}
					onChange={({ target }) => setText(target.value)}
				/>
				{found.length === 0 && <Body>No results found.</Body>}
				<ul className={listStyle}>
					{found.map(useCase => (
						<li key={useCase.id}>
							<DraggableUseCase useCase={useCase} />
						</li>
					))}
				</ul>
				<Link href={makerPage('/gannet/feedback')} target="_blank">
					<Icon glyph="Megaphone" role="presentation" /> Suggest a new use case
				</Link>
			</KeylineCard>
		</ResizableColumn>
	);
}

function DraggableUseCase({ useCase }: { useCase: UseCase }) {
	const dispatch = aggregationsStore.useDispatch();
	// The id has to differ from that of other draggables in the same context. The drop side gets
	// the use case itself from data and needs no lookup by id.
	const { listeners, setNodeRef, isDragging } = useDraggable({ id: useCase.id, data: { useCase } });
	// Keys choose a use case, and don't drag it.
	const { onKeyDown: _, ...pointerListeners } = listeners ?? {};
	// Click and Enter share this, so both add the same card.
	const choose = () => dispatch(addWizardAfter(useCase));
	return (
		<KeylineCard
			ref={setNodeRef}
			contentStyle="clickable"
			{...pointerListeners}
			onClick={choose}
			onKeyDown={event => {
				if (event.key === 'Enter') choose();
			}}
			className={cx(useCaseStyle, isDragging && draggedStyle)}
		>
			<UseCaseText useCase={useCase} />
		</KeylineCard>
	);
}

/**
 * Used by the list entry and by its dragged copy, so that the two can't drift apart.
 */
const UseCaseText = ({ useCase: { title, stageOperator } }: { useCase: UseCase }) => (
	<>
		{title}
		<Badge className={badgeStyle}>{stageOperator}</Badge>
	</>
);

/** The copy of a task that follows the pointer while the user drags it. */
export const DraggedUseCase = ({ useCase }: { useCase: UseCase }) => (
	<KeylineCard contentStyle="clickable" className={cx(useCaseStyle, overlayStyle)}>
		<UseCaseText useCase={useCase} />
	</KeylineCard>
);
