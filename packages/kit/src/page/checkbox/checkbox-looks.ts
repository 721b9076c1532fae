/*
 * Computes the styles for the three moving parts of a checkbox: the box, the mark in it and the
 * ripple behind it. Each is a function of the same State, cached by its values. Motion is left to
 * CSS: the styles for checked and unchecked carry different delays, and the browser plays the
 * change from one to the other.
 */
import memoize from 'lodash/memoize';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { motionDurations } from '../tokens/tokens';

const { blue, gray, white } = palette;

const size = 14;
/**
 * The ripple lasts 4 of these and starts 16/9 in, so 20/9 of them are left to see.
 */
const duration = motionDurations.faster;

const colors = {
	light: {
		border: gray.dark2,
		fill: blue.base,
		ripple: blue.dark1,
		disabledBorder: gray.light2,
		disabledFill: gray.light3,
		disabledMarkedFill: gray.light2,
		disabledMark: gray.light3,
	},
	dark: {
		border: gray.base,
		fill: blue.light1,
		ripple: blue.light2,
		disabledBorder: gray.dark2,
		disabledFill: gray.dark3,
		disabledMarkedFill: gray.dark2,
		disabledMark: gray.dark1,
	},
};

interface State {
	theme: Theme;
	checked: boolean;
	/** Checked or indeterminate: a mark is shown. */
	marked: boolean;
	disabled: boolean;
	animated: boolean;
}

/**
 * The key is the values in the order the caller wrote them, as in "light,true,true,false,true", so
 * callers must build the State in its declared order or two different states could share a key.
 */
const byState = <T>(make: (state: State) => T) => memoize(make, state => Object.values(state).join());

/** The drawn box. A disc grows in it when it is checked, and the colours below follow behind its edge. */
export const boxStyle = byState(({ theme, checked, marked, disabled, animated }: State) => {
	const look = colors[theme];
	const discColor = disabled ? (marked ? look.disabledMarkedFill : look.disabledFill) : look.fill;
	// When an enabled box is checked, its ground turns to the fill only after the disc has grown
	// for d; on unchecking the ground clears at once and the disc starts to shrink after d / 2.
	const background = disabled ? discColor : marked ? look.fill : 'transparent';
	const d = animated ? duration : 0;
	// About -41.4 on each side, which makes the disc 182.8% as wide as the 10px inside the border,
	// or 18.3px. The diagonal there is 14.1px, so the full disc covers the corners.
	const overhang = 100 - 100 * Math.SQRT2;
	return css({
		position: 'relative',
		boxSizing: 'border-box',
		width: size,
		height: size,
		display: 'flex',
		alignItems: 'center',
		justifyContent: 'center',
		overflow: 'hidden',
		border: '2px solid',
		borderRadius: 3,
		borderColor: disabled ? look.disabledBorder : marked ? look.fill : look.border,
		backgroundColor: background,
		// A marked box keeps its colours: high contrast would take away the ground, and leave white on white.
		forcedColorAdjust: marked ? 'none' : undefined,
		transition: [
			`box-shadow ${d}ms ease-in-out`,
			`background-color 0ms ${checked ? d : 0}ms`,
			`border-color 0ms ${checked ? 0 : d}ms`,
		].join(),
		'&::before': {
			content: '""',
			position: 'absolute',
			inset: `${overhang}%`,
			borderRadius: '50%',
			backgroundColor: discColor,
			transform: `scale(${checked ? 1 : 0})`,
			transition: `transform ${d}ms ease-in-out ${checked ? 0 : d / 2}ms`,
		},
	});
});

export const markStyle = byState(({ theme, marked, disabled, animated }: State) => {
	const d = animated ? duration : 0;
	return css({
		position: 'relative',
		color: disabled ? colors[theme].disabledMark : white,
		transform: marked ? 'scale(1) rotate(0deg)' : 'scale(0) rotate(-45deg)',
		transition: `transform ${d}ms ease-in-out ${marked ? d / 8 : 0}ms`,
	});
});

/** The ripple starts part-way, by which it seems to come from behind the box. */
export const rippleStyle = byState(({ theme, checked, animated }: State) =>
	css({
		gridArea: 'check',
		alignSelf: 'center',
		position: 'relative',
		top: 2,
		zIndex: -1,
		width: size,
		height: size,
		borderRadius: '50%',
		backgroundColor: colors[theme].ripple,
		transform: 'scale(0)',
		...(checked &&
			animated && {
				transform: 'scale(2.25)',
				opacity: 0,
				transition: ['transform', 'opacity']
					.map(name => `${name} ${4 * duration}ms ease-out ${(-16 / 9) * duration}ms`)
					.join(),
			}),
	}),
);

/**
 * Dropping the transition also drops its delays, so the end state shows at once; ::before is named
 * for the disc.
 */
export const stillStyle = css({
	'@media (prefers-reduced-motion: reduce)': { '&, &::before': { transition: 'none' } },
});
