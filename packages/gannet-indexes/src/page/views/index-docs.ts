/*
 * Holds the addresses of documentation pages about indexes, in two groups. `getIndexPage` looks
 * one up by the text of a badge and may find nothing, while `indexDocs` has fixed names for pages
 * that the code links to directly.
 */
import { makerPage } from '@gannet/gannet-build-settings';

const indexPage = (name: string) => makerPage(`/docs/manual/core/${name}/`);

/** Pages about kinds and options of indexes, by the text on their badge. */
const pages: { readonly [Badge in string]?: string } = {
	SINGLE: indexPage('index-single'),
	COMPOUND: indexPage('index-compound'),
	UNIQUE: indexPage('index-unique'),
	PARTIAL: indexPage('index-partial'),
	SPARSE: indexPage('index-sparse'),
	TTL: indexPage('index-ttl'),
	'2D': indexPage('2d'),
	'2DSPHERE': indexPage('2dsphere'),
	GEOHAYSTACK: indexPage('geohaystack'),
	GEOSPATIAL: indexPage('geospatial-indexes'),
	WILDCARD: indexPage('index-wildcard'),
	CLUSTERED: indexPage('clustered-collections'),
	TEXT: indexPage('index-text'),
	HASHED: indexPage('index-hashed'),
	REGULAR: makerPage('/docs/manual/indexes/#single-field'),
	COLLATION: makerPage('/docs/manual/reference/bson-type-comparison-order/#collation'),
	COLLATION_REF: makerPage('/docs/manual/reference/collation/'),
	HIDDEN: indexPage('index-hidden'),
};

/**
 * Case doesn't matter, since the keys are in capitals: "ttl" becomes "TTL" and finds its page. A
 * text without an entry, such as the type "unknown" of an index in progress, gives undefined, and
 * callers have to leave out the link then. New keys must be in capitals, or they are never found.
 */
export const getIndexPage = (badge: string) => pages[badge.toUpperCase()];

export const indexDocs = {
	rollingBuild: makerPage('/docs/manual/tutorial/build-indexes-on-replica-sets/'),
	strategies: makerPage('/docs/manual/applications/indexes/'),
	queryOptimization: makerPage('/docs/manual/core/query-optimization/'),
	equalitySortRange: makerPage('/docs/manual/tutorial/equality-sort-range-rule/'),
	creating: makerPage('/docs/manual/core/indexes/create-index/'),
	search: makerPage('/docs/skyloft/skyloft-search/'),
	createSearchIndex: makerPage('/docs/skyloft/skyloft-search/create-index/'),
	createVectorSearchIndex: makerPage('/docs/skyloft/skyloft-vector-search/create-index/'),
	searchTutorials: makerPage('/docs/skyloft/skyloft-search/tutorials/'),
	vectorSearchTutorials: makerPage('/docs/skyloft/skyloft-vector-search/tutorials/'),
};
