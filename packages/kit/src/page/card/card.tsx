/*
 * Draws a panel whose look is put together from styles built once, at load: a shared base, the
 * colours of the theme and, on request, a clickable set for the same theme. The component only
 * picks among them and passes the remaining props to the element, a div unless the caller names
 * another.
 */
import { rgba } from 'polished';
import { palette } from '../foundation/palette';
import { definePolymorphic } from '../foundation/polymorph';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { focusRingShadows, fontFamilies, motionDurations, textScales } from '../tokens/tokens';

const { black, gray, white } = palette;

const shadows = {
	light: { resting: `0 4px 10px -4px ${rgba(black, 0.3)}`, raised: `0 4px 20px -4px ${rgba(black, 0.2)}` },
	dark: { resting: '0 4px 20px -4px #01121A', raised: `0 4px 20px -4px ${rgba('#000000', 0.7)}` },
};

/**
 * transitionProperty has to follow the transition shorthand, which would otherwise reset it to
 * all.
 */
const look = css({
	position: 'relative',
	boxSizing: 'border-box',
	minHeight: 68,
	padding: 24,
	border: '1px solid',
	borderRadius: 24,
	fontFamily: fontFamilies.default,
	...textScales.body1,
	transition: `${motionDurations.default}ms ease-in-out`,
	transitionProperty: 'border, box-shadow',
});

const colors = {
	light: css({
		borderColor: gray.light2,
		background: white,
		color: gray.dark3,
		boxShadow: shadows.light.resting,
	}),
	dark: css({
		borderColor: gray.dark2,
		background: black,
		color: white,
		boxShadow: shadows.dark.resting,
	}),
};

/**
 * A box-shadow is replaced whole, so each rule lists every shadow that must show. Hover with focus
 * has its own rule, more specific than either alone; without it the later hover rule would drop
 * the focus ring.
 */
const clickable = {
	light: css({
		cursor: 'pointer',
		'&:focus': { outline: 'none', boxShadow: `${focusRingShadows.light.default}, ${shadows.light.resting}` },
		'&:hover, &:active': { borderColor: gray.light2, boxShadow: shadows.light.raised },
		'&:hover:focus': { boxShadow: `${focusRingShadows.light.default}, ${shadows.light.raised}` },
	}),
	dark: css({
		cursor: 'pointer',
		'&:focus': { outline: 'none', boxShadow: `${shadows.dark.resting}, ${focusRingShadows.dark.default}` },
		'&:hover': { boxShadow: shadows.dark.raised },
		'&:hover:focus': { boxShadow: `${shadows.dark.raised}, ${focusRingShadows.dark.default}` },
	}),
};

/** A panel for content. With the style "clickable" it only looks so: the caller gives the handler and the role. */
export const Card = definePolymorphic<{ contentStyle?: 'clickable' | 'none'; darkMode?: boolean }>(
	({ as: Component = 'div', contentStyle, darkMode, className, ...rest }) => {
		const { theme } = useDarkModeTheme(darkMode);
		return (
			<Component
				{...rest}
				className={cx(look, colors[theme], contentStyle === 'clickable' && clickable[theme], className)}
			/>
		);
	},
	'Card',
);
