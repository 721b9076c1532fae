import type { Document as PlainDocument } from '@gannet/bson';
import { Document, toCanonicalEJSONString } from '@gannet/document-model';
import type { VeltoBulkWriteError } from '@gannet/driver';
import { type Crud, type CSFLEState, type InsertState, modeForTelemetry, trackEvent } from './crud-state';
import { refreshDocuments } from './refresh';

export const closedInsertDialog: InsertState = {
	isOpen: false,
	jsonView: false,
	jsonDoc: null,
	doc: null,
	source: null,
	typed: null,
	isInserting: false,
	csfleState: { state: 'none' },
};

/** Lets the user write a document that begins as a copy of the given one. */
export async function openInsertDocumentDialog(crud: Crud, document: PlainDocument, isClone = false): Promise<void> {
	const copy = { ...document };
	if (isClone) {
		trackEvent(crud, 'Document Cloned', { mode: modeForTelemetry(crud) });
		delete copy._id;
	}
	const source = new Document(copy);
	const csfleState = await getCSFLEState(crud, document);
	const opened = { isOpen: true, jsonView: true, jsonDoc: source.toEJSON(), source, typed: source, csfleState };
	crud.setState({ insert: { ...closedInsertDialog, ...opened } });
}

async function getCSFLEState({ collection, services }: Crud, document: PlainDocument): Promise<CSFLEState> {
	const { dataService } = services;
	const mode = dataService.getCSFLEMode();
	if (mode !== 'enabled') return { state: mode === 'disabled' ? 'csfle-disabled' : 'none' };
	const { hasSchema, encryptedFields } = await dataService.knownSchemaForCollection(collection.namespace);
	const paths = encryptedFields.encryptedFields.map(path => path.join('.'));
	const isComplete = hasSchema && (await dataService.isUpdateAllowed(collection.namespace, document));
	const incomplete = hasSchema ? 'incomplete-schema-for-cloned-doc' : 'no-known-schema';
	return { state: isComplete ? 'has-known-schema' : incomplete, ...(paths.length > 0 && { encryptedFields: paths }) };
}

const changeInsert = (crud: Crud, changes: Partial<InsertState>) =>
	crud.setState({ insert: { ...crud.state.insert, ...changes } });

/** What it held stays until it opens again: it is still seen while the dialog fades out. */
export const closeInsertDocumentDialog = (crud: Crud) => changeInsert(crud, { isOpen: false });

/** Closing the dialog would lose something. */
export const hasUnsavedInsert = ({ isOpen, doc, jsonDoc, source }: InsertState): boolean =>
	isOpen && (doc?.toEJSON() ?? jsonDoc) !== source?.toEJSON();

export const updateJsonDoc = (crud: Crud, jsonDoc: string) => changeInsert(crud, { jsonDoc, error: undefined });

/** Changes between the text and the fields of the document. Several documents stay as text. */
export function toggleInsertDocument(crud: Crud, view: 'JSON' | 'List'): void {
	const { doc, jsonDoc, typed } = crud.state.insert;
	const changes: Partial<InsertState> = { jsonView: view === 'JSON', error: undefined };
	if (view === 'JSON') {
		if (doc) Object.assign(changes, { jsonDoc: doc.toEJSON(), typed: doc, doc: null });
	} else {
		try {
			const documents = readDocuments(jsonDoc, typed);
			changes.doc = isList(jsonDoc) ? null : documents[0];
		} catch (error) {
			// What isn't a document yet has no fields to show.
			changes.jsonView = true;
			changes.error = describe(error);
		}
	}
	changeInsert(crud, changes);
}

/** Whether the text describes several documents. */
function isList(text: string | null): boolean {
	try {
		return Array.isArray(JSON.parse(text ?? ''));
	} catch {
		return false;
	}
}

/** Numbers that the user left as they were keep their types, which the text doesn't tell. */
function readDocuments(text: string | null, typed: Document | null): Document[] {
	const documents = Document.FromEJSONArray(text ?? '');
	if (typed) for (const document of documents) document.restoreNumberTypes(typed);
	return documents;
}

const describe = (error: unknown) => {
	const { message, errInfo } = error as Error & { errInfo?: unknown };
	return { message, info: errInfo };
};

/** Inserts what the dialog holds, once: while that is under way, nothing happens. */
export async function insertDocuments(crud: Crud): Promise<void> {
	const { namespace } = crud.collection;
	const { dataService, fieldStoreService, connectionScopedAppRegistry } = crud.services;
	const { doc, jsonDoc, jsonView, source, typed, isInserting } = crud.state.insert;
	if (isInserting) return;
	changeInsert(crud, { isInserting: true, error: undefined });
	// The user may close the dialog meanwhile, and open another.
	const isSameDialog = () => crud.state.insert.isOpen && crud.state.insert.source === source;

	const multiple = !doc && isList(jsonDoc);
	let docs: PlainDocument[] = [];
	try {
		docs = (doc ? [doc] : readDocuments(jsonDoc, typed)).map(document => document.generateObject());
		trackEvent(crud, 'Document Inserted', {
			mode: jsonView ? 'json' : 'field-by-field',
			multiple: docs.length > 1,
		});
		const write = multiple ? dataService.insertMany(namespace, docs) : dataService.insertOne(namespace, docs[0]);
		// Some may be stored even when it fails.
		await write.finally(() => crud.writes++);
	} catch (error) {
		if (isSameDialog()) changeInsert(crud, { isInserting: false, ...describeFailure(docs, error) });
		else tellFailure(crud, error as Error);
		if (multiple) await refreshDocuments(crud);
		return;
	}
	if (isSameDialog()) closeInsertDocumentDialog(crud);
	fieldStoreService.updateFieldsFromDocuments(namespace, docs);
	connectionScopedAppRegistry.emit('document-inserted', {
		ns: namespace,
		view: crud.state.view,
		mode: jsonView ? 'json' : 'default',
		multiple,
		docs,
	});
	await refreshDocuments(crud);
}

/** For when the dialog that would show it is closed. */
const tellFailure = ({ collection, services }: Crud, { message }: Error) =>
	services.openToast('insert-failed', {
		title: `Insert into ${collection.namespace} failed`,
		description: message,
		variant: 'warning',
	});

/** The server stops at the first document that it refuses. Those before it leave the text, or they'd be written twice. */
function describeFailure(docs: PlainDocument[], error: unknown): Partial<InsertState> {
	const written = (error as Partial<VeltoBulkWriteError>).writeErrors?.[0]?.index ?? 0;
	const failure = describe(error);
	if (written === 0) return { error: failure };
	const message = `${failure.message} (${written} of ${docs.length} documents were inserted before; these are the others)`;
	return { jsonDoc: toCanonicalEJSONString(docs.slice(written)), error: { ...failure, message } };
}
