import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import {
	Body,
	css,
	cx,
	defaultSidebarWidth,
	ErrorBoundary,
	Icon,
	IconButton,
	ResizableSidebar,
	Subtitle,
	spacing,
	VirtualList,
} from '@gannet/gannet-components/page';
import { type ConnectionStatus, useConnectionActions, useConnectionsWithStatus } from '@gannet/gannet-connections/page';
import { useLogger } from '@gannet/gannet-logging/page';
import { formatBytes } from '@gannet/gannet-utils';
import { useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import { useSelector } from 'react-redux';
import type { Database, DatabasesState } from './databases';

const navigationStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	height: '100%',
	padding: `${spacing[400]}px 0 0`,
});
const titleStyle = css({ padding: `0 ${spacing[400]}px`, color: 'inherit' });
const failureStyle = css({ alignSelf: 'start', width: defaultSidebarWidth });
const rowHeight = 32;
const rowStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	width: '100%',
	height: rowHeight,
	padding: `0 ${spacing[400]}px`,
	'&:hover': { backgroundColor: 'var(--item-bg-color-hover)' },
});
const openStyle = css({
	display: 'flex',
	flex: 1,
	alignItems: 'center',
	gap: spacing[200],
	minWidth: 0,
	height: '100%',
	padding: 0,
	border: 0,
	background: 'none',
	textAlign: 'start',
	cursor: 'pointer',
});
const nameStyle = css({
	flex: 1,
	minWidth: 0,
	overflow: 'hidden',
	color: 'inherit',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
});
const databaseStyle = css({ paddingLeft: spacing[400] * 2 + spacing[200] });
const noteStyle = css({ color: 'inherit', opacity: 0.7, whiteSpace: 'nowrap' });

const notes: Partial<Record<ConnectionStatus, string>> = { connecting: 'Connecting …', failed: 'Not connected' };

type Row = ConnectionRowProps | DatabaseRowProps;

/** The connections of the window, and what is in those that are open. */
export function Sidebar() {
	const { log, veltoLogId } = useLogger('GANNET-SIDEBAR-UI');
	return (
		<ErrorBoundary
			displayName="Sidebar"
			className={failureStyle}
			onError={({ message }, errorInfo) =>
				log.error(veltoLogId(1001000148), 'Sidebar', 'Rendering sidebar failed', { error: message, errorInfo })
			}
		>
			<Connections />
		</ErrorBoundary>
	);
}

function Connections() {
	const connections = useConnectionsWithStatus();
	const databases = useSelector((state: DatabasesState) => state);
	const rows = connections.flatMap(({ connectionInfo: info, connectionStatus: status }): Row[] => [
		{ info, status },
		...((status === 'connected' && databases[info.id]) || []).map(database => ({ connectionId: info.id, database })),
	]);
	return (
		<ResizableSidebar useNewTheme>
			<nav aria-label="Connections" className={navigationStyle}>
				<Subtitle className={titleStyle}>Connections</Subtitle>
				<VirtualList
					items={rows}
					estimateItemInitialHeight={() => rowHeight}
					renderItem={(row, ref) => (
						<div ref={ref}>{'info' in row ? <ConnectionRow {...row} /> : <DatabaseRow {...row} />}</div>
					)}
				/>
			</nav>
		</ResizableSidebar>
	);
}

interface ConnectionRowProps {
	info: ConnectionInfo;
	status: ConnectionStatus;
}

function ConnectionRow({ info, status }: ConnectionRowProps) {
	const { connect, disconnect } = useConnectionActions();
	const { openDatabasesWorkspace } = useOpenWorkspace();
	const title = getConnectionTitle(info);
	const isOpen = status === 'connected' || status === 'connecting';
	return (
		<div className={rowStyle}>
			<button
				type="button"
				className={openStyle}
				onClick={() => (isOpen ? openDatabasesWorkspace(info.id) : connect(info))}
			>
				<Icon glyph={info.savedConnectionType === 'favorite' ? 'Favorite' : 'Laptop'} role="presentation" />
				<Body as="span" className={nameStyle}>
					{title}
				</Body>
				{notes[status] && (
					<Body as="span" className={noteStyle}>
						{notes[status]}
					</Body>
				)}
			</button>
			<IconButton
				aria-label={isOpen ? `Disconnect ${title}` : `Connect ${title}`}
				onClick={() => (isOpen ? disconnect(info.id) : connect(info))}
			>
				<Icon glyph={isOpen ? 'Disconnect' : 'Connect'} role="presentation" />
			</IconButton>
		</div>
	);
}

interface DatabaseRowProps {
	connectionId: string;
	database: Database;
}

function DatabaseRow({ connectionId, database: { name, storageSize } }: DatabaseRowProps) {
	const { openCollectionsWorkspace } = useOpenWorkspace();
	return (
		<div className={cx(rowStyle, databaseStyle)}>
			<button type="button" className={openStyle} onClick={() => openCollectionsWorkspace(connectionId, name)}>
				<Icon glyph="Database" role="presentation" />
				<Body as="span" className={nameStyle}>
					{name}
				</Body>
				<Body as="span" className={noteStyle}>
					{storageSize === undefined ? '' : formatBytes(storageSize)}
				</Body>
			</button>
		</div>
	);
}
