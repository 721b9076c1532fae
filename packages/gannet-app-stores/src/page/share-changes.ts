import type { ConnectionOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import type { TopologyDescription } from '@gannet/data-service-types';
import { type WindowEndpoint, windowEndpoint } from '@gannet/ferrule-ipc';
import type { AppRegistry, DeploymentChanges, PluginHelpers } from '@gannet/gannet-app-registry';
import { allNames, type Emitter } from '@gannet/gannet-utils';

const changes = allNames<keyof DeploymentChanges>({
	'refresh-databases': true,
	'collection-created': true,
	'view-created': true,
	'view-edited': true,
	'collection-renamed': true,
	'collection-dropped': true,
	'database-dropped': true,
	'documents-written': true,
});

/** The main process passes on what it gets under this name. */
const channel = 'gannet:deployment-changed';

interface About {
	connectionId: string;
}

/** The deployment that a connection leads to. */
export interface Target {
	/** Behind another tunnel or proxy, the same address can be another server's. */
	route: string;
	servers: readonly string[];
}

/** One spelling for each server: this machine has several names. */
const normalizeAddress = (address: string): string =>
	(/:\d+$/.test(address) ? address : `${address}:27017`)
		.toLowerCase()
		.replace(/^(127\.0\.0\.1|\[::1\])(?=:\d+$)/, 'localhost');

/** Names the servers as they were typed, and as the driver has found them. */
export function describeTarget(
	{ connectionString, sshTunnel, useApplicationLevelProxy = false }: ConnectionOptions,
	topology: Pick<TopologyDescription, 'servers'> | null,
): Target {
	const { hosts, searchParams } = new ConnectionString(connectionString, { looseValidation: true });
	const proxy = [searchParams.get('proxyHost'), searchParams.get('proxyPort') ?? '1080', useApplicationLevelProxy];
	return {
		route: JSON.stringify([sshTunnel?.host, sshTunnel?.port, ...proxy]),
		servers: [...hosts, ...(topology?.servers.keys() ?? [])].map(normalizeAddress),
	};
}

const isSameDeployment = (one: Target | undefined, other: Target | undefined): boolean =>
	one !== undefined && one.route === other?.route && one.servers.some(server => other.servers.includes(server));

interface Connections {
	/** The ids of all open connections. */
	getIds(): Iterable<string>;
	/** Where a connection leads, or has led if it is closed by now. */
	getTarget(id: string): Target | undefined;
}

/**
 * Tells all connections to the same deployment what one of them changes there, in this window and in others, and this
 * window's features what others change.
 */
export function shareChanges(
	appRegistry: AppRegistry,
	{ getIds, getTarget }: Connections,
	{ on, addCleanup }: Pick<PluginHelpers, 'on' | 'addCleanup'>,
	endpoint: Pick<WindowEndpoint, 'on' | 'off' | 'send'> | undefined = windowEndpoint,
): void {
	if (!endpoint) return;
	const registry = appRegistry as unknown as Emitter;
	const windowId = crypto.randomUUID();
	const received = new WeakSet<About>();
	for (const change of changes) {
		on(registry, change, (...args) => {
			const about: About = args.at(-1);
			if (received.has(about)) return;
			endpoint.send(channel, windowId, getTarget(about.connectionId), change, args);
		});
	}
	const receive = (
		_event: object,
		sender: string,
		target: Target | undefined,
		change: keyof DeploymentChanges,
		args: [...what: unknown[], about: About],
	) => {
		const { connectionId } = args.at(-1) as About;
		for (const id of getIds()) {
			const isSender = sender === windowId && id === connectionId;
			if (isSender || !isSameDeployment(getTarget(id), target)) continue;
			const about = { connectionId: id };
			received.add(about);
			registry.emit(change, ...args.slice(0, -1), about);
		}
	};
	endpoint.on(channel, receive);
	addCleanup(() => endpoint.off(channel, receive));
}
