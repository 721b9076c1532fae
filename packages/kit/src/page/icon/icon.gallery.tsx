/*
 * Gallery of the icons: one glyph at each named size and at 40 pixels, then the whole set with
 * names.
 */
import { glyphSizes } from './create-glyph';
import { glyphs } from './glyphs';
import { Icon } from './icon';

const cell = {
	display: 'inline-flex',
	flexDirection: 'column',
	alignItems: 'center',
	gap: 4,
	width: 92,
	height: 44,
} as const;

export default {
	// The cast only satisfies the types; 40 reaches Icon as a plain number.
	Sizes: () =>
		([...Object.keys(glyphSizes), 40] as (keyof typeof glyphSizes)[]).map(size => (
			<Icon key={size} glyph="Beaker" size={size} />
		)),
	'All glyphs': () =>
		Object.entries(glyphs).map(([name, Glyph]) => (
			<span key={name} style={cell}>
				<Glyph />
				<small style={{ font: '9px sans-serif' }}>{name}</small>
			</span>
		)),
};
