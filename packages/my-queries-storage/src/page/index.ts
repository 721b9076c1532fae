export { type LegacyPipelineStage, PipelineStorage, type SavedPipeline } from './pipeline-storage';
export {
	type FavoriteQuery,
	FavoriteQueryStorage,
	type QueryProperties,
	type RecentQuery,
	RecentQueryStorage,
} from './query-storage';
export {
	FavoriteQueryStorageAccessProvider,
	favoriteQueryStorageAccessLocator,
	PipelineStorageProvider,
	pipelineStorageLocator,
	type QueryStorageAccess,
	RecentQueryStorageAccessProvider,
	recentQueryStorageAccessLocator,
	useFavoriteQueryStorageAccess,
	usePipelineStorage,
	useRecentQueryStorageAccess,
} from './services';
