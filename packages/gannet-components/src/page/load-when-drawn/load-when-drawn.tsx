import { type ComponentType, useEffect, useState } from 'react';

/**
 * A component whose code loads when it is first drawn. It draws nothing until then: whatever follows the fallback of a
 * `Suspense` is held back by React for 300 ms, and `lazy` always has one.
 */
export function loadWhenDrawn<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
	let loaded: ComponentType<Props> | undefined;
	return function LoadedWhenDrawn(props: Props) {
		const [Content, setContent] = useState(() => loaded);
		useEffect(() => {
			if (loaded) return;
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
		}, []);
		return Content && <Content {...props} />;
	};
}
