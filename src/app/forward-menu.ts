import { windowEndpoint } from '@gannet/ferrule-ipc';
import { globalAppRegistry } from '@gannet/gannet-app-registry';

/** Items of the menu that features of this window answer, by what the main process calls them. */
const commands = {
	'app:refresh-data': () => globalAppRegistry.emit('refresh-data'),
	'window:show-settings': () => globalAppRegistry.emit('open-gannet-settings'),
	'window:menu-share-schema-json': () => globalAppRegistry.emit('menu-share-schema-json'),
	'gannet:open-import': () => globalAppRegistry.emit('open-active-namespace-import'),
	'gannet:open-export': () => globalAppRegistry.emit('open-active-namespace-export'),
	'gannet:open-import-connections': () => globalAppRegistry.emit('open-import-connections', { context: 'menuBar' }),
	'gannet:open-export-connections': () => globalAppRegistry.emit('open-export-connections', { context: 'menuBar' }),
};

/** Begins when the features listen: what the user has chosen before waits for it. Gives the function that ends it. */
export function forwardMenu(): () => void {
	for (const [name, run] of Object.entries(commands)) windowEndpoint?.on(name, run);
	return () => {
		for (const [name, run] of Object.entries(commands)) windowEndpoint?.off(name, run);
	};
}
