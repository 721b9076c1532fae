import { type ComponentType, isValidElement, type ReactNode, type SVGProps } from 'react';
import { css, cx } from '../foundation/style-instance';

export const glyphSizes = { small: 14, default: 16, large: 20, xlarge: 24 } as const;
export type GlyphSize = keyof typeof glyphSizes | number;

export interface GlyphProps extends Omit<SVGProps<SVGSVGElement>, 'children' | 'fill' | 'ref' | 'role'> {
	size?: GlyphSize;
	/** The colour; without it a glyph has the colour of the text around it. */
	fill?: string | null;
	role?: 'img' | 'presentation';
	title?: string | null;
}

export interface GlyphComponent {
	(props: GlyphProps): ReactNode;
	displayName: string;
	isGlyph: true;
}

/** What draws a glyph: one root element that takes all given properties, its shapes filled with the current colour. */
export type GlyphArtwork = ComponentType<SVGProps<SVGSVGElement>>;

/** Makes a glyph of an artwork. The name is also the source of its label: "LogIn" is read out as "Log In Icon". */
export function createGlyphComponent(name: string, Artwork: GlyphArtwork): GlyphComponent {
	const generatedLabel = `${name.replace(/([a-z])([A-Z])/g, '$1 $2')} Icon`;

	function label({ role, title, 'aria-label': ariaLabel, 'aria-labelledby': ariaLabelledBy }: GlyphProps) {
		if (role === 'presentation') return { 'aria-hidden': true, alt: '' };
		if (role !== 'img') return undefined;
		if (title || ariaLabel || ariaLabelledBy) {
			return { title, 'aria-label': ariaLabel, 'aria-labelledby': ariaLabelledBy };
		}
		return { 'aria-label': generatedLabel };
	}

	const Glyph = (props: GlyphProps) => {
		const {
			size = 'default',
			fill,
			className,
			role = 'img',
			title,
			'aria-label': ariaLabel,
			'aria-labelledby': ariaLabelledBy,
			...rest
		} = props;
		if (role !== 'img' && role !== 'presentation') {
			console.warn(
				"Please provide a valid role to this component. Valid options are 'img' and 'presentation'. If you'd like the Icon to be accessible to screen readers please use 'img', otherwise set the role to 'presentation'.",
			);
		}
		const pixels = typeof size === 'number' ? size : glyphSizes[size];
		return (
			<Artwork
				className={cx(fill != null && css({ color: fill }), className) || undefined}
				height={pixels}
				width={pixels}
				role={role}
				{...label({ role, title, 'aria-label': ariaLabel, 'aria-labelledby': ariaLabelledBy })}
				{...rest}
			/>
		);
	};
	Glyph.displayName = name;
	Glyph.isGlyph = true as const;
	return Glyph;
}

/** Whether a value is a glyph or an element of one; other components accept nothing else as their glyphs. */
export function isGlyphElement(value: unknown): boolean {
	const component = isValidElement(value) ? value.type : value;
	return typeof component === 'function' && (component as Partial<GlyphComponent>).isGlyph === true;
}
