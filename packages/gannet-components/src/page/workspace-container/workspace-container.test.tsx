/*
 * Scrolls a frame of 200 pixels with content of 1000 and reads the opacity of the shadow, once
 * with the mark that the container places itself and once with one that the content places.
 */
import { createRef } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { WorkspaceContainer, type WorkspaceContainerProps } from './workspace-container';

test.each<[string, WorkspaceContainerProps['children']]>([
	['its own content', <p key="" style={{ height: 1000 }} />],
	[
		'content that marks its top itself',
		topRef => (
			<p style={{ height: 1000 }}>
				<span ref={topRef} />
			</p>
		),
	],
])('a shadow lies over %s as soon as it is scrolled', async (_, children) => {
	const scroller = createRef<HTMLDivElement>();
	const screen = await render(
		<div style={{ height: 200 }}>
			<WorkspaceContainer toolbar={() => 'Toolbar'} scrollableContainerRef={scroller} children={children} />
		</div>,
	);
	// The shadow has no name of its own and is found as the element right before the scroller.
	const shadow = scroller.current?.previousElementSibling as Element;
	const opacity = () => Number(getComputedStyle(shadow).opacity);
	// The observer reports later and the opacity fades, so a wrong shadow needs this time to show.
	await new Promise(resolve => setTimeout(resolve, 100));
	expect(opacity()).toBe(0);
	scroller.current?.scrollTo({ top: 1001 });
	await expect.poll(opacity).toBe(1);
	scroller.current?.scrollTo({ top: 0 });
	await expect.poll(opacity).toBe(0);
	await expect.element(screen.getByText('Toolbar')).toBeVisible();
});
