import { askUpdateService } from '@gannet/gannet-build-settings/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { isVersionWithin } from '@gannet/gannet-utils';

/** The latest release whose support had ended when this was built. */
const knownEndOfLifeVersion = '4.4';

/** Gives what tells whether support for a server's version has ended. It asks for the latest such release once. */
export function createEndOfLifeCheck({ preferences, logger }: { preferences: PreferencesAccess; logger: Logger }) {
	const { log, veltoLogId } = logger;
	const context = 'getLatestEndOfLifeServerVersion';
	let latest: Promise<string> | undefined;
	async function fetchLatest() {
		log.debug(veltoLogId(1_001_000_353), context, 'Fetching EOL server version');
		try {
			const result = (await (await askUpdateService('/api/v2/eol-server')).text()).trim();
			log.debug(veltoLogId(1_001_000_354), context, 'Got EOL server version response', { result });
			return result;
		} catch (error) {
			latest = undefined;
			log.error(veltoLogId(1_001_000_355), context, 'Failed to fetch EOL server version', { error });
			return knownEndOfLifeVersion;
		}
	}
	return async (version: string): Promise<boolean> => {
		if (preferences.getPreferences().networkTraffic) latest ??= fetchLatest();
		const limit = (await latest) ?? knownEndOfLifeVersion;
		return isVersionWithin(version, `<=${limit}`);
	};
}
