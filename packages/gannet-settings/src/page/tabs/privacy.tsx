/*
 * Lists the four preferences that concern network requests, between an introduction and a link to
 * the privacy policy. The no-break space before the link keeps it on one line with the words that
 * lead to it.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Body, Link } from '@gannet/gannet-components/page';
import { Setting } from '../setting';

export const PrivacySettings = () => (
	<>
		<Body>
			To enhance the user experience, Gannet can integrate with 3rd party services, which requires external network
			requests. Please choose from the settings below:
		</Body>
		<Setting name="autoUpdates" />
		<Setting name="enableMaps" />
		<Setting name="trackUsageStatistics" />
		<Setting name="enableFeedbackPanel" />
		<Body>
			With any of these options, none of your personal information or stored data will be submitted.
			<br />
			Learn more:{'\u00a0'}
			<Link href={makerPage('/legal/privacy-policy')}>VeltoDB Privacy Policy</Link>
		</Body>
	</>
);
