/*
 * Registers the plugin that turns the event 'open-export' into an open dialog. Activation creates
 * the store with the located services, so the thunks behind the dialog use the same connections,
 * preferences and logger as the handlers here. A request is checked, tracked, stripped of settings
 * that don't concern a file, and dispatched as OpenExport. Both a lost connection and the plugin's
 * cleanup lead to closeExport.
 */
import { createHostServiceLocator, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import isNil from 'lodash/isNil';
import omit from 'lodash/omit';
import omitBy from 'lodash/omitBy';
import { type ExportAggregation, exporterName } from '../../exporter';
import { ExportDialogs } from './export-dialog';
import { exportStore, initialExportState } from './export-store';
import { closeExport } from './run-export';

/** Options that the user hasn't set */
const withoutNulls = (options: object) => omitBy(options, isNil);

/** The dialog that exports documents, and the export. A window has one of each. */
export const ExportPlugin = registerGannetPlugin(
	{
		name: 'Export',
		component: ExportDialogs,
		activate(_props, { globalAppRegistry, localAppRegistry: _, ...services }, { on, addCleanup, cleanup }) {
			const { connections, logger, preferences, track } = services;
			const activation = exportStore.activate(initialExportState, services);
			const { dispatch, getState } = activation.store;
			addCleanup(() => dispatch(closeExport()));
			// The default stands in when the event comes without its second argument, so that case
			// ends in the clear error below rather than in a failed destructuring.
			on(globalAppRegistry, 'open-export', (request, { connectionId } = { connectionId: '' }) => {
				if (!connectionId) throw new Error('Cannot open Export modal without specifying connectionId');
				// Read for each request, so a changed preference counts from the next one on. The
				// request is dropped without a message.
				if (!preferences.getPreferences().enableImportExport) return;
				const { namespace, exportFullCollection, origin, aggregation } = request;
				const type = aggregation ? 'aggregation' : 'query';
				track('Export Opened', { type, origin }, connections.getConnectionById(connectionId)?.info);
				// The time limit is left out: a page of documents has to come soon, a file may take its time.
				const query = request.query && omit(request.query, 'maxTimeMS');
				// Aggregation options { collation: null, allowDiskUse: true } reach the target as
				// { allowDiskUse: true }.
				dispatch({
					type: 'gannet-import-export/export/OpenExport',
					target: {
						connectionId,
						namespace,
						exportFullCollection,
						query,
						aggregation: aggregation && {
							stages: aggregation.stages,
							options: withoutNulls(aggregation.options) as ExportAggregation['options'],
						},
					},
				});
			});
			on(connections, 'disconnected', (connectionId: string) => {
				logger.debug('connectionDisconnected', { connectionId, currentConnectionId: getState().connectionId });
				// Other connections may end while this export goes on, so the ids are compared.
				if (connectionId === getState().connectionId) dispatch(closeExport());
			});
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		exporter: createHostServiceLocator(exporterName),
		connections: connectionsLocator,
		preferences: preferencesLocator,
		logger: createLoggerLocator('GANNET-EXPORT-UI'),
		track: telemetryLocator,
	},
);
