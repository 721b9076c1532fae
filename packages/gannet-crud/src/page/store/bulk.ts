import type { Document as PlainDocument } from '@gannet/bson';
import type { UpdatePreview } from '@gannet/data-service-types';
import { Document } from '@gannet/document-model';
import { protectWork, showConfirmation } from '@gannet/gannet-components/page';
import { getTypedTexts, toFindOptions } from '@gannet/gannet-query-bar/page';
import { AbortError } from '@gannet/gannet-utils';
import parseQuery, { toJSString } from '@gannet/veltodb-query-parser';
import pick from 'lodash/pick';
import { openBulkToast } from '../bulk/bulk-toasts';
import { type Crud, getAffected, noteWrite, trackEvent } from './crud-state';
import { recountDocuments, refreshDocuments } from './refresh';

export interface BulkUpdateState {
	isOpen: boolean;
	/** As the user has typed it. */
	updateText: string;
	/** What the dialog was opened with. */
	initialText: string;
	/** What the update makes of a few documents. */
	preview: UpdatePreview;
	/** The preview is that of an earlier text until the server has tried this one. */
	isTrying: boolean;
	/** The text is no update. */
	syntaxError?: Error;
	/** The server refuses the update. */
	serverError?: Error;
}

export interface BulkDeleteState {
	status: 'closed' | 'open' | 'in-progress';
	previews: Document[];
	/** How many documents there were when the dialog opened, if that was known. It counts while nothing newer is known. */
	affected?: number;
}

export const closedBulkUpdate: BulkUpdateState = {
	isOpen: false,
	updateText: '',
	initialText: '',
	preview: { changes: [] },
	isTrying: false,
};
export const closedBulkDelete: BulkDeleteState = { status: 'closed', previews: [] };

const initialUpdateText = '{\n  $set: {\n\n  },\n}';
const previewedDocuments = 3;
const sampledDocuments = 5;

function parseUpdateText(text: string): PlainDocument | PlainDocument[] {
	const update: unknown = parseQuery(text);
	if (typeof update !== 'object' || update === null) throw new Error('The provided definition is invalid.');
	return update;
}

/** What the user sees is what changes: documents are found as those that are shown. An index may leave some out. */
function getShownQuery({ state, services }: Crud) {
	const { filter, ...options } = toFindOptions(state.query, services.preferences);
	return { filter, options: pick(options, 'collation', 'hint') };
}

/** What is kept of an update: it can be run again on the documents that are found then. */
function describeUpdate(crud: Crud) {
	const { filter, options } = getShownQuery(crud);
	const { updateText } = crud.state.bulkUpdate;
	const texts = pick(getTypedTexts(crud.state.query), 'filter', ...Object.keys(options));
	return { _ns: crud.collection.namespace, filter, ...options, texts, update: parseUpdateText(updateText), updateText };
}

const trackUpdate = (crud: Crud, name: string) => {
	const { isUpdatePreviewSupported } = crud.state;
	trackEvent(crud, name, { isUpdatePreviewSupported });
};

const changeUpdate = (crud: Crud, changes: Partial<BulkUpdateState>) =>
	crud.setState({ bulkUpdate: { ...crud.state.bulkUpdate, ...changes } });

export async function openBulkUpdateModal(crud: Crud, updateText = initialUpdateText): Promise<void> {
	trackUpdate(crud, 'Bulk Update Opened');
	crud.setState({ bulkUpdate: { ...closedBulkUpdate, isOpen: true, initialText: updateText } });
	void recountDocuments(crud);
	await updateBulkUpdatePreview(crud, updateText);
}

/**
 * Opens the dialog with an update that was saved, over the documents that it was saved for. A user who may not
 * write sees only these.
 */
export async function openSavedUpdate(
	crud: Crud,
	{ update, updateText = toJSString(update) }: { update: unknown; updateText?: string },
): Promise<void> {
	await refreshDocuments(crud);
	if (crud.collection.isReadonly || !crud.services.instance.canWrite) return;
	await openBulkUpdateModal(crud, updateText);
}

export const getUpdateTitle = (count: number | null): string =>
	count === null ? 'Update documents' : `Update ${count} document${count === 1 ? '' : 's'}`;

/** Closing the dialog would lose something. */
export const hasUnsavedUpdate = ({ isOpen, updateText, initialText }: BulkUpdateState): boolean =>
	isOpen && updateText !== initialText;

export function closeBulkUpdateModal(crud: Crud): void {
	crud.preview?.abort(new AbortError());
	changeUpdate(crud, { isOpen: false });
}

/** Keeps the text, which is what will run, and asks the server what it would do. */
export async function updateBulkUpdatePreview(crud: Crud, updateText: string): Promise<void> {
	crud.preview?.abort(new AbortError());
	const controller = new AbortController();
	crud.preview = controller;
	let update: PlainDocument | PlainDocument[];
	try {
		update = parseUpdateText(updateText);
	} catch (error) {
		const syntaxError = error as Error;
		const { preview, isTrying } = closedBulkUpdate;
		changeUpdate(crud, { updateText, syntaxError, serverError: undefined, preview, isTrying });
		return;
	}
	const isTrying = crud.state.isUpdatePreviewSupported;
	changeUpdate(crud, { updateText, syntaxError: undefined, isTrying });
	if (!isTrying) return;

	const { signal } = controller;
	const { filter, options } = getShownQuery(crud);
	const { dataService } = crud.services;
	const result: Partial<BulkUpdateState> = await dataService
		.previewUpdate(crud.collection.namespace, filter, update, {
			...options,
			sample: previewedDocuments,
			abortSignal: signal,
		})
		.then(
			preview => ({ preview, serverError: undefined }),
			serverError => ({ preview: closedBulkUpdate.preview, serverError }),
		);
	if (!signal.aborted) changeUpdate(crud, { ...result, isTrying: false });
}

/** Puts a running write on the list of what ends with the connection. It goes on when its tab is closed. */
function protect<Result>({ collection, services }: Crud, write: Promise<Result>, name: string): Promise<Result> {
	const work = `${name} of documents in ${collection.namespace}`;
	return write.finally(protectWork(() => work, services.connectionInfoRef.current.id));
}

export async function runBulkUpdate(crud: Crud): Promise<void> {
	const { collection, services, state } = crud;
	const { dataService, logger, openToast, recentQueryStorage } = services;
	const { namespace } = collection;
	const { filter, options } = getShownQuery(crud);
	const update = parseUpdateText(state.bulkUpdate.updateText);
	trackUpdate(crud, 'Bulk Update Executed');
	closeBulkUpdateModal(crud);
	recentQueryStorage
		?.saveQuery(describeUpdate(crud))
		.catch(error => logger.debug('Failed to save the update among the recent queries', error));

	const affected = state.count ?? undefined;
	const toast = openBulkToast(openToast, 'update', affected);
	try {
		const write = dataService.updateMany(namespace, filter, update, options);
		const { modifiedCount } = await protect(crud, write, 'the update').finally(() => noteWrite(crud, false));
		toast.showSuccess(modifiedCount, () => void refreshDocuments(crud));
	} catch (error) {
		toast.showFailure(error as Error);
		const message = `Update operation failed: ${(error as Error).message}`;
		logger.log.error(logger.veltoLogId(1_001_000_269), 'Bulk Update Documents', message, error as Error);
	}
}

/** Keeps the update and what it is for under a name. */
export async function saveUpdateQuery(crud: Crud, name: string): Promise<void> {
	const { favoriteQueryStorage, openToast } = crud.services;
	trackUpdate(crud, 'Bulk Update Favorited');
	try {
		await favoriteQueryStorage?.saveQuery({ _name: name, ...describeUpdate(crud) });
	} catch (error) {
		openToast('saved-favorite-update-query', {
			title: `${name} could not be saved`,
			description: (error as Error).message,
			variant: 'warning',
		});
		return;
	}
	openToast('saved-favorite-update-query', {
		title: '',
		description: `${name} added to "My Queries".`,
		variant: 'success',
		timeout: 6000,
	});
}

export function openBulkDeleteDialog(crud: Crud): void {
	trackEvent(crud, 'Bulk Delete Opened');
	const { docs, count } = crud.state;
	const previews = docs.slice(0, sampledDocuments).map(document => new Document(document.generateOriginalObject()));
	crud.setState({ bulkDelete: { status: 'open', previews, affected: count ?? undefined } });
	void recountDocuments(crud);
}

const setDeleteStatus = (crud: Crud, status: BulkDeleteState['status']) =>
	crud.setState({ bulkDelete: { ...crud.state.bulkDelete, status } });

export const closeBulkDeleteDialog = (crud: Crud) => setDeleteStatus(crud, 'closed');

export async function runBulkDelete(crud: Crud): Promise<void> {
	const { collection, services, state } = crud;
	const { dataService, logger, openToast } = services;
	const { namespace } = collection;
	const affected = getAffected(state);
	const { filter, options } = getShownQuery(crud);
	trackEvent(crud, 'Bulk Delete Executed');
	closeBulkDeleteDialog(crud);
	const documents = affected === 1 ? 'document' : 'documents';
	const isConfirmed = await showConfirmation({
		title: 'Are you absolutely sure?',
		buttonText: `Delete ${affected ? `${affected} ` : ''}${documents}`,
		description: `This action can not be undone. This will permanently delete ${affected ?? 'an unknown number of'} ${documents}.`,
		variant: 'danger',
	});
	if (!isConfirmed) return;

	setDeleteStatus(crud, 'in-progress');
	const toast = openBulkToast(openToast, 'delete', affected);
	try {
		const write = dataService.deleteMany(namespace, filter, options);
		const { deletedCount } = await protect(crud, write, 'the deletion').finally(() => noteWrite(crud, false));
		toast.showSuccess(deletedCount, () => void refreshDocuments(crud));
		const deleted = { view: crud.state.view, ns: namespace };
		services.localAppRegistry.emit('document-deleted', deleted);
		services.connectionScopedAppRegistry.emit('document-deleted', deleted);
	} catch (error) {
		toast.showFailure(error as Error);
		const message = `Delete operation failed: ${(error as Error).message}`;
		logger.log.error(logger.veltoLogId(1_001_000_268), 'Bulk Delete Documents', message, error as Error);
	}
}

/** Shows the deletion as code of other languages. */
export function openDeleteQueryExportToLanguageDialog(crud: Crud): void {
	const { filter, options } = getShownQuery(crud);
	const texts = Object.entries({ filter, ...options }).map(([name, value]) => [name, toJSString(value) ?? '']);
	crud.services.localAppRegistry.emit('open-query-export-to-language', Object.fromEntries(texts), 'Delete Query');
}
