/*
 * Drives the prompt input with real keys and clicks on top of a real `AiPrompt`, while the AI
 * service, the owner's `accept` and the data are fakes. `open` renders the input but leaves it
 * hidden, so each test first opens it through the prompt. Answers arrive through promises, and so
 * the tests poll the screen or the mocks before they go on.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { createPreferencesAccess, InMemoryStorage, Preferences } from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AiPrompt } from './ai-prompt';
import { AiPromptInput } from './ai-prompt-input';
import type { SkyloftAiService } from './ai-service';
import type { AiContent } from './answers';

async function open() {
	const generate = vi.fn(async (..._: Parameters<SkyloftAiService['generate']>): Promise<AiContent> => ({}));
	const accept = vi.fn(async () => ({ shape: ['filter'], isEmpty: false }));
	const dataService = new FakeDataService({ shop: { orders: {} } });
	dataService.answers.sample = async () => [{ _id: 1 }];
	const logger = createNoopLogger();
	// Without `trackUsageStatistics` the feedback buttons that the first test waits for would not
	// be rendered.
	const stored = { trackUsageStatistics: true, cloudFeatureRolloutAccess: { GEN_AI_GANNET: true } };
	const model = new Preferences({ logger, preferencesStorage: new InMemoryStorage(stored) });
	const preferences = createPreferencesAccess(() => model);
	const prompt = new AiPrompt(
		{ kind: 'query', namespace: 'shop.orders', getEditorViewType: () => 'find', accept },
		{
			ai: { generate, access: { request: async () => {} } } as unknown as SkyloftAiService,
			dataService,
			preferences,
			logger,
			track: () => {},
		},
	);
	const screen = await render(
		<PreferencesProvider value={preferences}>
			<GannetComponentsProvider>
				<AiPromptInput prompt={prompt} />
			</GannetComponentsProvider>
		</PreferencesProvider>,
	);
	return { screen, prompt, generate, accept, preferences };
}

test('a request can be given up, and only the latest counts', async () => {
	const { screen, prompt, generate, accept } = await open();
	await prompt.show();
	await expect.element(screen.getByTestId('ai-user-text-input')).toHaveFocus();
	// Keeps the resolver of each request, so the test decides when an answer comes and in which
	// order.
	const answers: ((content: AiContent) => void)[] = [];
	generate.mockImplementation(() => new Promise(resolve => answers.push(resolve)));
	// The first Enter finds an empty text and sends nothing; the second sends 'all'. That makes
	// one request and no error.
	await userEvent.keyboard('{Enter}all{Enter}');
	await expect.poll(() => [answers.length, prompt.state.errorMessage]).toEqual([1, undefined]);
	// While a request runs, Escape only cancels it; the input stays open with its text, so the
	// next Enter asks again.
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByRole('button', { name: 'Generate' })).toBeVisible();
	await userEvent.keyboard('{Enter}');
	await expect.poll(() => answers.length).toBe(2);
	// The first request was aborted, so its late answer must be dropped before it gets to
	// `accept`.
	answers[0]?.({ query: { filter: 'old' } });
	answers[1]?.({ query: { filter: 'new' } });
	await expect.element(screen.getByRole('button', { name: 'Submit positive feedback' })).toBeVisible();
	expect(accept.mock.calls).toEqual([[{ query: { filter: 'new' } }, expect.anything()]]);

	// The code picks the text on screen, so the message 'x' must not show up there.
	generate.mockRejectedValueOnce(Object.assign(new Error('x'), { statusCode: 429, errorCode: 'TOO_MANY_REQUESTS' }));
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByText('we are receiving too many requests')).toBeVisible();
	// Nothing is running after the failure, so this time Escape closes the input.
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByTestId('ai-user-text-input')).not.toBeInTheDocument();
});

test('who switches the AI features off gives up what is being asked', async () => {
	const { screen, prompt, generate, preferences } = await open();
	await prompt.show();
	// This promise never settles, so nothing but an abort can end the request.
	generate.mockReturnValue(new Promise(() => {}));
	void prompt.submit('all');
	// Sampling comes before `generate`, so the value is undefined at first and turns false once
	// the request is out.
	await expect.poll(() => generate.mock.lastCall?.[1].signal.aborted).toBe(false);
	await preferences.savePreferences({ enableGenAIFeatures: false });
	await expect.element(screen.getByTestId('ai-user-text-input')).not.toBeInTheDocument();
	// Switching the features off unmounts the input, and the cleanup of its effect cancels the
	// request.
	expect([generate.mock.lastCall?.[1].signal.aborted, prompt.state.status]).toEqual([true, 'ready']);
});

test.each(['light', 'dark'] as const)('the input and its hint are accessible in the %s theme', async theme => {
	await setSystemTheme(theme);
	const { screen, prompt } = await open();
	// Shows a success without any request, as the query bar does when it has been answered with a
	// pipeline.
	prompt.showGeneratedFromQuery('how many orders', 'a');
	await expect.element(screen.getByText('Aggregation generated')).toBeVisible();
	await expectAccessible('hint');
	await screen.getByRole('button', { name: 'Got it' }).click();
	await expect.element(screen.getByText('Aggregation generated')).not.toBeInTheDocument();
});
