import { ObjectId, type Document as PlainDocument } from '@gannet/bson';
import { Document } from '@gannet/document-model';
import type { FailedWrite, VeltoBulkWriteError, WriteError } from '@gannet/driver';
import { type Crud, type CSFLEState, type InsertState, modeForTelemetry, noteWrite, trackEvent } from './crud-state';
import { refreshDocuments } from './refresh';

export const closedInsertDialog: InsertState = {
	isOpen: false,
	isClone: false,
	jsonView: false,
	jsonDoc: null,
	doc: null,
	source: null,
	typed: null,
	isInserting: false,
	ownIds: new Set(),
	sentText: null,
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
	const ownIds = new Set(copy._id instanceof ObjectId ? [copy._id.hex] : []);
	const opened = { isOpen: true, isClone, jsonView: true, jsonDoc: source.toEJSON(), source, typed: source, ownIds };
	crud.setState({ insert: { ...closedInsertDialog, ...opened, csfleState } });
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

/** Closes the dialog. What it held stays until it opens again, since it is still seen while the dialog fades out. */
export function closeInsertDocumentDialog(crud: Crud): void {
	if (!crud.state.insert.isInserting) changeInsert(crud, { isOpen: false });
}

export const insertTitle = 'Insert Document';

/** Closing the dialog would lose something. */
export const hasUnsavedInsert = ({ isOpen, doc, jsonDoc, source }: InsertState): boolean =>
	isOpen && (doc?.toEJSON() ?? jsonDoc) !== source?.toEJSON();

/** Keeps what the user types. The editor also reports texts that the dialog has set: then the error stays. */
export function updateJsonDoc(crud: Crud, jsonDoc: string): void {
	if (jsonDoc !== crud.state.insert.jsonDoc) changeInsert(crud, { jsonDoc, error: undefined });
}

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

/** What the user left as it was keeps its types, which the text doesn't tell. */
function readDocuments(text: string | null, typed: Document | null): Document[] {
	const documents = Document.FromEJSONArray(text ?? '');
	if (typed) for (const document of documents) document.restoreValues(typed);
	return documents;
}

const describe = (error: unknown) => {
	const { message, errInfo } = error as Error & { errInfo?: unknown };
	return { message, info: errInfo };
};

/** The text of each document in a list, as the user has written it. */
function splitList(text: string): string[] {
	const texts: string[] = [];
	let depth = 0;
	let start = 0;
	for (const { 0: token, index } of text.matchAll(/"(?:\\.|[^"\\])*"|[{}[\]]/g)) {
		if (token === '{' || token === '[') {
			if (depth === 1) start = index;
			depth++;
		} else if (token === '}' || token === ']') {
			depth--;
			if (depth === 1) texts.push(text.slice(start, index + 1));
		}
	}
	return texts;
}

const joinList = (texts: string[]) => `[\n${texts.join(',\n')}\n]`;

/**
 * The documents that the dialog holds, and their texts. Where one has no id it gets one, also in its text: sent again, it
 * is known as the same document.
 */
function prepareDocuments({ doc, jsonDoc, typed, ownIds: knownIds }: InsertState) {
	const documents = doc ? [doc] : readDocuments(jsonDoc, typed);
	if (documents.length === 0) throw new Error('Add at least one document.');
	const multiple = !doc && isList(jsonDoc);
	const written = multiple ? splitList(jsonDoc ?? '') : [jsonDoc ?? ''];
	const ownIds = new Set(knownIds);
	const texts = documents.map((document, index) => {
		if (document.get('_id')) return written[index];
		const id = new ObjectId();
		const comma = document.elements.size > 0 ? ',' : '';
		document.insertBeginning('_id', id);
		ownIds.add(id.hex);
		return written[index].replace('{', `{ "_id": { "$oid": "${id.hex}" }${comma}`);
	});
	const hasNewIds = ownIds.size > knownIds.size;
	const textWithIds = multiple ? joinList(texts) : texts[0];
	return { documents, texts, ownIds, multiple, text: doc?.toEJSON() ?? (hasNewIds ? textWithIds : jsonDoc) };
}

/** Inserts what the dialog holds, once: while that is under way, nothing happens. */
export async function insertDocuments(crud: Crud): Promise<void> {
	const { namespace } = crud.collection;
	const { fieldStoreService, connectionScopedAppRegistry } = crud.services;
	const { doc, jsonView, isInserting, sentText } = crud.state.insert;
	if (isInserting) return;
	changeInsert(crud, { isInserting: true, error: undefined });

	try {
		const { documents, texts, ownIds, multiple, text } = prepareDocuments(crud.state.insert);
		changeInsert(crud, { ownIds, sentText: text, ...(!doc && { jsonDoc: text }) });

		const docs = documents.map(document => document.generateObject());
		trackEvent(crud, 'Document Inserted', { mode: jsonView ? 'json' : 'field-by-field', multiple: docs.length > 1 });
		const failure = await sendDocuments(crud, { docs, multiple, isRetry: text === sentText });
		if (failure) {
			changeInsert(crud, { isInserting: false, ...keepRefused(failure, texts) });
			if (multiple) await refreshDocuments(crud);
			return;
		}
		changeInsert(crud, { isInserting: false, isOpen: false });
		void fieldStoreService.updateFieldsFromDocuments(namespace, docs);
		connectionScopedAppRegistry.emit('document-inserted', {
			ns: namespace,
			view: crud.state.view,
			mode: jsonView ? 'json' : 'default',
			multiple,
			docs,
		});
	} catch (error) {
		changeInsert(crud, { isInserting: false, error: describe(error) });
		return;
	}
	await refreshDocuments(crud);
}

interface Sent {
	docs: PlainDocument[];
	multiple: boolean;
	/** The same documents were sent before, and nobody knows what became of them. */
	isRetry: boolean;
}

interface InsertFailure {
	error: { message: string; info: unknown };
	/** The positions of the documents that aren't stored. */
	refused: number[];
}

/** When a part of the documents is stored, only the others stay in the dialog. */
function keepRefused({ error, refused }: InsertFailure, texts: readonly string[]): Partial<InsertState> {
	const stored = texts.length - refused.length;
	if (stored === 0) return { error };
	const news = `${stored} of ${texts.length} documents were inserted before; these are the others`;
	return {
		error: { ...error, message: `${error.message} (${news})` },
		jsonDoc: joinList(refused.map(index => texts[index])),
		sentText: null,
	};
}

const duplicateKey = 11_000;

/** Gives nothing when all documents are stored. */
async function sendDocuments(crud: Crud, { docs, multiple, isRetry }: Sent): Promise<InsertFailure | undefined> {
	const { namespace } = crud.collection;
	const { dataService } = crud.services;
	const { ownIds } = crud.state.insert;
	const isStoredBefore = ({ code, errmsg, index }: WriteError) => {
		const id = docs[index]?._id;
		return isRetry && code === duplicateKey && errmsg.includes('index: _id_') && ownIds.has((id as ObjectId).hex);
	};
	let isShown = true;
	try {
		if (isRetry) await dataService.insertMany(namespace, docs, { ordered: false });
		else if (multiple) await dataService.insertMany(namespace, docs);
		else await dataService.insertOne(namespace, docs[0]);
		return undefined;
	} catch (error) {
		const { writeErrors, effect } = error as Partial<VeltoBulkWriteError> & FailedWrite;
		// What may be stored comes into the list as if somebody else had written it.
		isShown = !effect;
		if (!isRetry || !writeErrors?.length) {
			// The server stops at the first document that it refuses.
			const first = writeErrors?.[0]?.index ?? 0;
			return { error: describe(error), refused: [...docs.keys()].slice(first) };
		}
		const failures = writeErrors.filter(failure => !isStoredBefore(failure));
		if (failures.length === 0) return undefined;
		const [{ errmsg: message, errInfo: info }] = failures;
		return { error: { message, info }, refused: failures.map(({ index }) => index) };
	} finally {
		noteWrite(crud, isShown);
	}
}
