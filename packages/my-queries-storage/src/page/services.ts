/*
 * Hands the stores for pipelines, favorite queries and recent queries down a React tree. For each
 * there is a context that a provider fills, a hook that reads the nearest value above, and a
 * service locator built on that hook. The contexts start as undefined, so a hook gives undefined
 * where no provider is above it, and its caller has to allow for that.
 */
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createContext, useContext } from 'react';
import type { PipelineStorage } from './pipeline-storage';
import type { FavoriteQueryStorage, RecentQueryStorage } from './query-storage';

/** Where a plugin gets a store of its own. */
export interface QueryStorageAccess<Storage> {
	getStorage(): Storage;
}

// A window without one of these has no such feature.
const PipelineStorageContext = createContext<PipelineStorage | undefined>(undefined);
/**
 * Carries an object that gives out the store, not the store itself as the pipeline context does.
 */
const FavoriteAccessContext = createContext<QueryStorageAccess<FavoriteQueryStorage> | undefined>(undefined);
const RecentAccessContext = createContext<QueryStorageAccess<RecentQueryStorage> | undefined>(undefined);

export const PipelineStorageProvider = PipelineStorageContext.Provider;
export const FavoriteQueryStorageAccessProvider = FavoriteAccessContext.Provider;
export const RecentQueryStorageAccessProvider = RecentAccessContext.Provider;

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
