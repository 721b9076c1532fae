import type { Document as PlainDocument } from '@gannet/bson';
import type {
	AppliedQuery,
	CollectionTabEvents,
	CollectionTabProps,
	QueryBarService,
	Registry,
} from '@gannet/collection-tab-contracts';
import type { DataService } from '@gannet/data-service-types';
import type { Document } from '@gannet/document-model';
import type { ConnectionScopedAppRegistry } from '@gannet/gannet-app-registry';
import type { openToast } from '@gannet/gannet-components/page';
import type { FieldStoreService } from '@gannet/gannet-field-store/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { FavoriteQueryStorage, RecentQueryStorage } from '@gannet/my-queries-storage/page';
import type { BulkDeleteState, BulkUpdateState } from './bulk';
import type { GridStore, TablePlace } from './grid-store';

export type DocumentsView = 'List' | 'JSON' | 'Table';

type FetchStatus =
	| 'initial'
	| 'fetching'
	/** The documents were found by a query that any document matches. */
	| 'fetchedInitial'
	| 'fetchedCustom'
	| 'fetchedPagination'
	| 'error';

/** What in-use encryption means for a document that is about to be inserted. */
export interface CSFLEState {
	state: 'none' | 'no-known-schema' | 'incomplete-schema-for-cloned-doc' | 'has-known-schema' | 'csfle-disabled';
	/** The paths of the encrypted fields, with dots between the names. */
	encryptedFields?: string[];
}

export interface InsertState {
	isOpen: boolean;
	/** It began as a copy of another document. */
	isClone: boolean;
	/** The user writes text; otherwise they fill in the fields of `doc`. */
	jsonView: boolean;
	jsonDoc: string | null;
	/** The document whose fields the user fills in. Null while they write text, and for several documents. */
	doc: Document | null;
	/** What the dialog was opened with. */
	source: Document | null;
	/** Knows the types of the text's numbers, which text doesn't tell apart. */
	typed: Document | null;
	isInserting: boolean;
	/** The ids that were made here, so that no other document can have them. */
	ownIds: ReadonlySet<string>;
	/** What was sent last, unless the server has told what became of it. */
	sentText: string | null;
	csfleState: CSFLEState;
	error?: { message: string; info?: unknown };
}

export interface CrudState {
	status: FetchStatus;
	error: Error | null;
	/** The earlier documents stay on the screen: in the first moments of a fetch, and while it is being edited or followed. */
	debouncingLoad: boolean;
	/** One page of what `query` finds. */
	docs: Document[];
	query: AppliedQuery;
	/** Counts from 0. */
	page: number;
	docsPerPage: number;
	/** The positions of the first and the last document among all that the query finds, from 1; 0 without documents. */
	start: number;
	end: number;
	/** How many documents the query finds; null while that isn't known. */
	count: number | null;
	loadingCount: boolean;
	/** The server had to read every document to answer the query. */
	isCollectionScan: boolean;
	/** What was done to a document since the last fetch. */
	news: string;
	/** The collection has been written to elsewhere since the last fetch, or since the user began to edit a document. */
	hasNewer: boolean;
	/** The user has written something, here or elsewhere in the window, that the documents lack. */
	lacksOwnWrite: boolean;
	/** Another number after each fetch. */
	resultId: number;
	view: DocumentsView;
	/** Which part of the documents the table shows. Other documents are shown from the top. */
	table: TablePlace;
	insert: InsertState;
	bulkUpdate: BulkUpdateState;
	bulkDelete: BulkDeleteState;
	/** A server by itself has no transactions, which previews need. */
	isUpdatePreviewSupported: boolean;
	collectionStats: CollectionFigures;
}

interface CollectionFigures {
	document_count?: number;
	storage_size?: number;
	free_storage_size?: number;
	avg_document_size?: number;
}

export type CollectionFacts = Pick<
	CollectionTabProps,
	'namespace' | 'isReadonly' | 'isTimeSeries' | 'isDataLake' | 'isSearchIndexesSupported' | 'serverVersion'
>;

export interface CrudServices {
	dataService: DataService;
	queryBar: Pick<QueryBarService, 'getCurrentQuery' | 'getLastAppliedQuery'>;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	instance: { readonly canWrite: boolean };
	collectionModel: { readonly collation?: PlainDocument | null };
	logger: Logger;
	track: TrackFunction;
	fieldStoreService: Pick<FieldStoreService, 'updateFieldsFromDocuments'>;
	connectionInfoRef: { readonly current: { id: string } };
	connectionScopedAppRegistry: ConnectionScopedAppRegistry;
	localAppRegistry: Registry<CollectionTabEvents>;
	openToast: typeof openToast;
	/** Asks for the collection's size anew, which then comes as `collectionStats`. */
	fetchStats: () => void;
	/** Without such a storage updates aren't kept among the queries. */
	recentQueryStorage?: Pick<RecentQueryStorage, 'saveQuery'>;
	favoriteQueryStorage?: Pick<FavoriteQueryStorage, 'saveQuery'>;
}

export const hasOpenDialog = ({ insert, bulkUpdate, bulkDelete }: CrudState): boolean =>
	insert.isOpen || bulkUpdate.isOpen || bulkDelete.status === 'open';

/** How many documents a bulk delete would take, as far as that is known: they are counted anew while its dialog opens. */
export const getAffected = ({ bulkDelete, count }: CrudState): number | undefined => count ?? bulkDelete.affected;

/** Where the table begins. */
export const topOfDocuments: TablePlace = { path: [], types: [] };

/** The fetch that documents are waited for. */
interface RunningFetch {
	readonly query: AppliedQuery;
	/** It shows what others have written. What the user asks for takes its place. */
	readonly isFollowing: boolean;
	readonly controller: AbortController;
	/** Never fails. */
	readonly ended: Promise<void>;
}

/** The store as the functions see it that do its work. */
export interface Crud {
	readonly collection: CollectionFacts;
	readonly services: CrudServices;
	readonly state: CrudState;
	readonly gridStore: GridStore;
	setState(changes: Partial<CrudState>): void;
	running: RunningFetch | null;
	/** Stops the preview of a bulk update. */
	preview: AbortController | null;
	/** Stops what the last refresh asks for beside its documents, such as their count, which may take longer. */
	refresh: AbortController | null;
	/** The documents with unsaved edits whose place others have taken. */
	edited: Document[];
	/** Counts what was written to the collection: a fetch that runs meanwhile may have missed it. */
	writes: number;
	/** The last fetch took so long that another one has to be worth it. */
	isSlow: boolean;
	/** Others have changed or deleted these documents, as an edit or a deletion has shown. */
	readonly outdated: WeakSet<Document>;
	/** The last write that this tab shows already, as the other tabs were told of it. */
	lastWrite: { ns: string } | null;
	/** The pattern by which the collection is sharded, {} if it isn't. Undefined when the user may not read it. */
	shardKeys: Promise<PlainDocument | undefined>;
	/** The shard key as far as it is known by now, for what can't wait for it. */
	knownShardKeys: PlainDocument | undefined;
}

/** Records a usage event of the tab's connection. */
export const trackEvent = ({ services: { track } }: Crud, name: string, properties: Record<string, unknown> = {}) =>
	track(name, properties);

/**
 * Tells the other tabs of a write, or of one of several documents that has failed: a part may be stored. This
 * tab reads its documents again if it doesn't show the change by itself.
 */
export function noteWrite(crud: Crud, isShown = true): void {
	crud.writes++;
	const written = { ns: crud.collection.namespace };
	if (isShown) crud.lastWrite = written;
	else crud.setState({ lacksOwnWrite: true });
	crud.services.connectionScopedAppRegistry.emit('documents-written', written);
}

/** The view as usage events call it. */
export const modeForTelemetry = ({ state }: Crud) => state.view.toLowerCase();
