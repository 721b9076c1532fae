/*
 * Registers the shell as a workspace plugin and ties the life of its runtime to that of the tab.
 * Activation builds the tab's store, opens or ends a runtime as the enableShell preference says,
 * and starts loading the history. What must be undone is handed to addCleanup and runs through the
 * returned deactivate. ShellWorkspace then joins this provider with the tab's title and content,
 * which read the same store.
 */
import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { protectWork, Theme, ThemeProvider } from '@gannet/gannet-components/page';
import {
	connectionInfoRefLocator,
	connectionScopedAppRegistryLocator,
	dataServiceLocator,
} from '@gannet/gannet-connections/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { type WorkspacePlugin, type WorkspaceProps, workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { shellHistoryName, shellsName } from '..';
import { ShellTab } from './shell-tab';
import { ShellTabTitle } from './shell-tab-title';
import { createShellRuntime, describeWork, destroyShellRuntime, loadHistory, shellStore } from './store';

const ShellPlugin = registerGannetPlugin(
	{
		name: 'Shell',
		component: ({ children }: WorkspaceProps<'Shell'> & { children?: ReactNode }) => children,
		// The workspaces service is split off because the store's thunks don't use it; only the
		// tab id is needed here.
		activate({ initialInput = '' }, { workspaces, ...services }, { addCleanup, cleanup }) {
			const activation = shellStore.activate({ runtimeId: null, history: null, input: initialInput }, services);
			const { preferences } = services;
			const { dispatch } = activation.store;
			// Both thunks tolerate repetition: creating returns early if a runtime exists,
			// destroying without one just leaves the id null.
			const follow = (isEnabled: boolean) => dispatch(isEnabled ? createShellRuntime() : destroyShellRuntime());
			follow(preferences.getPreferences().enableShell);
			addCleanup(preferences.onPreferenceValueChanged('enableShell', follow));
			addCleanup(() => dispatch(destroyShellRuntime()));
			addCleanup(protectWork(() => dispatch(describeWork()), workspaces.tabId));
			// Not awaited, so activation stays synchronous; the tab shows its starting view until
			// the history is there.
			void dispatch(loadHistory());
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		connectionInfo: connectionInfoRefLocator,
		connectionScopedAppRegistry: connectionScopedAppRegistryLocator,
		dataService: dataServiceLocator,
		preferences: preferencesLocator,
		shells: createHostServiceLocator(shellsName),
		shellHistory: createHostServiceLocator(shellHistoryName),
		workspaces: workspacesServiceLocator,
	},
);

const theme = { enabled: true, theme: Theme.Dark };

/** The tab with a shell on a connection. */
export const ShellWorkspace: WorkspacePlugin<'Shell'> = {
	name: 'Shell',
	provider: ShellPlugin,
	header: ShellTabTitle,
	content: props => (
		<ThemeProvider theme={theme}>
			<ShellTab {...props} />
		</ThemeProvider>
	),
};
