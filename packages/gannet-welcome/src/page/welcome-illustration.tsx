/*
 * Draws a fixed scene as inline SVG, in colours that follow the dark mode. Sky, sea and disks are
 * cut to a circle, while the bird is painted last and outside that group, so the circle never
 * clips it. Assistive technology skips the whole drawing.
 */
import { css, palette, useDarkMode } from '@gannet/gannet-components/page';

const { gray, green, white } = palette;

/**
 * Keeps its size in a flex row, where it would otherwise shrink before its neighbour wraps.
 */
const drawingStyle = css({ flexShrink: 0, width: 280, height: 280 });

/** A gannet that dives for data. */
export function WelcomeIllustration() {
	const darkMode = useDarkMode();
	// Only the disks have the same green in both modes.
	const [sky, sea, disk, line] = darkMode
		? [green.dark3, green.dark2, green.base, gray.light2]
		: [green.light3, green.light1, green.base, gray.dark3];
	return (
		<svg viewBox="0 0 280 280" role="presentation" aria-hidden className={drawingStyle}>
			<clipPath id="welcome-view">
				<circle cx="140" cy="140" r="132" />
			</clipPath>
			<g clipPath="url(#welcome-view)">
				<rect width="280" height="280" fill={sky} />
				<path d="M0 168q23-14 47 0t47 0 47 0 47 0 47 0 47 0v112H0Z" fill={sea} />
				{[246, 226, 206].map(y => (
					<path
						key={y}
						d={`M96 ${y}v16a44 14 0 0 0 88 0v-16a44 14 0 0 0-88 0a44 14 0 0 0 88 0`}
						fill={disk}
						stroke={line}
						strokeWidth="2.5"
						strokeLinejoin="round"
					/>
				))}
			</g>
			<g transform="translate(60 24) scale(0.72)">
				<path
					d="M113 22C132 48 141 76 137 101C155 112 172 128 186 152L208 176L179 160C158 158 138 146 124 128C96 134 66 131 37 120C62 107 88 103 112 104C104 100 99 95 97 88L112 91C106 66 108 44 113 22Z"
					fill={white}
					stroke={line}
					strokeWidth="3.5"
					strokeLinejoin="round"
				/>
			</g>
		</svg>
	);
}
