/*
 * Draws one connection's row in the sidebar: a main button, a connect or disconnect button, and a
 * menu for managing it. The status passed in decides what both buttons do, and the work goes to
 * the shared connection and workspace actions, so the row keeps no state of its own. The menu is
 * left out for a connection that carries skyloftMetadata. Copying the connection string ends in a
 * toast, whether it worked or not.
 */
import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { Body, Icon, IconButton, ItemActionMenu, openToast, SpinLoader } from '@gannet/gannet-components/page';
import { type ConnectionStatus, useConnectionActions } from '@gannet/gannet-connections/page';
import { useMaybeProtectConnectionString } from '@gannet/gannet-preferences-model/page';
import { useOpenWorkspace } from '@gannet/gannet-workspaces/page';
import { Row } from './row';
import { nameStyle, openStyle } from './row-styles';

export interface ConnectionRowProps {
	info: ConnectionInfo;
	status: ConnectionStatus;
}

export function ConnectionRow({ info, status }: ConnectionRowProps) {
	const { connect, disconnect } = useConnectionActions();
	const { openDatabasesWorkspace } = useOpenWorkspace();
	const title = getConnectionTitle(info);
	// An attempt under way counts as open, so a second click on the row opens the databases tab,
	// and the small button disconnects, where both would otherwise call connect again. With
	// 'failed', both buttons call connect.
	const isOpen = status === 'connected' || status === 'connecting';
	return (
		<Row connection={info}>
			<button
				type="button"
				className={openStyle}
				onClick={() => (isOpen ? openDatabasesWorkspace(info.id) : connect(info))}
			>
				<Icon glyph={info.savedConnectionType === 'favorite' ? 'Favorite' : 'Laptop'} role="presentation" />
				<Body as="span" className={nameStyle} title={title}>
					{title}
				</Body>
				{status === 'connecting' && <SpinLoader title="Connecting" />}
				{status === 'failed' && <Icon glyph="Warning" title="Not connected" />}
			</button>
			<IconButton
				aria-label={isOpen ? `Disconnect ${title}` : `Connect ${title}`}
				onClick={() => (isOpen ? disconnect(info.id) : connect(info))}
			>
				<Icon glyph={isOpen ? 'Disconnect' : 'Connect'} role="presentation" />
			</IconButton>
			{!info.skyloftMetadata && <ManageMenu info={info} />}
		</Row>
	);
}

/** What the user can do with a connection of their own, whether it is open or not. */
function ManageMenu({ info }: { info: ConnectionInfo }) {
	const { editConnection, duplicateConnection, removeConnection, toggleFavoritedConnectionStatus } =
		useConnectionActions();
	const protect = useMaybeProtectConnectionString();
	// The keys are the action names of the menu below, and onAction looks the chosen one up here,
	// so a new menu entry needs an effect under the same name. The connection string goes through
	// protect before it reaches the clipboard.
	const effects = {
		'edit-connection': () => editConnection(info.id),
		'copy-connection-string': () => copy(protect(info.connectionOptions.connectionString)),
		'connection-toggle-favorite': () => toggleFavoritedConnectionStatus(info.id),
		'duplicate-connection': () => duplicateConnection(info.id),
		'remove-connection': () => removeConnection(info.id),
	};
	const isFavorite = info.savedConnectionType === 'favorite';
	return (
		<ItemActionMenu
			actions={[
				{ action: 'edit-connection', label: 'Edit connection', icon: 'Edit' },
				{ action: 'copy-connection-string', label: 'Copy connection string', icon: 'Copy' },
				{
					action: 'connection-toggle-favorite',
					label: isFavorite ? 'Unfavorite connection' : 'Favorite connection',
					icon: 'Favorite',
				},
				{ action: 'duplicate-connection', label: 'Duplicate connection', icon: 'Clone' },
				{ action: 'remove-connection', label: 'Remove connection', icon: 'Trash', variant: 'destructive' },
			]}
			onAction={(action: keyof typeof effects) => effects[action]()}
		/>
	);
}

/**
 * Handles a failed clipboard write itself, because the menu calls it without waiting for the
 * promise.
 */
async function copy(connectionString: string) {
	const id = 'copy-to-clipboard';
	const timeout = 5000;
	try {
		await writeClipboard(connectionString);
		openToast(id, { title: 'Success', description: 'Copied to clipboard.', variant: 'success', timeout });
	} catch {
		const description = 'An error occurred when copying to clipboard. Please try again.';
		openToast(id, { title: 'Error', description, variant: 'warning', timeout });
	}
}
