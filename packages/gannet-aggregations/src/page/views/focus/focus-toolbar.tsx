/*
 * Lets the user move between stages in focus mode, switch the current one on or off and add others
 * next to it. Buttons, the select, the menu and hotkeys all end in the same two helpers, one that
 * selects a stage and one that adds one. Both only dispatch: the store then changes which stage is
 * in focus, and the toolbar renders again with the new card.
 */
import {
	Button,
	css,
	formatHotkey,
	Icon,
	Menu,
	MenuItem,
	Option,
	Overline,
	Select,
	spacing,
	Tooltip,
	useHotkeys,
} from '@gannet/gannet-components/page';
import { useState } from 'react';
import { isStageItem, type StageItem } from '../../state/cards';
import { addStageInFocus } from '../../state/focus-mode';
import { aggregationsStore } from '../../state/store';
import { StageInsight } from '../insights';
import { StageToggle } from '../stages/stage-toggle';

const { useDispatch, useSelector } = aggregationsStore;

/**
 * One table serves both the bindings and the labels in tooltips and menu, so they can't drift
 * apart. Its names must stay equal to the directions and places used below, which look up their
 * keys by them.
 */
const hotkeys = { previous: 'mod+shift+9', next: 'mod+shift+0', after: 'mod+shift+a', before: 'mod+shift+b' };

/** Room for the dialog's own button stays free. */
const toolbarStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'center',
	gap: spacing[200],
	paddingRight: spacing[1000],
});
const selectStyle = css({ width: 240 });

/** The ways to the other stages, and what can be done with this one. */
export function FocusToolbar({ card }: { card: StageItem }) {
	const dispatch = useDispatch();
	const cards = useSelector(state => state.cards);
	const [isMenuOpen, setIsMenuOpen] = useState(false);
	// A card's index in the pipeline counts stages only, so it fits this filtered list but not the
	// full list of cards.
	const stages = cards.filter(isStageItem);
	const { id, idxInPipeline, disabled } = card;
	// At index 0 this reads index -1, which is undefined in an array, as is the one past the end.
	// That disables the button on that side.
	const previous = stages[idxInPipeline - 1];
	const next = stages[idxInPipeline + 1];

	// The hotkeys stay bound at both ends of the pipeline, where there is no stage to go to, so a
	// missing one must be let through without a dispatch.
	const select = (stage: StageItem | undefined) => {
		if (stage) dispatch({ type: 'gannet-aggregations/selectFocusModeStage', id: stage.id });
	};
	const add = (place: 'before' | 'after') => dispatch(addStageInFocus(place));
	// The focus is mostly in the stage's text, so the hotkeys have to work while typing.
	useHotkeys(hotkeys.previous, () => select(previous), { whileTyping: true });
	useHotkeys(hotkeys.next, () => select(next), { whileTyping: true });
	useHotkeys(hotkeys.after, () => add('after'), { whileTyping: true });
	useHotkeys(hotkeys.before, () => add('before'), { whileTyping: true });

	// The select compares strings, so ids are converted both for its options and when a choice is
	// looked up. Labels count from 1: a first stage without an operator reads "Stage 1: select".
	return (
		<div className={toolbarStyle} data-testid="focus-mode-toolbar">
			<StepButton direction="previous" isPossible={previous !== undefined} onClick={() => select(previous)} />
			<Select
				className={selectStyle}
				size="small"
				aria-label="Select stage to edit"
				allowDeselect={false}
				value={String(id)}
				onChange={value => select(stages.find(stage => String(stage.id) === value))}
			>
				{stages.map((stage, index) => (
					<Option key={stage.id} value={String(stage.id)}>
						{`Stage ${index + 1}: ${stage.stageOperator || 'select'}`}
					</Option>
				))}
			</Select>
			<StepButton direction="next" isPossible={next !== undefined} onClick={() => select(next)} />
			<Overline>{disabled ? 'Disabled' : 'Enabled'}</Overline>
			<StageToggle card={card} label={disabled ? 'Enable stage' : 'Disable stage'} />
			<Menu
				open={isMenuOpen}
				setOpen={setIsMenuOpen}
				trigger={
					<Button size="small" leftGlyph={<Icon glyph="PlusWithCircle" />} rightGlyph={<Icon glyph="CaretDown" />}>
						Add stage
					</Button>
				}
			>
				{(['after', 'before'] as const).map(place => (
					<MenuItem
						key={place}
						description={formatHotkey(hotkeys[place])}
						onClick={() => {
							// The menu's open state is held here, so choosing an entry has to
							// close it explicitly.
							setIsMenuOpen(false);
							add(place);
						}}
					>
						Add stage {place}
					</MenuItem>
				))}
			</Menu>
			<StageInsight card={card} />
		</div>
	);
}

interface StepButtonProps {
	direction: 'previous' | 'next';
	isPossible: boolean;
	onClick: () => void;
}

const StepButton = ({ direction, isPossible, onClick }: StepButtonProps) => (
	<Tooltip
		enabled={isPossible}
		trigger={
			<Button
				size="small"
				aria-label={`Edit ${direction} stage`}
				leftGlyph={<Icon glyph={direction === 'next' ? 'ChevronRight' : 'ChevronLeft'} />}
				disabled={!isPossible}
				onClick={onClick}
			/>
		}
	>
		Go to {direction} stage {formatHotkey(hotkeys[direction])}
	</Tooltip>
);
