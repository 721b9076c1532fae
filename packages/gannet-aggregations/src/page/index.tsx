import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { useEffect, useState } from 'react';

type Plugin = typeof import('./plugin').GannetAggregations;

let loaded: Plugin | undefined;

/** Loads the feature when it is first shown, which is also when it becomes active. */
function AggregationsContent(props: CollectionTabProps) {
	const [Plugin, setPlugin] = useState(() => loaded);
	useEffect(() => {
		if (Plugin) return;
		import('./plugin').then(
			({ GannetAggregations }) => {
				loaded = GannetAggregations;
				setPlugin(() => GannetAggregations);
			},
			error =>
				setPlugin(() => {
					throw error;
				}),
		);
	}, [Plugin]);
	return Plugin && <Plugin {...props} />;
}

/** The sub-tab in which pipelines are built and run. */
export const AggregationsTab: CollectionTabPlugin = {
	name: 'Aggregations',
	provider: ({ children }) => children,
	content: AggregationsContent,
	header: () => 'Aggregations',
};
