/*
 * Gives components the instances manager, the deployment of their connection and the model of
 * their namespace. Each locator wraps a hook that reads a React context and throws when the
 * context lacks what was asked for, so a wrongly placed component fails where it asks and not
 * later on an undefined value.
 */
import { createServiceLocator, type ServiceLocator } from '@gannet/gannet-app-registry';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { CollectionModel, DatabaseModel, VeltoDBInstance } from '@gannet/instance-model';
import { createContext, useContext } from 'react';
import type { VeltoDBInstancesManager } from './instances-manager';
import type { NamespaceModel } from './use-namespace-model';

/**
 * Null means that no provider encloses the component. The locators throw then, while
 * `useCanWriteTo` reads this context itself and answers false.
 */
export const InstancesManagerContext = createContext<VeltoDBInstancesManager | null>(null);
export const NamespaceModelContext = createContext<NamespaceModel | null>(null);

function useInstancesManager(): VeltoDBInstancesManager {
	const manager = useContext(InstancesManagerContext);
	if (!manager) {
		throw new Error('No VeltoDBInstancesManager available in this context, provider was not setup correctly');
	}
	return manager;
}

export const veltoDBInstancesManagerLocator = createServiceLocator(
	useInstancesManager,
	'veltoDBInstancesManagerLocator',
);

/** The deployment of the enclosing connection. */
export const veltoDBInstanceLocator = createServiceLocator(function useInstance(): VeltoDBInstance {
	const { id } = useConnectionInfo();
	return useInstancesManager().getVeltoDBInstanceForConnection(id);
}, 'veltoDBInstanceLocator');

/** Locates the model of the enclosing `NamespaceProvider`, which has to be of this type. */
function createModelLocator<Model extends NamespaceModel>(modelType: 'Database' | 'Collection'): ServiceLocator<Model> {
	// 'Database' gives `databaseModelLocator`, the name of the constant exported below, so the
	// error names what the caller wrote.
	const name = `${modelType.toLowerCase()}ModelLocator`;
	return createServiceLocator(function useModel() {
		const model = useContext(NamespaceModelContext);
		// Without a provider the left side is undefined, so this one check covers both a missing
		// model and one of the other type.
		if (model?.modelType !== modelType) {
			const other = model ? `${model.modelType} model` : 'undefined';
			throw new Error(
				`Tried to locate ${modelType} model, but got ${other} instead. Are you trying to use ${name} outside of ${modelType.toLowerCase()} namespace scope?`,
			);
		}
		// The compiler doesn't tie `Model` to `modelType`: the cast holds as long as both calls
		// below pass a matching pair.
		return model as Model;
	}, name);
}

export const databaseModelLocator = createModelLocator<DatabaseModel>('Database');
export const collectionModelLocator = createModelLocator<CollectionModel>('Collection');
