/*
 * Renders the gallery's stories in the light and the dark theme and lets axe look for
 * accessibility violations. The stories of a group share one test per theme and are mounted,
 * checked and unmounted one after the other.
 */
import { PalisadeProvider, palette } from '@gannet/kit/page';
import axe from 'axe-core';
import { describe, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { groups } from './stories';

// Contrast is left out: the colours of the kit are fixed.
const rules = { 'color-contrast': { enabled: false }, region: { enabled: false } };

describe.each(Object.entries(groups))('%s', (_, load) => {
	test.each([false, true])('is accessible (dark: %s)', async darkMode => {
		const { default: stories } = await load();
		for (const [title, Story] of Object.entries(stories)) {
			const { container, unmount } = await render(
				<PalisadeProvider darkMode={darkMode}>
					<main style={{ background: darkMode ? palette.black : palette.white }}>
						<Story />
					</main>
				</PalisadeProvider>,
			);
			const { violations } = await axe.run(container, { rules });
			// Compares texts, not counts, so a failure shows the rule and the HTML at fault.
			expect(
				violations.map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html).join('\n')}`),
				title,
			).toEqual([]);
			await unmount();
		}
	});
});
