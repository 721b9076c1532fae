/*
 * Draws a switch as a button whose state belongs entirely to its owner: a click calls `onChange`
 * with the opposite of `checked`, and nothing moves until new props arrive. The state is written
 * to `aria-checked`, and the styles read it from there, so what is seen and what is announced stay
 * the same. The knob finds that state through a class name of its own on the button.
 */
import type { ComponentPropsWithRef, MouseEvent } from 'react';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { Icon } from '../icon/icon';
import { focusRingShadows, hoverRingShadows, motionDurations } from '../tokens/tokens';

const { blue, gray, white } = palette;
/**
 * The ground's fade lasts this long, and the checked switch waits just as long before taking its
 * colour. With different values the colour would jump in too early or lag behind the fade.
 */
const duration = motionDurations.default;

/**
 * The type of sizes is derived from these values, so a new one also needs an entry in the tables
 * of switch and knob sizes.
 */
export const toggleSizes = { Default: 'default', Small: 'small', XSmall: 'xsmall' } as const;
type ToggleSize = (typeof toggleSizes)[keyof typeof toggleSizes];

/**
 * The button's own `onChange` takes a change event, so it is dropped in favour of one that takes
 * the new state first.
 */
export interface ToggleProps extends Omit<ComponentPropsWithRef<'button'>, 'onChange'> {
	checked?: boolean;
	/** Asks the owner for the other state. */
	onChange?: (checked: boolean, event: MouseEvent<HTMLButtonElement>) => void;
	size?: ToggleSize;
	darkMode?: boolean;
	'data-palid'?: string;
}

/**
 * The knob's styles depend on its parent's state, and this name lets them select the parent
 * without knowing its generated classes.
 */
const toggleClassName = uniqueClassName('toggle-button');
const checked = `.${toggleClassName}[aria-checked="true"]`;

/** The ground fades in under the knob and the switch takes its colour only then. */
const switchStyle = css({
	position: 'relative',
	boxSizing: 'border-box',
	display: 'inline-block',
	flexShrink: 0,
	padding: 0,
	border: '1px solid',
	borderRadius: 50,
	cursor: 'pointer',
	transition: `all ${duration}ms ease-in-out, background-color 0ms`,
	'&:focus': { outline: 'none' },
	'&:disabled': { cursor: 'not-allowed' },
	'&::before': {
		content: '""',
		position: 'absolute',
		inset: 0,
		borderRadius: 50,
		opacity: 0,
		transform: 'scale(0.85)',
		transition: `${duration}ms ease-in-out`,
		transitionProperty: 'opacity, transform',
	},
	'&[aria-checked="true"]': { transitionDelay: `${duration}ms` },
	'&[aria-checked="true"]:not(:disabled)::before': { opacity: 1, transform: 'scale(1)' },
});
/**
 * The 1px border is part of these measures, so the knob moves in a space 2px smaller each way, 54
 * by 30 for the default.
 */
const switchSizes: Record<ToggleSize, string> = {
	default: css({ height: 32, width: 56 }),
	small: css({ height: 22, width: 40 }),
	xsmall: css({ height: 14, width: 24 }),
};
/**
 * The rules for checked and disabled weigh the same, so the later one wins: disabled has to stay
 * below checked, or a disabled switch that is on would keep its full colour.
 */
const switchLook = (theme: Theme, off: string, on: string, disabled: string) =>
	css({
		backgroundColor: off,
		borderColor: off,
		'&::before': { backgroundColor: on },
		'&[aria-checked="true"]': { backgroundColor: on, borderColor: on },
		'&:disabled': { backgroundColor: disabled, borderColor: disabled },
		'&:hover:enabled': { boxShadow: hoverRingShadows[theme].gray },
		'&:focus-visible:enabled': { boxShadow: focusRingShadows[theme].default },
	});
/**
 * The colours are given in the order off, on, disabled.
 */
const switchLooks: Record<Theme, string> = {
	light: switchLook('light', gray.base, blue.base, gray.light2),
	dark: switchLook('dark', gray.dark1, blue.light1, gray.dark2),
};

const knobStyle = css({
	position: 'absolute',
	top: 0,
	bottom: 0,
	margin: 'auto',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	borderRadius: '50%',
	overflow: 'hidden',
	transition: `all ${duration}ms ease-in-out`,
});
/**
 * The knob is moved by a transform, so `left` stays the same in both states. For the default size
 * it starts at 1px and ends at 1 + 24 + 28 = 53 of 54px, which leaves 1px at either end. A changed
 * diameter or width needs a new shift.
 */
const knobSize = (diameter: number, left: number | undefined, shift: number) =>
	css({ width: diameter, height: diameter, left, [`${checked} > &`]: { transform: `translateX(${shift}px)` } });
const knobSizes: Record<ToggleSize, string> = {
	default: knobSize(28, 1, 24),
	small: knobSize(18, 1, 18),
	xsmall: knobSize(12, undefined, 10),
};

/** Off, the mark has the knob's colour and isn't seen. */
const knobLook = (disabledKnob: string, mark: string, disabledMark: string) =>
	css({
		backgroundColor: white,
		color: white,
		[`${checked} > &`]: { color: mark },
		'button:disabled > &': { backgroundColor: disabledKnob, color: disabledKnob },
		[`${checked}:disabled > &`]: { color: disabledMark },
	});
/**
 * Disabled and off, the mark takes the knob's colour and stays unseen. Disabled and on, the third
 * colour applies instead, because its selector is the more specific one.
 */
const knobLooks: Record<Theme, string> = {
	light: knobLook(gray.light3, blue.base, gray.light1),
	dark: knobLook(gray.dark1, blue.light1, gray.dark2),
};
/**
 * The smallest size has no entry as its knob is drawn without a mark; the check of the size below
 * also lets the lookup type-check.
 */
const markSizes = { default: 16, small: 14 };

/** A switch. Whether it is on is up to its owner. */
export function Toggle({
	checked = false,
	onChange,
	onClick,
	size = toggleSizes.Default,
	darkMode,
	'data-palid': palId = 'pal-toggle',
	className,
	...rest
}: ToggleProps) {
	const { theme } = useDarkModeTheme(darkMode);
	// The order of the props matters: a caller can replace `type`, whose default keeps the switch
	// from submitting a form, but not the role or `aria-checked`, which come after the spread.
	return (
		<button
			type="button"
			data-palid={palId}
			{...rest}
			role="switch"
			aria-checked={checked}
			className={cx(toggleClassName, switchStyle, switchSizes[size], switchLooks[theme], className)}
			onClick={event => {
				// The caller's own handler runs first, and `onChange` follows whatever that
				// handler does with the event. A disabled button gets no clicks, so neither is
				// called then.
				onClick?.(event);
				onChange?.(!checked, event);
			}}
		>
			<span className={cx(knobStyle, knobSizes[size], knobLooks[theme])}>
				{size !== 'xsmall' && <Icon glyph="Checkmark" role="presentation" size={markSizes[size]} />}
			</span>
		</button>
	);
}
Toggle.displayName = 'Toggle';
