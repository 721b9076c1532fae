/*
 * Registers the work area as a plugin and gathers what other packages may use of this one. On
 * activation the located services go to `activateWorkspaces`, which opens the first tabs and
 * follows the deployments; `WorkspacesLayout` then renders from the store. The keys of the
 * locators are the names under which the activation takes its services, so both must change
 * together.
 */
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstancesManagerLocator } from '@gannet/gannet-app-stores/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { activateWorkspaces } from './activate';
import { WorkspacesLayout, type WorkspacesLayoutProps } from './layout';

export { OpenShellButton } from './open-shell-button';
export type { CollectionTabInfo } from './reducer';
export type { ScrollPlace } from './tab-state';
export { useOnTabReplace, useTabScroll, useTabState, useWorkspaceTabId, WorkspaceTabStateProvider } from './tab-state';
export type {
	CollectionSubtab,
	CollectionTabRecord,
	Workspace,
	WorkspaceTabRecord,
	WorkspaceType,
} from './workspace';
export {
	type AnyWorkspacePlugin,
	loadWorkspace,
	useWorkspacePlugins,
	type WorkspaceLoaders,
	type WorkspacePlugin,
	type WorkspaceProps,
	WorkspacesProvider,
	type WorkspaceTabHeaderProps,
} from './workspace-plugins';
export {
	useActiveWorkspace,
	useOpenWorkspace,
	type WorkspacesService,
	WorkspacesServiceProvider,
	workspacesServiceLocator,
} from './workspaces-service';

/** The work area of a window: the sidebar, the tabs, and the dialogs that open tabs. */
export const WorkspacesPlugin = registerGannetPlugin(
	{
		name: 'Workspaces',
		component: WorkspacesLayout,
		// Only the initial tabs matter here. The layout ignores them and reads the other props
		// itself, each time it renders.
		activate: ({ initialWorkspaceTabs }: WorkspacesLayoutProps, services, helpers) =>
			activateWorkspaces(initialWorkspaceTabs, services, helpers),
	},
	{
		connections: connectionsLocator,
		instancesManager: veltoDBInstancesManagerLocator,
		logger: createLoggerLocator('GANNET-WORKSPACES-UI'),
	},
);
