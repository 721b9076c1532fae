export { type LegacyPipelineStage, PipelineStorage, type SavedPipeline } from './pipeline-storage';
export {
	type FavoriteQuery,
	FavoriteQueryStorage,
	printQuery,
	type QueryProperties,
	type RecentQuery,
	RecentQueryStorage,
} from './query-storage';
export { pickSetOptions, printForClipboard, printOptions } from './query-texts';
export {
	favoriteQueryStorageAccessLocator,
	MyQueriesStorageProvider,
	pipelineStorageLocator,
	type QueryStorageAccess,
	recentQueryStorageAccessLocator,
	useFavoriteQueryStorageAccess,
	usePipelineStorage,
	useRecentQueryStorageAccess,
} from './services';
