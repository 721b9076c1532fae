import { type WindowEndpoint, windowEndpoint } from '@gannet/ferrule-ipc';
import type { DataModelStorage } from './data-model-storage';

/** The main process passes on what it gets under this name. */
const channel = 'gannet:diagram-changed';

/** Keeps the diagrams of all windows alike: nobody's changes are overwritten by a window that doesn't know them. */
export function shareDiagrams(
	storage: DataModelStorage,
	endpoint: Pick<WindowEndpoint, 'on' | 'send'> | undefined = windowEndpoint,
): DataModelStorage {
	const windowId = crypto.randomUUID();
	storage.on('stored', id => endpoint?.send(channel, windowId, id));
	endpoint?.on(channel, (_event, sender: string, id: string) => {
		if (sender !== windowId) void storage.refresh(id);
	});
	return storage;
}
