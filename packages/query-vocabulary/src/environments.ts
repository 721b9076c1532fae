/** A deployment of the maker's cloud service, its data federation, or any other. */
export const SKYLOFT = 'skyloft';
export const QDL = 'qdl';
export const ON_PREM = 'on-prem';
export const ENVS = [SKYLOFT, QDL, ON_PREM] as const;
export type Environment = (typeof ENVS)[number];

/** What an aggregation can run on. */
export const DATABASE = 'db';
export const COLLECTION = 'coll';
export const VIEW = 'view';
export const TIME_SERIES = 'timeseries';
export const ANY_COLLECTION_NAMESPACE = [COLLECTION, VIEW, TIME_SERIES] as const;
export const ANY_NAMESPACE = [DATABASE, ...ANY_COLLECTION_NAMESPACE] as const;
export type NamespaceKind = (typeof ANY_NAMESPACE)[number];
