import { createServiceLocator } from '@gannet/gannet-app-registry';
import { useStoreState } from '@gannet/gannet-app-registry/page';
import type { FileBackend } from '@gannet/gannet-user-data';
import { createContext, type ReactNode, useContext, useState } from 'react';
import { DataModelStorage, type DataModelStorageState } from './data-model-storage';
import { FileDataModelStorage } from './file-data-model-storage';
import { shareDiagrams } from './share-diagrams';

export type { DataModelStorage } from './data-model-storage';

/** Without a provider nothing can be kept. */
const DataModelStorageContext = createContext(
	new DataModelStorage({
		save: async () => false,
		delete: async () => false,
		load: async () => null,
		loadAll: async () => [],
		findUnreadable: async () => ({ count: 0, folder: '' }),
	}),
);

/** Lets all tabs below it share the diagrams in the files of this backend, which is read once. */
export function DataModelStorageProvider({ backend, children }: { backend: FileBackend; children?: ReactNode }) {
	const [storage] = useState(() => shareDiagrams(new DataModelStorage(new FileDataModelStorage(backend))));
	return <DataModelStorageContext value={storage}>{children}</DataModelStorageContext>;
}

const useDataModelStorage = () => useContext(DataModelStorageContext);

export const useDataModelStorageState = (): DataModelStorageState => useStoreState(useDataModelStorage().list);

/** Hands a plugin the diagrams of the window. */
export const dataModelStorageServiceLocator = createServiceLocator(
	useDataModelStorage,
	'dataModelStorageServiceLocator',
);
