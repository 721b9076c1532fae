/*
 * Writes what the user does to a single shown document: copying, updating, replacing or deleting
 * it. Updates and replacements differ only in the query they prepare and in what they do when
 * nothing matches; a shared routine adds the document's identity, writes, and puts the result into
 * the list. Deletion runs by itself but relies on the same helpers for identity, collation and
 * failures. A failed write or deletion is handed to the document and not thrown to the caller.
 */
import type { Document as PlainDocument } from '@gannet/bson';
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { Document } from '@gannet/document-model';
import type { FailedWrite } from '@gannet/driver';
import isEqual from 'lodash/isEqual';
import { markAsJustUpdated } from '../just-updated';
import { type Crud, modeForTelemetry, noteWrite, trackEvent } from './crud-state';
import { getIdentity, getIdText, getOriginalId } from './document-id';
import {
	findAndModifyWithFallback,
	findWritten,
	getExactCollation,
	lacksFieldExpressions,
	type Write,
} from './find-and-modify';
import { keepOpenFields } from './keep-open-fields';
import { getPage } from './refresh';

export function copyToClipboard(crud: Crud, document: Document): Promise<void> {
	trackEvent(crud, 'Document Copied', { mode: modeForTelemetry(crud) });
	return writeClipboard(document.toEJSON());
}

/** Writes the changed fields, unless somebody else has changed them meanwhile. */
export function updateDocument(crud: Crud, document: Document): Promise<void> {
	return writeDocument(crud, document, {
		async prepare() {
			// Fields in a new order replace the document: an update would put the new ones at its end.
			if (document.hasNewOrder()) {
				const { replacement, options } = await createReplacement(crud, document);
				return { query: document.getQueryForOriginal(options), replacement };
			}
			const alwaysIncludeKeys = await getShardKeyPaths(crud);
			const { query, updateDoc } = document.generateUpdateUnlessChangedInBackgroundQuery({ alwaysIncludeKeys });
			// Thrown before the server is asked. As a ShownError it reaches the document without
			// the general words that explain() puts before other errors.
			if (Object.keys(updateDoc).length === 0) throw new ShownError('Unable to update, no changes have been made.');
			return { query, update: updateDoc };
		},
		// The query also asks for original values, so no match may only mean that somebody has
		// changed them. The document is told that it is blocked, not that an error occurred.
		onNotFound: () => document.onUpdateBlocked(),
	});
}

/** Writes the whole document over the one on the server, whatever that has become. */
export function replaceDocument(crud: Crud, document: Document): Promise<void> {
	return writeDocument(crud, document, {
		async prepare() {
			const { replacement, options } = await createReplacement(crud, document);
			return { query: document.getQueryForOriginalKeysAndValuesForSpecifiedKeys(options), replacement };
		},
		onNotFound: () =>
			document.onUpdateError(new Error('The document no longer exists, or its shard key has been changed.')),
	});
}

/** What is written over a document, with what a query can ask of that. */
async function createReplacement(crud: Crud, document: Document) {
	const { dataService } = crud.services;
	const replacement = document.generateObject();
	const options = { alwaysIncludeKeys: await getShardKeyPaths(crud), includableEncryptedKeys: [] as string[][] };
	if (dataService.getCSFLEMode() === 'enabled') {
		const { hasSchema, encryptedFields } = await dataService.knownSchemaForCollection(crud.collection.namespace);
		options.includableEncryptedKeys = encryptedFields.equalityQueryableEncryptedFields;
		// The push is harmless to other calls, since getShardKeyPaths builds a new array each
		// time.
		options.alwaysIncludeKeys.push(...options.includableEncryptedKeys);
		// The field `__safeContent__` is left out, since the server writes it itself.
		const { __safeContent__ } = document.generateOriginalObject();
		// A value that differs from the original stays in the replacement, and so does any value
		// when no schema is known.
		if (hasSchema && isEqual(replacement.__safeContent__, __safeContent__)) delete replacement.__safeContent__;
	}
	return { replacement, options };
}

/**
 * Both steps run inside the try block of writeDocument, so whatever they throw ends up at
 * document.onUpdateError.
 */
interface Steps {
	prepare(): Promise<Write>;
	onNotFound(): void;
}

/** An error whose message is shown as it is, without words before it. */
class ShownError extends Error {}

/** Tells the other tabs of a failed write that may have changed the document all the same. */
const noteFailure = (crud: Crud) => (error: FailedWrite) => {
	if (error.effect) noteWrite(crud, false);
	// Without this the failure would turn into undefined, and writeDocument would go on to
	// findWritten as if the write had merely returned nothing.
	throw error;
};

/** Somebody else has changed the document: that is fetched when the user has decided what to do. */
function noteOutdated(crud: Crud, document: Document) {
	crud.outdated.add(document);
	crud.setState({ hasNewer: true });
}

async function writeDocument(crud: Crud, document: Document, { prepare, onNotFound }: Steps): Promise<void> {
	const { dataService, logger } = crud.services;
	trackEvent(crud, 'Document Updated', { mode: modeForTelemetry(crud) });
	document.onUpdateStart();
	try {
		const write = await prepare();
		const id = getOriginalId(document);
		// The identity must be in the query before the collation is chosen, which depends on it.
		// With the shard key { region: 1 } and a document without that field, the query gains
		// region: { $eq: null, $exists: false } beside the _id.
		Object.assign(write.query, await identify(crud, document));
		write.collation = getExactCollation(crud, write.query);
		// A plain object moves integer-like keys to the front, so an id with the keys "b", "1"
		// could be written as "1", "b", which is another id. The Map keeps their order, but gives
		// way to an id the user has modified.
		if ('replacement' in write && id instanceof Map && !document.get('_id')?.isModified()) write.replacement._id = id;
		logger.debug(`Performing findOneAnd${'update' in write ? 'Update' : 'Replace'}`, write);
		if (!(await isUpdateAllowed(crud, document))) {
			throw new ShownError(
				'Update blocked as it could unintentionally write unencrypted data due to a missing or incomplete schema.',
			);
		}
		// The content as edited, but under the id that was read, because the later _id overrides
		// the one from the spread.
		const edited = { ...document.generateObject(), _id: document.generateOriginalObject()._id };
		const { namespace } = crud.collection;
		// findWritten is asked only when the write gives no document. A write that fails skips it
		// and goes to the catch block.
		const written =
			(await findAndModifyWithFallback(dataService, namespace, write, edited).catch(noteFailure(crud))) ??
			(await findWritten(dataService, namespace, write, edited));
		if (!written) {
			noteOutdated(crud, document);
			return onNotFound();
		}
		noteWrite(crud);
		document.onUpdateSuccess(written);
		const updated = new Document(written);
		keepOpenFields([document], [updated]);
		showUpdated(crud, document, updated);
	} catch (error) {
		document.onUpdateError(explain(error as Error));
	}
}

/**
 * Changes the message in place, so the error keeps its code. Errors that carry a code are shown in
 * their own words, except for those about field names.
 */
function explain(error: Error & { code?: unknown; codeName?: string }): Error {
	if (lacksFieldExpressions(error)) {
		error.message += ' (Updating fields whose names contain dots or start with $ require VeltoDB\u00a05.0 or above.)';
	} else if (!(error instanceof ShownError) && error.code === undefined) {
		error.message = `An error occured when attempting to update the document: ${error.message}`;
	}
	return error;
}

/**
 * Judges the document as it was read, not as it was edited.
 */
async function isUpdateAllowed({ collection, services: { dataService } }: Crud, document: Document): Promise<boolean> {
	if (dataService.getCSFLEMode() !== 'enabled') return true;
	return dataService.isUpdateAllowed(collection.namespace, document.generateOriginalObject());
}

/**
 * The shard key { 'a.b': 1, c: 1 } gives [['a', 'b'], ['c']]. An unknown key gives an empty list.
 */
const getShardKeyPaths = async ({ shardKeys }: Crud) => Object.keys((await shardKeys) ?? {}).map(key => key.split('.'));

/**
 * Gives what a query asks for to find this very document. Several shards may hold one with its id: when the user may not
 * read what tells them apart, the wrong one or all of them would be written to.
 */
async function identify({ collection, services, shardKeys }: Crud, document: Document): Promise<PlainDocument> {
	const { dataService } = services;
	const shardKey = await shardKeys;
	const servers = [...(dataService.getLastSeenTopology()?.servers.values() ?? [])];
	if (!shardKey && servers.some(({ type }) => type === 'Veltos' || type === 'LoadBalancer')) {
		const _id = getOriginalId(document);
		// Two results are enough to show that the id is ambiguous. With one or none, the _id alone
		// serves as identity.
		const found = await dataService.find(collection.namespace, { _id }, { limit: 2, projection: { _id: 1 } });
		if (found.length > 1)
			throw new ShownError(
				'Other shards hold documents with the same _id. Nothing was changed, since you may not read config.collections, which tells them apart.',
			);
	}
	return getIdentity(document, shardKey);
}

function showUpdated(crud: Crud, document: Document, updated: Document): void {
	markAsJustUpdated(updated);
	const isUpdated = findsSame(crud, document);
	const docs = crud.state.docs.map(shown => (isUpdated(shown) ? updated : shown));
	crud.setState({ docs, news: 'Document updated.' });
}

/**
 * Compares by id and known shard key values, not by object, since the list may hold another object
 * for the same document.
 */
function findsSame({ knownShardKeys }: Crud, document: Document) {
	const id = getIdText(document, knownShardKeys);
	return (other: Document) => getIdText(other, knownShardKeys) === id;
}

export async function removeDocument(crud: Crud, document: Document): Promise<void> {
	const { collection, services } = crud;
	trackEvent(crud, 'Document Deleted', { mode: modeForTelemetry(crud) });
	// Only a missing field is refused: an _id of null passes.
	if (!Object.hasOwn(document.doc, '_id')) {
		document.onRemoveError(new Error('Cannot delete documents that do not have an _id field.'));
		return;
	}
	document.onRemoveStart();
	try {
		const alwaysIncludeKeys = await getShardKeyPaths(crud);
		const query = document.getQueryForOriginalKeysAndValuesForSpecifiedKeys({ alwaysIncludeKeys });
		Object.assign(query, await identify(crud, document));
		const { deletedCount } = await services.dataService
			.deleteOne(collection.namespace, query, { collation: getExactCollation(crud, query) })
			.catch(noteFailure(crud));
		// The throw leads to the catch block below, so the list and the counts stay as they are.
		if (deletedCount === 0) {
			noteOutdated(crud, document);
			const orChanged = alwaysIncludeKeys.length > 0 ? ', or its shard key has been changed' : '';
			throw new Error(`The document no longer exists${orChanged}.`);
		}
	} catch (error) {
		document.onRemoveError(error as Error);
		return;
	}
	noteWrite(crud);
	document.finishEditing();
	document.onRemoveSuccess();
	const deleted = { view: crud.state.view, ns: collection.namespace };
	services.localAppRegistry.emit('document-deleted', deleted);
	services.connectionScopedAppRegistry.emit('document-deleted', deleted);

	// Read only after the deletion, so that changes to the list made in the meantime are kept.
	const { docs, count, page, start, end } = crud.state;
	const isRemoved = findsSame(crud, document);
	const remaining = docs.filter(shown => !isRemoved(shown));
	const removed = docs.length - remaining.length;
	// With five documents shown, start 21, end 25 and count 25, a deletion leaves 21, 24 and 24.
	// When the last one goes, start and end become 0. An unknown count stays null, and if the
	// document was no longer listed, no number changes.
	crud.setState({
		docs: remaining,
		news: 'Document deleted.',
		count: count && count - removed,
		start: remaining.length && start,
		end: remaining.length && end - removed,
	});
	// An emptied page gives way to the one before it, while page 0 is fetched again. This is
	// outside the try block, so a failure here isn't reported as a failed deletion.
	if (removed > 0 && remaining.length === 0) await getPage(crud, Math.max(0, page - 1));
}
