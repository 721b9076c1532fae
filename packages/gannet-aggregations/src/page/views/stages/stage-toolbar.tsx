/*
 * Draws the strip at the top of a stage's card, from which the stage is dragged, collapsed,
 * switched off, changed, opened in focus mode or removed. What it shows comes from the card, and
 * most controls dispatch an action with the card's `id`. Adding a neighbour goes by `position`
 * instead, the place in the list of cards. A change of operator also flows back to the parent,
 * which receives the template for the new body.
 */
import {
	Body,
	css,
	cx,
	GuideCue,
	Icon,
	IconButton,
	Menu,
	MenuItem,
	palette,
	spacing,
} from '@gannet/gannet-components/page';
import { setAllExpanded } from '@gannet/gannet-crud/views';
import { useCallback, useState } from 'react';
import type { ListPosition, StageItem } from '../../state/cards';
import { openFocusMode } from '../../state/focus-mode';
import { addStageAfter, changeStageOperator, removeStage } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { StageInsight } from '../insights';
import { DragHandle, getDragListeners, type Sortable } from './dragging';
import { StageOperatorSelect } from './stage-operator-select';
import { StageToggle } from './stage-toggle';

const { red, yellow } = palette;

/**
 * The transparent border already takes up its 1px, so a warning or an error merely colours it and
 * the strip keeps its height.
 */
const stripStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	padding: spacing[200],
	borderBottom: '1px solid transparent',
	cursor: 'grab',
});
const warningStyle = css({ borderColor: yellow.base });
const errorStyle = css({ borderColor: red.base });
/**
 * A basis of 0 with `minWidth: 0` lets the text take the space left over and be cut with an
 * ellipsis, instead of pushing the buttons out.
 */
const statusStyle = css({
	flex: '1 1 0',
	minWidth: 0,
	overflow: 'hidden',
	textAlign: 'center',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
});

interface StageToolbarProps {
	card: StageItem;
	/**
	 * Place in the list of cards, used for inserting. The number in the strip comes from
	 * `idxInPipeline`, so the two must not be swapped.
	 */
	position: ListPosition;
	sortable: Sortable;
	/** Called when the user has chosen another operator, with the template of its body. */
	onOperatorChange: (template?: string) => void;
}

export function StageToolbar({ card, position, sortable, onOperatorChange }: StageToolbarProps) {
	const dispatch = aggregationsStore.useDispatch();
	const { id, idxInPipeline, stageOperator, value, syntaxError, serverError, disabled, collapsed } = card;
	// Dispatching the change returns the template of the new operator's body, which is passed
	// straight to the parent. The callback keeps its identity while its dependencies do, so that
	// the memoized `StageOperatorSelect` can skip renders, for instance while the body is being
	// typed.
	const changeOperator = useCallback(
		(operator: string) => onOperatorChange(dispatch(changeStageOperator(id, operator))),
		[dispatch, id, onOperatorChange],
	);
	const collapseLabel = collapsed ? 'Expand' : 'Collapse';
	const collapsedText = 'A sample of the aggregated results from this stage will be shown below.';
	// A stage whose operator or body is still empty is unfinished rather than wrong, so its syntax
	// error does not colour the strip.
	const hasSyntaxError = syntaxError !== null && stageOperator !== '' && value !== '';
	// The drag listeners sit on the whole strip, not just on the handle. Border colours appear on
	// an expanded card only, and the text for a disabled stage wins over the one for a collapsed
	// stage.
	return (
		<div
			{...getDragListeners(sortable)}
			className={cx(stripStyle, !collapsed && hasSyntaxError && warningStyle, !collapsed && serverError && errorStyle)}
			data-testid="stage-toolbar"
		>
			<IconButton
				aria-label={collapseLabel}
				title={collapseLabel}
				aria-expanded={!collapsed}
				onClick={() =>
					dispatch({
						type: 'gannet-aggregations/pipeline-builder/stage-editor/StageCollapsedChange',
						id,
						collapsed: !collapsed,
					})
				}
			>
				<Icon glyph={collapsed ? 'ChevronRight' : 'ChevronDown'} />
			</IconButton>
			<DragHandle sortable={sortable}>Stage {idxInPipeline + 1}</DragHandle>
			<StageOperatorSelect value={stageOperator} disabled={disabled} onChange={changeOperator} />
			<StageToggle card={card} label={disabled ? 'Include stage in pipeline' : 'Exclude stage from pipeline'} />
			<Body className={statusStyle}>
				{disabled ? 'Stage disabled. Results not passed in the pipeline.' : collapsed && collapsedText}
			</Body>
			<StageInsight card={card} />
			<GuideCue
				cueId="focus-mode-button"
				tooltipJustify="end"
				title="More room for a stage"
				description="Focus mode shows one stage at a time, between the documents that it gets and those that it gives."
				trigger={({ ref }) => (
					<IconButton
						ref={ref}
						aria-label="Open stage in focus mode"
						title="Open stage in focus mode"
						onClick={() => dispatch(openFocusMode(id))}
					>
						<Icon glyph="FullScreenEnter" />
					</IconButton>
				)}
			/>
			<StageMenu card={card} position={position} />
		</div>
	);
}

function StageMenu({ card, position }: Pick<StageToolbarProps, 'card' | 'position'>) {
	const dispatch = aggregationsStore.useDispatch();
	const [isOpen, setIsOpen] = useState(false);
	// "Add stage before" is an insertion after the previous place: at position 3 it dispatches
	// `addStageAfter(2)`. The two document entries bypass the store and call `setAllExpanded` on
	// the preview documents; with none loaded they get an empty list.
	const items: [label: string, act: () => void][] = [
		['Add stage after', () => dispatch(addStageAfter(position))],
		['Add stage before', () => dispatch(addStageAfter(position - 1))],
		['Delete stage', () => dispatch(removeStage(card.id))],
		['Expand documents', () => setAllExpanded(card.previewDocs ?? [], true)],
		['Collapse documents', () => setAllExpanded(card.previewDocs ?? [], false)],
	];
	return (
		<Menu
			open={isOpen}
			setOpen={setIsOpen}
			trigger={
				<IconButton aria-label="Options" title="Options">
					<Icon glyph="Ellipsis" />
				</IconButton>
			}
		>
			{items.map(([label, act]) => (
				<MenuItem
					key={label}
					onClick={() => {
						// The open state is held in this component, and it is set to closed before
						// the action runs.
						setIsOpen(false);
						act();
					}}
				>
					{label}
				</MenuItem>
			))}
		</Menu>
	);
}
