/*
 * Provides the header and the content of the welcome tab. The content depends on two things:
 * whether a connection is active, and whether the user may create new ones. A connected user is
 * pointed to the databases; one who is not gets a button for a new connection and an offer of a
 * free cluster, unless the preference forbids new connections. In that last case the heading and
 * the drawing stand alone.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Body,
	Button,
	css,
	cx,
	H3,
	Icon,
	Link,
	palette,
	Subtitle,
	spacing,
	useDarkMode,
	WorkspaceTab,
} from '@gannet/gannet-components/page';
import { useActiveConnections, useConnectionActions } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import type { WorkspaceTabHeaderProps } from '@gannet/gannet-workspaces/page';
import { WelcomeIllustration } from './welcome-illustration';

/**
 * The fixed props come after the spread, so they win over props of the same name from the tab
 * strip.
 */
export const WelcomeTabTitle = (props: WorkspaceTabHeaderProps) => (
	<WorkspaceTab {...props} type="Welcome" title="Welcome" iconGlyph="Logo" />
);

/**
 * In a narrow tab the column wraps below the drawing. `safe` aligns to the start when the content
 * overflows; plain centring would push its beginning out of reach of the scroll bar.
 */
const tabStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'center',
	placeContent: 'safe center',
	gap: spacing[1600],
	height: '100%',
	padding: spacing[800],
	overflow: 'auto',
});
const columnStyle = css({ display: 'grid', gap: spacing[400], justifyItems: 'start', maxWidth: 450 });

export function WelcomeTab() {
	const enableCreatingNewConnections = usePreference('enableCreatingNewConnections');
	const { createNewConnection } = useConnectionActions();
	// This counts active connections of the whole window, as the tab belongs to none of them.
	const isConnected = useActiveConnections().length > 0;
	return (
		<div className={tabStyle}>
			<WelcomeIllustration />
			<div className={columnStyle}>
				<H3>Welcome to VeltoDB Gannet</H3>
				{isConnected && <Body>You are connected. Choose a database on the left to see its collections.</Body>}
				{!isConnected && enableCreatingNewConnections && (
					<>
						<Body>To get started, connect to an existing server or</Body>
						<Button variant="primary" leftGlyph={<Icon glyph="Plus" />} onClick={createNewConnection}>
							Add new connection
						</Button>
						<CloudHelp />
					</>
				)}
			</div>
		</div>
	);
}

const cloudHelpStyle = css({
	display: 'grid',
	gap: spacing[200],
	justifyItems: 'start',
	padding: spacing[600],
	borderRadius: spacing[200],
});
/**
 * Both classes are made once, when the module loads, so rendering only picks one.
 */
const cloudHelpColors = {
	light: css({ backgroundColor: palette.green.light3 }),
	dark: css({ backgroundColor: palette.green.dark3 }),
};
/**
 * Sets the button off from the light green box; in dark mode it keeps its own background.
 */
const whiteStyle = css({ backgroundColor: palette.white });

function CloudHelp() {
	const darkMode = useDarkMode();
	// The click is reported beside the navigation, which the button's `href` does by itself in a
	// new browser tab.
	const track = useTelemetry();
	return (
		<div className={cx(cloudHelpStyle, cloudHelpColors[darkMode ? 'dark' : 'light'])}>
			<Subtitle as="h4">New to Gannet and don't have a cluster?</Subtitle>
			<Body>
				If you don't already have a cluster, you can create one for free using{' '}
				<Link href={makerPage('/skyloft/database')}>VeltoDB Skyloft</Link>
			</Body>
			<Button
				className={darkMode ? undefined : whiteStyle}
				variant="primaryOutline"
				size="small"
				href={makerPage('/cloud/skyloft/lp/try4?utm_source=gannet&utm_medium=product&utm_content=v1')}
				target="_blank"
				onClick={() => track('Skyloft Link Clicked', { screen: 'connect' })}
			>
				CREATE FREE CLUSTER
			</Button>
		</div>
	);
}
