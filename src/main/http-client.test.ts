import { forwardLogLines } from '@gannet/gannet-logging';
import { afterEach, expect, test } from 'vitest';
import type { MainApplication } from './application';
import { setupProxySupport } from './http-client';

afterEach(() => forwardLogLines(() => {}));

test('the client follows the preference, and its password stays out of the log', async () => {
	const lines: string[] = [];
	forwardLogLines(line => lines.push(line));
	let change = (_: string) => {};
	const preferences = {
		getPreferences: () => ({ proxy: 'http://ann:secret@proxy:8080' }),
		onPreferenceValueChanged: (_: string, callback: typeof change) => {
			change = callback;
		},
	};
	const application = { preferences, addExitHandler() {} } as unknown as MainApplication;
	setupProxySupport(application);
	const { httpClient } = application;
	const fetch = httpClient?.fetch;
	expect(fetch?.agent.proxyOptions).toMatchObject({ proxy: 'http://ann:secret@proxy:8080/' });

	change('socks5://other');
	expect(application.httpClient).toBe(httpClient);
	expect(httpClient?.agent.proxyOptions).toMatchObject({ proxy: 'socks5://other' });
	await expect(fetch?.('http://localhost/')).rejects.toThrow('Disconnected');
	expect(lines.join()).toContain('http://ann@proxy:8080/');
	expect(lines.join()).not.toContain('secret');
});
