import { palette, useDarkMode } from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';

/** Lines in the colour of the text. A picture stands above a title that says the same. */
const Picture = ({ children }: { children: ReactNode }) => (
	<svg
		aria-hidden
		width={72}
		height={72}
		viewBox="0 0 72 72"
		fill="none"
		stroke={useDarkMode() ? palette.gray.light2 : palette.black}
		strokeWidth={1.5}
		strokeLinecap="round"
		strokeLinejoin="round"
	>
		{children}
	</svg>
);

const { base: green } = palette.green;

/** Three collections that belong together. */
export const VisualizationPicture = () => (
	<Picture>
		<path d="M30 22H38Q42 22 42 26V46Q42 50 46 50M30 22H46" stroke={green} />
		<rect x={8} y={10} width={22} height={30} rx={3} />
		<path d="M8 18H30M13 25H24M13 32H21" />
		<rect x={46} y={12} width={18} height={20} rx={3} />
		<path d="M46 19H64M51 26H59" />
		<rect x={46} y={40} width={18} height={20} rx={3} />
		<path d="M46 47H64M51 54H59" />
	</Picture>
);

/** A sheet that goes from one person to another. */
export const SharingPicture = () => (
	<Picture>
		<circle cx={17} cy={34} r={7} />
		<path d="M6 58Q6 46 17 46T28 58Z" />
		<circle cx={55} cy={34} r={7} />
		<path d="M44 58Q44 46 55 46T66 58Z" />
		<path d="M20 20Q36 6 52 20M45 20H52V13" stroke={green} />
	</Picture>
);

/** A diagram under a magnifying glass. */
export const AnalysisPicture = () => (
	<Picture>
		<rect x={8} y={10} width={46} height={40} rx={3} />
		<path d="M8 19H54M15 28H27M15 36H23" />
		<circle cx={43} cy={39} r={12} stroke={green} />
		<path d="M52 48L64 60" stroke={green} strokeWidth={3} />
		<path d="M38 39H48M43 34V44" />
	</Picture>
);
