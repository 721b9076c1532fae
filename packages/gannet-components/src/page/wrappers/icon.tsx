/*
 * Adds the size xsmall, drawn at 12, to the kit's icon; other sizes, or none, pass through
 * unchanged.
 */
import { type GlyphName, type GlyphProps, type GlyphSize, Icon as KitIcon } from '@gannet/kit/page';

interface IconProps extends Omit<GlyphProps, 'size'> {
	glyph: GlyphName;
	size?: GlyphSize | 'xsmall';
}

/** The kit's icon with one size more. */
export const Icon = ({ size, ...rest }: IconProps) => <KitIcon {...rest} size={size === 'xsmall' ? 12 : size} />;
Icon.displayName = 'Icon';
Icon.isGlyph = true as const;
