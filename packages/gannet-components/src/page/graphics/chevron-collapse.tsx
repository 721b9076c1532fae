/*
 * Draws two chevrons that point at each other and makes a kit glyph of them.
 */
import { createGlyphComponent, palette } from '@gannet/kit/page';
import type { SVGProps } from 'react';
import { useDarkMode } from '../theme/dark-mode';

function Chevrons(props: SVGProps<SVGSVGElement>) {
	// The colour goes on the path itself, so a `stroke` passed to the `svg` doesn't change it.
	const color = useDarkMode() ? palette.gray.light1 : palette.gray.dark1;
	return (
		// biome-ignore lint/a11y/noSvgWithoutTitle: the glyph around it passes its label.
		<svg viewBox="0 0 16 16" fill="none" {...props}>
			<path
				d="M4.5 2.5L8 6L11.5 2.5M4.5 13.5L8 10L11.5 13.5"
				stroke={color}
				strokeWidth={1.5}
				strokeLinecap="round"
				strokeLinejoin="round"
			/>
		</svg>
	);
}

export const ChevronCollapse = createGlyphComponent('ChevronCollapse', Chevrons);
