/*
 * Holds the classes and colours of the table's parts. Whatever depends on the theme is built for
 * both themes at load and gathered in looks, where components pick it by theme; the rest are plain
 * constants. The class of a cell depends on its depth, its expand button and whether rows can be
 * selected, so it is made on first use and remembered under all three.
 */
import memoize from 'lodash/memoize';
import { transparentize } from 'polished';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { colorTokens, focusRingShadows, fontFamilies, hoverRingShadows, motionDurations } from '../tokens/tokens';

const { black, blue, gray, white } = palette;
const transition = `${motionDurations.default}ms ease-in-out`;

/**
 * It carries no rules itself. It lets the style of the head refer to the table around it.
 */
const tableClassName = uniqueClassName('table');

export const containerStyle = css({
	position: 'relative',
	width: '100%',
	'&:focus-visible': { outline: `3px solid ${blue.light1}` },
});
export const scrollingStyle = css({ overflow: 'auto' });
/** Columns whose width followed the rows in sight would change with every scroll, and the rows' heights with them. */
export const fixedStyle = css({ tableLayout: 'fixed' });

const tableStyle = (theme: Theme) => {
	const color = theme === 'light' ? gray.dark3 : gray.light2;
	return `${tableClassName} ${css({ width: '100%', fontFamily: fontFamilies.default, borderCollapse: 'collapse', borderSpacing: 0, color })}`;
};
const headStyle = (theme: Theme) => css({ backgroundColor: theme === 'light' ? white : black });
/**
 * The shadow is a pseudo-element that is always there and only fades in, when the table element
 * has data-is-sticky="true" and the head is its direct child. The head's own zIndex makes a
 * stacking context, so the -1 puts the shadow behind the header rows without sinking it below the
 * body.
 */
const stickyHeadStyle = (theme: Theme) =>
	css({
		position: 'sticky',
		top: 0,
		zIndex: 1,
		'&::after': {
			content: '""',
			position: 'absolute',
			zIndex: -1,
			bottom: 0,
			left: 0,
			right: 0,
			width: '96%',
			height: '50%',
			margin: '0 auto',
			borderRadius: '40%',
			boxShadow:
				theme === 'light'
					? `0px 9px 20px 9px ${transparentize(0.8, black)}`
					: `0px 6px 30px 17px ${transparentize(0.5, '#000000')}`,
			opacity: 0,
			transition: `opacity ${transition}`,
		},
		[`.${tableClassName}[data-is-sticky="true"] > &::after`]: { opacity: 1 },
	});
/**
 * The inherited background covers the part of the shadow that lies behind the row. With several
 * header rows only the last draws the line underneath.
 */
const headerRowStyle = (theme: Theme) =>
	css({
		position: 'relative',
		backgroundColor: 'inherit',
		'&:last-of-type': { boxShadow: `0 4px ${theme === 'light' ? gray.light2 : gray.dark2}` },
	});

const rowLook = (theme: Theme) => {
	const { background, text } = colorTokens[theme];
	// The hover ring leaves out focused rows; otherwise its more specific rule would win over the
	// focus ring.
	return {
		disabled: css({
			pointerEvents: 'none',
			color: text.disabled.default,
			backgroundColor: background.disabled.default,
		}),
		clickable: css({
			borderRadius: 6,
			cursor: 'pointer',
			'&:hover:not(:focus)': { boxShadow: `inset ${hoverRingShadows[theme].gray}` },
			'&:focus': { outline: 'none', boxShadow: `inset ${focusRingShadows[theme].input}` },
		}),
		alternating: css({ '&:nth-of-type(even)': { backgroundColor: background.secondary.default } }),
		secondary: css({ backgroundColor: background.secondary.default }),
		selected: css({ backgroundColor: background.secondary.focus }),
	};
};

/**
 * The two sort colours are bare values, because they go into an icon's fill; the other entries are
 * classes.
 */
const themeStyles = (theme: Theme) => ({
	table: tableStyle(theme),
	head: headStyle(theme),
	stickyHead: stickyHeadStyle(theme),
	headerRow: headerRowStyle(theme),
	row: rowLook(theme),
	chevron: css({ color: theme === 'light' ? gray.dark1 : gray.light2 }),
	disabledChevron: css({ color: theme === 'light' ? gray.light1 : gray.dark1 }),
	sorted: blue.base,
	unsorted: theme === 'light' ? gray.dark1 : gray.light1,
});
export const looks = { light: themeStyles('light'), dark: themeStyles('dark') };

const cellStyle = css({ padding: '0 8px', overflow: 'hidden', '&:last-of-type': { paddingRight: 24 } });
export const headerCellStyle = css({ boxSizing: 'border-box', verticalAlign: 'top', lineHeight: '16px' });
const contentStyle = { display: 'flex', alignItems: 'center' } as const;
export const headerContentStyle = css({ ...contentStyle, height: 40 });
/**
 * A minimum, unlike the fixed height of the header, so text that wraps can make the row taller.
 */
export const cellContentStyle = css({ ...contentStyle, minHeight: 40, overflow: 'hidden' });
export const cellInnerStyle = css({ display: 'flex', alignItems: 'center', minWidth: '100%' });
/**
 * Through inline-size containment a long text adds nothing to the width its cell asks for, and
 * flex then gives it the room there is to fill.
 */
export const truncatedStyle = css({
	flex: 1,
	overflow: 'hidden',
	whiteSpace: 'nowrap',
	textOverflow: 'ellipsis',
	contain: 'inline-size',
});
/**
 * The transition stays on the chevron in both states, so it turns smoothly back as well.
 */
export const chevronStyle = css({ transition: `transform ${transition}` });
export const turnedStyle = css({ transform: 'rotate(90deg)' });

export const expandedCellStyle = css({ padding: 0, overflow: 'hidden' });
/** Margins of what stands in it stay inside. */
export const expandedContentStyle = css({ display: 'flow-root' });

/** Rows show their depth by where their first cell begins. */
function firstCellStyle(depth: number, isExpandable: boolean, isSelectable: boolean): string {
	// The first cell of a top-level row in a selectable table gets 8 on both sides, with or
	// without a button. Deeper rows go on to the calculation below.
	if (depth === 0 && isSelectable) return css({ '&:first-of-type': { paddingInline: 8 } });
	const button = isExpandable ? 8 : 0;
	// Each level moves the content 20 further in: 28 for the level, less 8 for each one after the
	// first. Without a button, depth 0 gives 32, depth 1 gives 24 + 28 = 52 and depth 2 gives 24 +
	// 56 - 8 = 72. A button takes 8 off each, which leaves 24, 44 and 64.
	const paddingLeft = depth === 0 ? 32 - button : 24 + 28 * depth - 8 * (depth - 1) - button;
	return css({ '&:first-of-type': { paddingLeft } });
}

/** Long tables ask for it thousands of times. */
export const cellClassName = memoize(
	(...place: Parameters<typeof firstCellStyle>) => cx(cellStyle, firstCellStyle(...place)),
	(...place) => place.join(),
);
