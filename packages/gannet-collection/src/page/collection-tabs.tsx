import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import type { CollectionSubtab } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata } from '@gannet/instance-model';
import { type ComponentType, createContext, type ReactNode, useContext, useState } from 'react';

/** One sub-tab of a collection. */
export interface CollectionTabPlugin {
	name: CollectionSubtab;
	/** A plugin around header and content, active for as long as the collection's tab is there. */
	provider: ComponentType<CollectionTabProps & { children?: ReactNode }>;
	content: ComponentType<CollectionTabProps>;
	/** The title in the bar of sub-tabs. */
	header: ComponentType;
	/** A hook that says whether a collection has this sub-tab. Without it all have. */
	useIsShown?: (collection: CollectionMetadata) => boolean;
}

export interface CollectionTabs {
	/** A plugin around all sub-tabs. */
	queryBar: ComponentType<CollectionTabProps & { children?: ReactNode }>;
	/** In the order of the bar. */
	tabs: readonly CollectionTabPlugin[];
	/** Plugins of dialogs that every sub-tab can open. */
	modals: readonly ComponentType<CollectionTabProps>[];
}

const CollectionTabsContext = createContext<CollectionTabs>({
	queryBar: ({ children }) => children,
	tabs: [],
	modals: [],
});

/** Says what the tab of a collection consists of. The value is read once. */
export function CollectionTabsProvider({ value, children }: { value: Partial<CollectionTabs>; children?: ReactNode }) {
	const defaults = useContext(CollectionTabsContext);
	const [tabs] = useState({ ...defaults, ...value });
	return <CollectionTabsContext value={tabs}>{children}</CollectionTabsContext>;
}

export const useCollectionTabs = () => useContext(CollectionTabsContext);

/** Whether collections have this sub-tab, for what leads there. */
export const useHasSubtab = (name: CollectionSubtab) => useCollectionTabs().tabs.some(tab => tab.name === name);
