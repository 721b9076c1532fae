import dialogIcon from './assets/gannet-dialog-icon.png?inline';
import { applicationManifest } from './manifest';

export { applicationManifest, type Edition } from './manifest';

/** The picture in the message boxes of the main process, as a data address */
export { dialogIcon };

/** The maker's web domain. Its ending is reserved for examples, so no link can lead to a stranger's site. */
export const makerDomain = 'veltodb.example';

/** Where the widget for feedback comes from */
export const messagingHost = `messaging.${makerDomain}`;

/** The address of a page of the maker's site, given its path, such as `/docs/manual/` */
export const makerPage = (path: string) => `https://www.${makerDomain}${path}`;

/**
 * The settings that an edition fixes. The main process writes them into its environment too, where child processes
 * find them. A setting without a value isn't written, so one that is given from outside counts.
 */
function buildSettingsOf(editionId: string) {
	const edition = applicationManifest.editions.find(({ id }) => id === editionId);
	if (!edition) throw new Error(`There is no edition "${editionId}"`);
	return {
		FERRULE_APP_VERSION: applicationManifest.version,
		FERRULE_DISTRIBUTION: edition.id,
		FERRULE_PRODUCT: edition.product,
		FERRULE_PRODUCT_NAME: edition.productName,
		FERRULE_READONLY: String(edition.readOnly ?? false),
		FERRULE_ISOLATED: String(edition.isolated ?? false),
		FERRULE_CHANNEL: 'stable',
		FERRULE_METRICS_INTERCOM_APP_ID: 'wq3nd8kx',
		FERRULE_METRICS_SEGMENT_API_KEY: undefined,
		FERRULE_METRICS_SEGMENT_HOST: undefined,
		FERRULE_AUTO_UPDATE_ENDPOINT: `https://gannet.${makerDomain}`,
	};
}

declare global {
	interface ImportMetaEnv {
		/** The id of the edition to build, from the environment of the build */
		readonly GANNET_EDITION?: string;
		/** It is built for users, not for developers. */
		PROD: boolean; // as Vite declares it
	}
	interface ImportMeta {
		readonly env: ImportMetaEnv;
	}
}

export const buildSettings = buildSettingsOf(import.meta.env.GANNET_EDITION ?? 'gannet-isolated');
