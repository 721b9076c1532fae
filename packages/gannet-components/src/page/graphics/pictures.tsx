import { palette } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { useDarkMode } from '../theme/dark-mode';

const { black, gray, green, white } = palette;

interface PictureProps {
	size?: number;
	/** Side of the square that the shapes are drawn in. */
	grid?: number;
	children: ReactNode;
}

/** Lines in black, or white in the dark theme. Pictures stand beside a text that says the same. */
function Picture({ size = 72, grid = 72, children }: PictureProps) {
	return (
		<svg
			aria-hidden
			width={size}
			height={size}
			viewBox={`0 0 ${grid} ${grid}`}
			fill="none"
			stroke={useDarkMode() ? white : black}
			strokeWidth={grid / 48}
			strokeLinecap="round"
			strokeLinejoin="round"
		>
			{children}
		</svg>
	);
}

/** A pair of curly braces under a magnifying glass. */
export const NoSavedItemsIcon = ({ size }: { size?: number }) => (
	<Picture size={size}>
		<path d="M24 12C17 12 16 16 16 21V28C16 33 14 36 9 36C14 36 16 39 16 44V51C16 56 17 60 24 60" />
		<path d="M44 12C51 12 52 16 52 21V28C52 33 54 36 59 36C54 36 52 39 52 44V51C52 56 51 60 44 60" />
		<circle cx={47} cy={40} r={13} fill={green.base} />
		<path d="M56.5 49.5L65 58" strokeWidth={4} />
	</Picture>
);

/** A sheet with the lines of a document. */
export const DocumentIcon = () => (
	<Picture>
		<path d="M16 8H44L56 20V64H16Z" />
		<path d="M44 8V20H56Z" fill={green.base} />
		<path d="M28 30C25 30 26 34 26 36C26 38 25 39 23 39C25 39 26 40 26 42C26 44 25 48 28 48M44 30C47 30 46 34 46 36C46 38 47 39 49 39C47 39 46 40 46 42C46 44 47 48 44 48M32 39H40" />
	</Picture>
);

/** A chart beside the names of fields. */
export const SchemaIcon = () => (
	<Picture>
		<path d="M8 10H64V62H8ZM8 22H64M14 16H16M20 16H22" />
		<path d="M14 32H26M14 42H24M14 52H26" />
		<path d="M34 55V44H40V55ZM43 55V30H49V55ZM52 55V38H58V55Z" fill={green.base} />
	</Picture>
);

/** A list of rules, of which some are kept. */
export const RulesIcon = () => (
	<Picture>
		<path d="M12 8H52V64H12Z" />
		<path d="M20 22L23 25L28 18M20 38L23 41L28 34M35 22H44M35 38H44M20 52H30" />
		<circle cx={52} cy={52} r={12} fill={green.base} />
		<path d="M46 52L50 56L58 47" strokeWidth={2.5} />
	</Picture>
);

export const FavoriteIcon = () => (
	<Picture size={16} grid={16}>
		<path
			d="M8 1.8L9.9 5.8L14.3 6.3L11 9.3L11.9 13.6L8 11.4L4.1 13.6L5 9.3L1.7 6.3L6.1 5.8Z"
			fill={green.base}
			strokeWidth={1}
		/>
	</Picture>
);

/** A picture in a frame. */
export const PngIcon = () => (
	<Picture size={16} grid={16}>
		<g stroke={gray.base} strokeWidth={1.2}>
			<rect x={1.5} y={2.5} width={13} height={11} rx={1.5} />
			<circle cx={5} cy={6} r={1.2} />
			<path d="M2 12L6.5 8.5L9 10.5L11.5 7.5L14.2 10.5" />
		</g>
	</Picture>
);
