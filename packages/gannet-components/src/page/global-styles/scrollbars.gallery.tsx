/*
 * Gallery example with the hook's class on an outer element, while the bars belong to the
 * scrolling element inside it.
 */
import { Body } from '@gannet/kit/page';
import { useScrollbars } from './scrollbars';

export default {
	'Bars show under the pointer': () => (
		<div {...useScrollbars()}>
			{/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls. */}
			<div tabIndex={0} style={{ width: 240, height: 100, overflow: 'auto' }}>
				<Body style={{ width: 400, height: 300 }}>A text with a lot of room around it</Body>
			</div>
		</div>
	),
};
