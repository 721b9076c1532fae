/*
 * Checks that WindowDialogs loads a dialog only when one of its events comes, and that no event is
 * lost or heard twice. A small plugin stands in for a real dialog and notes what it hears.
 */
import { type AppRegistry, globalAppRegistry } from '@gannet/gannet-app-registry';
import { AppRegistryProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { WindowDialogs } from './window-dialogs';

test('a dialog loads at its first event, hears it, and hears each later one once', async () => {
	const opened = vi.fn();
	const SettingsDialog = registerGannetPlugin({
		name: 'Settings',
		component: () => <p>Settings</p>,
		activate(_props, { globalAppRegistry }: { globalAppRegistry: AppRegistry }, { on, cleanup }) {
			on(globalAppRegistry, 'open-gannet-settings', opened);
			return { store: { dispatch() {}, getState() {}, subscribe: () => () => {} }, deactivate: cleanup };
		},
	});
	const load = vi.fn(async () => SettingsDialog);
	// StrictMode runs effects twice in development, so a listener that isn't removed, or a missed
	// event repeated twice, would show up in the calls.
	const screen = await render(
		<StrictMode>
			<WindowDialogs dialogs={[{ events: ['open-gannet-settings', 'refresh-data'], load }]} />
		</StrictMode>,
		{ wrapper: AppRegistryProvider },
	);
	expect(load).not.toHaveBeenCalled();
	globalAppRegistry.emit('open-gannet-settings', 'theme');
	await expect.element(screen.getByText('Settings')).toBeVisible();
	globalAppRegistry.emit('open-gannet-settings', 'proxy');
	// "theme" came before the plugin existed and reaches it by the repeat, "proxy" reaches it
	// directly.
	expect(opened.mock.calls).toEqual([['theme'], ['proxy']]);
	expect(load).toHaveBeenCalledOnce();
});
