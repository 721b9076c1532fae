import kebabCase from 'lodash/kebabCase';
import type { ReactNode } from 'react';
import type { GlyphComponent, GlyphProps } from './create-glyph';
import { glyphs } from './glyphs';

/** A component that draws one of the given glyphs by its name. It counts as a glyph itself. */
export function createIconComponent<Name extends string>(set: Readonly<Record<Name, GlyphComponent>>) {
	const Icon = ({ glyph, ...rest }: GlyphProps & { glyph: Name }): ReactNode => {
		if (Object.hasOwn(set, glyph)) {
			const Glyph: GlyphComponent = set[glyph];
			return <Glyph {...rest} />;
		}
		const similar = Object.keys(set).find(name => kebabCase(name) === kebabCase(glyph));
		console.error(
			'Error in Icon',
			`Could not find glyph named "${glyph}" in the icon set.`,
			similar && `Did you mean "${similar}?"`,
		);
		return null;
	};
	Icon.displayName = 'Icon';
	Icon.isGlyph = true as const;
	return Icon;
}

export const Icon = createIconComponent(glyphs);
