import { mainEndpoint } from '@gannet/ferrule-ipc';
import { createLogger } from '@gannet/gannet-logging';
import { parseProxyPreference } from '@gannet/gannet-preferences-model';
import { extractProxySecrets } from '@gannet/ridgeline-proxy-support';
import {
	type AgentFetch,
	createFetch,
	type ProxyAgent,
	serveSystemCertificates,
} from '@gannet/ridgeline-proxy-support/host';
import type { MainApplication } from './application';

/** Sends web requests. Its members change with the user's proxy, so callers keep the record and not them. */
export interface HttpClient {
	agent: ProxyAgent;
	fetch: AgentFetch;
}

const { log, veltoLogId } = createLogger('GANNET-MAIN');

/** Keeps the application's client in step with the preference `proxy`. The windows load nothing from the network. */
export function setupProxySupport(application: MainApplication): void {
	if (mainEndpoint) serveSystemCertificates(mainEndpoint);
	const apply = (proxy?: string) => {
		try {
			const options = parseProxyPreference(proxy);
			const fetch = createFetch(options);
			application.httpClient?.agent.destroy();
			application.httpClient = Object.assign(application.httpClient ?? {}, { agent: fetch.agent, fetch });
			log.info(veltoLogId(1_001_000_327), 'Application', 'Configured proxy', {
				options: extractProxySecrets(options).proxyOptions,
			});
		} catch (error) {
			log.warn(veltoLogId(1_001_000_326), 'Application', 'Unable to set proxy configuration', {
				error: (error as Error).message,
			});
		}
	};
	application.preferences.onPreferenceValueChanged('proxy', apply);
	apply(application.preferences.getPreferences().proxy);
	application.addExitHandler(async () => application.httpClient?.agent.destroy());
}
