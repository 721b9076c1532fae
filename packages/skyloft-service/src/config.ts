import { makerDomain } from '@gannet/gannet-build-settings';
import type { AllPreferences } from '@gannet/gannet-preferences-model';

/** Where the cloud service and its sign-in are. */
export interface SkyloftServiceConfig {
	/** Of the console's endpoints. Empty where a program on a desktop has none. */
	cloudBaseUrl: string;
	/** Of the console's administration interface. */
	skyloftApiBaseUrl: string;
	skyloftLogin: { clientId: string; issuer: string };
	/** The page with which a sign-in begins and ends in the browser. */
	authPortalUrl: string;
}

type Preset = AllPreferences['skyloftServiceBackendPreset'];

const consoleAt = (host: string) => `https://${host}.${makerDomain}/api/private`;
const portalAt = (host: string) => `https://${host}.${makerDomain}/account/login`;
const testLogin = { clientId: 'h5tRn3wQx8vKz2pMc7jL', issuer: `https://auth-qa.${makerDomain}/oauth2/default` };

const local: SkyloftServiceConfig = {
	cloudBaseUrl: '',
	skyloftApiBaseUrl: 'http://localhost:8080/api/private',
	skyloftLogin: testLogin,
	authPortalUrl: portalAt('account-dev'),
};
const development = { ...local, skyloftApiBaseUrl: consoleAt('cloud-dev') };
const quality = { ...local, skyloftApiBaseUrl: consoleAt('cloud-qa'), authPortalUrl: portalAt('account-qa') };
const production: SkyloftServiceConfig = {
	cloudBaseUrl: '',
	skyloftApiBaseUrl: consoleAt('cloud'),
	skyloftLogin: { clientId: 'k2mWq7rTz9xPv4nLs8dC', issuer: `https://auth.${makerDomain}/oauth2/default` },
	authPortalUrl: portalAt('account'),
};

const presets: Record<Preset, SkyloftServiceConfig> = {
	'skyloft-local': local,
	'skyloft-dev': development,
	'skyloft-qa': quality,
	skyloft: production,
	'web-sandbox-skyloft-local': local,
	'web-sandbox-skyloft-dev': development,
	'web-sandbox-skyloft-qa': development,
	'web-sandbox-skyloft': production,
};

/** The addresses of this moment. Each of them can be given by the environment, also as an empty text. */
export function getSkyloftServiceConfig(
	preferences: { getPreferences(): Pick<AllPreferences, 'skyloftServiceBackendPreset'> },
	environment: Readonly<Record<string, string | undefined>>,
): SkyloftServiceConfig {
	const preset = presets[preferences.getPreferences().skyloftServiceBackendPreset];
	const { clientId, issuer } = preset.skyloftLogin;
	return {
		cloudBaseUrl: environment.GANNET_SKYLOFT_CLOUD_BASE_URL_OVERRIDE ?? preset.cloudBaseUrl,
		skyloftApiBaseUrl: environment.GANNET_SKYLOFT_SERVICE_UNAUTH_BASE_URL_OVERRIDE ?? preset.skyloftApiBaseUrl,
		skyloftLogin: {
			clientId: environment.GANNET_CLIENT_ID_OVERRIDE ?? clientId,
			issuer: environment.GANNET_OIDC_ISSUER_OVERRIDE ?? issuer,
		},
		authPortalUrl: environment.GANNET_SKYLOFT_AUTH_PORTAL_URL_OVERRIDE ?? preset.authPortalUrl,
	};
}
