import type { Document } from '@gannet/bson';
import type { CollectionMetadata } from '@gannet/instance-model';

/** What the query bar, the sub-tabs and the dialogs of a collection's tab get as their properties. */
export interface CollectionTabProps extends CollectionMetadata {
	/** What the tab was opened with: a query, a saved aggregation, the stages of a pipeline, or the text of one. */
	query?: Document;
	aggregation?: Document;
	pipeline?: Document[];
	pipelineText?: string;
	/** The view whose pipeline is edited in this tab of its source, and its collation. */
	editViewName?: string;
	collation?: Document | null;
}
