import { createGlyphComponent, type Icon } from '@gannet/gannet-components/page';
import { type ComponentProps, type ComponentType, type SVGProps, useId } from 'react';

interface ColorProps {
	/** A transparent circle shows that it is crossed out. */
	hexColor: string;
}

function Circle({ hexColor, ...props }: SVGProps<SVGSVGElement> & Partial<ColorProps>) {
	const clipId = useId();
	return (
		// biome-ignore lint/a11y/noSvgWithoutTitle: the glyph around it passes its label.
		<svg viewBox="0 0 16 16" fill="none" {...props}>
			<clipPath id={clipId}>
				<circle cx="8" cy="8" r="7.5" />
			</clipPath>
			<path d="M14 2L2 14" stroke="#DB3030" strokeOpacity="0.5" strokeWidth="1.5" clipPath={`url(#${clipId})`} />
			<circle cx="8" cy="8" r="7.5" stroke="#889397" fill={hexColor} />
		</svg>
	);
}

/** Shows the colour of a connection. */
export const ColorCircle = createGlyphComponent('ColorCircle', Circle) as ComponentType<
	Omit<ComponentProps<typeof Icon>, 'glyph'> & ColorProps
>;
