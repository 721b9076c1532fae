import { createServiceProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { closeToast, LoadingState, openToast } from '@gannet/gannet-components/page';
import { connectionsLocator, dataServiceLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import type { ReactNode } from 'react';
import { activateInstanceStore } from './instance-store';
import type { VeltoDBInstancesManager } from './instances-manager';
import { InstancesManagerContext, NamespaceModelContext, veltoDBInstanceLocator } from './locators';
import { type NamespaceMemory, useNamespaceModel } from './use-namespace-model';

export { followInstances, type VeltoDBInstancesManager } from './instances-manager';
export {
	collectionModelLocator,
	databaseModelLocator,
	veltoDBInstanceLocator,
	veltoDBInstancesManagerLocator,
} from './locators';
export { useCanWrite, useCanWriteTo, useWriteObstacle } from './use-can-write';
export type { NamespaceMemory } from './use-namespace-model';

/** Keeps the models of the deployments that the window is connected to. Stands inside the connections plugin. */
export const GannetInstanceStore = registerGannetPlugin(
	{
		name: 'GannetInstanceStore',
		component: ({
			children,
			instancesManager,
		}: {
			children?: ReactNode;
			instancesManager?: VeltoDBInstancesManager;
		}) => <InstancesManagerContext value={instancesManager ?? null}>{children}</InstancesManagerContext>,
		activate: (_props, services, helpers) => activateInstanceStore({ ...services, openToast, closeToast }, helpers),
	},
	{
		connections: connectionsLocator,
		logger: createLoggerLocator('GANNET-INSTANCE-STORE'),
		preferences: preferencesLocator,
	},
);

interface NamespaceProviderProps {
	/** A database or a collection. */
	namespace: string;
	/** Called with what there is instead: the database's name, or null. */
	onNamespaceFallbackSelect?(namespace: string | null): void;
	/** Lasts longer than the provider. */
	memory?: NamespaceMemory;
	children?: ReactNode;
}

/** Shows its children once the model of the namespace is there, for the locators of models, or why nobody knows it. */
export const NamespaceProvider = createServiceProvider(function NamespaceProvider({
	namespace,
	onNamespaceFallbackSelect,
	memory,
	children,
}: NamespaceProviderProps) {
	const dataService = dataServiceLocator();
	const instance = veltoDBInstanceLocator();
	const deployment = { dataService, instance };
	const { model, error, retry } = useNamespaceModel(namespace, deployment, onNamespaceFallbackSelect, memory);
	if (model) return <NamespaceModelContext value={model}>{children}</NamespaceModelContext>;
	// The tab's content says that its collection is being loaded, or why it can't be: the title has no room for it.
	return onNamespaceFallbackSelect && <LoadingState subject={namespace} error={error} onRetry={retry} />;
});
