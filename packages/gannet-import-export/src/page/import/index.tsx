/*
 * Registers the import dialog as a plugin and turns events of the application into actions of its
 * store. Activation makes the store from the initial state and the located services, then
 * subscribes to the global registry and to the connections. An open request leads to the dialog. A
 * disconnect, or a collection that was renamed or dropped, ends the work that depended on it.
 */
import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { importerName } from '../../importer';
import { ImportDialogs } from './import-dialog';
import { importStore, initialImportState } from './import-store';
import { cancelImport, leaveCollection, openImport } from './run-import';

/** The dialog that imports a file, and the import. A window has one of each. */
export const ImportPlugin = registerGannetPlugin(
	{
		name: 'Import',
		component: ImportDialogs,
		activate(_props, { localAppRegistry: _, ...services }, { on, addCleanup, cleanup }) {
			const { globalAppRegistry, connections, logger, preferences } = services;
			const activation = importStore.activate(initialImportState, services);
			const { dispatch, getState } = activation.store;
			// Deactivation runs the cleanups, so an import that is still going is aborted with its
			// window.
			addCleanup(() => dispatch(cancelImport()));
			// The default lets an event without a second argument reach the check below instead of
			// failing while it is taken apart.
			on(globalAppRegistry, 'open-import', ({ namespace, origin }, { connectionId } = { connectionId: '' }) => {
				if (!connectionId) throw new Error('Cannot open Import modal without a connectionId');
				if (!preferences.getPreferences().enableImportExport) return;
				dispatch(openImport(namespace, connectionId, origin));
			});
			on(connections, 'disconnected', (connectionId: string) => {
				logger.debug('connectionDisconnected', { connectionId, currentConnectionId: getState().connectionId });
				// The disconnect of another connection leaves the import alone.
				if (connectionId === getState().connectionId) dispatch(cancelImport());
			});
			on(globalAppRegistry, 'collection-renamed', ({ from, to }, { connectionId }) =>
				dispatch(leaveCollection(connectionId, ns => ns === from, `${from} was renamed to ${to}.`)),
			);
			on(globalAppRegistry, 'collection-dropped', (dropped, { connectionId }) =>
				dispatch(leaveCollection(connectionId, ns => ns === dropped, `${dropped} was dropped.`)),
			);
			// The dot keeps databases with a common beginning apart: dropping "shop" matches
			// "shop.orders" but not "shopping.orders".
			on(globalAppRegistry, 'database-dropped', (dropped, { connectionId }) =>
				dispatch(leaveCollection(connectionId, ns => ns.startsWith(`${dropped}.`), `${dropped} was dropped.`)),
			);
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		importer: createHostServiceLocator(importerName),
		connections: connectionsLocator,
		workspaces: workspacesServiceLocator,
		logger: createLoggerLocator('GANNET-IMPORT-UI'),
		track: telemetryLocator,
		preferences: preferencesLocator,
	},
);
