import type { Document } from '@gannet/bson';
import type { Emitter } from '@gannet/gannet-utils';
import type { FindQuery } from './query';

interface AggregationOptions {
	collation?: Document | null;
	maxTimeMS?: number | null;
	allowDiskUse?: boolean;
}

/** The dialog for code takes the texts of a query by the names of its options, and of which kind the code shall be. */
export type QueryExportMode = 'Query' | 'Delete Query' | 'Update Query';

/** What the sub-tabs and dialogs of one tab tell each other on its own registry. */
export interface CollectionTabEvents {
	'open-explain-plan-modal': [
		explained: { query: FindQuery } | { aggregation: AggregationOptions & { pipeline: Document[] } },
	];
	/** The query, in relaxed Extended JSON, is the one that wants an index. */
	'open-create-index-modal': [wanted?: { query: Document }];
	'open-create-search-index-modal': [];
	'open-query-export-to-language': [texts: Record<string, string>, mode: QueryExportMode];
	/** With the texts of the pipeline and its collation. */
	'open-aggregation-export-to-language': [pipeline: string, collation?: string];
	/** With the text that the user has typed, if that is known. */
	'favorites-open-bulk-update-favorite': [saved: { update: Document; updateText?: string }];
	'generate-aggregation-from-query': [
		generated: { userInput: string; aggregation: { pipeline: string }; requestId: string },
	];
	'document-deleted': [deleted: { view: string; ns: string }];
}

interface ExportRequest {
	namespace: string;
	/** "crud-toolbar", "aggregations-toolbar", "menu" … */
	origin: string;
	exportFullCollection?: boolean;
	query?: FindQuery;
	aggregation?: { stages: Document[]; options: AggregationOptions };
	/** How many documents the aggregation gives, if that is known. */
	count?: number;
}

/**
 * What a tab tells the whole window through its connection-scoped registry, which adds `{ connectionId }` as the last
 * argument.
 */
export interface CollectionEvents {
	'document-inserted': [
		inserted: { ns: string; view: string; mode: 'json' | 'default'; multiple: boolean; docs: Document[] },
	];
	'document-deleted': [deleted: { view: string; ns: string }];
	/** With the namespace that was written to, or null when that isn't a collection of this deployment. */
	'agg-pipeline-out-executed': [namespace: string | null];
	'open-import': [request: { namespace: string; origin: string }];
	'open-export': [request: ExportRequest];
	/** Of the namespace `source`, or like another view. */
	'open-create-view': [
		view: { source: string; pipeline: Document[]; collation: Document | null } | { duplicateOf: string },
	];
}

declare module '@gannet/gannet-app-registry' {
	interface TabEvents extends CollectionTabEvents {}
	interface ConnectionEvents extends CollectionEvents {}
	interface WindowEvents {
		/** The list of saved pipelines has changed. */
		'agg-pipeline-saved': [saved: { name: string }];
	}
}

/** A registry as the code of a tab sees it: `const tab: Registry<CollectionTabEvents> = localAppRegistry`. */
export type Registry<Events extends { [Name in keyof Events]: unknown[] }> = Pick<Emitter<Events>, 'emit'>;
