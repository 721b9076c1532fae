import { bootRecord } from '@gannet/desktop-runtime';
import { buildSettings } from '..';

/** Asks the maker's service for updates, which also knows other news. Only editions with network traffic reach it. */
export async function askUpdateService(path: string): Promise<Response> {
	const { FERRULE_AUTO_UPDATE_ENDPOINT_OVERRIDE: override } = bootRecord?.environment ?? {};
	const response = await fetch(`${override || buildSettings.FERRULE_AUTO_UPDATE_ENDPOINT}${path}`);
	if (!response.ok) throw new Error(`Expected an OK response, got ${response.status} '${response.statusText}'`);
	return response;
}
