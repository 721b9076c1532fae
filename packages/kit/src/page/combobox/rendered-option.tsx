/*
 * Turns the tree of combobox entries into the rows and groups of the menu. drawEntries walks the
 * tree, drops what isn't visible and hands each remaining option its id, highlight and selection
 * state; the row itself reads size, icons and typed text from the combobox's context. Options are
 * compared by identity throughout, so the visible set and the highlighted option must hold the
 * very records found in the entries.
 */
import escapeRegExp from 'lodash/escapeRegExp';
import { type ComponentPropsWithRef, memo, type ReactNode, type Ref, useContext } from 'react';
import { Checkbox } from '../checkbox/checkbox';
import { textOfNode } from '../foundation/elements';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { isGlyphElement } from '../icon/create-glyph';
import { Icon } from '../icon/icon';
import {
	InputOption,
	InputOptionContent,
	inputOptionDescriptionClassName,
	inputOptionGlyphClassName,
	inputOptionTitleClassName,
} from '../input-option/input-option';
import { groupLabelStyle, groupListStyle, selectedTextStyle } from '../select/select-looks';
import { ComboboxContext } from './combobox-context';
import { type ComboboxEntry, type ComboboxGroupProps, isGroup, type OptionRecord } from './combobox-options';

const { blue, gray } = palette;

const largeStyle = css({
	[`.${inputOptionTitleClassName}, .${inputOptionDescriptionClassName}`]: { fontSize: 16, lineHeight: '20px' },
});
const checkboxStyle = css({ gap: 0, '& label': { gap: 0, alignItems: 'center' } });
/**
 * Aligns the glyph to the text's baseline and then nudges it down by the offset. It serves the
 * checkbox of a multiselect without icons, 1px normally and 3px for large.
 */
const besideText = (offset: number) =>
	css({ [`.${inputOptionGlyphClassName}`]: { alignSelf: 'baseline', transform: `translateY(${offset}px)` } });
const besideTextStyles = { normal: besideText(1), large: besideText(3) };

const glyphStyle = css({ display: 'flex' });
/**
 * Called once for each theme on load, so drawing a row only looks its classes up.
 */
const themeStyles = (theme: Theme) => {
	const isDark = theme === 'dark';
	return {
		glyph: css({ color: isDark ? gray.base : gray.dark1 }),
		focusedGlyph: css({ color: isDark ? blue.light3 : blue.dark1 }),
		disabledGlyph: css({ color: isDark ? gray.dark1 : gray.light1 }),
		checkMark: css({ color: isDark ? blue.light1 : blue.base }),
		groupLabel: css({ color: isDark ? gray.light1 : gray.dark1 }),
	};
};
const looks = { light: themeStyles('light'), dark: themeStyles('dark') };
const checkMarkStyles = { normal: css({ minWidth: 16 }), large: css({ minWidth: 24 }) };

/** The name with every occurrence of the typed text emphasised. */
function highlightMatches(name: string, text: string): ReactNode {
	// An empty pattern would match between all characters and split the name into single letters.
	if (!text) return name;
	// The capturing group makes split keep the matches, which therefore stand at the odd
	// positions: "Banana" with "an" gives "B", "an", "", "an", "a". Escaping lets a typed "(" or
	// "." stand for itself, and the matches keep the name's own capitals.
	const parts = name.split(new RegExp(`(${escapeRegExp(text)})`, 'gi'));
	return parts.map((part, index) => (index % 2 ? <strong key={index}>{part}</strong> : part));
}

interface RenderedOptionProps {
	id: string;
	option: OptionRecord;
	isFocused: boolean;
	isSelected: boolean;
	ref?: Ref<HTMLElement>;
}

/** Menus can be long: a row is drawn again only when it changes itself. */
const RenderedComboboxOption = memo(({ id, option, isFocused, isSelected, ref }: RenderedOptionProps) => {
	// Names taken out here don't reach InputOption through rest. That includes the option's
	// onClick, which this row doesn't attach.
	const { value, displayName, glyph, disabled, description, className, onClick, ...rest } = option.props;
	// Reading the context goes past memo: when its value changes, as with a new inputValue, the
	// rows draw again even if their props are the same.
	const { multiselect, withIcons, size, inputValue } = useContext(ComboboxContext);
	const { darkMode, theme } = useDarkModeTheme();
	const look = looks[theme];
	const lookSize = size === 'large' ? 'large' : 'normal';
	// An unknown glyph is reported and left out, while the rest of the option is still drawn.
	if (glyph && !isGlyphElement(glyph)) {
		console.error('`ComboboxOption` instance did not render icon because it is not a known glyph element.', glyph);
	}

	// Disabled wins over focused when the colour is picked.
	const icon = isGlyphElement(glyph) && (
		<span
			className={cx(glyphStyle, option.isDisabled ? look.disabledGlyph : isFocused ? look.focusedGlyph : look.glyph)}
		>
			{glyph}
		</span>
	);
	// A multiselect shows a checkbox in every row, ticked or not; otherwise only the selected row
	// has a mark. With icons the mark moves to the right, because the icon takes the left place.
	const mark = multiselect ? (
		// The checkbox is only drawn: the row itself is what the user chooses.
		<div inert>
			<Checkbox checked={isSelected} disabled={option.isDisabled} animate={false} className={checkboxStyle} />
		</div>
	) : (
		isSelected && (
			<Icon
				glyph="Checkmark"
				role="presentation"
				className={cx(checkMarkStyles[lookSize], option.isDisabled ? look.disabledGlyph : look.checkMark)}
			/>
		)
	);
	// The option's own props are spread first, so the id, state and label set after them can't be
	// overridden. The label joins name and description, as the name on screen may be broken up by
	// emphasis.
	return (
		<InputOption
			{...rest}
			ref={ref}
			id={id}
			data-index={option.index}
			aria-label={textOfNode([option.displayName, description])}
			highlighted={isFocused}
			checked={isSelected}
			disabled={option.isDisabled}
			darkMode={darkMode}
			className={cx(size === 'large' && largeStyle, multiselect && !withIcons && besideTextStyles[lookSize], className)}
		>
			<InputOptionContent leftGlyph={withIcons ? icon : mark} rightGlyph={withIcons && mark} description={description}>
				<span className={cx(isSelected && selectedTextStyle)}>{highlightMatches(option.displayName, inputValue)}</span>
			</InputOptionContent>
		</InputOption>
	);
});
RenderedComboboxOption.displayName = 'ComboboxOption';

const groupStyle = css({ paddingTop: 8 });

/**
 * The outer item has no role of its own; the inner list is the group, and the generated id ties it
 * to its visible label.
 */
function RenderedComboboxGroup({ label, className, children }: ComboboxGroupProps & ComponentPropsWithRef<'li'>) {
	const { theme } = useDarkModeTheme();
	const id = useGeneratedId({ prefix: 'combobox-group' });
	return (
		<li role="none" className={cx(groupStyle, className)}>
			<div id={id} className={cx(groupLabelStyle, looks[theme].groupLabel)}>
				{label}
			</div>
			{/* biome-ignore lint/a11y: a native list of choices can't be searched */}
			<ul role="group" aria-labelledby={id} className={groupListStyle}>
				{children}
			</ul>
		</li>
	);
}
RenderedComboboxGroup.displayName = 'ComboboxGroup';

/**
 * Passed down unchanged through nested groups, so all levels share one highlight and one ref.
 */
interface Shown {
	idOf: (option: OptionRecord) => string;
	visible: Set<OptionRecord>;
	highlighted?: OptionRecord;
	highlightedRef: Ref<HTMLElement>;
	isSelected: (option: OptionRecord) => boolean;
}

/** What the menu holds: the visible options, and the groups that have any. */
export function drawEntries(entries: ComboboxEntry[], shown: Shown): ReactNode[] {
	const { idOf, visible, highlighted, highlightedRef, isSelected } = shown;
	// The position counts hidden entries too, so a group keeps its key, and with it its element,
	// while the filter changes.
	return entries.flatMap((entry, position) => {
		// The content is drawn first, since a group with no visible option, however deep, yields
		// nothing at all.
		if (isGroup(entry)) {
			const inside = drawEntries(entry.entries, shown);
			const { label, className } = entry.props;
			if (!inside.length) return [];
			return (
				<RenderedComboboxGroup key={`group-${position}`} label={label} className={className}>
					{inside}
				</RenderedComboboxGroup>
			);
		}
		if (!visible.has(entry)) return [];
		// Only the highlighted row receives the ref. The others get undefined, so moving the
		// highlight changes the props of just the row that loses it and the row that gains it.
		return (
			<RenderedComboboxOption
				key={entry.index}
				id={idOf(entry)}
				ref={entry === highlighted ? highlightedRef : undefined}
				option={entry}
				isFocused={entry === highlighted}
				isSelected={isSelected(entry)}
			/>
		);
	});
}
