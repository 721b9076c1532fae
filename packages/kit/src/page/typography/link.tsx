/*
 * Renders a link in the text's size and the current theme, and decides from the address where it
 * opens. That decision also picks the icon: a target of `_blank` brings the mark for a new tab,
 * and otherwise the arrow may appear. The shared anchor class ties the parts together, because
 * both the arrow's hover style and the styles that boxes apply to links inside them select through
 * it.
 */
import { palette } from '../foundation/palette';
import { definePolymorphic, useHrefAwareTag } from '../foundation/polymorph';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { glyphs } from '../icon/glyphs';
import { colorTokens, fontFamilies, fontWeightValues, motionDurations } from '../tokens/tokens';
import { bodyFontSizeStyles, useBodyFontSize } from './typography';

export interface LinkProps {
	/** An arrow after the text: never, while the link is hovered, or always. */
	arrowAppearance?: 'none' | 'hover' | 'persist';
	/** Leaves out the mark of a link that opens elsewhere. */
	hideExternalIcon?: boolean;
	baseFontSize?: number;
	darkMode?: boolean;
	href?: string;
	/**
	 * Giving this or `rel` turns off the choice made from the address, for both attributes.
	 */
	target?: string;
	rel?: string;
}

/** On every link; boxes with colours of their own style the links inside them through it. */
export const linkAnchorClassName = uniqueClassName();

/**
 * The data attributes show the same state without a pointer or keyboard, and need the exact value
 * `true`.
 */
const hovered = "&:hover, &[data-hover='true']";
const focused = "&:focus-visible, &[data-focus='true']";

const look = css({
	display: 'inline',
	appearance: 'none',
	background: 'none',
	border: 'none',
	padding: 0,
	fontFamily: fontFamilies.default,
	textDecoration: 'none',
	textDecorationColor: 'transparent',
	cursor: 'pointer',
	[`${hovered}, ${focused}`]: {
		textDecoration: 'underline',
		textUnderlineOffset: 4,
		textDecorationThickness: 2,
		transition: `text-decoration ${motionDurations.default}ms ease-in-out`,
	},
	'&:focus': { outline: 'none' },
});

/**
 * These classes must follow `look`, which makes the underline's colour transparent. A link both
 * hovered and focused gets the blue, as the focus rule comes later with equal specificity.
 */
const colors = {
	light: css({
		color: colorTokens.light.text.link.default,
		fontWeight: fontWeightValues.regular,
		[hovered]: { textDecorationColor: palette.gray.light2 },
		[focused]: { textDecorationColor: palette.blue.base },
	}),
	dark: css({
		color: colorTokens.dark.text.link.default,
		fontWeight: fontWeightValues.bold,
		[hovered]: { textDecorationColor: palette.gray.dark2 },
		[focused]: { textDecorationColor: palette.blue.base },
	}),
};

const externalIcon = css({ position: 'relative', bottom: 2, left: -1, height: 12 });
const arrow = css({ position: 'relative', top: 1 });
/**
 * Both variants end 3px to the right. The one for hovering starts invisible 3px to the left, so it
 * travels 6px while it fades in.
 */
const arrows = {
	persist: css({ transform: 'translate3d(3px, 0, 0)' }),
	hover: css({
		opacity: 0,
		transform: 'translate3d(-3px, 0, 0)',
		transition: `${motionDurations.faster}ms ease-in`,
		transitionProperty: 'opacity, transform',
		[`.${linkAnchorClassName}:hover &, .${linkAnchorClassName}[data-hover='true'] &`]: {
			opacity: 1,
			transform: 'translate3d(3px, 0, 0)',
		},
	}),
};

/** For boxes with a ground of their own: links inside them, the kit's and plain ones, are underlined in these colours. */
export const linksInside = (color: string, hoverColor: string) =>
	css({
		[`&& a, && .${linkAnchorClassName}`]: {
			display: 'inline',
			fontSize: 'inherit',
			lineHeight: 'inherit',
			fontWeight: fontWeightValues.bold,
			color,
			textDecoration: 'underline',
			textDecorationColor: 'currentColor',
			textUnderlineOffset: 3,
			textDecorationThickness: 2,
			borderRadius: 4,
			'&:hover, &:focus-visible': { color: hoverColor, outline: 'none', 'span::after': { display: 'none' } },
			'&:focus-visible': { position: 'relative' },
		},
	});

const isWebAddress = (href: string) => /^https?:/i.test(href) && URL.canParse(href);

/** Links to the page's own host stay in the window, others open in a new one. */
function destination(href?: string) {
	// Compares host names without ports, so another port of the same host stays in the window.
	// `/docs` and `mailto:` addresses fail the test for a web address and get `_self` too.
	const isOutside = href && isWebAddress(href) && new URL(href).hostname !== window.location.hostname;
	return isOutside ? { target: '_blank', rel: 'noopener noreferrer' } : { target: '_self' };
}

export const Link = definePolymorphic<LinkProps>(
	(
		{
			as,
			arrowAppearance = 'none',
			hideExternalIcon = false,
			baseFontSize,
			darkMode,
			target,
			rel,
			children,
			className,
			...given
		},
		ref,
	) => {
		const { theme } = useDarkModeTheme(darkMode);
		const size = bodyFontSizeStyles[useBodyFontSize(baseFontSize)];
		const { Component, rest } = useHrefAwareTag(as, given, 'span');
		const isGiven = target !== undefined || rel !== undefined;
		// With just `target="_blank"` given, `rel` stays undefined and no attribute is written.
		// Elements other than `a`, such as the `span` used without an address, get no computed
		// target either.
		const opens = isGiven || Component !== 'a' ? { target, rel } : destination(rest.href);
		return (
			<Component
				{...opens}
				{...rest}
				ref={ref}
				className={cx(linkAnchorClassName, look, size, colors[theme], className)}
			>
				<span>{children}</span>
				{opens.target === '_blank' && !hideExternalIcon ? (
					<glyphs.OpenNewTab role="presentation" className={externalIcon} />
				) : (
					arrowAppearance !== 'none' && (
						<glyphs.ArrowRight role="presentation" size={12} className={cx(arrow, arrows[arrowAppearance])} />
					)
				)}
			</Component>
		);
	},
	'Link',
);
