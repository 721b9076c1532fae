/*
 * Checks that a change made through one connection reaches the others to the same deployment, in
 * all windows, and nobody else. `openWindows` puts one emitter in place of the main process, so
 * whatever a window sends comes back to every window, the sender included. The tests emit on the
 * registry of one window and then compare what each window heard; all of it happens synchronously,
 * so nothing has to be awaited.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import type { TopologyDescription } from '@gannet/data-service-types';
import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { AppRegistry, createPluginHelpers } from '@gannet/gannet-app-registry';
import { Emitter } from '@gannet/gannet-utils';
import { expect, test } from 'vitest';
import { describeTarget, shareChanges } from './share-changes';

/** The connections of some windows, each with what was typed and what the driver has found. */
function openWindows(...windows: Record<string, [options: ConnectionOptions | string, found?: string[]]>[]) {
	const main = new Emitter();
	const endpoint = {
		on: main.on.bind(main),
		off: main.removeListener.bind(main),
		// The clone matters: `shareChanges` recognizes by object identity what it has itself
		// passed on, and between processes no identity survives. The empty object takes the place
		// of the event, which the receiver ignores.
		send: (name: string, ...args: unknown[]) => main.emit(name, {}, ...structuredClone(args)),
	} as unknown as WindowEndpoint;
	return windows.map(connections => {
		const registry = new AppRegistry();
		const getTarget = (id: string) => {
			const [given, found = []] = connections[id];
			const options = typeof given === 'string' ? { connectionString: `veltodb://${given}` } : given;
			const servers = new Map(found.map(address => [address, {}])) as unknown as TopologyDescription['servers'];
			return describeTarget(options, { servers });
		};
		shareChanges(registry, { getIds: () => Object.keys(connections), getTarget }, createPluginHelpers(), endpoint);
		const heard: unknown[][] = [];
		for (const change of ['documents-written', 'collection-dropped', 'refresh-databases'] as const) {
			registry.on(change, (...args: unknown[]) => void heard.push([change, ...args]));
		}
		return { registry, heard };
	});
}

test('each change reaches all connections to the same deployment, once', () => {
	// The sender knows the servers one and two: `copy` matches by two, the second window's `a` by
	// one. That `a` has the sender's id but belongs to another window, so it must not be taken for
	// the sender.
	const windows = openWindows({ a: ['one,two/'], copy: ['two/'] }, { a: ['one/'], b: ['other/'] }, { b: ['other/'] });
	const [{ registry }] = windows;
	const about = { connectionId: 'a' };
	registry.emit('documents-written', { ns: 'shop.orders' }, about);
	registry.emit('collection-dropped', 'shop.orders', about);
	registry.emit('refresh-databases', about);
	const getChanges = (connectionId: string) => [
		['documents-written', { ns: 'shop.orders' }, { connectionId }],
		['collection-dropped', 'shop.orders', { connectionId }],
		['refresh-databases', { connectionId }],
	];
	const [first, second, third] = windows.map(({ heard }) => heard);
	// Three changes for each of two connections. Those for `a` are the ones emitted above, heard
	// once because the sender is skipped; a repeated one would make the list longer. The order is
	// left open here.
	expect(first).toHaveLength(6);
	expect(first).toEqual(expect.arrayContaining([...getChanges('a'), ...getChanges('copy')]));
	expect(second).toEqual(getChanges('a'));
	expect(third).toEqual([]);
});

/**
 * The same server name as in 'one/', but reached by another route, so it can be another machine.
 */
const tunnel = { connectionString: 'veltodb://one/', sshTunnel: { host: 'h', port: 22, username: 'u' } };

const direct = { connectionString: 'veltodb://one/' };

// Each row gives the listener's options, the servers its driver found, whether it hears, and what
// the sender typed if that isn't 'one/'. In the first row 'ONE:27017' becomes 'one:27017', and so
// does 'one' once the default port is added. Likewise a proxy without a port counts as one on
// 1080, which equals 1080 but not 1081.
test.each<[string, ConnectionOptions | string, string[], boolean, changed?: string]>([
	['the same server in other words', 'u:pw@ONE:27017/?tls=false', [], true],
	['one of several servers', 'two,one/', [], true],
	['a server that the driver has found', 'cluster/', ['one:27017'], true],
	['another port', 'one:27018/', [], false],
	['a tunnel', tunnel, [], false],
	['a proxy', 'one/?proxyHost=p', [], false],
	['the proxy of the settings', { ...direct, useApplicationLevelProxy: true }, [], false],
	['no proxy, since that was switched off', { ...direct, useApplicationLevelProxy: false }, [], true],
	['the same proxy', 'one/?proxyHost=p&proxyPort=1080', [], true, 'one/?proxyHost=p'],
	['another proxy of the same machine', 'one/?proxyHost=p&proxyPort=1081', [], false, 'one/?proxyHost=p'],
])('whether one who is connected to %s hears of a change', (_, options, found, hears, changed = 'one/') => {
	const [{ registry }, { heard }] = openWindows({ a: [changed] }, { b: [options, found] });
	registry.emit('collection-dropped', 'shop.orders', { connectionId: 'a' });
	expect(heard.length).toBe(hears ? 1 : 0);
});

test('the names of this machine are one', () => {
	const windows = openWindows(
		{ a: ['localhost/'] },
		{ b: ['127.0.0.1:27017/'] },
		{ c: ['[::1]/'] },
		{ d: ['127.0.0.2/'] },
	);
	windows[0].registry.emit('refresh-databases', { connectionId: 'a' });
	expect(windows.map(({ heard }) => heard.length)).toEqual([1, 1, 1, 0]);
});
