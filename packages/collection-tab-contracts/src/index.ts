export type { CollectionEvents, CollectionTabEvents, QueryExportMode } from './events';
export type { CollectionTabProps } from './props';
export type { AppliedQuery, ChangeQuery, FilterEdits, QueryBarService, QuerySource } from './query';
