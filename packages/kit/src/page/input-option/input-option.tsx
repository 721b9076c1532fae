/*
 * Draws one row of a list in two parts: an outer element that carries role, state and background,
 * and a grid inside it for title, description and glyphs. The outer part passes its state down
 * through a context, so the content takes its colours from the row without being told again. The
 * styles of both themes are built when the module loads, and rendering only picks among them.
 */
import { type ComponentPropsWithRef, createContext, type ReactNode, useContext } from 'react';
import { palette } from '../foundation/palette';
import { definePolymorphic, type PolymorphicProps } from '../foundation/polymorph';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { colorTokens, fontFamilies, fontWeightValues, motionDurations, textScales } from '../tokens/tokens';
import { Description } from '../typography/typography';

interface InputOptionOwnProps {
	disabled?: boolean;
	/** The row is the list's keyboard position. */
	highlighted?: boolean;
	/** The row's choice is the selected one. */
	checked?: boolean;
	darkMode?: boolean;
	/** The bar at the left edge of a highlighted row. */
	showWedge?: boolean;
	/** Whether the row answers to the pointer. */
	isInteractive?: boolean;
}

export type InputOptionProps = PolymorphicProps<InputOptionOwnProps>;

export interface InputOptionContentProps extends ComponentPropsWithRef<'div'> {
	description?: ReactNode;
	leftGlyph?: ReactNode;
	rightGlyph?: ReactNode;
	/** Rows with and without a left glyph line up. */
	preserveIconSpace?: boolean;
}

/** The parts of a row, for lists that colour them in their own way. */
export const inputOptionContentClassName = uniqueClassName('input_option-content');
/**
 * Title and left glyph are also targets of the row's hover style below, so these classes must stay
 * on the elements that show them.
 */
export const inputOptionTitleClassName = uniqueClassName('input_option-title');
export const inputOptionDescriptionClassName = uniqueClassName('input_option-description');
export const inputOptionGlyphClassName = uniqueClassName('input_option-left-glyph');
const inputOptionClassName = uniqueClassName('input_option');

/**
 * The empty default lets content stand outside a row: it is then drawn as neither disabled nor
 * highlighted.
 */
const OptionContext = createContext<Pick<InputOptionOwnProps, 'checked' | 'darkMode' | 'disabled' | 'highlighted'>>({});

/**
 * Gives each property the same timing: two names become two comma-separated entries in one
 * transition value.
 */
const transition = (...names: string[]) =>
	names.map(name => `${name} ${motionDurations.default}ms ease-in-out`).join(', ');

/**
 * The relative position is what the wedge, an absolutely placed pseudo-element, is measured
 * against.
 */
const rowStyle = css({
	display: 'block',
	boxSizing: 'border-box',
	position: 'relative',
	listStyle: 'none',
	outline: 'none',
	border: 'none',
	margin: 0,
	padding: 12,
	textAlign: 'left',
	textDecoration: 'none',
	cursor: 'pointer',
	fontFamily: fontFamilies.default,
	...textScales.body1,
	transition: transition('background-color', 'color'),
});

/**
 * The "focus" colours serve the highlighted row, which need not hold the browser's focus.
 */
const stateStyle = (theme: Theme, state: 'default' | 'focus') =>
	css({
		color: colorTokens[theme].text.primary[state],
		backgroundColor: colorTokens[theme].background.primary[state],
	});
const disabledStyle = (theme: Theme) => css({ cursor: 'not-allowed', color: colorTokens[theme].text.disabled.default });
/**
 * Title and left glyph can have colours of their own, which they would keep if only the row
 * changed, so hovering names them explicitly. The right glyph lacks the shared class and keeps its
 * colour.
 */
const hoverStyle = (theme: Theme) => {
	const { text, background, icon } = colorTokens[theme];
	return css({
		'&:hover': {
			color: text.primary.hover,
			backgroundColor: background.primary.hover,
			[`.${inputOptionTitleClassName}`]: { color: text.primary.hover },
			[`.${inputOptionGlyphClassName}`]: { color: icon.primary.hover },
		},
		'&:focus, &:focus-visible': { outline: 'none', border: 'none' },
	});
};
const rowStyles = (theme: Theme) => ({
	rest: stateStyle(theme, 'default'),
	highlighted: stateStyle(theme, 'focus'),
	disabled: disabledStyle(theme),
	hover: hoverStyle(theme),
});
const looks = { light: rowStyles('light'), dark: rowStyles('dark') };

/**
 * The bar is there before the row is highlighted, but transparent and without width, so that
 * highlighting has something to animate from. Its height follows the row: 60 pixels give a bar of
 * 44, while 36 would give 20 and are raised to the minimum of 24.
 */
const wedgeStyle = css({
	'&::before': {
		content: '""',
		position: 'absolute',
		left: 0,
		top: '50%',
		width: 4,
		height: 'calc(100% - 16px)',
		minHeight: 24,
		borderRadius: '0 6px 6px 0',
		backgroundColor: palette.transparent,
		transform: 'translateY(-50%) scale(0, 0.3)',
		transformOrigin: 'left center',
		transition: transition('transform', 'background-color'),
	},
});
/**
 * A transform is replaced as a whole, so the shift that centres the bar has to be repeated here.
 */
const grownWedgeStyle = css({
	'&::before': { transform: 'translateY(-50%) scale(1, 1)', backgroundColor: palette.blue.base },
});

/** One row of a list of choices. It only draws the state that the list gives it; keys and clicks are the list's. */
export const InputOption = definePolymorphic<InputOptionOwnProps>((props, ref) => {
	const {
		as: Component = 'li',
		disabled,
		highlighted,
		checked,
		darkMode: ownDarkMode,
		showWedge = true,
		isInteractive = true,
		className,
		children,
		...rest
	} = props;
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const look = looks[theme];
	// A disabled row gets no bar, even while it is highlighted.
	const hasWedge = showWedge && !disabled;
	// Attributes from the caller come after the defaults and may replace them, role and tabIndex
	// included, while a class is added at the end. The order of the classes matters too: the
	// disabled style follows the highlighted one, so a row that is both keeps the highlighted
	// background but shows the disabled text colour.
	return (
		<OptionContext value={{ checked, darkMode, disabled, highlighted }}>
			<Component
				ref={ref}
				role="option"
				aria-selected={highlighted}
				aria-checked={checked}
				aria-disabled={disabled}
				tabIndex={-1}
				{...rest}
				className={cx(
					inputOptionClassName,
					rowStyle,
					highlighted ? look.highlighted : look.rest,
					disabled && look.disabled,
					isInteractive && !disabled && look.hover,
					hasWedge && wedgeStyle,
					hasWedge && highlighted && grownWedgeStyle,
					className,
				)}
			>
				{children}
			</Component>
		</OptionContext>
	);
}, 'InputOption');

const gridStyle = css({
	display: 'grid',
	gridTemplateColumns: '16px 1fr 16px',
	gap: 8,
	alignItems: 'center',
	width: '100%',
});
/**
 * A missing glyph gives its column to the text. With only a right glyph the areas read "text text
 * right-glyph", so the text also covers the first 16 pixels and the gap after them.
 */
const areaStyle = (hasLeft: boolean, hasRight: boolean) =>
	css({ gridTemplateAreas: `"${hasLeft ? 'left-glyph' : 'text'} text ${hasRight ? 'right-glyph' : 'text'}"` });
/**
 * Indexed by left glyph first, then by right glyph, with 0 for no and 1 for yes.
 */
const areaStyles = [
	[areaStyle(false, false), areaStyle(false, true)],
	[areaStyle(true, false), areaStyle(true, true)],
];

const glyphStyle = css({
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	transition: transition('color'),
});
const leftStyle = css({ gridArea: 'left-glyph' });
const rightStyle = css({ gridArea: 'right-glyph' });
const textStyle = css({ gridArea: 'text', lineHeight: '16px' });
/**
 * Breaking anywhere also lowers the text's minimum width, without which a long word would push the
 * middle column wider than the row.
 */
const titleStyle = css({
	whiteSpace: 'pre-wrap',
	overflowWrap: 'anywhere',
	fontSize: 'inherit',
	lineHeight: 'inherit',
	fontWeight: fontWeightValues.regular,
	transition: transition('color'),
});
/**
 * Three lines of the inherited 16 pixel line height fit into 48 pixels; the rest is cut off.
 */
const descriptionStyle = css({
	maxHeight: 48,
	overflow: 'hidden',
	textOverflow: 'ellipsis',
	fontSize: 'inherit',
	lineHeight: 'inherit',
	transition: transition('color'),
});

/**
 * There is no style for a disabled title, because it inherits the colour of its row.
 */
const contentStyles = (theme: Theme) => {
	const { text, icon } = colorTokens[theme];
	return {
		glyph: css({ color: icon.primary.default }),
		highlightedGlyph: css({ color: icon.primary.focus }),
		disabledGlyph: css({ color: icon.disabled.default }),
		highlightedTitle: css({ fontWeight: fontWeightValues.bold, color: text.primary.focus }),
	};
};
const contentLooks = { light: contentStyles('light'), dark: contentStyles('dark') };

/** What a row holds: a title, and around it what is given. */
export function InputOptionContent({
	children,
	description,
	leftGlyph,
	rightGlyph,
	preserveIconSpace = true,
	className,
	...rest
}: InputOptionContentProps) {
	const { darkMode, disabled, highlighted } = useContext(OptionContext);
	const look = contentLooks[useDarkModeTheme(darkMode).theme];
	const rightColor = disabled ? look.disabledGlyph : look.glyph;
	// Highlighting changes the left glyph only, and disabled wins over it: a row that is both
	// shows two glyphs in the disabled colour.
	const leftColor = highlighted && !disabled ? look.highlightedGlyph : rightColor;
	// Reserved space counts like a glyph: without any glyph the default picks [1][0], "left-glyph
	// text text", and leaves the first column empty.
	const areas = areaStyles[leftGlyph || preserveIconSpace ? 1 : 0]?.[rightGlyph ? 1 : 0];
	return (
		<div {...rest} className={cx(inputOptionContentClassName, gridStyle, areas, className)}>
			{leftGlyph && (
				// The glyph illustrates the title, which is read out alone.
				<div aria-hidden className={cx(inputOptionGlyphClassName, glyphStyle, leftStyle, leftColor)}>
					{leftGlyph}
				</div>
			)}
			<div className={textStyle}>
				<div className={cx(inputOptionTitleClassName, titleStyle, highlighted && !disabled && look.highlightedTitle)}>
					{children}
				</div>
				{description && (
					<Description
						darkMode={darkMode}
						disabled={disabled}
						className={cx(inputOptionDescriptionClassName, descriptionStyle)}
					>
						{description}
					</Description>
				)}
			</div>
			{rightGlyph && <div className={cx(glyphStyle, rightStyle, rightColor)}>{rightGlyph}</div>}
		</div>
	);
}
InputOptionContent.displayName = 'InputOptionContent';
