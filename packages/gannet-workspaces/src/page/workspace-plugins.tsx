import { type ComponentType, createContext, type ReactNode, useContext, useState } from 'react';
import type { CollectionTabRecord, ShellOptions, WorkspaceType } from './workspace';

/** What the strip hands to the header of a tab. */
export interface WorkspaceTabHeaderProps {
	isSelected: boolean;
	isDragging: boolean;
	tabContentId: string;
	onSelect(): void;
	onDuplicate(): void;
	onClose(): void;
	onCloseAllOthers(): void;
	/** The database or collection of the tab is known not to exist. */
	isNonExistent?: boolean;
}

interface PropsByType {
	Shell: ShellOptions;
	Collections: { namespace: string };
	Collection: Omit<CollectionTabRecord, 'id' | 'type' | 'connectionId'> & { tabId: string };
}

/** What a tab hands to the plugin and the components of its workspace. */
export type WorkspaceProps<Type extends WorkspaceType> = Type extends keyof PropsByType ? PropsByType[Type] : object;

/** One kind of workspace. */
export interface WorkspacePlugin<Type extends WorkspaceType = WorkspaceType> {
	name: Type;
	/** A plugin that is active for as long as the tab is there, around header and content. */
	provider: ComponentType<WorkspaceProps<Type> & { children?: ReactNode }>;
	header: ComponentType<WorkspaceProps<Type> & WorkspaceTabHeaderProps>;
	content: ComponentType<WorkspaceProps<Type>>;
}

export type AnyWorkspacePlugin = { [Type in WorkspaceType]: WorkspacePlugin<Type> }[WorkspaceType];

const WorkspacePluginsContext = createContext<readonly AnyWorkspacePlugin[]>([]);

interface WorkspacesProviderProps {
	/** Read once. */
	value: readonly AnyWorkspacePlugin[];
	children?: ReactNode;
}

/** Says which kinds of workspaces the window has. */
export function WorkspacesProvider({ value, children }: WorkspacesProviderProps) {
	const [plugins] = useState(value);
	return <WorkspacePluginsContext value={plugins}>{children}</WorkspacePluginsContext>;
}

export function useWorkspacePlugins() {
	const plugins = useContext(WorkspacePluginsContext);
	return {
		hasWorkspacePlugin: (name: WorkspaceType) => plugins.some(plugin => plugin.name === name),
		getWorkspacePluginByName(name: WorkspaceType) {
			const plugin = plugins.find(plugin => plugin.name === name);
			if (!plugin) {
				throw new Error(
					`Component for workspace "${name}" is missing in context. Did you forget to set up WorkspacesProvider?`,
				);
			}
			return plugin;
		},
	};
}
