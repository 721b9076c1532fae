/*
 * Runs the import dialog and its toasts in a browser against a fake importer, from the event that
 * opens the dialog to the toast that ends the import. openImport renders the plugin and emits that
 * event; createImporter answers for the file, its fields and the import, and each test overrides
 * only the answers it is about. Tests that need to act in the middle of a call hold its promise
 * back with `defer` and settle it themselves. Besides the screen, they check the request that
 * reaches `importFile`, its abort signal, and the events on the app registry.
 */
import { LostCallError } from '@gannet/ferrule-ipc';
import type { AppRegistry } from '@gannet/gannet-app-registry';
import { findWork } from '@gannet/gannet-components/page';
import { expectAccessible } from '@gannet/gannet-components/test';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { readOnlyMessage } from '@gannet/veltodb-data-service';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CSVAnalysis, FieldAnalysis } from '../../csv-analysis';
import type { DetectedType } from '../../field-types';
import type { FileFormat, Importer, ImportOptions, ImportOutcome, ImportRequest } from '../../importer';
import { defer, renderDialogs, toggle } from '../test-dialogs';
import { ImportPlugin } from '.';

const csv: FileFormat = { fileType: 'csv', delimiter: ',' };
const json: FileFormat = { fileType: 'json', isMultiline: true };

/**
 * Makes up the analysis of one field. Each type is counted twice, and its place in the list gives
 * the row and value where it was first found: for 'int', 'string' the int is "0x" in row 0 and the
 * string "1x" in row 1. Tests for tooltips rely on these numbers.
 */
const analysis = (detected: FieldAnalysis['detected'], ...types: DetectedType[]): FieldAnalysis => ({
	detected,
	columnIndexes: [0],
	dateOrders: new Set(),
	types: new Map(
		types.map((type, row) => [type, { count: 2, firstRowIndex: row, firstColumnIndex: 0, firstValue: `${row}x` }]),
	),
});

/**
 * A complete import without anything to remark on. Tests spread it and change only what they are
 * about, so a member that adds a remark here would change the toasts they expect.
 */
const done: ImportOutcome = {
	docsProcessed: 2,
	docsWritten: 2,
	docsUnconfirmed: 0,
	rowsWithSurplus: 0,
	documentsWithRepeatedNames: 0,
	documentsWithLostDigits: 0,
	documentsWithHalfCharacters: 0,
	mayBeCutOff: false,
	hasChanged: false,
	wasDropped: false,
	biggestDocSize: 10,
	hasUnboundArray: false,
	aborted: false,
	errorCount: 0,
	firstErrors: [],
};

/**
 * Without a format, the file is one whose type could not be determined. Overrides are spread last,
 * and so replace the answers above them.
 */
function createImporter(format?: FileFormat, overrides: Partial<Importer> = {}): Importer {
	return {
		// The size is what progress is measured against, so 50 bytes make 25%. `modifiedAt` has to
		// come back unchanged in the import request.
		inspectFile: async () => ({ size: 200, modifiedAt: 5, format }),
		// Two columns for one array, and a second row that has an empty cell and then ends early,
		// so that the preview has to cope with both.
		listCSVFields: async () => ({
			headers: ['_id', 'size', 'tags[0]', 'tags[1]'],
			rows: [
				['1', '2', 'a', 'b'],
				['2', ''],
			],
		}),
		// Keyed by field path, not by header: `tags[0]` and `tags[1]` share the entry `tags[]`.
		analyzeCSVFields: async () => ({
			totalRows: 2,
			aborted: false,
			fields: new Map([
				['_id', analysis('int', 'int')],
				['size', analysis('mixed', 'int', 'string')],
				['tags[]', analysis('string', 'string', 'blank')],
			]),
		}),
		importFile: async () => done,
		...overrides,
	};
}

/**
 * The connection id goes along as metadata. Events that the plugin emits later are expected to
 * carry the same 'a'.
 */
const open = (registry: AppRegistry, namespace = 'shop.orders') =>
	registry.emit('open-import', { namespace, origin: 'test' }, { connectionId: 'a' });

/**
 * `path` is what the faked file dialog answers, an empty one standing for a cancelled choice. The
 * event comes after rendering, as nobody would listen to it before.
 */
async function openImport(importer: Importer, path = '/home/ann/orders', darkMode = false) {
	const workspaces = { openCollectionWorkspace: vi.fn() };
	const window = await renderDialogs(ImportPlugin, { importer, workspaces }, { path, darkMode });
	open(window.globalAppRegistry);
	return window;
}

test('the fields of a CSV file are adjusted and imported', async () => {
	// The unused parameter is there for its type: without it, `mock.calls[0]?.[0]` could not be
	// compared as a request.
	const importFile = vi.fn(async (_: ImportRequest) => done);
	const { screen, dialogs, globalAppRegistry } = await openImport(createImporter(csv, { importFile }));
	const finished = vi.fn();
	globalAppRegistry.on('import-finished', finished);
	await expect.element(screen.getByText('To collection shop.orders on Test')).toBeVisible();
	expect(dialogs.showOpenDialog).toHaveBeenCalledOnce();
	// The cells of `tags[0]` and `tags[1]` are shown as one array.
	await expect.element(screen.getByRole('cell').nth(3)).toHaveTextContent('[ "a", "b" ]');
	await expect.element(screen.getByTestId('preview-field-header-tags[]')).toHaveTextContent('Array of');
	await expectAccessible('a CSV file');

	const header = screen.getByTestId('preview-field-header-size');
	await expect.element(header.getByLabelText('Types documentation')).toBeVisible();
	await header.hover();
	// Both counts come from `analysis`, which gives each type 2. The pattern has no blanks between
	// the parts because the text of neighbouring elements is joined directly.
	await expect.element(screen.getByRole('tooltip')).toHaveTextContent(/mixed data types:Int32 \* 2String \* 2To/);
	await screen.getByTestId('import-preview-field-type-select-menu-size').click();
	await screen.getByRole('option', { name: 'Int32' }).click();
	// The string "1x" has row index 1, which the user reads as row 2. The warning depends on the
	// chosen type: "1x" is a problem only now that the field is to be an Int32.
	await expect
		.element(screen.getByRole('tooltip'))
		.toHaveTextContent(/Row 2 contains the value "1x". This will cause an error for type Int32.$/);
	// The checkbox changes its name with its state, so it has to be looked up by the other name
	// afterwards.
	toggle(screen.getByRole('checkbox', { name: '_id values will be imported' }));
	await expect.element(screen.getByRole('checkbox', { name: 'Values for _id will be ignored' })).not.toBeChecked();

	await screen.getByTestId('import-button').click();
	await expect.element(screen.getByTestId('toast-import-toast')).toHaveTextContent('2 documents imported.');
	await expect.element(screen.getByTestId('import-modal')).not.toBeInTheDocument();
	// `_id` was deselected, so it is missing from `fieldTypes`, while `headers` still lists all
	// columns, which keeps cells and headers aligned. `size` has the type chosen by hand, `tags[]`
	// the detected one.
	expect(importFile.mock.calls[0]?.[0]).toEqual({
		dataServiceId: 7,
		ns: 'shop.orders',
		fileName: '/home/ann/orders',
		modifiedAt: 5,
		format: csv,
		stopOnErrors: false,
		ignoreEmptyStrings: true,
		headers: ['_id', 'size', 'tags[0]', 'tags[1]'],
		fieldTypes: new Map([
			['size', 'int'],
			['tags[]', 'string'],
		]),
		dayFirstFields: new Set(),
		codeFields: new Set(),
	});
	expect(finished).toHaveBeenCalledWith({ ns: 'shop.orders' }, { connectionId: 'a' });
});

test('Enter imports what was chosen, and the outcome tells what is missing', async () => {
	// `fuel` can't be both a value and the parent of `fuel.sys`, and two names occur twice. The
	// first conflict and the repeated names each have a message of their own.
	const headers = ['fuel', 'size', 'fuel.sys', 'size', 'tags', 'tags'];
	const listCSVFields = async () => ({ headers, rows: [['1', '2', '3']] });
	// Sets every remark that a completed import can have without errors. `aborted` stays false,
	// since the one about a cut-off file is left out when an import ended early.
	const importFile = async () => ({
		...done,
		rowsWithSurplus: 3,
		documentsWithRepeatedNames: 1,
		documentsWithLostDigits: 1,
		documentsWithHalfCharacters: 1,
		mayBeCutOff: true,
		hasChanged: true,
		wasDropped: true,
	});
	const { screen } = await openImport(createImporter(csv, { listCSVFields, importFile }));
	const warning = screen.getByText('"fuel" and "fuel.sys" exclude each other');
	await expect.element(warning).toBeVisible();
	await expect.element(screen.getByText('Several columns are called "size" or "tags".')).toBeVisible();
	// The Enter below is only sent to the page, not to an element, so the button must have got the
	// focus by itself.
	await expect.element(screen.getByTestId('import-button')).toHaveFocus();
	// Leaving out one of the two conflicting fields is enough to settle the conflict.
	toggle(screen.getByRole('checkbox', { name: 'fuel.sys values will be imported' }));
	await expect.element(warning).not.toBeInTheDocument();
	await userEvent.keyboard('{Enter}');
	const toast = screen.getByTestId('toast-import-toast');
	await expect.element(toast).toHaveTextContent('2 documents imported. 3 rows had more cells than the header');
	await expect.element(toast).toHaveTextContent('1 document had several fields with one name');
	await expect.element(toast).toHaveTextContent('1 document had values with more digits than can be stored');
	await expect.element(toast).toHaveTextContent('1 document had texts with only half of a character');
	await expect.element(toast).toHaveTextContent('The file may have been cut off');
	await expect.element(toast).toHaveTextContent('The file has changed since it was chosen');
	await expect.element(toast).toHaveTextContent('The collection was dropped meanwhile');
});

test('the choices for columns that are still there outlive another delimiter, and one column has to be chosen', async () => {
	// Only the comma splits the header into two columns, so any other delimiter makes `size`
	// vanish.
	const listCSVFields = async (_: string, { delimiter }: { delimiter: string }) => ({
		headers: delimiter === ',' ? ['_id', 'size'] : ['_id'],
		rows: [['1', '2']],
	});
	const { screen } = await openImport(createImporter(csv, { listCSVFields }));
	const typeOf = (path: string) => screen.getByTestId(`import-preview-field-type-select-menu-${path}`);
	const setDelimiter = async (name: string) => {
		await screen.getByTestId('import-delimiter-select').click();
		await screen.getByRole('option', { name }).click();
	};
	// Two choices that differ from the defaults: a type for `size`, and no import of `_id`. Both
	// have to survive the changes of delimiter below.
	await typeOf('size').click();
	await screen.getByRole('option', { name: 'Decimal128' }).click();
	toggle(screen.getByRole('checkbox', { name: '_id values will be imported' }));
	const button = screen.getByTestId('import-button');
	await expect.element(button).not.toHaveAttribute('aria-disabled', 'true');
	// Leaves `_id` as the only column. As it is still deselected, nothing would be imported, which
	// is why the button gets disabled.
	await setDelimiter('Semicolon');
	await expect.element(typeOf('size')).not.toBeInTheDocument();
	await expect.element(screen.getByRole('checkbox', { name: 'Values for _id will be ignored' })).not.toBeChecked();
	await expect.element(button).toHaveAttribute('aria-disabled', 'true');
	// `size` was gone in between and yet regains its Decimal128. With it a chosen column is back,
	// so the button works again.
	await setDelimiter('Comma');
	await expect.element(typeOf('size')).toHaveTextContent('Decimal128');
	await expect.element(button).not.toHaveAttribute('aria-disabled', 'true');
});

test('the dialog tells which numbers become texts, smaller ones or dates in 1970, and which values lose digits', async () => {
	// `shortened` is the value that the dialog quotes for lost digits; `firstValue` is harmless,
	// so a message that quoted it would fail the test.
	const long = { count: 1, firstRowIndex: 0, firstColumnIndex: 2, firstValue: '1.5', shortened: '0.12345678901234567' };
	// Each field gives cause for another message: `_id` for numbers that would be early dates,
	// `size` for numbers that become texts, `tags[]` for lost digits and for a point that may
	// separate thousands.
	const fields = new Map<string, FieldAnalysis>([
		['_id', { ...analysis('int', 'int'), earlyNumber: '45322' }],
		['size', { ...analysis('string', 'int', 'string'), code: { firstRowIndex: 16, firstValue: '12,5' } }],
		['tags[]', { ...analysis('double'), types: new Map([['double', long]]), thousands: '250.000' }],
	]);
	const analyzeCSVFields = async () => ({ totalRows: 20, aborted: false, fields });
	const { screen } = await openImport(createImporter(csv, { analyzeCSVFields }));
	const lost = screen.getByText('In "tags[]", values such as 0.12345678901234567 have more digits');
	await expect.element(lost).toBeVisible();
	// Decimal128 has room for the digits, so that message goes. The one about the point stays, as
	// the type doesn't change how 250.000 is read.
	await screen.getByTestId('import-preview-field-type-select-menu-tags[]').click();
	await screen.getByRole('option', { name: 'Decimal128' }).click();
	await expect.element(lost).not.toBeInTheDocument();
	const thousands = screen.getByText('In "tags[]", the point in 250.000 is read as a decimal point.');
	await expect.element(thousands).toBeVisible();
	// A field that isn't imported needs no message.
	toggle(screen.getByRole('checkbox', { name: 'tags[] values will be imported' }));
	await expect.element(thousands).not.toBeInTheDocument();
	// Row index 16 is shown as row 17.
	await screen.getByTestId('preview-field-header-size').hover();
	await expect
		.element(screen.getByRole('tooltip'))
		.toHaveTextContent('Row 17 contains the text "12,5". The numbers of this field are imported as texts, too.');
	// The message appears for dates only: 45322 milliseconds are about 45 seconds after the start
	// of 1970, hardly what a column of dates means.
	await screen.getByTestId('import-preview-field-type-select-menu-_id').click();
	await screen.getByRole('option', { name: 'Date' }).click();
	await expect.element(screen.getByText('In "_id", numbers such as 45322 are read as milliseconds')).toBeVisible();
});

test('dates are read as the column tells, and the dialog says where none does', async () => {
	const importFile = vi.fn(async (_: ImportRequest) => done);
	// `_id` has an unclear date, but also one that shows the day to be first, which settles the
	// whole column. `size` has only unclear ones, and `tags[]` no analysis at all.
	const fields = new Map<string, FieldAnalysis>([
		['_id', { ...analysis('date', 'string'), dateOrders: new Set(['unclear', 'dayFirst']) }],
		['size', { ...analysis('string', 'string'), dateOrders: new Set(['unclear']) }],
	]);
	const analyzeCSVFields = async () => ({ totalRows: 2, aborted: false, fields });
	const { screen } = await openImport(createImporter(csv, { analyzeCSVFields, importFile }));
	await expect.element(screen.getByTestId('import-preview')).toBeVisible();
	const notice = screen.getByText('02/01/2027 is read as 1 February 2027');
	// Asked just once, without waiting, so the preview has to be there first. No field is named
	// yet: `_id` is settled, and the others aren't dates so far.
	expect(notice.elements()).toEqual([]);
	for (const path of ['size', 'tags[]']) {
		await screen.getByTestId(`import-preview-field-type-select-menu-${path}`).click();
		// Looks for the option within the header of the field, so that it can't be taken from the
		// menu of another one.
		await screen.getByTestId(`preview-field-header-${path}`).getByRole('option', { name: 'Date' }).click();
	}
	await expect.element(notice).toHaveTextContent('In "size", "tags[]", 02/01/2027');
	await screen.getByTestId('import-button').click();
	// Only the settled column is passed on as having the day first. The unclear ones are read with
	// the month first, as the notice said.
	await expect.poll(() => importFile.mock.calls[0]?.[0].dayFirstFields).toEqual(new Set(['_id']));
});

test('only an analysis of the current file and delimiter counts', async () => {
	// One entry for each analysis that was started, so that the test can settle them late and in
	// the order it wants.
	const calls: ReturnType<typeof defer<CSVAnalysis>>[] = [];
	const analyzeCSVFields = vi.fn((..._: Parameters<Importer['analyzeCSVFields']>) => {
		const call = defer<CSVAnalysis>();
		calls.push(call);
		return call.promise;
	});
	const { screen } = await openImport(createImporter(csv, { analyzeCSVFields }));
	await expect.element(screen.getByText('Detecting field types')).toBeVisible();
	await expect.element(screen.getByTestId('import-button')).toHaveAttribute('aria-disabled', 'true');
	// The third argument holds the callbacks and the signal. 50 of the 200 bytes from
	// `inspectFile` are 25%.
	analyzeCSVFields.mock.calls[0]?.[2].onProgress(50);
	await expect.element(screen.getByText('25%')).toBeVisible();

	await screen.getByTestId('import-delimiter-select').click();
	await screen.getByRole('option', { name: 'Semicolon' }).click();
	await expect.poll(() => calls.length).toBe(2);
	// Another delimiter makes the running analysis useless, so it is aborted and a second one
	// started with the new delimiter.
	expect(analyzeCSVFields.mock.calls[0]?.[2].signal.aborted).toBe(true);
	expect(analyzeCSVFields.mock.calls[1]?.[1]).toEqual({ delimiter: ';' });
	// The outdated analysis answers after all. If its result counted, the second would seem
	// finished, and the skip button used next would be gone.
	calls[0]?.resolve({ totalRows: 1, aborted: true, fields: new Map() });
	await screen.getByTestId('skip-csv-analyze-button').click();
	expect(analyzeCSVFields.mock.calls[1]?.[2].signal.aborted).toBe(true);
	// Skipping only asks the analysis to stop. The button has to wait for its answer, which brings
	// the types found so far.
	await expect.element(screen.getByTestId('import-button')).toHaveAttribute('aria-disabled', 'true');
	// This result is marked as aborted, too, yet it belongs to the current delimiter and is used,
	// even though it knows just one field.
	calls[1]?.resolve({ totalRows: 1, aborted: true, fields: new Map([['_id', analysis('int', 'int')]]) });
	await expect.element(screen.getByTestId('import-preview')).toBeVisible();
	await expect.element(screen.getByTestId('import-button')).not.toHaveAttribute('aria-disabled', 'true');
	await expect.element(screen.getByTestId('import-button')).toHaveFocus();

	await screen.getByTestId('import-delimiter-select').click();
	await screen.getByRole('option', { name: 'Tab' }).click();
	await expect.poll(() => calls.length).toBe(3);
	// A failed analysis shows its message and leaves the button disabled.
	calls[2]?.reject(new Error('no such quote'));
	await expect.element(screen.getByTestId('analyze-error')).toHaveTextContent('no such quote');
	await expect.element(screen.getByTestId('import-button')).toHaveAttribute('aria-disabled', 'true');
});

test('a file of another kind is refused, and a cancelled choice leaves nothing open', async () => {
	const { screen } = await openImport(createImporter());
	await expect.element(screen.getByText('Error: Cannot determine the file type')).toBeVisible();
	await expect.element(screen.getByTestId('import-button')).toHaveAttribute('aria-disabled', 'true');
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByTestId('import-modal')).not.toBeInTheDocument();
	// The second half renders the plugin again, and its queries must not find anything of the
	// first.
	await screen.unmount();

	const cancelled = await openImport(createImporter(json), '');
	await expect.poll(() => cancelled.dialogs.showOpenDialog.mock.calls.length).toBe(1);
	// That the file dialog is shown a second time proves that the cancelled choice doesn't count
	// as an open dialog.
	open(cancelled.globalAppRegistry);
	await expect.poll(() => cancelled.dialogs.showOpenDialog.mock.calls.length).toBe(2);
	expect(cancelled.screen.getByRole('dialog').elements()).toEqual([]);
});

test('a running import tells how far it is, can be stopped, and is the only one', async () => {
	// Kept from the call, so that the test can report progress and watch the signal while the
	// import is held open by `outcome`.
	let options: ImportOptions | undefined;
	const outcome = defer<ImportOutcome>();
	const importFile = vi.fn((_: ImportRequest, given: ImportOptions) => {
		options = given;
		return outcome.promise;
	});
	const { screen, globalAppRegistry, disconnect } = await openImport(
		createImporter(json, { importFile }),
		'C:\\orders.json',
	);
	await screen.getByTestId('import-button').click();
	const toast = screen.getByTestId('toast-import-toast');
	// Title, status and action are joined without blanks. Only the last part of the Windows path
	// is shown.
	await expect.element(toast).toHaveTextContent('Importing orders.json…Starting…stop');
	options?.onStart('/log');
	options?.onProgress({ bytesProcessed: 100, docsWritten: 1, errorCount: 2 });
	await expect.element(toast).toHaveTextContent('1 document written. 2 errors.');

	await expect.element(screen.getByTestId('import-modal')).not.toBeInTheDocument();
	// A second import may be opened for another collection, but the dialog only tells that it
	// can't start while the first is running.
	open(globalAppRegistry, 'shop.customers');
	await expect.element(screen.getByText('Import is disabled as there is an import already in progress.')).toBeVisible();
	await screen.getByRole('button', { name: 'Cancel' }).click();
	const written = vi.fn();
	globalAppRegistry.on('documents-written', written);
	// Losing the connection aborts the import, but its promise is still open, so it counts as
	// running until the outcome arrives.
	disconnect();
	expect(options?.signal.aborted).toBe(true);
	// Progress that arrives after the abort must not bring back the old message. The pattern ends
	// with the ellipsis, so there is no stop action left either.
	options?.onProgress({ bytesProcessed: 150, docsWritten: 2, errorCount: 2 });
	await expect.element(toast).toHaveTextContent(/Stopping…$/);
	// The import is listed as work of its connection while it is stopping, and is gone from the
	// list once it has ended.
	expect(findWork('a')).toEqual(['the import of "orders.json"']);
	// Three messages of 100 characters reach both limits of the summary: 100, a line break and 79
	// make 180, and the third only adds the closing sentence. The line break is compared as a
	// blank, as white space is normalized.
	const firstErrors = ['a', 'b', 'c'].map(message => ({ name: 'Error', message: message.repeat(100) }));
	outcome.resolve({ ...done, docsUnconfirmed: 1000, aborted: true, firstErrors, errorCount: 3 });
	await expect
		.element(toast)
		.toHaveTextContent(`Import aborted with the following errors:${'a'.repeat(100)} ${'b'.repeat(79)}… More errors`);
	// "further" is used because 2 documents are confirmed as written; without any it would be just
	// "1000 documents".
	const unsure = "1000 further documents may have been stored: the server hasn't confirmed it.";
	await expect.element(toast).toHaveTextContent(`2 documents written. ${unsure}`);
	// An aborted import has changed the collection as well, so others have to be told.
	expect(written).toHaveBeenCalledWith({ ns: 'shop.orders' }, { connectionId: 'a' });
	expect(findWork()).toEqual([]);
});

test.each<[what: string, tell: (registry: AppRegistry, connectionId: string) => void]>([
	[
		'shop.orders was renamed to shop.sales.',
		(registry, connectionId) =>
			registry.emit('collection-renamed', { from: 'shop.orders', to: 'shop.sales' }, { connectionId }),
	],
	[
		'shop.orders was dropped.',
		(registry, connectionId) => registry.emit('collection-dropped', 'shop.orders', { connectionId }),
	],
	['shop was dropped.', (registry, connectionId) => registry.emit('database-dropped', 'shop', { connectionId })],
])('an import ends when its collection is gone, and its dialog tells that: %s', async (what, tell) => {
	// Held back so that the signal can be watched before and after each event. Aborting doesn't
	// settle it, which the test has to do itself.
	const outcome = defer<ImportOutcome>();
	const importFile = vi.fn((_: ImportRequest, _options: ImportOptions) => outcome.promise);
	const { screen, globalAppRegistry } = await openImport(createImporter(json, { importFile }));
	await expect.element(screen.getByTestId('import-button')).toBeVisible();
	// The first time, the event comes while the dialog is open: it tells what happened, but the
	// import can still be started.
	tell(globalAppRegistry, 'a');
	await expect.element(screen.getByTestId('import-modal')).toHaveTextContent(what);
	await screen.getByTestId('import-button').click();
	await expect.poll(() => importFile.mock.calls.length).toBe(1);
	const [, { signal }] = importFile.mock.calls[0] as [ImportRequest, ImportOptions];
	// Neither the same names on another connection nor a collection whose name merely begins with
	// `shop.orders` may stop the import.
	tell(globalAppRegistry, 'another');
	globalAppRegistry.emit('collection-dropped', 'shop.orders.old', { connectionId: 'a' });
	expect(signal.aborted).toBe(false);
	tell(globalAppRegistry, 'a');
	expect(signal.aborted).toBe(true);
	// The loss stands before the number of documents, and the sentence about the last batch at the
	// end.
	outcome.resolve({ ...done, aborted: true });
	await expect
		.element(screen.getByTestId('toast-import-toast'))
		.toHaveTextContent(`Import aborted.${what} 2 documents written. The last batch may have made the collection anew.`);
});

test('a failure stays on the screen, with what the server says of the document and what was written before', async () => {
	const writeErrors = [{ errInfo: { reason: 'no name' } }];
	const error = Object.assign(new Error('Document failed validation'), { writeErrors });
	// The error is part of a result that is returned, not thrown, so the counts are known.
	// `aborted` is false here, and the toast must still tell of the 2 documents written.
	const importFile = async () => ({ ...done, error });
	const { screen, globalAppRegistry } = await openImport(createImporter(json, { importFile }));
	const written = vi.fn();
	globalAppRegistry.on('documents-written', written);
	await screen.getByTestId('import-button').click();
	const toast = screen.getByTestId('toast-import-toast');
	await expect.element(toast).toHaveTextContent('Failed to import with the following error:Document failed validation');
	await expect.element(toast).toHaveTextContent('2 documents written.');
	expect(written).toHaveBeenCalledWith({ ns: 'shop.orders' }, { connectionId: 'a' });
	await expect.element(screen.getByTestId('import-modal')).not.toBeInTheDocument();
	// Opens the details from `errInfo` of the first write error in a dialog, which also takes the
	// toast away.
	await screen.getByTestId('import-error-details-button').click();
	await expect.element(screen.getByTestId('error-details-json')).toHaveTextContent('no name');
	await screen.getByRole('button', { name: 'Close', exact: true }).click();
});

// With 0, nothing was ever reported, so the text has no count. With 3000, the count comes from the
// last progress, and the uncertain rest is called "Further". The sentences are elements of their
// own, hence no blank between them.
test.each([
	[0, 'Documents may have been stored.'],
	[3000, '3000 documents written.Further documents may have been stored.'],
])('when the window’s host ends during an import, the user reads how far it came: %s', async (docsWritten, text) => {
	// The call is rejected, so no outcome exists, and progress is the only source for what was
	// written.
	const importFile: Importer['importFile'] = async (_, { onProgress }) => {
		if (docsWritten) onProgress({ bytesProcessed: 100, docsWritten, errorCount: 0 });
		throw new LostCallError('It has ended');
	};
	const { screen, globalAppRegistry } = await openImport(createImporter(json, { importFile }));
	const written = vi.fn();
	globalAppRegistry.on('documents-written', written);
	await screen.getByTestId('import-button').click();
	await expect.element(screen.getByTestId('toast-import-toast')).toHaveTextContent(`It has ended ${text}`);
	// Sent even when no document was reported, as some may have been stored nevertheless.
	expect(written).toHaveBeenCalledWith({ ns: 'shop.orders' }, { connectionId: 'a' });
});

test('an import whose dialog was open when the user chose read-only mode writes nothing', async () => {
	const importFile = vi.fn(async () => done);
	const preferences = new ReadOnlyPreferenceAccess();
	// Calls renderDialogs directly, since openImport has no way to pass preferences.
	const services = { importer: createImporter(json, { importFile }), preferences };
	const { screen, globalAppRegistry } = await renderDialogs(ImportPlugin, services, { path: '/orders' });
	open(globalAppRegistry);
	const button = screen.getByTestId('import-button');
	await expect.element(button).toBeEnabled();
	// Changes the preference only after the dialog has enabled its button, so the check has to
	// happen on the click. The inner call runs the real method, because the return value is set
	// only after it.
	vi.spyOn(preferences, 'getPreferences').mockReturnValue({ ...preferences.getPreferences(), readOnly: true });
	await button.click();
	await expect.element(screen.getByTestId('toast-import-toast')).toHaveTextContent(readOnlyMessage);
	expect(importFile).not.toHaveBeenCalled();
});

test('the dialog is accessible in the dark, too', async () => {
	const { screen } = await openImport(createImporter(csv), '/orders.csv', true);
	// Waits for the analysis to end, so that the check covers the finished preview and not the
	// progress before it.
	await expect.element(screen.getByTestId('import-preview')).toBeVisible();
	await expectAccessible('a CSV file in the dark');
});

test('of many fields, further ones are drawn when the user gets near them', async () => {
	const headers = Array.from({ length: 100 }, (_, index) => `field${index}`);
	// Each cell holds the name of its column, and none of these fields occurs in the default
	// analysis.
	const listCSVFields = async () => ({ headers, rows: [headers] });
	const { screen } = await openImport(createImporter(csv, { listCSVFields }));
	const header = (index: number) => screen.getByTestId(`preview-field-header-field${index}`);
	await expect.element(header(29)).toBeInTheDocument();
	// The first 30 fields, 0 to 29, are drawn at once. Waiting for the last of them makes sure
	// that this check isn't made before anything is drawn.
	expect(header(30).elements()).toEqual([]);
	// Scrolling to the last drawn field brings at least the next 30, up to 59.
	header(29).element().scrollIntoView();
	await expect.element(header(59)).toBeInTheDocument();
});
