import type { ConnectionInfo } from '@gannet/connection-info';
import {
	Body,
	Button,
	css,
	defaultSidebarWidth,
	ErrorBoundary,
	Icon,
	IconButton,
	ResizableSidebar,
	Subtitle,
	spacing,
	VirtualList,
} from '@gannet/gannet-components/page';
import {
	useConnectionActions,
	useConnectionsListLoadingStatus,
	useConnectionsWithStatus,
} from '@gannet/gannet-connections/page';
import { useLogger } from '@gannet/gannet-logging/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { formatBytes } from '@gannet/gannet-utils';
import { useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import { ConnectionRow, type ConnectionRowProps } from './connection-row';
import { type Database, sidebarStore } from './databases';
import { Row } from './row';
import { nameStyle, noteStyle, openStyle, rowHeight } from './row-styles';

const navigationStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	height: '100%',
	padding: `${spacing[400]}px 0 0`,
});
const headStyle = css({ display: 'flex', alignItems: 'center', padding: `0 ${spacing[400]}px` });
const titleStyle = css({ flex: 1, color: 'inherit' });
const emptyStyle = css({ display: 'grid', justifyItems: 'start', gap: spacing[400], padding: spacing[400] });
const emptyTextStyle = css({ color: 'inherit' });
const failureStyle = css({ alignSelf: 'start', width: defaultSidebarWidth });
const databaseStyle = css({ paddingLeft: spacing[400] * 2 + spacing[200] });

type SidebarItem = ConnectionRowProps | DatabaseRowProps;

/** The connections of the window, and what is in those that are open. */
export function Sidebar() {
	const { log, veltoLogId } = useLogger('GANNET-SIDEBAR-UI');
	return (
		<ErrorBoundary
			displayName="Sidebar"
			className={failureStyle}
			onError={({ message }, errorInfo) =>
				log.error(veltoLogId(1_001_000_148), 'Sidebar', 'Rendering sidebar failed', { error: message, errorInfo })
			}
		>
			<Connections />
		</ErrorBoundary>
	);
}

function Connections() {
	const connections = useConnectionsWithStatus();
	const { isInitialLoad } = useConnectionsListLoadingStatus();
	const enableCreatingNewConnections = usePreference('enableCreatingNewConnections');
	const { createNewConnection } = useConnectionActions();
	const databases = sidebarStore.useSelector(state => state);
	const rows = connections.flatMap(({ connectionInfo: info, connectionStatus: status }): SidebarItem[] => [
		{ info, status },
		...((status === 'connected' && databases[info.id]) || []).map(database => ({ connection: info, database })),
	]);
	return (
		<ResizableSidebar useNewTheme>
			<nav aria-label="Connections" className={navigationStyle}>
				<div className={headStyle}>
					<Subtitle className={titleStyle}>Connections</Subtitle>
					{enableCreatingNewConnections && (
						<IconButton aria-label="Add new connection" title="Add new connection" onClick={createNewConnection}>
							<Icon glyph="Plus" role="presentation" />
						</IconButton>
					)}
				</div>
				{connections.length === 0 && !isInitialLoad && (
					<div className={emptyStyle}>
						<Body className={emptyTextStyle}>You have not connected to any deployments.</Body>
						{enableCreatingNewConnections && (
							<Button variant="primary" leftGlyph={<Icon glyph="Plus" />} onClick={createNewConnection}>
								Add new connection
							</Button>
						)}
					</div>
				)}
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

interface DatabaseRowProps {
	connection: ConnectionInfo;
	database: Database;
}

function DatabaseRow({ connection, database: { name, storageSize } }: DatabaseRowProps) {
	const { openCollectionsWorkspace } = useOpenWorkspace();
	return (
		<Row connection={connection} className={databaseStyle}>
			<button type="button" className={openStyle} onClick={() => openCollectionsWorkspace(connection.id, name)}>
				<Icon glyph="Database" role="presentation" />
				<Body as="span" className={nameStyle} title={name}>
					{name}
				</Body>
				<Body as="span" className={noteStyle}>
					{storageSize === undefined ? '' : formatBytes(storageSize)}
				</Body>
			</button>
		</Row>
	);
}
