/*
 * Routes usage events to the analytics client in the main process. Events of this process arrive
 * through `createTrack`, those of windows through the IPC endpoint, and both end in the
 * replaceable function `receive`. It queues them at first, then either drops them, when there is
 * no client, or sends them. Changes of the preferences switch sending on and off and set the user
 * while the program runs.
 */
import { getDeviceId, getMachineId } from '@gannet/device-id/host';
import { mainEndpoint } from '@gannet/ferrule-ipc';
import { buildSettings, makerDomain } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { getOsInfo } from '@gannet/get-os-info/host';
import { createTrack, recordUsageWith, type UsageEvent, usageEventName } from '..';
import { createAnalyticsClient } from './analytics-client';

interface Application {
	preferences: Pick<PreferencesAccess, 'getPreferences' | 'onPreferenceValueChanged'>;
	httpClient?: { fetch(url: string, options: RequestInit): Promise<Response> };
	addExitHandler(handler: () => Promise<unknown>): void;
}

const { log, veltoLogId } = createLogger('GANNET-TELEMETRY');

/** There is none without a key, and none where programs are built and tested, unless these name a service of their own. */
function createClient(application: Application) {
	const { env } = process;
	// An empty override counts as unset, because `||` passes over it.
	const writeKey = env.FERRULE_METRICS_SEGMENT_API_KEY_OVERRIDE || env.FERRULE_METRICS_SEGMENT_API_KEY;
	const host = env.FERRULE_METRICS_SEGMENT_HOST_OVERRIDE || env.FERRULE_METRICS_SEGMENT_HOST;
	const isAutomated = Boolean(env.IS_CI || env.CI);
	// On an automated machine a key isn't enough, not even an overriding one: the host must be
	// overridden too.
	if (!writeKey || (isAutomated && !env.FERRULE_METRICS_SEGMENT_HOST_OVERRIDE)) return;
	// A batch size that is unset, 0 or no number becomes undefined: '20' gives 20, 'x' gives NaN
	// and so undefined.
	return createAnalyticsClient({
		writeKey,
		host: host || `https://analytics.${makerDomain}`,
		maxEventsInBatch: Number.parseInt(env.FERRULE_METRICS_SEGMENT_MAX_EVENTS_IN_BATCH ?? '', 10) || undefined,
		// Looks the HTTP client up at each request, so its absence fails that request and not the
		// setup.
		fetch: async (url, options) => {
			if (!application.httpClient) throw new Error('The proxy settings are unusable');
			return application.httpClient.fetch(url, options);
		},
	});
}

async function describeMachine() {
	const [deviceId, osInfo] = await Promise.all([
		getDeviceId({
			getMachineId,
			onError: (type, { message }) =>
				log.error(veltoLogId(1_001_000_352), 'Telemetry', 'Failed to get device ID', { err: message, type }),
		}),
		getOsInfo().catch(({ message }) => {
			// An empty object adds nothing to the traits, so telemetry goes on without these
			// details.
			log.error(veltoLogId(1_001_000_147), 'Telemetry', 'Failed to get OS info', { err: message });
			return {};
		}),
	]);
	return { deviceId, osInfo };
}

/** Sends the usage events of all processes to the analytics service, while the user agrees. */
export async function setupTelemetry(application: Application): Promise<void> {
	const { preferences } = application;
	/** Events that come before this is ready */
	const early: UsageEvent[] = [];
	let receive = (usageEvent: UsageEvent): unknown => early.push(usageEvent);
	// Calls through the variable, so that a later change of `receive` also reaches the trackers
	// made here.
	const sendTrack = (event: string, properties: UsageEvent['properties']) => receive({ event, properties });
	recordUsageWith(createTrack({ sendTrack, preferences }));
	mainEndpoint?.respondTo(usageEventName, (_, usageEvent: UsageEvent) => receive(usageEvent));

	const client = createClient(application);
	if (!client) {
		receive = () => {};
		early.length = 0;
		return;
	}
	// Registered before the first await, so an exit while the machine is being described still
	// flushes.
	application.addExitHandler(client.closeAndFlush);

	const { telemetryAnonymousId: anonymousId = '', telemetrySkyloftUserId } = preferences.getPreferences();
	let userId = telemetrySkyloftUserId;
	let isEnabled = false;
	let lastReportedScreen: unknown;
	const { deviceId, osInfo } = await describeMachine();
	const { FERRULE_APP_VERSION: version, FERRULE_DISTRIBUTION, FERRULE_CHANNEL } = buildSettings;
	const common = {
		device_id: deviceId,
		gannet_version: version.split('.', 2).join('.'),
		gannet_full_version: version,
		gannet_distribution: FERRULE_DISTRIBUTION,
		gannet_channel: FERRULE_CHANNEL,
	};

	function identify() {
		log.info(veltoLogId(1_001_000_093), 'Telemetry', 'Loading telemetry config', {
			telemetryAnonymousId: anonymousId,
			state: isEnabled ? 'enabled' : 'disabled',
			queuedEvents: early.length,
		});
		const traits = { ...common, platform: process.platform, arch: process.arch, ...osInfo };
		if (isEnabled) client?.identify({ userId, anonymousId, traits });
	}
	function send({ event, properties }: UsageEvent) {
		// Comes before the screen is remembered, so a screen that was dropped here doesn't hide
		// the next report of it.
		if (!isEnabled) return;
		// Several parts of a window may report the screen that they are on.
		if (event === 'Screen' && properties.name === lastReportedScreen) return;
		if (event === 'Screen') lastReportedScreen = properties.name;
		// The common properties come last and win over an event's own of the same name.
		client?.track({ userId, anonymousId, event, properties: { ...properties, ...common } });
	}
	function setEnabled(isWanted: boolean) {
		if (isWanted === isEnabled) return;
		if (isWanted) log.info(veltoLogId(1_001_000_094), 'Telemetry', 'Enabling Telemetry reporting');
		else log.info(veltoLogId(1_001_000_095), 'Telemetry', 'Disabling Telemetry reporting');
		// Must run before the flag changes, or `send` would drop this last event; `identify` needs
		// the new value and follows it.
		if (!isWanted) send({ event: 'Telemetry Disabled', properties: {} });
		isEnabled = isWanted;
		if (isWanted) identify();
	}

	// Reads the preference anew, since it may have changed during the await above.
	setEnabled(preferences.getPreferences().trackUsageStatistics);
	preferences.onPreferenceValueChanged('trackUsageStatistics', setEnabled);
	preferences.onPreferenceValueChanged('telemetrySkyloftUserId', id => {
		if (!id) return;
		userId = id;
		identify();
	});
	// Nothing is awaited from `setEnabled` to the end of the loop, so no new event can overtake
	// the queued ones. Enabling has to come first, or `send` would drop the whole queue.
	receive = send;
	for (const usageEvent of early.splice(0)) send(usageEvent);
}
