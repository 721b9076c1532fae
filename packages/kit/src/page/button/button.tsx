/*
 * Draws a button, or a link when it gets an href, with optional glyphs around its label. The
 * component resolves theme and text size from its props and the surrounding context, asks
 * button-looks for colours, and lays a row of content over a ripple layer. While loading, the
 * ripple layer gives way to a row with the indicator, which either covers the content or replaces
 * it. Disabling is done with ARIA and a swapped click handler, not with the native attribute, so
 * that the button can still take focus.
 */
import { Children, cloneElement, type ReactElement, type ReactNode, useLayoutEffect, useRef } from 'react';
import { isElementOfComponent } from '../foundation/elements';
import { ignoreClick } from '../foundation/events';
import { palette } from '../foundation/palette';
import { definePolymorphic, type PolymorphicProps, useHrefAwareTag } from '../foundation/polymorph';
import { type Theme, useBaseFontSize, useDarkModeTheme } from '../foundation/provider';
import { registerRipple } from '../foundation/ripple';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import {
	bodyFontSizes,
	type ControlSize,
	controlSizes,
	fontFamilies,
	fontWeightValues,
	motionDurations,
	textScales,
} from '../tokens/tokens';
import { ButtonVariant, buttonColors, glyphColor, rippleColor } from './button-looks';

export { ButtonVariant } from './button-looks';

export const ButtonSize = controlSizes;
export type ButtonSize = ControlSize;

type GlyphElement = ReactElement<Record<string, unknown>>;

interface ButtonOwnProps {
	variant?: ButtonVariant;
	size?: ButtonSize;
	darkMode?: boolean;
	baseFontSize?: number;
	/** A disabled button can be focused, but ignores clicks. */
	disabled?: boolean;
	leftGlyph?: GlyphElement;
	rightGlyph?: GlyphElement;
	isLoading?: boolean;
	loadingIndicator?: GlyphElement;
	/**
	 * Stands in for the children while loading; without it they stay, unseen, and keep the width.
	 */
	loadingText?: ReactNode;
}

export type ButtonProps = PolymorphicProps<ButtonOwnProps>;

/** The row of glyphs and label, for owners that lay it out differently. */
export const buttonContentClassName = uniqueClassName('button-content');

/**
 * The position and zIndex make the root the frame for its absolute layers and a stacking context
 * of its own. The transparent border reserves the pixel that buttonColors paints.
 */
const rootStyle = css({
	appearance: 'none',
	boxSizing: 'border-box',
	position: 'relative',
	display: 'inline-flex',
	alignItems: 'stretch',
	margin: 0,
	padding: 0,
	border: '1px solid transparent',
	borderRadius: 6,
	cursor: 'pointer',
	zIndex: 0,
	fontFamily: fontFamilies.default,
	fontWeight: fontWeightValues.medium,
	transition: `all ${motionDurations.default}ms ease-in-out`,
	'&, &:hover, &:focus, &:active': { textDecoration: 'none' },
	'&:focus-visible': { outline: 'none' },
});

const baseTextStyles = {
	[bodyFontSizes.Body1]: css({ fontSize: textScales.body1.fontSize, lineHeight: textScales.body1.lineHeight }),
	[bodyFontSizes.Body2]: css({ fontSize: textScales.body2.fontSize, lineHeight: textScales.body2.lineHeight }),
};

/**
 * Heights include the 1px border: a default button of 36 leaves 34 for its content. The small and
 * default sizes take their text size from baseTextStyles.
 */
const sizeStyles = {
	xsmall: css({
		height: 22,
		fontSize: 12,
		lineHeight: '1em',
		fontWeight: fontWeightValues.bold,
		letterSpacing: 0.4,
		textTransform: 'uppercase',
	}),
	small: css({ height: 28 }),
	default: css({ height: 36 }),
	large: css({ height: 48, fontSize: textScales.large.fontSize, lineHeight: textScales.large.lineHeight }),
};

/**
 * As a flex item of the root it obeys zIndex without being positioned, and so paints over the
 * ripple layer that comes before it.
 */
const contentStyle = css({
	display: 'grid',
	gridAutoFlow: 'column',
	alignItems: 'center',
	justifyContent: 'center',
	width: '100%',
	height: '100%',
	boxSizing: 'border-box',
	zIndex: 0,
	// There is no room for a second line.
	whiteSpace: 'nowrap',
	userSelect: 'none',
	// Clicks land on the ripple's layer behind the content.
	pointerEvents: 'none',
});
const contentSizeStyles = {
	xsmall: css({ padding: '0 7px', gap: 6 }),
	small: css({ padding: '0 11px', gap: 6 }),
	default: css({ padding: '0 11px', gap: 6 }),
	large: css({ padding: '0 15px', gap: 8 }),
};
const spreadStyle = css({ justifyContent: 'space-between' });
const loweredStyle = css({ position: 'relative', top: 1 });
/**
 * Takes the loading row out of the flow, which leaves the invisible content to set the width.
 */
const overlayStyle = css({ position: 'absolute', inset: 0 });
/**
 * Opacity, unlike display none, keeps both the space and the accessible name.
 */
const invisibleStyle = css({ opacity: 0 });
const spinnerStyle = css({ justifySelf: 'center' });
/**
 * Clips the ripple to the inside of the border: the root's radius of 6 less its 1px border makes
 * 5.
 */
const rippleLayerStyle = css({ position: 'absolute', inset: 0, overflow: 'hidden', borderRadius: 5 });

const glyphSizes = { xsmall: 14, small: 16, default: 16, large: 20 };
const glyphStyles = { left: css({ justifySelf: 'right' }), right: css({ justifySelf: 'left' }) };

const spinnerColors: Record<Theme, string> = { light: palette.gray.dark1, dark: palette.gray.light1 };

function ButtonIcon({
	glyph,
	side,
	color,
	pixels,
	hasLabel,
}: {
	glyph: GlyphElement;
	side: 'left' | 'right';
	color: string;
	pixels: number;
	hasLabel: boolean;
}) {
	const look = css({ color, width: pixels, height: pixels });
	// Beside a label the glyph is decoration and hidden from screen readers; alone it keeps its
	// own role and name.
	return cloneElement(glyph, {
		className: cx(look, glyphStyles[side], glyph.props.className as string | undefined),
		...(hasLabel && { 'aria-hidden': true, role: 'presentation' }),
	});
}
ButtonIcon.displayName = 'ButtonIcon';

/** A tooltip stands among the children of its trigger, and names nothing. */
const isLabel = (child: ReactNode) => child !== '' && !isElementOfComponent(child, 'Popover');

/**
 * Without a colour the layer is drawn but no ripple is registered, which is how disabled buttons
 * stay still.
 */
function RippleLayer({ color }: { color: string | undefined }) {
	const layer = useRef<HTMLSpanElement>(null);
	useLayoutEffect(() => {
		// The result of registerRipple is handed to React as the effect's cleanup, for a change of
		// colour or unmounting.
		if (layer.current && color) return registerRipple(layer.current, { backgroundColor: color });
	}, [color]);
	return <span ref={layer} className={rippleLayerStyle} />;
}

export const Button = definePolymorphic<ButtonOwnProps>((props, ref) => {
	const {
		variant = ButtonVariant.Default,
		size = ButtonSize.Default,
		darkMode: ownDarkMode,
		baseFontSize: ownFontSize,
		disabled = false,
		leftGlyph,
		rightGlyph,
		isLoading = false,
		loadingIndicator,
		loadingText,
		as,
		onClick,
		className,
		children,
		...others
	} = props;
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const contextFontSize = useBaseFontSize();
	// The button's own size comes before the context's, and a value other than Body2's is treated
	// as Body1.
	const isLargeText = (ownFontSize ?? contextFontSize) === bodyFontSizes.Body2;
	const { Component, rest } = useHrefAwareTag(as, others, 'button');

	// toArray drops null, undefined and booleans, so a conditional child that came out false
	// doesn't count as a label.
	const hasLabel = Children.toArray(children).some(isLabel);
	const pixels = glyphSizes[size];
	const glyph = { hasLabel, pixels, color: glyphColor(theme, variant, disabled, !hasLabel) };
	const rowStyle = cx(buttonContentClassName, contentStyle, contentSizeStyles[size]);
	const isCovered = isLoading && !loadingText;

	// The type comes before rest so that callers can ask for "submit", while aria-disabled,
	// onClick and className come after it so that rest can't undo them.
	return (
		<Component
			type={Component === 'button' ? 'button' : undefined}
			data-palid="pal-button"
			{...rest}
			ref={ref}
			aria-disabled={disabled || undefined}
			onClick={disabled ? ignoreClick : onClick}
			className={cx(
				rootStyle,
				baseTextStyles[isLargeText ? bodyFontSizes.Body2 : bodyFontSizes.Body1],
				sizeStyles[size],
				buttonColors(theme, variant, disabled),
				className,
			)}
		>
			{!isLoading && <RippleLayer color={disabled ? undefined : rippleColor(theme, variant)} />}
			{isLoading && (
				<span className={cx(rowStyle, isCovered && overlayStyle)}>
					{loadingIndicator &&
						cloneElement(loadingIndicator, {
							sizeOverride: pixels === 20 ? 20 : 16,
							colorOverride: spinnerColors[theme],
							'data-testid': 'pal-button-spinner',
							className: cx(loadingIndicator.props.className as string | undefined, isCovered && spinnerStyle),
						})}
					{loadingText}
				</span>
			)}
			{(!isLoading || isCovered) && (
				<span className={cx(rowStyle, darkMode && rightGlyph && spreadStyle, isCovered && invisibleStyle)}>
					{leftGlyph && <ButtonIcon {...glyph} glyph={leftGlyph} side="left" />}
					{hasLabel && isLargeText ? <span className={loweredStyle}>{children}</span> : children}
					{rightGlyph && <ButtonIcon {...glyph} glyph={rightGlyph} side="right" />}
				</span>
			)}
		</Component>
	);
}, 'Button');
