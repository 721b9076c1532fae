/*
 * Offers the page the features' work that runs in the host, each part under the name by which the
 * page asks for it. Import, export, schema sampling and the shells work on the same data services,
 * which the caller creates for the page and disconnects when the host closes.
 */
import { join } from 'node:path';
import { type Connection, serveOnDemand } from '@gannet/ferrule-ipc';
import { diagramLayoutName } from '@gannet/gannet-data-modeling';
import { exporterName, importerName } from '@gannet/gannet-import-export';
import { schemaSamplerName } from '@gannet/gannet-schema';
import { shellHistoryName, shellsName } from '@gannet/gannet-shell';
import { connectionDescriberName } from '@gannet/gannet-telemetry';
import { chosenFilesName } from '@gannet/gannet-user-data';
import { chosenFiles } from '@gannet/gannet-user-data/host';
import type { DataServices } from '@gannet/veltodb-data-service/host';

/** The features' work in the host. The code of each part is loaded when the page first asks for it. */
export function serveParts(page: Connection, dataServices: DataServices) {
	// Already imported above, so nothing is left to load here.
	serveOnDemand(page, chosenFilesName, async () => chosenFiles);
	serveOnDemand(page, connectionDescriberName, async () =>
		(await import('@gannet/gannet-telemetry/host')).createConnectionDescriber(),
	);
	serveOnDemand(page, importerName, async () =>
		(await import('@gannet/gannet-import-export/host')).createImporter(dataServices),
	);
	serveOnDemand(page, exporterName, async () =>
		(await import('@gannet/gannet-import-export/host')).createExporter(dataServices),
	);
	serveOnDemand(page, schemaSamplerName, async () =>
		(await import('@gannet/gannet-schema/host')).createSchemaSampler(dataServices),
	);
	// This export is served as it is, while the other loaded parts are first created by a
	// function.
	serveOnDemand(page, diagramLayoutName, async () => (await import('@gannet/gannet-data-modeling/host')).diagramLayout);
	serveOnDemand(page, shellsName, async () => {
		const { createShells } = await import('@gannet/gannet-shell/host');
		// The path is built from the directory of the running module, so shell-process.js must lie
		// beside it.
		return createShells(dataServices, join(import.meta.dirname, 'shell-process.js'));
	});
	serveOnDemand(page, shellHistoryName, async () => (await import('@gannet/gannet-shell/host')).createShellHistory());
}
