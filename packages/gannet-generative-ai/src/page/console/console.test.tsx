/*
 * Runs the console's service and its dialog together in a browser, with only the cloud service and
 * the saving of preferences replaced. Each test builds its own set with show, then asks for access
 * or a query and checks what the user sees and what was sent. The tests cover an opt-in, a project
 * that has the features switched off, and the address of a generated query.
 */
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { AiOptInModal } from './ai-opt-in-modal';
import { ConsoleAiService } from './console-ai-service';

async function show(given: object = {}) {
	const values = { networkTraffic: true, enableGenAIFeaturesSkyloftProject: true, ...given };
	// The given values come last, so a test can override each default, the opt-in included.
	const preferences = new ReadOnlyPreferenceAccess({ optInQuaysideGenAIFeatures: false, ...values });
	// Saving changes nothing here: what a test needs to read from the preferences must be given to
	// show.
	const savePreferences = vi.spyOn(preferences, 'savePreferences').mockResolvedValue({} as never);
	const authenticatedFetch = vi.fn(async (_url: string, _request?: RequestInit) => new Response());
	// Joins the parts of a path, so that the expected addresses can be read as they stand.
	const cloud = { cloudEndpoint: (...path: string[]) => path.join('/'), authenticatedFetch };
	const service = new ConsoleAiService('p1', cloud as never, preferences, createNoopLogger());
	const screen = await render(
		<PreferencesProvider value={preferences}>
			<GannetComponentsProvider>
				<AiOptInModal consent={service.access} projectId="p1" />
			</GannetComponentsProvider>
		</PreferencesProvider>,
	);
	return { service, savePreferences, authenticatedFetch, dialog: screen.getByRole('dialog') };
}

test.each(['light', 'dark'] as const)('who wants the AI features says so once, in the %s theme', async theme => {
	await setSystemTheme(theme);
	const { service, savePreferences, authenticatedFetch, dialog } = await show();
	// Not awaited yet, since it settles only after the click below.
	const access = service.access.request();
	await expect.element(dialog).toBeVisible();
	await expectAccessible('question');
	await expect
		.element(dialog.getByRole('link', { name: 'Project Settings' }))
		.toHaveAttribute('href', `${location.origin}/v2/p1#/settings/groupSettings`);
	await dialog.getByRole('button', { name: 'Use Natural Language' }).click();
	await access;
	await expect.element(dialog).not.toBeInTheDocument();
	const [url, request] = authenticatedFetch.mock.lastCall ?? [];
	expect([url, String(request?.body)]).toEqual(['settings/optInQuaysideGenAIFeatures', 'value=true']);
	// The last call, because the service's constructor has already saved the rollout.
	expect(savePreferences).toHaveBeenLastCalledWith({ optInQuaysideGenAIFeatures: true });
	// Fulfils without a click because the store remembers the grant; the preference itself still
	// says no.
	await service.access.request();
});

test('what is switched off for a project can only be refused', async () => {
	// The user has opted in before, yet the project's switch outweighs that and the dialog opens.
	const { service, dialog } = await show({
		enableGenAIFeaturesSkyloftProject: false,
		optInQuaysideGenAIFeatures: true,
	});
	// The expectation is attached before the click, so that the rejection finds a handler when it
	// comes.
	const refused = expect(service.access.request()).rejects.toThrow('The user has dismissed the dialog');
	await expect.element(dialog.getByText('AI features are disabled for project users.')).toBeVisible();
	await expect.element(dialog.getByRole('button', { name: 'Use Natural Language' })).toBeDisabled();
	await dialog.getByRole('button', { name: 'Cancel' }).click();
	await refused;
});

test('queries are generated for the project', async () => {
	// The rollout has to be given, as the replaced saving doesn't store the one from the
	// constructor.
	const { service, authenticatedFetch } = await show({
		enableGenAIFeatures: true,
		enableGenAIFeaturesSkyloftOrg: true,
		cloudFeatureRolloutAccess: { GEN_AI_GANNET: true },
	});
	authenticatedFetch.mockResolvedValue(new Response('{"content":{"query":{"filter":"{}"}}}'));
	const { signal } = new AbortController();
	const request = { userInput: 'all', collectionName: 'a', databaseName: 'b', schema: {}, requestId: '1', signal };
	expect(await service.generate('query', request)).toEqual({ query: { filter: '{}' } });
	expect(authenticatedFetch.mock.lastCall?.[0]).toBe('ai/v1/groups/p1/vql-query?request_id=1');
});
