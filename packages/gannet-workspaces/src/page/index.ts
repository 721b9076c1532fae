export type { CollectionTabInfo } from './reducer';
export type { TabGuard } from './tab-guards';
export { useOnTabReplace, useTabState, useWorkspaceTabId, WorkspaceTabStateProvider } from './tab-state';
export type {
	CollectionSubtab,
	CollectionTabRecord,
	Workspace,
	WorkspaceTabRecord,
	WorkspaceType,
} from './workspace';
export {
	type AnyWorkspacePlugin,
	useWorkspacePlugins,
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
