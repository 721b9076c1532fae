import type { PreferencesAccess } from './access';
import type { AllPreferences } from './definitions';

/** Keeps the time limit of a database operation below the one that the preferences allow. */
export function capMaxTimeMSAtPreferenceLimit<Value>(
	preferences: Pick<PreferencesAccess, 'getPreferences'>,
	value: Value,
): Value | number {
	const limit = preferences.getPreferences().maxTimeMS;
	if (typeof limit !== 'number') return value;
	return typeof value === 'number' ? Math.min(value, limit) : limit;
}

export const isAIFeatureEnabled = ({
	enableGenAIFeatures,
	enableGenAIFeaturesSkyloftOrg,
	cloudFeatureRolloutAccess,
}: Pick<AllPreferences, 'enableGenAIFeatures' | 'enableGenAIFeaturesSkyloftOrg' | 'cloudFeatureRolloutAccess'>) =>
	enableGenAIFeatures && enableGenAIFeaturesSkyloftOrg && cloudFeatureRolloutAccess?.GEN_AI_GANNET === true;
