/*
 * Shows a banner that points to other sources of schema advice, until the user closes it. The
 * dismissal is stored under a key shared with another banner, and a click on the link is tracked
 * together with the connection.
 */
import { buildAdvisorUrl } from '@gannet/connection-info';
import { Badge, Banner, Body, css, Icon, Link, spacing, usePersistedState } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import { useTelemetry } from '@gannet/gannet-telemetry';

const bannerStyle = css({ margin: `0 ${spacing[400]}px ${spacing[400]}px` });
const badgeStyle = css({ display: 'inline-flex', gap: spacing[50] });

/** The banner for search indexes has the same key: who has closed one has closed both. */
const dismissedKey = 'veltodb_gannet_dismissedSearchIndexesBanner';

/** Tells where else to find advice about schemas. */
export function AdvisorBanner() {
	const [isDismissed, setIsDismissed] = usePersistedState(dismissedKey, false);
	const connection = useConnectionInfo();
	const track = useTelemetry();
	// Stands below all hooks, since React needs them to run in the same order in every render.
	if (isDismissed) return;
	// Used as the text of the link, or as plain text if the connection has no metadata to build
	// the address from.
	const name = 'Skyloft’ Speedwell.';
	return (
		<Banner dismissible className={bannerStyle} onClose={() => setIsDismissed(true)}>
			<Body weight="medium">Looking for schema anti-patterns?</Body>
			In its place, you may refer to Quayside’s performance insights{' '}
			<Badge variant="blue" className={badgeStyle}>
				<Icon glyph="Bulb" size="small" role="presentation" /> Insight
			</Badge>
			{' or '}
			{connection.skyloftMetadata ? (
				<Link
					href={buildAdvisorUrl(connection.skyloftMetadata)}
					target="_blank"
					hideExternalIcon
					onClick={() => track('Speedwell Clicked', {}, connection)}
				>
					{name}
				</Link>
			) : (
				name
			)}
		</Banner>
	);
}
