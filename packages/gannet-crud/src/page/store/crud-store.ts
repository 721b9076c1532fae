import { EJSON } from '@gannet/bson';
import type { Document, Element } from '@gannet/document-model';
import { type BoundActions, bindActions, StateStore } from '@gannet/gannet-app-registry/page';
import { toFindOptions } from '@gannet/gannet-query-bar/page';
import { AbortError } from '@gannet/gannet-utils';
import { takeText } from '../cards/take-text';
import {
	closeBulkDeleteDialog,
	closeBulkUpdateModal,
	closedBulkDelete,
	closedBulkUpdate,
	getUpdateTitle,
	hasUnsavedUpdate,
	openBulkDeleteDialog,
	openBulkUpdateModal,
	openDeleteQueryExportToLanguageDialog,
	openSavedUpdate,
	runBulkDelete,
	runBulkUpdate,
	saveUpdateQuery,
	updateBulkUpdatePreview,
} from './bulk';
import {
	type CollectionFacts,
	type Crud,
	type CrudServices,
	type CrudState,
	type DocumentsView,
	topOfDocuments,
	trackEvent,
} from './crud-state';
import { copyToClipboard, removeDocument, replaceDocument, updateDocument } from './edits';
import { GridStore, type TableCell, type TablePlace } from './grid-store';
import {
	closedInsertDialog,
	closeInsertDocumentDialog,
	hasUnsavedInsert,
	insertDocuments,
	insertTitle,
	openInsertDocumentDialog,
	toggleInsertDocument,
	updateJsonDoc,
} from './insert';
import { cancelOperation, describeUnsavedEdits, getPage, refreshDocuments, showNewer } from './refresh';

/** The number of documents on a page is stored under this name, for all tabs. A tab reads it when it opens. */
const pageSizeKey = 'gannet_crud-max_docs_per_page';

/** All that the views can ask for, as functions of the store. */
const operations = {
	refreshDocuments,
	refreshByHand,
	showNewer,
	getPage,
	cancelOperation,
	updateMaxDocumentsPerPage,
	updateDocument,
	replaceDocument,
	removeDocument,
	copyToClipboard,
	openInsertDocumentDialog,
	closeInsertDocumentDialog,
	toggleInsertDocument,
	updateJsonDoc,
	insertDocuments,
	openImportFileDialog,
	openExportFileDialog,
	openCreateIndexModal,
	openCreateSearchIndexModal,
	openBulkUpdateModal,
	openSavedUpdate,
	closeBulkUpdateModal,
	updateBulkUpdatePreview,
	runBulkUpdate,
	saveUpdateQuery,
	openBulkDeleteDialog,
	closeBulkDeleteDialog,
	runBulkDelete,
	openDeleteQueryExportToLanguageDialog,
	viewChanged,
	drillDown,
	pathChanged,
};

/** What the Documents tab shows. The table keeps its columns in a store of its own. */
export class CrudStore extends StateStore<CrudState> implements Crud {
	readonly actions: BoundActions<Crud, typeof operations> = bindActions<Crud, typeof operations>(this, operations);
	readonly gridStore = new GridStore();
	running: Crud['running'] = null;
	preview: AbortController | null = null;
	refresh: AbortController | null = null;
	edited: Document[] = [];
	writes = 0;
	isSlow = false;
	readonly outdated: Crud['outdated'] = new WeakSet();
	lastWrite: Crud['lastWrite'] = null;
	shardKeys: Crud['shardKeys'] = Promise.resolve(undefined);
	knownShardKeys: Crud['knownShardKeys'];

	constructor(
		readonly collection: CollectionFacts,
		readonly services: CrudServices,
		initial: Pick<CrudState, 'collectionStats' | 'isUpdatePreviewSupported'>,
	) {
		super({
			...initial,
			status: 'initial',
			error: null,
			debouncingLoad: false,
			docs: [],
			query: services.queryBar.getLastAppliedQuery('crud'),
			page: 0,
			docsPerPage: Number.parseInt(localStorage.getItem(pageSizeKey) ?? '', 10) || 25,
			start: 0,
			end: 0,
			count: null,
			loadingCount: false,
			isCollectionScan: false,
			news: '',
			hasNewer: false,
			lacksOwnWrite: false,
			resultId: 0,
			view: 'List',
			table: topOfDocuments,
			insert: closedInsertDialog,
			bulkUpdate: closedBulkUpdate,
			bulkDelete: closedBulkDelete,
		});
	}

	/** Hears of every write to the collection. What this tab writes it shows by itself. */
	followWrite(written?: object) {
		if (written === this.lastWrite) return;
		this.writes++;
		this.setState({ hasNewer: true });
	}

	/** Hears of what the user has written to the collection elsewhere in the window, such as by an import. */
	followOwnWrite() {
		this.followWrite();
		this.setState({ lacksOwnWrite: true });
	}

	/** Ends what the server still reads for a tab that is closed. */
	stopReading() {
		for (const controller of [this.running?.controller, this.refresh, this.preview])
			controller?.abort(new AbortError());
	}

	describeUnsavedEdits = () => describeUnsavedEdits(this);

	/** The title of a dialog that would lose something. It stays open while another tab is shown, but isn't drawn then. */
	getEditedDialog(): string | undefined {
		const { insert, bulkUpdate, count } = this.state;
		if (hasUnsavedInsert(insert)) return insertTitle;
		return hasUnsavedUpdate(bulkUpdate) ? getUpdateTitle(count) : undefined;
	}
}

/** Runs the query again for a user who has asked for that. */
function refreshByHand(crud: Crud) {
	trackEvent(crud, 'Query Results Refreshed');
	return refreshDocuments(crud);
}

function updateMaxDocumentsPerPage(crud: Crud, docsPerPage: number) {
	localStorage.setItem(pageSizeKey, String(docsPerPage));
	if (docsPerPage === crud.state.docsPerPage) return;
	crud.setState({ docsPerPage });
	void refreshDocuments(crud);
}

function openImportFileDialog({ services, collection: { namespace } }: Crud, origin: string) {
	// A tab that has lost its collection imports nothing: that would create the collection anew.
	if (!services.dataService.isConnected()) return;
	services.connectionScopedAppRegistry.emit('open-import', { namespace, origin });
}

/** Exports the documents that are shown, with all pages, or the whole collection. */
function openExportFileDialog({ services, state, collection: { namespace } }: Crud, exportFullCollection: boolean) {
	services.connectionScopedAppRegistry.emit('open-export', {
		namespace,
		query: toFindOptions(state.query, services.preferences),
		exportFullCollection,
		origin: 'crud-toolbar',
	});
}

/** Offers the index that the query lacks. */
function openCreateIndexModal({ services, state }: Crud) {
	services.localAppRegistry.emit('open-create-index-modal', { query: EJSON.serialize(state.query.filter) });
}

function openCreateSearchIndexModal({ services }: Crud) {
	services.localAppRegistry.emit('open-create-search-index-modal');
}

function viewChanged(crud: Crud, view: DocumentsView) {
	if (view === 'Table') for (const doc of [...crud.edited, ...crud.state.docs]) showInTable(doc);
	crud.setState({ view });
}

/** A table has no room for texts. What can't be read as a document stays a text, and is no row to be edited. */
function showInTable(doc: Document) {
	if (doc.modifiedEJSONString === null) return;
	try {
		takeText(doc, doc.modifiedEJSONString);
		doc.setModifiedEJSONString(null);
	} catch {}
}

/** The table goes on inside a record or a list, perhaps with a cell that the user is to fill in. */
function drillDown(crud: Crud, element: Element, editedCell: TableCell | null = null) {
	const { path, types } = crud.state.table;
	pathChanged(crud, [...path, element.currentKey], [...types, element.currentType]);
	crud.gridStore.actions.editCell(editedCell);
}

function pathChanged(crud: Crud, path: TablePlace['path'], types: TablePlace['types']) {
	crud.setState({ table: { path, types } });
}
