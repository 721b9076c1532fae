/*
 * Renders components in a browser over a real `Preferences` object and checks what they show after
 * saves. The count of draws shows that a component is left alone by changes to preferences it
 * doesn't read.
 */
import { createNoopLogger } from '@gannet/gannet-logging';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { createPreferencesAccess, Preferences } from '..';
import { PreferencesProvider, usePreference, usePreferences, withPreferences } from '.';

test('components follow the preferences they read, and draw again only for those', async () => {
	const preferences = new Preferences({ logger: createNoopLogger() });
	const access = createPreferencesAccess(() => preferences);
	const drawn = vi.fn();
	const Both = () => {
		const { theme, maxTimeMS } = usePreferences(['theme', 'maxTimeMS']);
		drawn();
		return <p>{`${theme} ${maxTimeMS}`}</p>;
	};
	// `theme` is given by the user of the component and wins over the preference, while `readOnly`
	// is filled in from the preferences.
	const Injected = withPreferences(
		({ theme, readOnly }: { theme: string; readOnly: boolean }) => <p>{`${theme} read-only: ${readOnly}`}</p>,
		['theme', 'readOnly'],
	);
	const screen = await render(
		<PreferencesProvider value={access}>
			<Both />
			<Injected theme="own" />
		</PreferencesProvider>,
	);
	await expect.element(screen.getByText('LIGHT undefined')).toBeVisible();

	// Draws up to here belong to mounting and don't count.
	drawn.mockClear();
	await preferences.savePreferences({ theme: 'DARK', enableMaps: true, readOnly: true });
	await expect.element(screen.getByText('DARK undefined')).toBeVisible();
	await expect.element(screen.getByText('own read-only: true')).toBeVisible();
	await preferences.savePreferences({ enableExplainPlan: false });
	// The one draw is for `theme`. `Both` reads neither the other values of the first save nor
	// `enableExplainPlan`.
	expect(drawn).toHaveBeenCalledTimes(1);
});

test('without a provider there are the defaults', async () => {
	const Theme = () => <p>{usePreference('theme')}</p>;
	const screen = await render(<Theme />);
	await expect.element(screen.getByText('LIGHT')).toBeVisible();
});
