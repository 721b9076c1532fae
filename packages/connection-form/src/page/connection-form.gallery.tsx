import type { ConnectionInfo } from '@gannet/connection-info';
import { Button, GannetComponentsProvider } from '@gannet/gannet-components/page';
import { type ComponentProps, useState } from 'react';
import { defaultConnectionString } from '../connection-string-parts';
import { ConnectionFormModal } from './connection-form-modal';

const created: ConnectionInfo = { id: 'new', connectionOptions: { connectionString: defaultConnectionString } };
const saved: ConnectionInfo = {
	id: 'saved',
	connectionOptions: { connectionString: 'veltodb://ann:secret@prod.example/?tls=false' },
	favorite: { name: 'Prod', color: 'color6' },
	savedConnectionType: 'favorite',
};
const nothing = () => {};

type Props = Partial<ComponentProps<typeof ConnectionFormModal>>;

const states: Record<string, Props> = {
	New: { initialConnectionInfo: created, onConnectClicked: undefined },
	Failed: { connectionErrorMessage: 'Authentication failed.' },
	Open: { disableEditingConnectedConnection: true, onConnectClicked: undefined, onSaveAndConnectClicked: undefined },
	Protected: { protectConnectionStrings: true, forceConnectionOptions: [['tls', 'true']] },
};

export default {
	'The connection form': () => {
		const [shown, setShown] = useState<string>();
		const close = () => setShown(undefined);
		return (
			<GannetComponentsProvider>
				{Object.keys(states).map(name => (
					<Button key={name} onClick={() => setShown(name)}>
						{name}
					</Button>
				))}
				<ConnectionFormModal
					isOpen={shown !== undefined}
					setOpen={close}
					initialConnectionInfo={saved}
					onCancel={close}
					onSaveClicked={nothing}
					onConnectClicked={nothing}
					onSaveAndConnectClicked={nothing}
					onDisconnectClicked={close}
					{...states[shown ?? '']}
				/>
			</GannetComponentsProvider>
		);
	},
};
