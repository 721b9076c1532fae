/*
 * Puts the tab of a collection together: the frame comes from one package, and the query bar, tabs
 * and modals from others. They reach the frame through a React context, so the frame's package
 * needn't import them.
 */
import { AggregationsTab } from '@gannet/gannet-aggregations/page';
import { CollectionWorkspace as CollectionFrame, CollectionTabsProvider } from '@gannet/gannet-collection/page';
import { DocumentsTab } from '@gannet/gannet-crud/page';
import { ExplainPlanModal } from '@gannet/gannet-explain-plan/page';
import { ExportToLanguage } from '@gannet/gannet-export-to-language/page';
import { GlobalWritesTab } from '@gannet/gannet-global-writes/page';
import { IndexesTab } from '@gannet/gannet-indexes/page';
import { QueryBarPlugin } from '@gannet/gannet-query-bar/page';
import { SchemaTab } from '@gannet/gannet-schema/page';
import { ValidationTab } from '@gannet/gannet-schema-validation/page';
import type { WorkspacePlugin } from '@gannet/gannet-workspaces/page';

/**
 * Made once, outside of any component, so that drawing again doesn't give the context a new value.
 */
const collectionTabs = {
	queryBar: QueryBarPlugin,
	tabs: [DocumentsTab, AggregationsTab, SchemaTab, IndexesTab, ValidationTab, GlobalWritesTab],
	modals: [ExplainPlanModal, ExportToLanguage],
};

const FrameProvider = CollectionFrame.provider;

/** The tab of a collection, with everything that stands in it. */
export const CollectionWorkspace: WorkspacePlugin<'Collection'> = {
	...CollectionFrame,
	// Must follow the spread, or the frame's own provider would replace this one.
	provider: props => (
		<CollectionTabsProvider value={collectionTabs}>
			<FrameProvider {...props} />
		</CollectionTabsProvider>
	),
};
