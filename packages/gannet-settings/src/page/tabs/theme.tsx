/*
 * Lets the user follow the system's theme or pick one of two, all through the one 'theme'
 * preference. The checkbox and the boxes are two views of its value: 'OS_THEME' ticks the checkbox
 * and disables the boxes, another value selects the box of that name. Unticking has to put a real
 * theme in its place and takes 'LIGHT'.
 */
import {
	Body,
	Checkbox,
	css,
	FormFieldContainer,
	palette,
	RadioBox,
	RadioBoxGroup,
	spacing,
} from '@gannet/gannet-components/page';
import { LockedBanner, useSetting } from '../setting';

const boxStyle = css({ display: 'grid', gap: spacing[200], justifyItems: 'center' });
/**
 * As wide as the viewBox of the picture, so its strokes are drawn at their own size unless the box
 * is narrower; the height then shrinks in proportion.
 */
const pictureStyle = css({ width: 171, maxWidth: '100%', height: 'auto' });

export function ThemeSettings() {
	// A preference without a value counts as following the system.
	const { value = 'OS_THEME', state, isLocked, onChange } = useSetting('theme');
	const followsSystem = value === 'OS_THEME';
	return (
		<>
			<Body>Change the appearance of Gannet.</Body>
			<FormFieldContainer>
				<Checkbox
					label="Sync with OS"
					description="Automatically switch between light and dark themes based on your OS settings"
					checked={followsSystem}
					disabled={isLocked}
					onChange={({ target }) => onChange(target.checked ? 'OS_THEME' : 'LIGHT')}
				/>
				<LockedBanner state={state} />
			</FormFieldContainer>
			<RadioBoxGroup
				aria-label="Theme"
				size="full"
				value={value}
				onChange={({ target }) => onChange(target.value as typeof value)}
			>
				{themes.map(({ theme, name, ...colors }) => (
					<RadioBox key={theme} value={theme} disabled={isLocked || followsSystem}>
						<span className={boxStyle}>
							<WindowPicture {...colors} />
							{name}
						</span>
					</RadioBox>
				))}
			</RadioBoxGroup>
		</>
	);
}

const { black, gray, white } = palette;
/**
 * The theme is what a box writes to the preference, so it must be one of the values that the
 * preference takes. Fields other than theme and name are handed on to WindowPicture as its
 * colours.
 */
const themes = [
	{ theme: 'LIGHT', name: 'Light Theme', ground: white, shapes: gray.light2 },
	{ theme: 'DARK', name: 'Dark Theme', ground: gray.dark3, shapes: black },
];

/** The window in a few strokes: sidebar, tabs and documents. */
const WindowPicture = ({ ground, shapes }: { ground: string; shapes: string }) => (
	<svg viewBox="0 0 171 119" role="presentation" aria-hidden className={pictureStyle}>
		<rect x="0.5" y="0.5" width="170" height="118" rx="7.5" fill={ground} stroke={gray.base} />
		<path d="M8 1H40V118H8a7 7 0 0 1-7-7V8a7 7 0 0 1 7-7Z" fill={shapes} />
		{[50, 80, 110].map(x => (
			<rect key={x} x={x} y="12" width="24" height="8" rx="4" fill={shapes} />
		))}
		{[34, 54, 74, 94].map(y => (
			<rect key={y} x="50" y={y} width="108" height="12" rx="4" fill={shapes} />
		))}
	</svg>
);
