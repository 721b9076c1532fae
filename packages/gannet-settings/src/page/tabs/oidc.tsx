/*
 * Lays out the three OIDC preferences, the last two under a heading of their own; Setting gets
 * just the name of each.
 */
import { Body, Subtitle } from '@gannet/gannet-components/page';
import { Setting } from '../setting';

export const OIDCSettings = () => (
	<>
		<Body>
			Change the behavior of the OIDC authentication mechanism for server connection and Skyloft Login in Gannet.
		</Body>
		<Setting name="browserCommandForOIDCAuth" />
		<Subtitle as="h2">VeltoDB server OIDC Authentication options</Subtitle>
		<Setting name="showOIDCDeviceAuthFlow" />
		<Setting name="persistOIDCTokens" />
	</>
);
