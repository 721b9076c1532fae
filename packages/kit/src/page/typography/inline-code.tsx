/*
 * Renders snippets of code and names of keys inside running text, at a size that fits the text
 * around them. Both components take theme and size from hooks and join prebuilt classes, with the
 * caller's class last. When the code is a link, the outer element carries the attributes while the
 * border and colours stay on the inner `code`, and a unique class on the link lets its hover and
 * focus change that inner box.
 */
import { palette } from '../foundation/palette';
import { definePolymorphic, useHrefAwareTag } from '../foundation/polymorph';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { colorTokens, focusRingShadows, fontFamilies, hoverRingShadows, textScales } from '../tokens/tokens';
import { useBodyFontSize } from './typography';

const { black, blue, gray, white } = palette;

interface CodeProps {
	baseFontSize?: number;
	darkMode?: boolean;
}

/**
 * The keys are the two values that `useBodyFontSize` can return, so the lookup needs no fallback.
 */
const sizes = { 13: css(textScales.code1), 16: css(textScales.code2) };

/** Texts up to this length stay on one line. */
const longestUnbroken = 30;

const linkClassName = uniqueClassName();

const linkReset = css({
	textDecoration: 'none',
	margin: 0,
	padding: 0,
	lineHeight: '20px',
	'&:focus': { outline: 'none' },
});

const code = css({
	display: 'inline',
	border: '1px solid',
	borderRadius: 3,
	fontFamily: fontFamilies.code,
	lineHeight: '20px',
	transition: 'all 0.15s ease-in-out',
	[`.${linkClassName}:hover > &`]: { textDecoration: 'none' },
});

/**
 * The `>` in these selectors needs the code to be a direct child of the link: an element put
 * between them would end the hover and focus rings. The focus ring matters most, since `linkReset`
 * removes the outline.
 */
const codeColors = {
	light: css({
		background: colorTokens.light.background.secondary.default,
		borderColor: colorTokens.light.border.secondary.default,
		color: gray.dark3,
		[`.${linkClassName}:hover > &`]: { boxShadow: hoverRingShadows.light.gray, borderColor: gray.light1 },
		[`.${linkClassName}:focus-visible > &`]: { boxShadow: focusRingShadows.light.default, borderColor: blue.base },
	}),
	dark: css({
		background: colorTokens.dark.background.secondary.default,
		borderColor: gray.dark2,
		color: gray.light1,
		[`.${linkClassName}:hover > &`]: { boxShadow: hoverRingShadows.dark.gray, borderColor: gray.dark1 },
		[`.${linkClassName}:focus-visible > &`]: { boxShadow: focusRingShadows.dark.default, borderColor: blue.base },
	}),
};

const linkColors = {
	light: css({ color: colorTokens.light.text.link.default }),
	dark: css({ color: colorTokens.dark.text.link.default }),
};

/** Code within a text; with an `href` it is a link. The ref holds the code element in both cases. */
export const InlineCode = definePolymorphic<CodeProps>(
	({ as, baseFontSize, darkMode, children, className, ...given }, ref) => {
		const { theme } = useDarkModeTheme(darkMode);
		const size = sizes[useBodyFontSize(baseFontSize)];
		const { Component, rest } = useHrefAwareTag(as, given, 'code');
		const isLink = Component !== 'code';
		// `Array.from` counts code points, so a character stored as two UTF-16 units counts once.
		// Children that aren't a plain string, such as elements or an array, stay on one line
		// whatever their length.
		const wraps = typeof children === 'string' && Array.from(children).length > longestUnbroken;
		return isLink ? (
			<Component {...rest} className={cx(linkClassName, linkReset, className)}>
				{codeElement()}
			</Component>
		) : (
			codeElement(rest)
		);

		function codeElement(attributes?: typeof rest) {
			return (
				<code
					{...attributes}
					ref={ref}
					className={cx(
						size,
						code,
						codeColors[theme],
						css({ whiteSpace: wraps ? 'normal' : 'nowrap' }),
						isLink && linkColors[theme],
						className,
					)}
				>
					{children}
				</code>
			);
		}
	},
	'InlineCode',
);

const keyColors = {
	light: css({ color: black, borderColor: gray.dark3, backgroundColor: white }),
	dark: css({ color: gray.light2, borderColor: gray.base, backgroundColor: gray.dark3 }),
};

const key = css({ fontFamily: fontFamilies.code, border: '1px solid', borderRadius: 3, paddingInline: 5 });

/** A key or a combination of keys to press. */
export const InlineKeyCode = definePolymorphic<CodeProps>(
	({ as: _, baseFontSize, darkMode, className, ...rest }, ref) => {
		// `as` is taken out above and dropped, so the element stays `code` and no such attribute
		// reaches the page.
		const { theme } = useDarkModeTheme(darkMode);
		const size = sizes[useBodyFontSize(baseFontSize)];
		return <code {...rest} ref={ref} className={cx(size, key, keyColors[theme], className)} />;
	},
	'InlineKeyCode',
);
