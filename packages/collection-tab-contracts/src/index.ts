export type { CollectionEvents, CollectionTabEvents, QueryExportMode, Registry } from './events';
export type { CollectionTabProps } from './props';
export type {
	AppliedQuery,
	ChangeQuery,
	FilterEdits,
	FilterField,
	FindQuery,
	QueryBarService,
	QuerySource,
} from './query';
