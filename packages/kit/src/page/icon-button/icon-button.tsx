/*
 * Draws a round button around a glyph, or a link when the tag chosen from the properties is one.
 * The styles for both themes are built once, when the module loads, and a render only joins the
 * classes for its size, theme and state. Their order matters: active and disabled follow the theme
 * they modify, and the caller's class comes last.
 */
import { transparentize } from 'polished';
import { reportMissingAriaLabel } from '../descendants/report-missing-aria-label';
import { ignoreClick } from '../foundation/events';
import { palette } from '../foundation/palette';
import { definePolymorphic, type PolymorphicProps, useHrefAwareTag } from '../foundation/polymorph';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { focusRingShadows, motionDurations } from '../tokens/tokens';

const { black, gray, transparent } = palette;

interface IconButtonOwnProps {
	size?: 'small' | 'default' | 'large' | 'xlarge';
	darkMode?: boolean;
	/** A disabled button can be focused, but ignores clicks. */
	disabled?: boolean;
	/** Drawn pressed, for an action that is switched on. */
	active?: boolean;
}

export type IconButtonProps = PolymorphicProps<IconButtonOwnProps>;

const transition = `${motionDurations.default}ms ease-in-out`;

/**
 * The halo is the ::before, which rests at 0.8 of the button and grows to its full size: from 22.4
 * to 28 pixels on the default one. It has no colour here; the theme and active styles give it one.
 * The relative position anchors both the halo and the glyph holder.
 */
const rootStyle = css({
	display: 'inline-block',
	position: 'relative',
	flexShrink: 0,
	padding: 0,
	border: 'none',
	borderRadius: 100,
	appearance: 'none',
	cursor: 'pointer',
	backgroundColor: transparent,
	transition: `color ${transition}, box-shadow ${transition}`,
	'&::before': {
		content: '""',
		position: 'absolute',
		inset: 0,
		borderRadius: '100%',
		transform: 'scale(0.8)',
		transition: `all ${transition}`,
	},
	'&:active::before, &:hover::before, &:focus::before': { transform: 'scale(1)' },
	'&:focus': { outline: 'none' },
});

/**
 * The glyph lies in an absolutely placed holder and can't stretch the button, so these boxes alone
 * set its size.
 */
const sizeStyles = {
	small: css({ width: 28, height: 28 }),
	default: css({ width: 28, height: 28 }),
	large: css({ width: 36, height: 36 }),
	xlarge: css({ width: 42, height: 42 }),
};

/**
 * transparentize takes 0.9 off the opacity, which leaves an opaque gray at 0.1 for the halo.
 */
const colors: Record<Theme, { rest: string; strong: string; halo: string; disabled: string }> = {
	light: { rest: gray.dark1, strong: black, halo: transparentize(0.9, gray.dark2), disabled: gray.light1 },
	dark: { rest: gray.light1, strong: gray.light3, halo: transparentize(0.9, gray.light2), disabled: gray.dark1 },
};

/**
 * The root removes the outline on focus, so the shadow set here is what marks keyboard focus.
 */
const themeStyle = (theme: Theme) => {
	const { rest, strong, halo } = colors[theme];
	return css({
		color: rest,
		'&:hover, &:active, &:focus-visible': {
			color: strong,
			'&::before': { backgroundColor: halo },
		},
		'&:focus-visible': { boxShadow: focusRingShadows[theme].default },
	});
};
const activeStyle = (theme: Theme) =>
	css({
		color: colors[theme].strong,
		'&::before': {
			backgroundColor: colors[theme].halo,
			transform: 'scale(1)',
			// Only high contrast shows this outline, where grounds aren't drawn.
			outline: '1px solid transparent',
		},
	});
/**
 * The states are repeated because a plain rule would lose to the more specific hover and focus
 * rules of the theme. The focus shadow is left alone, since a disabled button can still be
 * focused.
 */
const disabledStyle = (theme: Theme) =>
	css({
		cursor: 'not-allowed',
		'&, &:hover, &:active, &:focus': {
			color: colors[theme].disabled,
			backgroundColor: transparent,
			'&::before': { backgroundColor: transparent },
		},
	});

const themeStyles = { light: themeStyle('light'), dark: themeStyle('dark') };
const activeStyles = { light: activeStyle('light'), dark: activeStyle('dark') };
const disabledStyles = { light: disabledStyle('light'), dark: disabledStyle('dark') };

const glyphHolderStyle = css({
	position: 'absolute',
	inset: 0,
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
});

export const IconButton = definePolymorphic<IconButtonOwnProps>((props, ref) => {
	const {
		size = 'default',
		darkMode,
		disabled = false,
		active = false,
		as,
		onClick,
		className,
		children,
		...others
	} = props;
	reportMissingAriaLabel(others, 'IconButton');
	const { theme } = useDarkModeTheme(darkMode);
	const { Component, rest } = useHrefAwareTag(as, others, 'button');
	// Without a type, a button inside a form would submit it. A caller may still set another type,
	// as the rest follows, but not undo the disabled state, which comes after the rest.
	return (
		<Component
			type={Component === 'button' ? 'button' : undefined}
			{...rest}
			ref={ref}
			aria-disabled={disabled || undefined}
			onClick={disabled ? ignoreClick : onClick}
			className={cx(
				rootStyle,
				sizeStyles[size],
				themeStyles[theme],
				active && activeStyles[theme],
				disabled && disabledStyles[theme],
				className,
			)}
		>
			<span className={glyphHolderStyle}>{children}</span>
		</Component>
	);
}, 'IconButton');
