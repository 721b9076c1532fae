import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { Theme, ThemeProvider } from '@gannet/gannet-components/page';
import { connectionInfoRefLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import type { WorkspacePlugin, WorkspaceProps } from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { shellHistoryName, shellsName } from '..';
import { ShellTabTitle } from './shell-tab-title';
import { createShellRuntime, destroyShellRuntime, loadHistory, shellStore } from './store';

/** Nearly all of the code. The shell starts while it is loaded. */
const loadedTab = import('./shell-tab');

const ShellPlugin = registerGannetPlugin(
	{
		name: 'Shell',
		component: ({ children }: WorkspaceProps<'Shell'> & { children?: ReactNode }) => children,
		activate(_props, { preferences, ...services }, { addCleanup, cleanup }) {
			const activation = shellStore.activate({ Content: null, runtimeId: null, history: null }, services);
			const { dispatch } = activation.store;
			const follow = (isEnabled: boolean) => dispatch(isEnabled ? createShellRuntime() : destroyShellRuntime());
			follow(preferences.getPreferences().enableShell);
			addCleanup(preferences.onPreferenceValueChanged('enableShell', follow));
			addCleanup(() => dispatch(destroyShellRuntime()));
			void dispatch(loadHistory());
			void loadedTab.then(({ ShellTab: Content }) => dispatch({ type: 'gannet-shell/ContentLoaded', Content }));
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		connectionInfo: connectionInfoRefLocator,
		dataService: dataServiceLocator,
		preferences: preferencesLocator,
		shells: createHostServiceLocator(shellsName),
		shellHistory: createHostServiceLocator(shellHistoryName),
	},
);

const theme = { enabled: true, theme: Theme.Dark };

/** The tab with a shell on a connection. */
export const ShellWorkspace: WorkspacePlugin<'Shell'> = {
	name: 'Shell',
	provider: ShellPlugin,
	header: ShellTabTitle,
	content(props) {
		const Content = shellStore.useSelector(state => state.Content);
		return <ThemeProvider theme={theme}>{Content && <Content {...props} />}</ThemeProvider>;
	},
};
