/*
 * Creates the stores for pipelines, favorite queries and recent queries over one file backend and
 * offers them to the React tree below. The provider component fills three contexts, the hooks read
 * them, and the service locators are built on the hooks. Outside the provider the hooks give
 * undefined.
 */
import { createServiceLocator } from '@gannet/gannet-app-registry';
import type { FileBackend } from '@gannet/gannet-user-data';
import { createContext, type ReactNode, useContext, useState } from 'react';
import { PipelineStorage } from './pipeline-storage';
import { FavoriteQueryStorage, RecentQueryStorage } from './query-storage';

/** Where a plugin gets a store of its own. */
export interface QueryStorageAccess<Storage> {
	getStorage(): Storage;
}

// In a window without these, nothing is remembered.
const PipelineStorageContext = createContext<PipelineStorage | undefined>(undefined);
const FavoriteAccessContext = createContext<QueryStorageAccess<FavoriteQueryStorage> | undefined>(undefined);
const RecentAccessContext = createContext<QueryStorageAccess<RecentQueryStorage> | undefined>(undefined);

/** Lets every plugin below it keep queries and pipelines in the files of this backend, which is read once. */
export function MyQueriesStorageProvider({ backend, children }: { backend: FileBackend; children?: ReactNode }) {
	// The initializer's result is kept for as long as the component is mounted, so the context
	// values stay the same objects and a new render alone doesn't make their readers render again.
	// Another backend passed later changes nothing. Each getStorage() call makes a new store, but
	// all of them work on the same backend.
	const [stores] = useState(() => ({
		pipelines: new PipelineStorage(backend),
		favorites: { getStorage: () => new FavoriteQueryStorage(backend) },
		recents: { getStorage: () => new RecentQueryStorage(backend) },
	}));
	return (
		<PipelineStorageContext value={stores.pipelines}>
			<FavoriteAccessContext value={stores.favorites}>
				<RecentAccessContext value={stores.recents}>{children}</RecentAccessContext>
			</FavoriteAccessContext>
		</PipelineStorageContext>
	);
}

export const usePipelineStorage = () => useContext(PipelineStorageContext);
export const useFavoriteQueryStorageAccess = () => useContext(FavoriteAccessContext);
export const useRecentQueryStorageAccess = () => useContext(RecentAccessContext);

export const pipelineStorageLocator = createServiceLocator(usePipelineStorage, 'pipelineStorageLocator');
export const favoriteQueryStorageAccessLocator = createServiceLocator(
	useFavoriteQueryStorageAccess,
	'favoriteQueryStorageAccessLocator',
);
export const recentQueryStorageAccessLocator = createServiceLocator(
	useRecentQueryStorageAccess,
	'recentQueryStorageAccessLocator',
);
