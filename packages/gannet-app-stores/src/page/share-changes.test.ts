import type { ConnectionOptions } from '@gannet/connection-info';
import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { AppRegistry, createPluginHelpers } from '@gannet/gannet-app-registry';
import { Emitter } from '@gannet/gannet-utils';
import { expect, test } from 'vitest';
import { shareChanges } from './share-changes';

test('each change reaches all connections to the same deployment, once', () => {
	const main = new Emitter();
	const endpoint = {
		on: main.on.bind(main),
		off: main.removeListener.bind(main),
		send: (name: string, ...args: unknown[]) => main.emit(name, {}, ...structuredClone(args)),
	} as unknown as WindowEndpoint;
	const strings: Record<string, string> = {
		a: 'veltodb://u:pw@one,two/',
		copy: 'veltodb://two,One:27017/?tls=false',
		b: 'veltodb://other/',
	};
	const getOptions = (id: string): ConnectionOptions => ({
		connectionString: strings[id] ?? strings.a,
		...(id === 'tunnel' && { sshTunnel: { host: 'h', port: 22, username: 'u' } }),
	});
	const windows = [['a', 'copy'], ['a', 'b'], ['copy'], ['b', 'tunnel']].map(connectionIds => {
		const registry = new AppRegistry();
		shareChanges(registry, { getIds: () => connectionIds, getOptions }, createPluginHelpers(), endpoint);
		const heard: unknown[] = [];
		for (const change of ['documents-written', 'collection-dropped'] as const) {
			registry.on(change, (what: unknown, { connectionId }: { connectionId: string }) => {
				heard.push([connectionId, what]);
			});
		}
		return { registry, heard };
	});
	const [{ registry }] = windows;
	registry.emit('documents-written', { ns: 'shop.orders' }, { connectionId: 'a' });
	registry.emit('collection-dropped', 'shop.orders', { connectionId: 'a' });
	const getChanges = (...ids: string[]) => [
		...ids.map(id => [id, { ns: 'shop.orders' }]),
		...ids.map(id => [id, 'shop.orders']),
	];
	const heard = windows.map(window => new Set(window.heard));
	expect(heard).toEqual([getChanges('a', 'copy'), getChanges('a'), getChanges('copy'), []].map(all => new Set(all)));
	expect(windows.map(window => window.heard.length)).toEqual([4, 2, 2, 0]);
});
