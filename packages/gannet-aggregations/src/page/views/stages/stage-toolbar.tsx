import type { useSortable } from '@dnd-kit/sortable';
import {
	Body,
	css,
	cx,
	Icon,
	IconButton,
	Menu,
	MenuItem,
	palette,
	spacing,
	Toggle,
	useFocusRing,
} from '@gannet/gannet-components/page';
import { setAllExpanded } from '@gannet/gannet-crud/views';
import { type MouseEvent, useCallback, useState } from 'react';
import type { ListPosition, StageItem } from '../../state/cards';
import { addStageAfter, changeStageOperator, removeStage, setStageDisabled } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { StageOperatorSelect } from './stage-operator-select';

const { red, yellow } = palette;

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
const handleStyle = css({ flex: 'none', borderRadius: 4, outline: 'none', fontWeight: 'bold' });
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
	position: ListPosition;
	sortable: ReturnType<typeof useSortable>;
	/** Told after the user has chosen another one, with the body that it begins with. */
	onOperatorChange: (template?: string) => void;
}

const controls = 'button, input, a, [role=combobox], [role=menu], [role=listbox]';

export function StageToolbar({ card, position, sortable, onOperatorChange }: StageToolbarProps) {
	const dispatch = aggregationsStore.useDispatch();
	const focusRing = useFocusRing();
	const { id, idxInPipeline, stageOperator, value, syntaxError, serverError, disabled, collapsed } = card;
	const { attributes, listeners, setActivatorNodeRef } = sortable;
	const changeOperator = useCallback(
		(operator: string) => onOperatorChange(dispatch(changeStageOperator(id, operator))),
		[dispatch, id, onOperatorChange],
	);
	const collapseLabel = collapsed ? 'Expand' : 'Collapse';
	const toggleLabel = disabled ? 'Include stage in pipeline' : 'Exclude stage from pipeline';
	const collapsedText = 'A sample of the aggregated results from this stage will be shown below.';
	const hasSyntaxError = syntaxError !== null && stageOperator !== '' && value !== '';
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: the keyboard moves the card by the handle inside
		<div
			{...listeners}
			// What is done to a control, or to a menu that it has opened, doesn't move the card.
			onMouseDown={(event: MouseEvent<HTMLElement>) => {
				const target = event.target as Element;
				if (event.currentTarget.contains(target) && !target.closest(controls)) listeners?.onMouseDown?.(event);
			}}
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
			<Body
				as="span"
				{...attributes}
				{...focusRing}
				ref={setActivatorNodeRef}
				data-handle
				className={cx(focusRing.className, handleStyle)}
			>
				Stage {idxInPipeline + 1}
			</Body>
			<StageOperatorSelect value={stageOperator} disabled={disabled} onChange={changeOperator} />
			<Toggle
				size="xsmall"
				aria-label={toggleLabel}
				title={toggleLabel}
				checked={!disabled}
				onChange={checked => dispatch(setStageDisabled(id, !checked))}
			/>
			<Body className={statusStyle}>
				{disabled ? 'Stage disabled. Results not passed in the pipeline.' : collapsed && collapsedText}
			</Body>
			<StageMenu card={card} position={position} />
		</div>
	);
}

function StageMenu({ card, position }: Pick<StageToolbarProps, 'card' | 'position'>) {
	const dispatch = aggregationsStore.useDispatch();
	const [isOpen, setIsOpen] = useState(false);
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
