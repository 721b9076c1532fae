/*
 * Draws a server as two stacked boxes in a stroke that follows the theme unless `color` is given.
 */
import { css, cx, palette } from '@gannet/kit/page';
import type { SVGProps } from 'react';
import { useDarkMode } from '../theme/dark-mode';

/**
 * Keeps the icon from being squeezed in a flex row beside long text.
 */
const rigidStyle = css({ flexShrink: 0 });

interface ServerIconProps extends SVGProps<SVGSVGElement> {
	size?: number;
}

/**
 * `rest` follows the defaults, so a caller can replace the label or the stroke width, while
 * `className` is merged.
 */
export function ServerIcon({ color, size = 16, className, ...rest }: ServerIconProps) {
	const darkMode = useDarkMode();
	return (
		<svg
			role="img"
			aria-label="Server"
			width={size}
			height={size}
			viewBox="0 0 16 16"
			fill="none"
			stroke={color ?? (darkMode ? palette.white : palette.gray.dark2)}
			strokeWidth={1.25}
			strokeLinecap="round"
			{...rest}
			className={cx(rigidStyle, className)}
		>
			<rect x={2.15} y={1.65} width={11.7} height={4.7} rx={1.2} />
			<rect x={2.15} y={9.65} width={11.7} height={4.7} rx={1.2} />
			<path d="M4.6 4h.01M4.6 12h.01" />
		</svg>
	);
}
