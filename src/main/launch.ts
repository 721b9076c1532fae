import { isatty } from 'node:tty';
import type { ConnectionStorage } from '@gannet/connection-storage';
import { debug } from '@gannet/gannet-logging';
import type { AllPreferences, PreferenceLayers } from '@gannet/gannet-preferences-model';
import { track } from '@gannet/gannet-telemetry';

const print = debug.extend('gannet-main');

type LegacyConnections = Pick<ConnectionStorage, 'getLegacyConnections'>;

export function trackApplicationLaunched(
	preferences: AllPreferences,
	layers: PreferenceLayers,
	storage: LegacyConnections,
) {
	print('application launched');
	track('Application Launched', () => describeLaunch(preferences, layers, storage));
}

const hasValues = (layer: object = {}) => Object.keys(layer).length > 0;

export async function describeLaunch(
	{ file, positionalArguments, protectConnectionStrings, readOnly, maxTimeMS }: Partial<AllPreferences>,
	{ global, cli }: PreferenceLayers,
	storage: LegacyConnections,
) {
	const legacyConnections = await storage.getLegacyConnections().catch(error => {
		print('Failed to check legacy connections', error);
		return [];
	});
	return {
		context: [0, 1, 2].some(isatty) ? 'terminal' : 'desktop_app',
		launch_connection: file ? 'JSON_file' : positionalArguments?.length ? 'string' : 'none',
		protected: protectConnectionStrings,
		readOnly,
		maxTimeMS,
		global_config: hasValues(global),
		cli_args: hasValues(cli),
		legacy_connections: legacyConnections.length > 0,
	};
}
