import type { ConnectionOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import { type WindowEndpoint, windowEndpoint } from '@gannet/ferrule-ipc';
import type { AppRegistry, ConnectionEvents, PluginHelpers } from '@gannet/gannet-app-registry';
import type { Subscribable } from '@gannet/gannet-utils';

/** What shows in other windows, too. These events carry only names. */
const changes: readonly (keyof ConnectionEvents)[] = [
	...(['documents-written', 'view-edited', 'view-created', 'collection-created'] as const),
	...(['collection-renamed', 'collection-dropped', 'database-dropped'] as const),
];

/** The main process passes on what it gets under this name. */
const channel = 'gannet:deployment-changed';

interface About {
	connectionId: string;
}

interface Connections {
	/** Those that are open. */
	getIds(): Iterable<string>;
	/** What the connection was opened with; by now, something else may be saved under its id. */
	getOptions(id: string): ConnectionOptions | undefined;
}

/** Names the server that a connection leads to. Behind a tunnel or proxy, the same address can be another one's. */
function describeTarget(options: ConnectionOptions | undefined): string | undefined {
	if (!options) return undefined;
	const { connectionString, sshTunnel } = options;
	const { hosts, searchParams } = new ConnectionString(connectionString, { looseValidation: true });
	const addresses = hosts.map(host => (/:\d+$/.test(host) ? host : `${host}:27017`).toLowerCase());
	return JSON.stringify([addresses.toSorted(), sshTunnel?.host, sshTunnel?.port, searchParams.get('proxyHost')]);
}

/**
 * Tells all connections to the same deployment what one of them changes there, in this window and in others, and this
 * window's features what others change.
 */
export function shareChanges(
	registry: AppRegistry,
	{ getIds, getOptions }: Connections,
	{ on, addCleanup }: Pick<PluginHelpers, 'on' | 'addCleanup'>,
	endpoint: Pick<WindowEndpoint, 'on' | 'off' | 'send'> | undefined = windowEndpoint,
): void {
	if (!endpoint) return;
	const windowId = crypto.randomUUID();
	const received = new WeakSet<About>();
	for (const change of changes) {
		on(registry as Subscribable, change, (...args) => {
			const about: About = args.at(-1);
			if (received.has(about)) return;
			endpoint.send(channel, windowId, describeTarget(getOptions(about.connectionId)), change, args);
		});
	}
	const receive = (
		_event: object,
		sender: string,
		target: string | undefined,
		change: 'view-edited',
		[namespace, { connectionId }]: [namespace: string, about: About],
	) => {
		for (const id of getIds()) {
			const isSender = sender === windowId && id === connectionId;
			if (isSender || describeTarget(getOptions(id)) !== target) continue;
			const about = { connectionId: id };
			received.add(about);
			registry.emit(change, namespace, about);
		}
	};
	endpoint.on(channel, receive);
	addCleanup(() => endpoint.off(channel, receive));
}
