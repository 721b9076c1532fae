/*
 * Connects the feedback preference to the widget's script loader. At setup it asks whether the
 * widget is switched on and whether its address answers, then follows each change of the
 * preference by loading or unloading.
 */
import { buildSettings } from '@gannet/gannet-build-settings';
import { askUpdateService } from '@gannet/gannet-build-settings/page';
import { createLogger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { type IntercomMetadata, IntercomScriptLoader } from './script-loader';

export { IntercomScriptLoader, intercomEvents, intercomTrack } from './script-loader';

const { debug } = createLogger('GANNET-INTERCOM');

function createMetadata({ getPreferencesUser }: Pick<PreferencesAccess, 'getPreferencesUser'>): IntercomMetadata {
	const { id, createdAt } = getPreferencesUser();
	return {
		user_id: id,
		app_id: buildSettings.FERRULE_METRICS_INTERCOM_APP_ID,
		created_at: Math.floor(createdAt.getTime() / 1000),
		app_name: buildSettings.FERRULE_PRODUCT_NAME,
		app_version: buildSettings.FERRULE_APP_VERSION,
		app_stage: 'production',
	};
}

/** Whether the maker has the widget switched on. */
async function fetchIntegrationStatus(): Promise<boolean> {
	// Any failure counts as switched off, including an answer without a boolean: `{}` throws here
	// and is caught just below. The promise therefore doesn't reject.
	try {
		const { intercom } = await (await askUpdateService('/api/v2/integrations')).json();
		if (typeof intercom !== 'boolean') throw new Error("Expected 'intercom' to be a boolean");
		return intercom;
	} catch (error) {
		debug('Failed to fetch intercom integration status, defaulting to false', error);
		return false;
	}
}

const isReachable = (address: string) =>
	fetch(address).then(
		({ status }) => status < 400,
		() => false,
	);

/** Shows the widget for feedback while the user wants it, and asks nobody anything while the user doesn't. */
export async function setupIntercom(
	preferences: Pick<PreferencesAccess, 'getPreferences' | 'getPreferencesUser' | 'onPreferenceValueChanged'>,
	loader = new IntercomScriptLoader(),
): Promise<void> {
	const metadata = createMetadata(preferences);
	let integrationStatus: Promise<boolean> | undefined;
	const isAllowed = async (isWanted: boolean) => {
		if (!isWanted) return false;
		// The promise is stored, not its result, so calls that overlap share one request. A false
		// after a failure is kept as well and isn't asked for again.
		integrationStatus ??= fetchIntegrationStatus();
		return integrationStatus;
	};
	/** The last wish counts, also when the answer to an earlier one comes later. */
	let wish = preferences.getPreferences().enableFeedbackPanel;
	const apply = async (isWanted: boolean) => {
		wish = isWanted;
		const isShown = await isAllowed(isWanted);
		// If the user switches on and off again while the first answer is pending, the wish is
		// false by the time it arrives, and the outdated call stops here instead of loading.
		if (wish !== isWanted) return;
		if (isShown) loader.load(metadata);
		else loader.unload();
	};

	// Returning here skips the subscription too, so later changes of the preference have no
	// effect.
	if ((await isAllowed(wish)) && !(await isReachable(loader.address)))
		return debug('intercom unreachable, skipping setup');
	preferences.onPreferenceValueChanged('enableFeedbackPanel', apply);
	// Read afresh, since the preference may have changed during the waiting above, before anyone
	// listened.
	await apply(preferences.getPreferences().enableFeedbackPanel);
}
