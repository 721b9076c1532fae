/*
 * Shows a Setting for each feature flag whose stage is 'development', in the order in which the
 * flags are defined; flags in another stage are left out.
 */
import { Body } from '@gannet/gannet-components/page';
import { featureFlags } from '@gannet/gannet-preferences-model';
import { Setting } from '../setting';

const flags = Object.keys(featureFlags) as (keyof typeof featureFlags)[];

/** Shown only to people who look at unfinished features. */
export const FeaturePreviewSettings = () => (
	<>
		<Body>These settings control experimental behavior of Gannet. Use them at your own risk!</Body>
		{flags
			.filter(name => featureFlags[name].stage === 'development')
			.map(name => (
				<Setting key={name} name={name} />
			))}
	</>
);
