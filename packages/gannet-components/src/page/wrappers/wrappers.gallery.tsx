/*
 * Shows the wrappers at work, as a map from titles to components. The row of links, buttons and
 * icons appears once as it is and once for each theme, while the other entries show a radio group
 * and a text field that is given nothing but a label and a starting value.
 */
import { Body, Label, palette, RadioBox } from '@gannet/kit/page';
import { Theme, ThemeProvider } from '../theme/dark-mode';
import { Icon } from './icon';
import { Button, IconButton, Link } from './links';
import { RadioBoxGroup } from './radio-box-group';
import { TextInput } from './text-input';

/**
 * Takes no theme itself, so the same row can be put under different providers.
 */
const Controls = () => (
	<Body as="div" style={{ display: 'flex', alignItems: 'center', gap: 12 }}>
		<Link href="https://veltodb.example/docs">Learn More</Link>
		<Button href="https://veltodb.example/docs">Documentation</Button>
		<IconButton aria-label="Refresh">
			<Icon glyph="Refresh" role="presentation" />
		</IconButton>
		{(['xsmall', 'small', 'default', 'large', 'xlarge'] as const).map(size => (
			<Icon key={size} glyph="Favorite" size={size} />
		))}
	</Body>
);

/**
 * Themes come from the enum's values; each one but Dark gets the white background.
 */
export default {
	'Links, buttons, icons': Controls,
	'In a theme of their own': () =>
		Object.values(Theme).map(theme => (
			<ThemeProvider key={theme} theme={{ enabled: true, theme }}>
				<div style={{ padding: 8, background: theme === Theme.Dark ? palette.black : palette.white }}>
					<Controls />
				</div>
			</ThemeProvider>
		)),
	'Boxes to choose from': () => (
		<>
			<Label as="span" id="gallery-scheme">
				Connection String Scheme
			</Label>
			<RadioBoxGroup name="scheme" aria-labelledby="gallery-scheme">
				<RadioBox value="standard" default>
					Standard
				</RadioBox>
				<RadioBox value="srv">DNS seed list</RadioBox>
			</RadioBoxGroup>
		</>
	),
	'Keeps its text itself': () => <TextInput label="Limit" defaultValue={20} />,
};
