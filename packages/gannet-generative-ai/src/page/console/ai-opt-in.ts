import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { SkyloftService } from '@gannet/skyloft-service/page';
import { Consent } from '../consent';

type Cloud = Pick<SkyloftService, 'cloudEndpoint' | 'authenticatedFetch'>;
type Preferences = Pick<PreferencesAccess, 'getPreferences' | 'savePreferences'>;

/** In the web console, where everybody is signed in, the user says once that the AI features are wanted. */
export class AiOptIn extends Consent {
	readonly #preferences: Preferences;

	constructor(cloud: Cloud, preferences: Preferences) {
		super('opt in', signal => optIntoGenAIFeaturesSkyloft(cloud, preferences, signal));
		this.#preferences = preferences;
	}

	/** What a project's owners have switched off, nobody gets by a consent. */
	protected override isGranted(): boolean {
		const { enableGenAIFeaturesSkyloftProject, optInQuaysideGenAIFeatures } = this.#preferences.getPreferences();
		return enableGenAIFeaturesSkyloftProject && (optInQuaysideGenAIFeatures || super.isGranted());
	}
}

/** Has the cloud service and the preferences remember it. */
export async function optIntoGenAIFeaturesSkyloft(
	cloud: Cloud,
	preferences: Preferences,
	signal?: AbortSignal,
): Promise<void> {
	await cloud.authenticatedFetch(cloud.cloudEndpoint('settings', 'optInQuaysideGenAIFeatures'), {
		method: 'POST',
		headers: { Accept: 'application/json' },
		body: new URLSearchParams({ value: 'true' }),
		signal,
	});
	await preferences.savePreferences({ optInQuaysideGenAIFeatures: true });
}
