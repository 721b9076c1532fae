import type { SVGProps } from 'react';

/** The diving gannet of the program's icon, in the colour of the text around it. */
export const GannetMark = ({ height = 16, ...rest }: Pick<SVGProps<SVGSVGElement>, 'height' | 'className'>) => (
	<svg role="presentation" aria-hidden height={height} viewBox="34 20 176 158" fill="currentColor" {...rest}>
		<path d="M113 22C132 48 141 76 137 101C155 112 172 128 186 152L208 176L179 160C158 158 138 146 124 128C96 134 66 131 37 120C62 107 88 103 112 104C104 100 99 95 97 88L112 91C106 66 108 44 113 22Z" />
	</svg>
);
