import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { type ComponentType, useEffect, useState } from 'react';

type Content = ComponentType<CollectionTabProps>;

/** The content of a sub-tab whose code loads when a user first opens it. A plugin in it becomes active at that moment. */
export function lazyContent(load: () => Promise<Content>): Content {
	let loaded: Content | undefined;
	return function LazyContent(props) {
		const [Content, setContent] = useState(() => loaded);
		useEffect(() => {
			if (Content) return;
			load().then(
				component => {
					loaded = component;
					setContent(() => component);
				},
				error =>
					setContent(() => {
						throw error;
					}),
			);
		}, [Content]);
		return Content && <Content {...props} />;
	};
}
