/*
 * Shows two fixed help cards, each with a question and a link to the documentation. The component
 * takes no props and keeps no state: it reads only the dark mode, to choose the card colours,
 * while the shared media query decides whether the column sticks or scrolls along.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Body, css, cx, Link, palette, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { inSmallWindow } from './small-window';

const { gray } = palette;

/**
 * Sticking needs `alignSelf: 'start'`: a stretched flex item would be as tall as its row and have
 * no room to move in.
 */
const columnStyle = css({
	position: 'sticky',
	top: 0,
	alignSelf: 'start',
	flex: '0 0 256px',
	display: 'grid',
	gap: spacing[400],
	marginTop: spacing[800], // below the button that closes the dialog
	[inSmallWindow]: { position: 'static', alignSelf: 'stretch', marginTop: 0 },
});
const cardStyle = css({
	display: 'grid',
	gap: spacing[200],
	padding: spacing[600],
	border: '1px solid',
	borderRadius: spacing[400],
});
/**
 * The border shorthand in `cardStyle` names no colour, so without these classes the border would
 * take the colour of the text.
 */
const cardColors = {
	light: css({ borderColor: gray.light2, backgroundColor: gray.light3 }),
	dark: css({ borderColor: gray.dark2, backgroundColor: gray.dark4 }),
};

/** Says where to find what the form asks for. */
export function ConnectionFormHelpCards() {
	const className = cx(cardStyle, cardColors[useDarkMode() ? 'dark' : 'light']);
	return (
		<div className={columnStyle}>
			<div className={className}>
				<Body as="h2" weight="bold">
					How do I find my connection string in Skyloft?
				</Body>
				<Body>
					If you have an Skyloft cluster, go to the Cluster view. Click the 'Connect' button for the cluster to which
					you wish to connect.
				</Body>
				<Link href={makerPage('/docs/skyloft/gannet-connection/')}>See example</Link>
			</div>
			<div className={className}>
				<Body as="h2" weight="bold">
					How do I format my connection string?
				</Body>
				<Link href={makerPage('/docs/manual/reference/connection-string/')}>See example</Link>
			</div>
		</div>
	);
}
