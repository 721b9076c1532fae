import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { AppRegistryProvider } from '@gannet/gannet-app-registry/page';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import {
	createPreferencesAccess,
	InMemoryStorage,
	type PreferenceLayers,
	Preferences,
	type UserPreferences,
} from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import { type CloudServices, CloudServicesProvider } from '@gannet/skyloft-service/page';
import { createTestCloud } from '@gannet/skyloft-service/test';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetSettings } from '.';

/** A window on preferences that the test can change as another window would. */
async function show(
	stored: Partial<UserPreferences> = {},
	globalPreferences: PreferenceLayers = {},
	cloud?: CloudServices,
) {
	const storage = new InMemoryStorage({ showedNetworkOptIn: true, ...stored });
	const preferences = new Preferences({
		logger: createNoopLogger(),
		globalPreferences,
		preferencesStorage: storage,
	});
	const access = createPreferencesAccess(() => preferences);
	const save = vi.spyOn(access, 'savePreferences');
	await page.viewport(1200, 800);
	const screen = await render(
		<PreferencesProvider value={access}>
			<GannetComponentsProvider>
				<AppRegistryProvider>
					<CloudServicesProvider value={cloud}>
						<GannetSettings />
					</CloudServicesProvider>
				</AppRegistryProvider>
			</GannetComponentsProvider>
		</PreferencesProvider>,
	);
	const open = async (tab?: string) => {
		globalAppRegistry.emit('open-gannet-settings', tab);
		await expect.element(screen.getByRole('tabpanel')).toBeVisible();
	};
	const button = (name: string) => screen.getByRole('button', { name, exact: true });
	const saveAndClose = async () => {
		await button('Save').click();
		await expect.poll(() => screen.getByRole('dialog').elements()).toEqual([]);
	};
	return { screen, preferences, storage, save, open, button, saveAndClose };
}

const explanation = (reason: string) => `This setting cannot be modified as ${reason}`;

test('only what the user has changed is saved, whatever other windows do meanwhile', async () => {
	const { screen, preferences, save, open, button, saveAndClose } = await show({ enableDevTools: true });
	await open();
	const readOnly = screen.getByRole('checkbox', { name: 'Set Read-Only Mode' });
	const shell = screen.getByRole('checkbox', { name: 'Enable VeltoDB Shell' });
	await expect.element(button('Save')).toBeDisabled();
	await screen.getByText('Set Read-Only Mode').click();
	await expect.element(shell).not.toBeChecked();
	await expect
		.element(screen.getByTestId('setting-enableShell'))
		.toHaveTextContent(explanation('its value is implied'));
	await screen.getByText('Set Read-Only Mode').click();
	await expect.element(shell).toBeChecked();
	await expect.element(button('Save')).toBeDisabled();

	await screen.getByText('Set Read-Only Mode').click();
	await preferences.savePreferences({ theme: 'DARK', maxTimeMS: 7 });
	// A second request for the dialog only leads to another tab.
	globalAppRegistry.emit('open-gannet-settings', 'theme');
	await expect.element(screen.getByText('Sync with OS')).toBeVisible();
	await screen.getByRole('tab', { name: 'General' }).click();
	await expect.element(readOnly).toBeChecked();
	await saveAndClose();
	expect(save.mock.calls).toEqual([[{ readOnly: true }]]);
	expect(preferences.getPreferences()).toMatchObject({ readOnly: true, theme: 'DARK', maxTimeMS: 7 });

	// What was hidden by another setting can be changed as soon as that one is off.
	await open();
	await screen.getByText('Set Read-Only Mode').click();
	await screen.getByText('Enable VeltoDB Shell').click();
	await screen.getByLabelText(/Upper Limit/).fill('');
	await saveAndClose();
	expect(save.mock.lastCall).toEqual([{ readOnly: false, enableShell: false, maxTimeMS: undefined }]);

	await open('theme');
	await screen.getByText('Sync with OS').click();
	await button('Cancel').click();
	await open('theme');
	await expect.element(screen.getByRole('checkbox', { name: 'Sync with OS' })).not.toBeChecked();
	await screen.getByText('Light Theme').click();
	await userEvent.keyboard('{Enter}');
	await expect.poll(() => preferences.getPreferences().theme).toBe('LIGHT');
});

test('whoever opens the settings in the first run agrees by saving, and to nothing by cancelling', async () => {
	const { screen, preferences, open, button, saveAndClose } = await show({ showedNetworkOptIn: false });
	const statistics = screen.getByRole('checkbox', { name: 'Enable Usage Statistics' });
	await open('privacy');
	await expect.element(statistics).toBeChecked();
	await button('Cancel').click();
	expect(preferences.getPreferences()).toMatchObject({ showedNetworkOptIn: false, trackUsageStatistics: false });
	await open('privacy');
	await screen.getByText('Enable Usage Statistics').click();
	await saveAndClose();
	expect(preferences.getPreferences()).toMatchObject({
		showedNetworkOptIn: true,
		trackUsageStatistics: false,
		autoUpdates: true,
	});
});

test('an edition without network traffic has nothing to agree to in the first run, and Save answers that', async () => {
	const { preferences, open, saveAndClose } = await show(
		{ showedNetworkOptIn: false },
		{ hardcoded: { networkTraffic: false } },
	);
	await open('privacy');
	await saveAndClose();
	expect(preferences.getPreferences()).toMatchObject({ showedNetworkOptIn: true, autoUpdates: false });
});

test('fixed settings say who has fixed them', async () => {
	const { screen, open } = await show(
		{ showDevFeatureFlags: true },
		{ cli: { theme: 'DARK' }, global: { proxy: 'http://a:1/' }, hardcoded: { networkTraffic: false } },
	);
	await open('theme');
	await expect
		.element(screen.getByRole('tabpanel'))
		.toHaveTextContent(explanation('it has been set at Gannet startup.'));
	await expect.element(screen.getByRole('radio', { name: 'Light Theme' })).toHaveAttribute('aria-disabled', 'true');
	await screen.getByRole('tab', { name: 'Proxy Configuration' }).click();
	await expect.element(screen.getByRole('tabpanel')).toHaveTextContent(explanation('it has been set in the global'));
	await expect.element(screen.getByLabelText('Proxy URL')).toHaveValue('http://a:1/');
	await expect.element(screen.getByLabelText('Proxy URL')).toBeDisabled();
	await screen.getByRole('tab', { name: 'Privacy' }).click();
	for (const name of ['autoUpdates', 'enableMaps', 'trackUsageStatistics', 'enableFeedbackPanel'])
		await expect
			.element(screen.getByTestId(`setting-${name}`))
			.toHaveTextContent(explanation('it is disabled for this'));
	await userEvent.keyboard('{End}');
	await expect.element(screen.getByTestId('setting-enableDataModeling')).toHaveTextContent('dev');
	expect(document.activeElement?.textContent).toBe('Feature Preview');
});

test.each([
	['general', /Upper Limit/, '-5'],
	['proxy', 'Proxy URL', 'proxy:3128'],
])('the tab "%s" stays until what stands there can be saved', async (tab, name, wrongValue) => {
	const { screen, open } = await show({ proxy: 'http://old:1/' });
	await open(tab);
	const field = screen.getByLabelText(name);
	await field.fill(wrongValue);
	await screen.getByRole('tab', { name: 'Theme' }).click();
	await expect.element(field).toHaveFocus();
	await screen.getByRole('tab', { selected: true }).click();
	await userEvent.keyboard('{ArrowDown}');
	await expect.element(field).toHaveFocus();
	await field.fill('');
	await screen.getByRole('tab', { name: 'Theme' }).click();
	await expect.element(field).not.toBeInTheDocument();
});

test("a proxy's credentials come back as they were typed", async () => {
	const { screen, preferences, open, saveAndClose } = await show({ proxy: 'http://old:100%@proxy:1/' });
	await open('proxy');
	const field = (name: string) => screen.getByLabelText(name);
	await expect.element(field('Password')).toHaveValue('100%');
	await field('Proxy URL').fill('https://me%40lan:a%3Ab@proxy:80');
	await expect.element(field('Username')).toHaveValue('me@lan');
	await expect.element(field('Proxy URL')).toHaveValue('https://me%40lan:a%3Ab@proxy:80');
	await field('Password').fill('p%41 100%');
	await expect.element(field('Proxy URL')).toHaveValue('https://proxy:80/');
	await field('Excluded hosts').fill('*.lan');
	await saveAndClose();
	expect(JSON.parse(preferences.getPreferences().proxy)).toEqual({
		proxy: 'https://me%40lan:p%2541%20100%25@proxy:80/',
		useEnvironmentVariableProxies: true,
		noProxyHosts: '*.lan',
	});

	await open('proxy');
	await expect.element(field('Password')).toHaveValue('p%41 100%');
	await field('Proxy URL').fill('proxy:3128');
	await expect.element(screen.getByText('Invalid URL')).toBeVisible();
	await screen.getByText('System Proxy').click();
	await saveAndClose();
	expect(JSON.parse(preferences.getPreferences().proxy)).toEqual({
		useEnvironmentVariableProxies: true,
		noProxyHosts: '*.lan',
	});
});

test('a save that never reached the disk leaves the dialog open', async () => {
	const { screen, storage, open, button } = await show();
	await open();
	vi.spyOn(storage, 'updatePreferences').mockRejectedValue(new Error('disk full'));
	await screen.getByText('Set Read-Only Mode').click();
	await button('Save').click();
	await expect.element(screen.getByText('The settings could not be written to the disk.')).toBeVisible();
	await expect.element(screen.getByRole('checkbox', { name: 'Set Read-Only Mode' })).toBeChecked();
});

test.each(['light', 'dark'] as const)('the user signs in for the AI features, and out again, in %s', async theme => {
	await setSystemTheme(theme);
	const user = { sub: 'ann', login: 'ann@example.com' };
	const signIns: { signal?: AbortSignal; finish: () => void }[] = [];
	const cloud = createTestCloud(undefined, {
		signIn: ({ signal } = {}) => new Promise(resolve => signIns.push({ signal, finish: () => resolve(user) })),
	});
	const aiPreferences = { theme: 'OS_THEME', cloudFeatureRolloutAccess: { GEN_AI_GANNET: true } } as const;
	const { screen, open, button } = await show(aiPreferences, {}, cloud);
	await open('ai');
	await expectAccessible('signed out');
	await button('Log in with Skyloft').click();
	await expect.element(button('Log in with Skyloft')).toBeDisabled();
	await button('Cancel').click();
	await expect.poll(() => signIns[0]?.signal?.aborted).toBe(true);

	await open('ai');
	await button('Log in with Skyloft').click();
	await expect.poll(() => signIns.length).toBe(2);
	signIns[1]?.finish();
	await expect.element(screen.getByText('Logged in with Skyloft account ann@example.com')).toBeVisible();
	await expect.element(button('Log Out')).toHaveFocus();
	await expectAccessible('signed in');
	await button('Log Out').click();
	await expect.element(button('Log in with Skyloft')).toBeEnabled();
	await screen.getByText('Enable AI Features').click();
	await expect.element(button('Log in with Skyloft')).not.toBeInTheDocument();
});

test.each(['light', 'dark'] as const)('everybody can use every tab, in %s', async theme => {
	await setSystemTheme(theme);
	const { screen, open } = await show({ showDevFeatureFlags: true, theme: 'OS_THEME', proxy: 'http://a:b@c/' });
	await open();
	for (const tab of screen.getByRole('tab').all()) {
		await tab.click();
		await expectAccessible(tab.element().textContent);
	}
});
