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

/** Tells the other windows what this one changes on a deployment, and its own features what they change. */
export function shareChanges(
	registry: AppRegistry,
	isConnected: (connectionId: string) => boolean,
	{ on, addCleanup }: Pick<PluginHelpers, 'on' | 'addCleanup'>,
	endpoint: Pick<WindowEndpoint, 'on' | 'off' | 'send'> | undefined = windowEndpoint,
): void {
	if (!endpoint) return;
	const windowId = crypto.randomUUID();
	const received = new WeakSet<About>();
	for (const change of changes) {
		on(registry as Subscribable, change, (...args) => {
			if (!received.has(args.at(-1))) endpoint.send(channel, windowId, change, args);
		});
	}
	const receive = (_event: object, sender: string, change: 'view-edited', args: [namespace: string, about: About]) => {
		const about = args[1];
		if (sender === windowId || !isConnected(about.connectionId)) return;
		received.add(about);
		registry.emit(change, ...args);
	};
	endpoint.on(channel, receive);
	addCleanup(() => endpoint.off(channel, receive));
}
