/*
 * Draws a message box whose colours, stripe and glyph follow a variant and the theme. `Banner`
 * works out theme and text size, joins fixed classes with those built for the variant, and puts
 * the glyph or a given picture before the text. It holds no open or closed state: a click on the
 * dismiss button goes to `onClose`, and the owner then stops rendering the banner. As the button
 * is removed, its effect's cleanup hands the focus on.
 */
import { type ComponentProps, cloneElement, type MouseEvent, type ReactElement, useLayoutEffect, useRef } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { glyphs } from '../icon/glyphs';
import { IconButton } from '../icon-button/icon-button';
import { fontFamilies } from '../tokens/tokens';
import { linkAnchorClassName, linksInside } from '../typography/link';
import { bodyFontSizeStyles, useBodyFontSize } from '../typography/typography';

const { blue, green, red, white, yellow } = palette;

export const BannerVariant = { Info: 'info', Warning: 'warning', Danger: 'danger', Success: 'success' } as const;
export type BannerVariant = (typeof BannerVariant)[keyof typeof BannerVariant];

export interface BannerProps extends Omit<ComponentProps<'div'>, 'onClose'> {
	variant?: BannerVariant;
	dismissible?: boolean;
	/** The dismiss button was clicked. The banner stays until its owner stops drawing it. */
	onClose?: (event: MouseEvent<HTMLElement>) => void;
	/** In place of the variant's glyph. */
	image?: ReactElement<{ className?: string }>;
	darkMode?: boolean;
	baseFontSize?: number;
}

/**
 * `family` supplies the shades for text, border and background. Stripe and glyph are set apart
 * from it and from each other because they can differ: a warning in the light theme has a `base`
 * stripe but a `dark2` glyph.
 */
const variants = {
	info: {
		family: blue,
		Glyph: glyphs.InfoWithCircle,
		stripe: { light: blue.base, dark: blue.light1 },
		glyph: { light: blue.base, dark: blue.light1 },
	},
	warning: {
		family: yellow,
		Glyph: glyphs.ImportantWithCircle,
		stripe: { light: yellow.base, dark: yellow.dark2 },
		glyph: { light: yellow.dark2, dark: yellow.base },
	},
	danger: {
		family: red,
		Glyph: glyphs.Warning,
		stripe: { light: red.base, dark: red.base },
		glyph: { light: red.base, dark: red.light1 },
	},
	success: {
		family: green,
		Glyph: glyphs.CheckmarkWithCircle,
		stripe: { light: green.dark1, dark: green.base },
		glyph: { light: green.dark1, dark: green.base },
	},
};

/**
 * The relative position anchors both the stripe and the dismiss button. The stripe reaches 1px
 * past the top and bottom to cover the borders there. It is 13px wide to hold the 12px corners,
 * but the gradient in `panelColors` leaves the right 6px transparent, so 7px show.
 */
const panel = css({
	position: 'relative',
	display: 'flex',
	padding: '10px 12px 10px 20px',
	border: '1px solid',
	borderLeft: 'none',
	borderRadius: 12,
	fontFamily: fontFamilies.default,
	'&::before': {
		content: '""',
		position: 'absolute',
		top: -1,
		bottom: -1,
		left: 0,
		width: 13,
		borderRadius: '12px 0 0 12px',
	},
});

/**
 * The dismiss button starts 8px from the edge and is 24px wide, so it reaches 32px in. This
 * padding leaves 4px more.
 */
const dismissiblePanel = css({ paddingRight: 36 });

function panelColors(variant: BannerVariant, theme: Theme): string {
	const { family, stripe } = variants[variant];
	const isLight = theme === 'light';
	// The first shadow lies on top, so each one shows only where it reaches past those before it.
	// In the light theme that makes 3px in the panel's background colour, 2px of white and 2px of
	// blue.
	const ring = isLight
		? `0 0 0 3px ${family.light3}, 0 0 0 5px ${white}, 0 0 0 7px ${blue.light1}`
		: `0 0 0 5px ${family.dark3}, 0 0 0 7px ${blue.light1}`;
	return css({
		color: isLight ? family.dark2 : family.light2,
		borderColor: isLight ? family.light2 : family.dark2,
		backgroundColor: isLight ? family.light3 : family.dark3,
		'&::before': { background: `linear-gradient(to left, transparent 6px, ${stripe[theme]} 6px)` },
		[`a:focus-visible, .${linkAnchorClassName}:focus-visible`]: { boxShadow: ring },
	});
}

const linkColors = (variant: BannerVariant, theme: Theme) => {
	const { family } = variants[variant];
	return theme === 'light' ? linksInside(family.dark3, family.dark2) : linksInside(family.light3, family.light2);
};

/**
 * The keys are the text sizes that `useBodyFontSize` gives. A relative offset lowers the glyph
 * without making the row any taller.
 */
const glyphPosition = {
	13: css({ position: 'relative', flexShrink: 0, top: 2 }),
	16: css({ position: 'relative', flexShrink: 0, top: 5.5 }),
};

/** The margins line the picture up with the base line of the text. */
const picture = css({ marginBlock: 3, width: 32, height: 32, flexShrink: 0 });

/**
 * Without `minWidth: 0` a flex item won't get narrower than its longest word, and the text could
 * run out of the panel.
 */
const message = css({ flex: '1 1 auto', alignSelf: 'center', minWidth: 0 });
/**
 * These margins add to the panel's padding: dismissible and without a picture, 36 + 32 = 68px stay
 * free on the right.
 */
const messageMargins = (hasImage: boolean, dismissible: boolean) =>
	css(
		hasImage
			? { marginLeft: 17, marginRight: dismissible ? 28 : 4 }
			: { marginLeft: 13, marginRight: dismissible ? 32 : 10 },
	);

const dismissButton = css({
	position: 'absolute',
	top: 8,
	right: 8,
	width: 24,
	height: 24,
	flexShrink: 0,
	cursor: 'pointer',
});

function dismissButtonColors(variant: BannerVariant, theme: Theme): string {
	const { family } = variants[variant];
	const color = theme === 'light' ? family.dark2 : family.light2;
	// The same shade as the panel's border, one step from its background, so that the disc stands
	// out.
	const disc = theme === 'light' ? family.light2 : family.dark2;
	const boxShadow = theme === 'light' ? 'none' : `0 0 0 2px ${family.dark3}, 0 0 0 4px ${blue.light1}`;
	return css({
		color,
		'&:hover, &:active, &:focus-visible': { color, boxShadow, '&::before': { backgroundColor: disc } },
	});
}

/**
 * What the Tab key would usually stop at. Disabled controls and those with a `tabindex` of -1 are
 * left out.
 */
const controls = ':is(a[href], button, input, textarea, select, [tabindex="0"]):not(:disabled, [tabindex="-1"])';

/** Closes the message. Whoever does that by key goes on with the control that follows. */
function DismissButton(props: ComponentProps<typeof IconButton>) {
	const button = useRef<HTMLButtonElement>(null);
	// It has to be a layout effect: React runs its cleanup before it takes the button out of the
	// document, while the button still has the focus and a place among the controls. The cleanup
	// of a plain effect could come too late for both.
	useLayoutEffect(() => {
		// Kept in a variable because the ref may already be empty when the cleanup runs.
		const element = button.current;
		return () => {
			// If the focus is elsewhere, it stays there.
			if (!element || document.activeElement !== element) return;
			const all = Array.from(document.querySelectorAll<HTMLElement>(controls)).filter(control =>
				control.checkVisibility(),
			);
			// The controls come in document order. With "Before", the dismiss button and "Next",
			// the button has index 1 and "Next" gets the focus. After the last control there is
			// nothing to focus, and `?.` skips the call.
			all[all.indexOf(element) + 1]?.focus({ preventScroll: true });
		};
	}, []);
	// Ref and label come after the spread, so that props can't replace them.
	return <IconButton {...props} ref={button} aria-label="Close Message" />;
}

/** A message in the flow of a page. Warnings and errors are read out as soon as they appear. */
export function Banner({
	variant = BannerVariant.Info,
	dismissible = false,
	onClose,
	image,
	children,
	className,
	darkMode,
	baseFontSize,
	...rest
}: BannerProps) {
	// The button gets the resolved `isDark`, so it follows the banner's theme even where
	// `darkMode` was left out.
	const { darkMode: isDark, theme } = useDarkModeTheme(darkMode);
	const size = useBodyFontSize(baseFontSize);
	const { Glyph, glyph } = variants[variant];
	// `role` comes before `rest`, so a caller can set another one. The class names come after it,
	// with the caller's own last in the list.
	return (
		<div
			role={variant === 'danger' || variant === 'warning' ? 'alert' : undefined}
			{...rest}
			className={cx(
				panel,
				dismissible && dismissiblePanel,
				bodyFontSizeStyles[size],
				panelColors(variant, theme),
				linkColors(variant, theme),
				className,
			)}
		>
			{image ? (
				cloneElement(image, { className: picture })
			) : (
				<Glyph role="presentation" fill={glyph[theme]} className={glyphPosition[size]} />
			)}
			<div className={cx(message, messageMargins(image !== undefined, dismissible))}>{children}</div>
			{dismissible && (
				<DismissButton
					onClick={onClose}
					darkMode={isDark}
					className={cx(dismissButton, dismissButtonColors(variant, theme))}
				>
					<glyphs.X role="presentation" />
				</DismissButton>
			)}
		</div>
	);
}
Banner.displayName = 'Banner';
