import { type CollectionTabPlugin, lazyContent } from '@gannet/gannet-collection/page';

/** The sub-tab in which pipelines are built and run. */
export const AggregationsTab: CollectionTabPlugin = {
	name: 'Aggregations',
	provider: ({ children }) => children,
	content: lazyContent(async () => (await import('./plugin')).GannetAggregations),
	header: () => 'Aggregations',
};
