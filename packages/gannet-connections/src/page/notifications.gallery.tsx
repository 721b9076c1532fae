/*
 * Offers a button for each of the listed notifications, so that they can be looked at without a
 * connection. The entries call the real functions with fixed sample data, and their keys become
 * the labels.
 */
import { Button, GannetComponentsProvider } from '@gannet/gannet-components/page';
import * as notifications from './notifications';

const info = { id: 'one', connectionOptions: { connectionString: 'veltodb://localhost:27017' } };
const error = new Error('connect ECONNREFUSED 127.0.0.1:27017');
const request = { verificationUrl: 'https://login.example/device', userCode: 'QWER-TYUI' };

/**
 * Each entry is a function, so nothing opens before its button is clicked. The callbacks do
 * nothing, and the signal is never aborted: the dialog with the code stays until someone closes
 * it.
 */
const all = {
	Connecting: () => notifications.openConnectingToast(info, { usesBrowser: true, onCancel() {} }),
	Connected: () => notifications.openConnectedToast(info),
	Failed: () => notifications.openConnectionFailedToast(info, error, () => {}),
	'Too many': () => notifications.openMaximumConnectionsToast(10),
	'Sign in again': () => notifications.confirmReauthentication(info),
	'Sign in with a code': () => notifications.showDeviceAuthorization(info, request, new AbortController().signal),
	'No VeltoDB': () => notifications.showNonGenuineWarning(info),
	'End of life': () => notifications.showEndOfLifeWarning(info, '4.2.0'),
};

export default {
	'What connections tell': () => (
		<GannetComponentsProvider>
			{Object.entries(all).map(([name, show]) => (
				<Button key={name} onClick={show}>
					{name}
				</Button>
			))}
		</GannetComponentsProvider>
	),
};
