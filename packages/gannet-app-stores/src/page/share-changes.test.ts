import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { AppRegistry, createPluginHelpers } from '@gannet/gannet-app-registry';
import { Emitter } from '@gannet/gannet-utils';
import { expect, test, vi } from 'vitest';
import { shareChanges } from './share-changes';

test('each change reaches the windows that are connected to the same deployment, once', () => {
	const main = new Emitter();
	const endpoint = {
		on: main.on.bind(main),
		off: main.removeListener.bind(main),
		send: (name: string, ...args: unknown[]) => main.emit(name, {}, ...structuredClone(args)),
	} as unknown as WindowEndpoint;
	const windows = [['a'], ['a', 'b'], ['b']].map(connectionIds => {
		const registry = new AppRegistry();
		shareChanges(registry, id => connectionIds.includes(id), createPluginHelpers(), endpoint);
		const heard = vi.fn();
		registry.on('documents-written', heard).on('collection-dropped', heard);
		return { registry, heard };
	});
	const [{ registry }] = windows;
	registry.emit('documents-written', { ns: 'shop.orders' }, { connectionId: 'a' });
	registry.emit('collection-dropped', 'shop.orders', { connectionId: 'a' });
	const changes = [
		[{ ns: 'shop.orders' }, { connectionId: 'a' }],
		['shop.orders', { connectionId: 'a' }],
	];
	expect(windows.map(({ heard }) => heard.mock.calls)).toEqual([changes, changes, []]);
});
