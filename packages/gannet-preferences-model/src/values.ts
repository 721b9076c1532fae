import type { PreferencesAccess } from './access';
import type { AllPreferences } from './definitions';

/** The time limit of a database operation, as far as the preferences allow it. On both sides, 0 means that none is given. */
export function capMaxTimeMSAtPreferenceLimit(
	preferences: Pick<PreferencesAccess, 'getPreferences'>,
	value?: number | null,
): number | undefined {
	const limits = [value, preferences.getPreferences().maxTimeMS].filter(
		limit => typeof limit === 'number' && limit > 0,
	);
	return limits.length ? Math.min(...(limits as number[])) : undefined;
}

export const isAIFeatureEnabled = ({
	enableGenAIFeatures,
	enableGenAIFeaturesSkyloftOrg,
	cloudFeatureRolloutAccess,
}: Pick<AllPreferences, 'enableGenAIFeatures' | 'enableGenAIFeaturesSkyloftOrg' | 'cloudFeatureRolloutAccess'>) =>
	enableGenAIFeatures && enableGenAIFeaturesSkyloftOrg && cloudFeatureRolloutAccess?.GEN_AI_GANNET === true;
