/*
 * Runs the real setup and script loader against a stubbed `fetch` and a small script that stands
 * in for the widget. `start` prepares preferences and network and returns the means to change the
 * wish and count requests. The tests then look at the script element, the recorded commands and
 * the number of requests.
 */
import { createNoopLogger } from '@gannet/gannet-logging';
import {
	createPreferencesAccess,
	InMemoryStorage,
	type PreferenceLayers,
	Preferences,
} from '@gannet/gannet-preferences-model';
import { afterEach, expect, test, vi } from 'vitest';
import { IntercomScriptLoader, intercomTrack, setupIntercom } from '.';

/** A widget that notes its commands, first those that came before it */
const widget = URL.createObjectURL(
	new Blob(['commands = Intercom.q; Intercom = (...command) => void commands.push(command)'], {
		type: 'text/javascript',
	}),
);
const page = window as Window & { commands?: unknown[][] };

// The loader keeps its state in the page: a script element or an `Intercom` function left over
// would send the next test down another path of `load`.
afterEach(() => {
	vi.unstubAllGlobals();
	document.getElementById('intercom-script')?.remove();
	delete page.Intercom;
	delete page.commands;
});

/**
 * The stub answers the widget's address and API paths with 200 and anything else with 404, which
 * is how an unreachable service is played.
 */
async function start(integrations: object, layers: PreferenceLayers = {}, address = widget) {
	const fetch = vi.fn(async (url: string) =>
		url === widget
			? new Response('')
			: new Response(JSON.stringify(integrations), { status: url.includes('/api/') ? 200 : 404 }),
	);
	vi.stubGlobal('fetch', fetch);
	const preferences = new Preferences({
		logger: createNoopLogger(),
		globalPreferences: layers,
		preferencesStorage: new InMemoryStorage({ enableFeedbackPanel: true, currentUserId: 'me', userCreatedAt: 1999 }),
	});
	await setupIntercom(
		createPreferencesAccess(() => preferences),
		new IntercomScriptLoader(address),
	);
	const want = (enableFeedbackPanel: boolean) => preferences.savePreferences({ enableFeedbackPanel });
	return { fetch, want };
}

const getScript = () => document.getElementById('intercom-script');
const getCommands = () => page.commands?.map(([name]) => name);

test('the widget comes and goes with the preference', async () => {
	// Nothing is there to take this event yet, so it is dropped, and 'boot' is the first command
	// below.
	intercomTrack('submitted-nl-prompt');
	const { fetch, want } = await start({ intercom: true });
	// 1999 milliseconds are rounded down to 1 second.
	await expect.poll(() => page.commands?.[0]).toMatchObject(['boot', { user_id: 'me', created_at: 1 }]);
	await want(false);
	await expect.poll(getCommands).toEqual(['boot', 'hide', 'shutdown']);
	expect(getScript()).toBeNull();
	await want(true);
	intercomTrack('submitted-nl-prompt');
	await expect.poll(getCommands).toContain('update');
	// The widget's function outlived the unloading, so it is updated without a second script.
	expect(getScript()).toBeNull();
	expect(fetch.mock.calls.filter(([url]) => url.includes('/api/v2/integrations'))).toHaveLength(1);
});

test.each([
	['the maker has switched it off', { intercom: false }, {}, widget, 1],
	['the answer is no answer', {}, {}, widget, 1],
	['its service is unreachable', { intercom: true }, {}, 'https://nowhere.example/', 2],
	['the edition has no network traffic', { intercom: true }, { hardcoded: { networkTraffic: false } }, widget, 0],
])('there is no widget when %s', async (_what, integrations, layers, address, requests) => {
	const { fetch, want } = await start(integrations, layers, address);
	await want(false);
	await want(true);
	// Leaves time for a script to turn up wrongly before its absence is checked.
	await new Promise(resolve => setTimeout(resolve, 20));
	expect(getScript()).toBeNull();
	expect(fetch).toHaveBeenCalledTimes(requests);
});
