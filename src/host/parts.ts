import { type Connection, serveOnDemand } from '@gannet/ferrule-ipc';
import { schemaSamplerName } from '@gannet/gannet-schema';
import { chosenFilesName } from '@gannet/gannet-user-data';
import { chosenFiles } from '@gannet/gannet-user-data/host';
import type { DataServices } from '@gannet/veltodb-data-service/host';

/** The features' work in the host. The code of each part is loaded when the page first asks for it. */
export function serveParts(page: Connection, dataServices: DataServices) {
	serveOnDemand(page, chosenFilesName, async () => chosenFiles);
	serveOnDemand(page, schemaSamplerName, async () =>
		(await import('@gannet/gannet-schema/host')).createSchemaSampler(dataServices),
	);
}
