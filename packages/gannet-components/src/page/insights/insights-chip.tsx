/*
 * Renders a fixed "insight" chip with a bulb, in blues picked for the light or dark theme.
 */
import { Chip, css, cx, palette } from '@gannet/kit/page';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';

const { blue } = palette;

const chipStyle = css({ fontWeight: 'bold', textTransform: 'uppercase' });
/**
 * The border is an inset shadow, so it takes no room in the layout and needs no border width.
 */
const chipColors = (color: string, backgroundColor: string, border: string) =>
	css({ color, backgroundColor, boxShadow: `inset 0 0 0 1px ${border}`, '& svg': { color } });
const colors = {
	light: chipColors(blue.dark1, blue.light3, blue.light2),
	dark: chipColors(blue.light2, blue.dark2, blue.dark1),
};

/** Marks what an insight is about. */
export const InsightsChip = () => (
	<Chip
		label="insight"
		glyph={<Icon glyph="Bulb" role="presentation" />}
		className={cx(chipStyle, colors[useDarkMode() ? 'dark' : 'light'])}
	/>
);
