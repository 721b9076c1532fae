import drawings from 'virtual:glyph-drawings';
import type { ReactNode } from 'react';
import { createGlyphComponent, type GlyphArtwork, type GlyphComponent } from './create-glyph';
import type { glyphSources } from './glyph-sources';

/** What the icon package has no drawing for. */
const ownShapes = {
	Array: <path d="M2 1h4v2H4v10h2v2H2zM14 1h-4v2h2v10h-2v2h4z" fill="currentColor" />,
	Circle: <circle cx={8} cy={8} r={7} fill="currentColor" />,
	Colon: <path d="M6 3h4v4H6zM6 9h4v4H6z" fill="currentColor" />,
	Shirt: <path d="M5 2a3 3 0 0 0 6 0l5 3-2 4-2-1v6H4V8L2 9 0 5z" fill="currentColor" />,
	Stop: <rect x={3} y={3} width={10} height={10} rx={1} fill="currentColor" />,
};

export type GlyphName = keyof typeof glyphSources | keyof typeof ownShapes;

/** These two leave the root's fill to the page. */
const withoutRootFill = new Set(['Lacewing', 'UpDownCarets']);

/** Draws the shapes once and uses the same elements again at every size. */
function artwork(name: string, draw: () => ReactNode): GlyphArtwork {
	const fill = withoutRootFill.has(name) ? undefined : 'none';
	let shapes: ReactNode;
	return props => {
		shapes ??= draw();
		return (
			// biome-ignore lint/a11y/noSvgWithoutTitle: the glyph around it passes its label.
			<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" width={16} height={16} fill={fill} {...props}>
				{shapes}
			</svg>
		);
	};
}

const artworks = [
	...Object.entries(ownShapes).map(([name, shapes]) => [name, artwork(name, () => shapes)] as const),
	...Object.entries(drawings).map(([name, paths]) => {
		const clipRule = withoutRootFill.has(name) ? undefined : 'evenodd';
		const draw = () =>
			paths.map(({ d, rule }) =>
				rule === 'evenodd' ? (
					<path key={d} d={d} fill="currentColor" fillRule="evenodd" clipRule={clipRule} />
				) : (
					<path key={d} d={d} fill="currentColor" />
				),
			);
		return [name, artwork(name, draw)] as const;
	}),
].sort(([a], [b]) => (a < b ? -1 : 1));

/** Every glyph by its name, in the order of the names. */
export const glyphs = Object.fromEntries(
	artworks.map(([name, drawn]) => [name, createGlyphComponent(name, drawn)]),
) as Readonly<Record<GlyphName, GlyphComponent>>;
