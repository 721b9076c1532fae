import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstancesManagerLocator } from '@gannet/gannet-app-stores/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { favoriteQueryStorageAccessLocator, pipelineStorageLocator } from '@gannet/my-queries-storage/page';
import { CreateNamespaceModal } from './create-namespace/create-namespace-modal';
import { activateCreateNamespace } from './create-namespace/store';
import { activateDropNamespace } from './drop-namespace';
import { RenameCollectionModal } from './rename-collection/rename-collection-modal';
import { activateRenameCollection } from './rename-collection/store';

/** The dialog that creates databases and collections */
export const CreateNamespacePlugin = registerGannetPlugin(
	{
		name: 'CreateNamespace',
		component: CreateNamespaceModal,
		activate: (_props: object, services, helpers) => activateCreateNamespace(services, helpers),
	},
	{
		connections: connectionsLocator,
		instancesManager: veltoDBInstancesManagerLocator,
		logger: createLoggerLocator('GANNET-CREATE-NAMESPACE-UI'),
		track: telemetryLocator,
		workspaces: workspacesServiceLocator,
	},
);

/** Asks before a database or a collection is dropped, and drops it. */
export const DropNamespacePlugin = registerGannetPlugin(
	{
		name: 'DropNamespace',
		component: () => null,
		activate: (_props: object, services, helpers) => activateDropNamespace(services, helpers),
	},
	{ connections: connectionsLocator, track: telemetryLocator },
);

/** The dialog that renames collections */
export const RenameCollectionPlugin = registerGannetPlugin(
	{
		name: 'RenameCollectionPlugin',
		component: RenameCollectionModal,
		activate: (_props: object, services, helpers) => activateRenameCollection(services, helpers),
	},
	{
		connections: connectionsLocator,
		instancesManager: veltoDBInstancesManagerLocator,
		queryStorage: favoriteQueryStorageAccessLocator,
		pipelineStorage: pipelineStorageLocator,
	},
);
