/*
 * Draws the open list of a select: the deselecting row first, if there is one, then the entries in
 * their order, with groups as nested lists. The select hands in the entries and says which one is
 * selected and which is focused; none of that is kept here. Rows are matched by identity, so both
 * must be objects from the same read of the options. Each option row carries its index as
 * `data-index`, by which the select finds the option again when an event comes from the row.
 */
import { type ComponentPropsWithRef, memo, type ReactNode, type RefObject } from 'react';
import { useVerticalRoom } from '../foundation/layout-hooks';
import { makeOnceLogger } from '../foundation/once-logger';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { isGlyphElement } from '../icon/create-glyph';
import { Icon } from '../icon/icon';
import { InputOption, InputOptionContent } from '../input-option/input-option';
import type { ControlSize } from '../tokens/tokens';
import {
	groupLabelStyle,
	groupListStyle,
	groupStyle,
	lazyRowsStyle,
	listMinHeights,
	listStyle,
	looks,
	selectedTextStyle,
} from './select-looks';
import { isGroup, type OptionGroupProps, type SelectEntry, type SelectOption } from './select-options';

const logger = makeOnceLogger();
/**
 * In pixels. The room at the button can lower it: with 200 free the list gets at most 200, with
 * 600 it gets 274.
 */
const maxHeight = 274;

interface OptionRowProps {
	option: SelectOption;
	isSelected: boolean;
	isFocused: boolean;
	/** The left column holds glyphs, so the check mark stands on the right. */
	hasGlyphs: boolean;
	theme: Theme;
}

/** Lists can be long: a row is drawn again only when it changes itself. */
const OptionRow = memo(({ option, isSelected, isFocused, hasGlyphs, theme }: OptionRowProps) => {
	// `value` and `disabled` are taken out so that `rest` doesn't carry them to the row. Whether
	// the row is disabled comes from `option.disabled`, which counts the group too.
	const { value, disabled, glyph, description, children, ...rest } = option.props;
	if (glyph && !isGlyphElement(glyph)) {
		logger.error('`Option` instance did not render icon because it is not a known glyph element.');
	}
	const look = looks[theme];
	const checkMark = isSelected && (
		<Icon glyph="Checkmark" role="presentation" className={option.disabled ? look.disabledCheckMark : look.checkMark} />
	);
	return (
		<InputOption
			// Whatever else a row shows belongs to its name, except for its glyph.
			aria-label={typeof children === 'string' && !description ? children : undefined}
			{...rest}
			data-index={option.index}
			checked={isSelected}
			highlighted={isFocused}
			disabled={option.disabled}
		>
			<InputOptionContent
				leftGlyph={hasGlyphs ? isGlyphElement(glyph) && glyph : checkMark}
				rightGlyph={hasGlyphs && checkMark}
				description={description}
			>
				<span className={cx(isSelected && selectedTextStyle)}>{children}</span>
			</InputOptionContent>
		</InputOption>
	);
});
OptionRow.displayName = 'Option';

function GroupRow({ label, className, children }: OptionGroupProps) {
	const { theme } = useDarkModeTheme();
	// Ties the label to the inner list, so that the group has a name for screen readers.
	const id = useGeneratedId({ prefix: 'select-option-group' });
	return (
		<li role="none" className={cx(groupStyle, className)}>
			<div id={id} className={cx(groupLabelStyle, looks[theme].groupLabel)}>
				{label}
			</div>
			{/* biome-ignore lint/a11y: the select can't be a native one */}
			<ul role="group" aria-labelledby={id} className={groupListStyle}>
				{children}
			</ul>
		</li>
	);
}
GroupRow.displayName = 'OptionGroup';

interface ListMenuProps extends ComponentPropsWithRef<'ul'> {
	entries: SelectEntry[];
	/** The entry that deselects, when there is one. */
	deselection?: SelectOption;
	selected?: SelectOption;
	focused?: SelectOption;
	hasGlyphs: boolean;
	button: RefObject<HTMLElement | null>;
	size: ControlSize;
	/**
	 * `trigger` copies the button's width, so rows may stay undrawn while out of sight; with
	 * `option` the rows decide the width and have to be laid out.
	 */
	widthBasis: 'trigger' | 'option';
}

/** The list itself, mounted only while it is open: then the button is there to measure. */
export function ListMenu({
	entries,
	deselection,
	selected,
	focused,
	hasGlyphs,
	button,
	size,
	widthBasis,
	...rest
}: ListMenuProps) {
	const { theme } = useDarkModeTheme();
	// While the room is undefined the height has no limit; `Math.min` would turn it into NaN.
	const room = useVerticalRoom(button, 8);

	// Calls itself for the entries of a group, so groups may be nested. The key is the place among
	// siblings, because options may share a value.
	const draw = (entry: SelectEntry, position: number): ReactNode =>
		isGroup(entry) ? (
			<GroupRow key={position} {...entry.props}>
				{entry.entries.map(draw)}
			</GroupRow>
		) : (
			<OptionRow
				key={position}
				option={entry}
				isSelected={entry === selected}
				isFocused={entry === focused}
				hasGlyphs={hasGlyphs}
				theme={theme}
			/>
		);
	return (
		<ul
			{...rest}
			// biome-ignore lint/a11y: the select can't be a native one
			role="listbox"
			tabIndex={-1}
			data-palid="pal-select-popover"
			className={cx(listStyle, looks[theme].list, widthBasis === 'trigger' && lazyRowsStyle)}
			style={{
				minHeight: listMinHeights[size],
				maxHeight: room === undefined ? 'unset' : Math.min(room, maxHeight),
				width: widthBasis === 'trigger' ? button.current?.offsetWidth : undefined,
			}}
		>
			{deselection && (
				<OptionRow
					option={deselection}
					isSelected={!selected}
					isFocused={focused === deselection}
					hasGlyphs={false}
					theme={theme}
				/>
			)}
			{entries.map(draw)}
		</ul>
	);
}
ListMenu.displayName = 'ListMenu';
