export type { CollectionEvents, CollectionTabEvents, QueryExportMode, Registry } from './events';
export type { CollectionTabProps } from './props';
export type { AppliedQuery, ChangeQuery, FilterEdits, FilterField, QueryBarService, QuerySource } from './query';
