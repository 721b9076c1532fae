import { type ComponentType, createContext, type ReactNode, useContext, useEffect, useState } from 'react';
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
	/** What tells the tab from others with its title. */
	origin?: string;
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

/** Loads the code of a workspace with its first tab. */
export type WorkspaceLoaders = { readonly [Type in WorkspaceType]?: () => Promise<WorkspacePlugin<Type>> };

/** The parts as tabs draw them: the record of the tab says which properties there are. */
interface TabComponents {
	provider: ComponentType<{ children?: ReactNode }>;
	header: ComponentType<WorkspaceTabHeaderProps>;
	content: ComponentType;
}

type Loader = NonNullable<WorkspaceLoaders[WorkspaceType]>;
const loaded = new WeakMap<Loader, TabComponents>();

/** Loads the code of a workspace. The next tab that needs it shows its content at once. */
export async function loadWorkspace(loader: Loader): Promise<TabComponents> {
	const components = loaded.get(loader) ?? ((await loader()) as unknown as TabComponents);
	loaded.set(loader, components);
	return components;
}

const WorkspacesContext = createContext<WorkspaceLoaders>({});

interface WorkspacesProviderProps {
	/** Read once. */
	value: WorkspaceLoaders;
	children?: ReactNode;
}

/** Says which kinds of workspaces the window has. */
export function WorkspacesProvider({ value, children }: WorkspacesProviderProps) {
	const [loaders] = useState(value);
	return <WorkspacesContext value={loaders}>{children}</WorkspacesContext>;
}

export function useWorkspacePlugins() {
	const loaders = useContext(WorkspacesContext);
	return { hasWorkspacePlugin: (type: WorkspaceType) => Boolean(loaders[type]) };
}

/**
 * Undefined until the code is there. React's own `lazy` isn't used: what it loads appears 300 ms later than it could.
 */
export function useWorkspaceComponents(type: WorkspaceType): TabComponents | undefined {
	const loader = useContext(WorkspacesContext)[type];
	const [components, setComponents] = useState(() => loader && loaded.get(loader));
	const [failure, setFailure] = useState<{ error: unknown }>();
	useEffect(() => {
		if (components) return;
		const load = async () => {
			if (!loader)
				throw new Error(
					`Component for workspace "${type}" is missing in context. Did you forget to set up WorkspacesProvider?`,
				);
			setComponents(await loadWorkspace(loader));
		};
		load().catch(error => setFailure({ error }));
	}, [type, components, loader]);
	if (failure) throw failure.error;
	return components;
}
