/*
 * Draws the icon in front of a row's name. Databases, collections, views and time series take a
 * glyph from a table, with a tooltip if they don't exist. For a connection the state of its
 * cluster is looked at first, then its kind gives the glyph and its status a marker laid over the
 * corner. A connection whose servers no longer answer is drawn as failed even though its status
 * still says otherwise.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import { css, Icon, keyframes, palette, ServerIcon, Tooltip, useDarkMode } from '@gannet/gannet-components/page';
import type { ConnectionStatus } from '@gannet/gannet-connections/page';
import { isLocalhost } from '@gannet/veduziv-urezu-dave';
import type { ReactNode } from 'react';
import { isOpen, type SidebarConnection } from './connections';
import type { NamedTreeItem } from './tree-items';

const glyphs = {
	database: { existing: 'Database', missing: 'EmptyDatabase' },
	collection: { existing: 'Folder', missing: 'EmptyFolder' },
	view: { existing: 'Visibility', missing: 'Visibility' },
	timeseries: { existing: 'TimeSeries', missing: 'TimeSeries' },
} as const;

const iconStyle = css({ position: 'relative', display: 'inline-flex', flex: 'none' });

export function NavigationItemIcon({ item }: { item: NamedTreeItem }) {
	if (item.type === 'connection') {
		return <ConnectionIcon connection={item.connection} />;
	}
	const { existing, missing } = glyphs[item.type];
	// Views and time series have one glyph for both cases and so leave here without a tooltip,
	// even if they don't exist.
	if (!item.isNonExistent || missing === existing) return <Icon glyph={existing} role="presentation" />;
	return (
		<Tooltip
			trigger={
				<span className={iconStyle}>
					<Icon glyph={missing} role="presentation" />
				</span>
			}
		>
			Your privileges grant you access to this namespace, but it does not currently exist
		</Tooltip>
	);
}

function ConnectionIcon({ connection }: { connection: SidebarConnection }) {
	const { connectionInfo: info, connectionStatus: status } = connection;
	// Connections without this metadata match neither list below and go on to the glyph with a
	// marker.
	const { clusterState = '' } = info.skyloftMetadata ?? {};
	// These four cluster states return before the status of the connection is used, so such a row
	// carries no marker.
	if (['DELETING', 'CREATING'].includes(clusterState)) return <Icon glyph="Refresh" role="presentation" />;
	if (['PAUSED', 'DELETED'].includes(clusterState)) return <ServerIcon color="currentColor" aria-hidden />;
	const isLost = isOpen(connection) && connection.isLost;
	// The trigger of the tooltip as well as the plain result, so glyph and marker stay the same
	// element in both cases.
	const icon = (
		<span className={iconStyle}>
			{getConnectionGlyph(info)}
			{markers[isLost ? 'failed' : status]}
		</span>
	);
	return isLost ? <Tooltip trigger={icon}>No server of this connection answers at the moment</Tooltip> : icon;
}

/**
 * The first match wins: a favorite on localhost shows the star glyph and not the laptop.
 */
function getConnectionGlyph({ savedConnectionType, connectionOptions }: ConnectionInfo) {
	if (savedConnectionType === 'favorite') return <Icon glyph="Favorite" role="presentation" />;
	if (isLocalhost(connectionOptions.connectionString)) return <Icon glyph="Laptop" role="presentation" />;
	return <ServerIcon color="currentColor" aria-hidden />;
}

const markerStyle = css({ position: 'absolute', right: -3, bottom: -3 });
const markerColors = {
	green: { light: palette.green.dark1, dark: palette.green.base },
	red: { light: palette.red.base, dark: palette.red.light1 },
};
/**
 * The arc of the connecting marker runs from (4, 1) three quarters round to (1, 4), with its
 * centre at (4, 4). That is the middle of the 8 by 8 view box, so it turns on the spot.
 */
const turningStyle = css({
	animation: `${keyframes({ to: { transform: 'rotate(360deg)' } })} 1.5s linear infinite`,
	transformOrigin: 'center',
});

/** A small sign at the corner of an icon. */
function Marker({ color, children }: { color: keyof typeof markerColors; children: ReactNode }) {
	const shade = markerColors[color][useDarkMode() ? 'dark' : 'light'];
	return (
		<svg aria-hidden width={8} height={8} viewBox="0 0 8 8" fill={shade} stroke={shade} className={markerStyle}>
			{children}
		</svg>
	);
}

/**
 * These elements are made once and used by all rows. The theme is still read when a `Marker` is
 * rendered, so they follow a change of it.
 */
const markers: Record<ConnectionStatus, ReactNode> = {
	connected: (
		<Marker color="green">
			<circle cx={4} cy={4} r={3} />
		</Marker>
	),
	connecting: (
		<Marker color="green">
			<path d="M4 1a3 3 0 1 1-3 3" fill="none" strokeWidth={1.5} className={turningStyle} />
		</Marker>
	),
	failed: (
		<Marker color="red">
			<path d="M4 1 7.3 7H.7z" strokeLinejoin="round" />
		</Marker>
	),
	disconnected: null,
	initial: null,
};
