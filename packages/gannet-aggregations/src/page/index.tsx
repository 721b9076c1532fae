/*
 * Defines the sub-tab in two parts, a light provider that is there from the start and the content,
 * whose code is imported when it is first drawn. The provider listens in the tab's own registry
 * and puts generated pipelines into handOverStore, so that none is lost before the content can
 * take it.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { loadWhenDrawn } from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';
import { handOverStore } from './state/hand-over';

/** Hears of pipelines that are generated before the sub-tab is loaded. */
const HandOver = registerGannetPlugin({
	name: 'GeneratedPipelines',
	// Adds nothing to the page; the component is only there to keep the listener alive around its
	// children.
	component: ({ children }: CollectionTabProps & { children?: ReactNode }) => children,
	activate(_props, { localAppRegistry }, { on, cleanup }) {
		const activation = handOverStore.activate({}, {});
		on(localAppRegistry, 'generate-aggregation-from-query', generated =>
			activation.store.dispatch({ type: 'gannet-aggregations/GeneratedFromQuery', generated }),
		);
		return { ...activation, deactivate: cleanup };
	},
});

/** The sub-tab in which pipelines are built and run. */
export const AggregationsTab: CollectionTabPlugin = {
	name: 'Aggregations',
	provider: HandOver,
	content: loadWhenDrawn(async () => (await import('./plugin')).GannetAggregations),
	header: () => 'Aggregations',
};
