/*
 * Checks the window's title for no tab, a tab without a connection, and tabs with one.
 */
import { expect, test } from 'vitest';
import { getWindowTitle } from './window-title';

const connection = { id: 'tab', connectionId: 'one' };
test.each([
	[null, 'Gannet'],
	[{ id: 'tab', type: 'Welcome' }, 'Gannet'],
	[{ ...connection, type: 'Databases' }, 'Gannet - Prod/Databases'],
	[{ ...connection, type: 'Collections', namespace: 'shop' }, 'Gannet - Prod/shop'],
	[{ ...connection, type: 'Collection', namespace: 'shop.a.b', subTab: 'Schema' }, 'Gannet - Prod/shop.a.b'],
] as const)('%o is in a window with the title %s', (tab, title) => {
	// Mirrors how the window finds the title: only tabs with a connectionId have a connection. The
	// namespace replaces the type if there is one, and a subTab doesn't appear.
	const connectionTitle = tab && 'connectionId' in tab ? 'Prod' : undefined;
	expect(getWindowTitle({ appName: 'Gannet', connectionTitle, tab })).toBe(title);
});
