import type { Document as PlainDocument } from '@gannet/bson';
import type { Document } from '@gannet/document-model';
import {
	type CollectionFacts,
	type Crud,
	type CrudServices,
	type CrudState,
	type DocumentsView,
	trackEvent,
} from './crud-state';
import { copyToClipboard, removeDocument, replaceDocument, updateDocument } from './edits';
import {
	closedInsertDialog,
	closeInsertDocumentDialog,
	hasUnsavedInsert,
	insertDocuments,
	openInsertDocumentDialog,
	toggleInsertDocument,
	updateJsonDoc,
} from './insert';
import { cancelOperation, getPage, hasUnsavedEdits, refreshDocuments } from './refresh';

/** One number for all tabs. A tab reads it when it opens. */
const pageSizeKey = 'gannet_crud-max_docs_per_page';

type Listener = (state: CrudState) => void;

/** What the Documents tab shows. Each operation can be handed on by itself, and stays the same function. */
export class CrudStore implements Crud {
	state: CrudState;
	running: AbortController | null = null;
	refresh: AbortController | null = null;
	edited: Document[] = [];
	writes = 0;
	shardKeys: Promise<PlainDocument> = Promise.resolve({});
	readonly #listeners = new Set<Listener>();

	constructor(
		readonly collection: CollectionFacts,
		readonly services: CrudServices,
		initial: Pick<CrudState, 'isWritable' | 'instanceDescription' | 'collectionStats'>,
	) {
		this.state = {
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
			resultId: 0,
			view: 'List',
			insert: closedInsertDialog,
		};
	}

	setState(changes: Partial<CrudState>): void {
		this.state = { ...this.state, ...changes };
		for (const listener of this.#listeners) listener(this.state);
	}

	/** Gives the function that ends the subscription. */
	listen = (listener: Listener) => {
		this.#listeners.add(listener);
		return () => void this.#listeners.delete(listener);
	};

	refreshDocuments = (isFind?: boolean) => refreshDocuments(this, isFind);
	/** When the user asks for the same query again. */
	refreshByHand = () => {
		trackEvent(this, 'Query Results Refreshed');
		return this.refreshDocuments();
	};
	getPage = (page: number) => getPage(this, page);
	cancelOperation = () => cancelOperation(this);
	hasUnsavedEdits = () => hasUnsavedEdits(this) || hasUnsavedInsert(this.state.insert);

	updateDocument = (document: Document) => updateDocument(this, document);
	replaceDocument = (document: Document) => replaceDocument(this, document);
	removeDocument = (document: Document) => removeDocument(this, document);
	copyToClipboard = (document: Document) => copyToClipboard(this, document);

	openInsertDocumentDialog = (document: PlainDocument, isClone?: boolean) =>
		openInsertDocumentDialog(this, document, isClone);
	closeInsertDocumentDialog = () => closeInsertDocumentDialog(this);
	toggleInsertDocument = (view: DocumentsView) => toggleInsertDocument(this, view);
	updateJsonDoc = (text: string) => updateJsonDoc(this, text);
	insertDocuments = () => insertDocuments(this);

	openImportFileDialog = (origin: string) =>
		this.services.connectionScopedAppRegistry.emit('open-import', { namespace: this.collection.namespace, origin });
	/** Exports the documents that are shown, with all pages, or the whole collection. */
	openExportFileDialog = (exportFullCollection: boolean) =>
		this.services.connectionScopedAppRegistry.emit('open-export', {
			namespace: this.collection.namespace,
			query: this.state.query,
			exportFullCollection,
			origin: 'crud-toolbar',
		});

	viewChanged = (view: DocumentsView) => this.setState({ view });

	updateMaxDocumentsPerPage = (docsPerPage: number) => {
		localStorage.setItem(pageSizeKey, String(docsPerPage));
		if (docsPerPage === this.state.docsPerPage) return;
		this.setState({ docsPerPage });
		this.refreshDocuments();
	};
}
