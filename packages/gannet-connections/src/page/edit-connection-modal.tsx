import { ConnectionFormModal } from '@gannet/connection-form/page';
import { usePreferences } from '@gannet/gannet-preferences-model/page';
import { useConnectionActions, useEditedConnection } from './hooks';

/** The editor of the connection that the store names. */
export function EditConnectionModal() {
	const { isOpen, item } = useEditedConnection();
	const { cancelEditConnection, connect, disconnect, saveAndConnect, saveEditedConnection } = useConnectionActions();
	const settings = usePreferences([
		'forceConnectionOptions',
		'protectConnectionStrings',
		'protectConnectionStringsForNewConnections',
	]);
	if (!item) return null;
	const { info, status, error, isBeingCreated } = item;
	const isConnected = status === 'connected';
	const cancel = () => cancelEditConnection(info.id);
	return (
		<ConnectionFormModal
			{...settings}
			isOpen={isOpen}
			setOpen={cancel}
			initialConnectionInfo={info}
			connectionErrorMessage={error?.message}
			disableEditingConnectedConnection={isConnected}
			onCancel={cancel}
			onSaveClicked={saveEditedConnection}
			// What has never been saved would be gone after a connect without saving.
			onConnectClicked={isConnected || isBeingCreated ? undefined : connect}
			onSaveAndConnectClicked={isConnected ? undefined : saveAndConnect}
			onDisconnectClicked={() => disconnect(info.id)}
		/>
	);
}
