/*
 * Brings up a window's page: it connects the page to the host, gathers what the first drawing
 * needs and renders the React tree. Logs, errors, preferences and usage records are wired first,
 * since the later steps use them or may fail. Two connections lead out: the window endpoint
 * carries messages about this window, while `host` serves user data and the data service. Drawing
 * waits for the version record and the auto-connect preferences; the keyring's answer is handed on
 * as a promise, and Intercom is loaded when the page is idle.
 */
import type { AutoConnectPreferences, ConnectionStorage } from '@gannet/connection-storage';
import { createWindowConnectionStorage } from '@gannet/connection-storage/page';
import { bootRecord } from '@gannet/desktop-runtime';
import { protectWindow } from '@gannet/desktop-runtime/page';
import { type Connection, remote, windowEndpoint } from '@gannet/ferrule-ipc';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { HostProvider } from '@gannet/gannet-app-registry/page';
import { findWork, resetGlobalCSS } from '@gannet/gannet-components/page';
import { createLogger, forwardLogLines } from '@gannet/gannet-logging';
import {
	type AllPreferences,
	capMaxTimeMSAtPreferenceLimit,
	createWindowPreferencesAccess,
} from '@gannet/gannet-preferences-model';
import { createIpcTrack, recordUsageWith } from '@gannet/gannet-telemetry';
import { fileBackendName } from '@gannet/gannet-user-data';
import { SkyloftService } from '@gannet/skyloft-service/page';
import { createDataServiceConnector } from '@gannet/veltodb-data-service';
import omit from 'lodash/omit';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { showDownloadNotices } from './download-notices';
import { recordPageMetrics } from './page-metrics';
import { RootProviders } from './root-providers';
import { showUpdateNotices } from './update-notices';
import { recordVersion } from './versions';
import { forwardErrors } from './window-errors';

/** Makes the page a window of Gannet. The host does the work that the page mustn't wait for. */
export async function startApplication(host: Connection): Promise<void> {
	// Both are set by the runtime, which therefore has to start before this function is called.
	if (!windowEndpoint || !bootRecord) throw new Error('The runtime has not been started');
	const endpoint = windowEndpoint;
	// Log lines and errors are forwarded before anything else, so that the host also hears of
	// failures in the steps below.
	forwardLogLines(line => endpoint.send('gannet:log', { line }));
	forwardErrors(endpoint);
	protectWindow(findWork);

	const { name, version } = bootRecord.application;
	const { log, veltoLogId } = createLogger('GANNET-APP');
	// The boot record brings the first values along, so preferences can be read below without
	// waiting for the host.
	const preferences = createWindowPreferencesAccess(endpoint, bootRecord.preferences as unknown as AllPreferences);
	recordUsageWith(createIpcTrack(preferences));
	recordPageMetrics();
	// For people who look at unfinished features through the developer tools
	Object.assign(globalThis, {
		setShowDevFeatureFlags: (showDevFeatureFlags = true) => preferences.savePreferences({ showDevFeatureFlags }),
	});

	showDownloadNotices(endpoint);
	showUpdateNotices(endpoint);
	globalAppRegistry.on('connect-in-new-window', (connectionId: string) => {
		endpoint.call('app:connect-in-new-window', connectionId);
	});

	// Read once, before the first await: the welcome dialog depends on how this start began, not
	// on what is saved while the window is open.
	const isFirstStart = !preferences.getPreferences().showedNetworkOptIn;
	// Known by the time of the first drawing, unless the user is asked for the keyring.
	const isSecretStorageAvailable = endpoint.call('gannet:check-secret-storage-is-available') as Promise<boolean>;
	// Neither needs the other, so they run side by side. If one fails, the whole start rejects and
	// nothing is drawn.
	const [versions, autoConnect] = await Promise.all([
		recordVersion(preferences, version),
		endpoint.call('gannet:get-window-auto-connect-preferences') as Promise<AutoConnectPreferences>,
	]);
	log.info(veltoLogId(1_001_000_338), 'Main Window', 'Recent version info', versions);
	log.info(veltoLogId(1_001_000_092), 'Main Window', 'Rendering app container', {
		autoConnectEnabled: autoConnect.shouldAutoConnect,
	});

	const { hasCloud } = new SkyloftService(preferences, createLogger('SKYLOFT-SERVICE'));
	// Without the cloud service the metadata is dropped from a copy, and the stored info stays as
	// it is. Missing info is passed on as it came.
	async function findOwnConnection(storage: ConnectionStorage) {
		const info = await storage.getAutoConnectInfo(autoConnect);
		// A file's word on clusters brings tabs that need the cloud service, and hides "Edit connection".
		return hasCloud ? info : info && omit(info, 'skyloftMetadata');
	}

	const container = document.getElementById('application');
	if (!container) throw new Error('Application container not found');
	resetGlobalCSS();
	createRoot(container).render(
		<StrictMode>
			<HostProvider value={host}>
				<RootProviders
					appName={name}
					preferences={preferences}
					connectionStorage={createWindowConnectionStorage(endpoint)}
					userData={remote(host, fileBackendName)}
					connectFn={createDataServiceConnector(host, {
						// Functions instead of values, so that a preference changed later counts
						// without a new connector.
						isReadOnly: () => preferences.getPreferences().readOnly,
						limitTime: maxTimeMS => capMaxTimeMSAtPreferenceLimit(preferences, maxTimeMS),
					})}
					onAutoconnectInfoRequest={autoConnect.shouldAutoConnect ? findOwnConnection : undefined}
					showWelcomeModal={isFirstStart}
					notices={{ ...versions, isSecretStorageAvailable }}
				/>
			</HostProvider>
		</StrictMode>,
	);

	// Intercom is imported here and not at the top, so that its code doesn't delay the first
	// drawing. A failed setup ends as a warning in the log.
	requestIdleCallback(async () => {
		const { setupIntercom } = await import('@gannet/gannet-intercom/page');
		await setupIntercom(preferences).catch(({ message }) =>
			log.warn(veltoLogId(1_001_000_289), 'Main Window', 'Failed to set up Intercom', { error: message }),
		);
	});

	// Thrown in a microtask, the error escapes this async function and reaches the window as
	// uncaught; thrown directly, it would only reject the promise of the start.
	if (bootRecord.environment.VELTODB_GANNET_TEST_UNCAUGHT_EXCEPTION) {
		queueMicrotask(() => {
			throw new Error('fake exception');
		});
	}
}
