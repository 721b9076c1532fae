import { ConnectionFormModal } from '@gannet/connection-form/page';
import type { ConnectionInfo } from '@gannet/connection-info';
import { usePreferences } from '@gannet/gannet-preferences-model/page';
import { useConnectionActions, useEditedConnection } from './hooks';

/** The editor of the connection that the store names. */
export function EditConnectionModal() {
	const { isOpen, item } = useEditedConnection();
	const { cancelEditConnection, connect, disconnect, openSettings, saveAndConnect, saveEditedConnection } =
		useConnectionActions();
	const settings = usePreferences([
		'enableDebugUseCsfleSchemaMap',
		'enableOidc',
		'forceConnectionOptions',
		'protectConnectionStrings',
		'protectConnectionStringsForNewConnections',
		'showKerberosPasswordField',
		'showOIDCDeviceAuthFlow',
	]);
	if (!item) return null;
	const { info, status, error, isBeingCreated } = item;
	const isConnected = status === 'connected';
	const attempted = isConnected ? undefined : item.attempted;
	const cancel = () => cancelEditConnection(info.id);
	/** What the user has edited takes the place of what is still being tried. */
	const startAnew = (start: typeof connect) => async (edited: ConnectionInfo) => {
		if (isOpen && status === 'connecting') await disconnect(info.id);
		start(edited);
	};
	return (
		<ConnectionFormModal
			{...settings}
			isOpen={isOpen}
			setOpen={cancel}
			initialConnectionInfo={attempted ?? info}
			isUnsaved={attempted !== undefined}
			connectionErrorMessage={error?.message}
			disableEditingConnectedConnection={isConnected}
			onCancel={cancel}
			onSaveClicked={saveEditedConnection}
			// A new connection can't connect without being saved: it would be gone after that.
			onConnectClicked={isConnected || isBeingCreated ? undefined : startAnew(connect)}
			onSaveAndConnectClicked={isConnected ? undefined : startAnew(saveAndConnect)}
			onDisconnectClicked={() => disconnect(info.id)}
			openSettingsModal={openSettings}
		/>
	);
}
