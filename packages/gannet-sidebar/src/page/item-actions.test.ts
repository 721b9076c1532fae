/*
 * Checks that the default action of a connection item is to select it when connected, and that
 * there is none while it is connecting or after it has failed.
 */
import { expect, test } from 'vitest';
import { getDefaultAction } from './item-actions';
import type { ConnectionTreeItem } from './tree-items';

test.each([
	['connected', 'select-connection'],
	['connecting', undefined],
	['failed', undefined],
])(
	'a click on a connection that is %s opens a tab only where there is something to show',
	(connectionStatus, action) => {
		const connectionInfo = { id: 'a', connectionOptions: { connectionString: 'veltodb://localhost' } };
		const item = { type: 'connection', connection: { connectionInfo, connectionStatus } } as ConnectionTreeItem;
		expect(getDefaultAction(item)).toBe(action);
	},
);
