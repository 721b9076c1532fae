import type { FindQuery } from '@gannet/collection-tab-contracts';
import type { AppRegistry } from '@gannet/gannet-app-registry';
import { findWork } from '@gannet/gannet-components/page';
import { expectAccessible } from '@gannet/gannet-components/test';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { isCancelError } from '@gannet/gannet-utils';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Exporter, ExportOptions, ExportRequest, ExportResult } from '../../exporter';
import { defer, renderDialogs } from '../test-dialogs';
import { ExportPlugin } from '.';

type OpenRequest = Parameters<typeof openExport>[1];

/**
 * The namespace holds both kinds of quotes, so that the escaping in the code preview and the
 * cleaning of the file name are tested along the way.
 */
function openExport(
	registry: AppRegistry,
	request: { query?: FindQuery; exportFullCollection?: boolean; aggregation?: object },
) {
	registry.emit('open-export', { namespace: 'shop.o"r\'ders', origin: 'test', ...request } as never, {
		connectionId: 'a',
	});
}

/** An export that the test ends, with what it was asked for. */
function createExporter(paths: string[][] = []) {
	// Stays pending until a test resolves or rejects it, which is how an export is held "in
	// progress".
	const result = defer<ExportResult>();
	// The unused parameters are declared so that mock.calls has typed entries.
	const exportDocuments = vi.fn((_request: ExportRequest, _options: ExportOptions) => result.promise);
	const exporter: Exporter = { gatherFields: async () => paths, exportDocuments };
	return { exporter, exportDocuments, result };
}

async function open(request: OpenRequest, { exporter }: { exporter: Exporter }, darkMode = false) {
	// A limit far below the 60,000 ms of the requests, so that it shows which of the two was used.
	const preferences = new ReadOnlyPreferenceAccess({ maxTimeMS: 500 });
	// The path is the answer of the save dialog, which therefore needs no click.
	const window = await renderDialogs(ExportPlugin, { exporter, preferences }, { path: '/home/ann/a.json', darkMode });
	openExport(window.globalAppRegistry, request);
	const code = window.screen.getByTestId('export-collection-code-preview-wrapper');
	const next = () => window.screen.getByTestId('export-next-step-button').click();
	return { ...window, code, next };
}

/**
 * Its maxTimeMS should turn up neither in the code preview nor in the request; everything else
 * should.
 */
const query: FindQuery = { filter: { a: 1 }, hint: { a: 1 }, sort: [['a', -1]], limit: 5, maxTimeMS: 60_000 };

test('the result of a query is narrowed to some fields and written', async () => {
	const { exporter, exportDocuments, result } = createExporter([['_id'], ['size'], ['size', 'width'], ['tags']]);
	const { screen, code, next, dialogs, globalAppRegistry, disconnect } = await open({ query }, { exporter });
	// The single quote is escaped with a backslash and the double quote left alone, as the name
	// stands in single quotes.
	await expect
		.element(code)
		.toHaveTextContent(`db.getCollection('o"r\\'ders') .find({ a: 1 }) .hint({ a: 1 }) .sort([['a', -1]]) .limit(5);`);
	await expectAccessible('a query');
	await screen.getByText('Select fields in table').click();
	await next();
	const field = (name: string) => screen.getByRole('checkbox', { name: `Include ${name} in exported collection` });
	await expect.element(field('size')).toBeInTheDocument();
	const nextButton = screen.getByTestId('export-next-step-button');
	// No field is ticked at first, so there is nothing to go on with.
	await expect.element(nextButton).toHaveAttribute('aria-disabled', 'true');
	// Clicks the name and not the checkbox, which works because the label covers the row. Without
	// exact, "size.width" would match as well.
	await screen.getByText('size', { exact: true }).click();
	await expect.element(nextButton).not.toHaveAttribute('aria-disabled', 'true');
	// size is now ticked and includes all that is inside it, so the row of its part disappears.
	await expect.element(field('size.width')).not.toBeInTheDocument();
	await screen.getByTestId('export-add-new-field-button').click();
	// No click into the input is needed: the button before has moved the focus there.
	await userEvent.keyboard('a.b{Enter}');
	await expect.element(screen.getByRole('checkbox', { name: 'Exclude a.b in exported collection' })).toBeChecked();
	await expectAccessible('its fields');
	await next();
	// _id was offered but not ticked, so it is excluded outright; otherwise a projection would
	// return it by default.
	await expect.element(code).toHaveTextContent(/{ size: 1, a: { b: 1 }, _id: 0 }/);

	await screen.getByTestId('export-button').click();
	// The path comes back asynchronously, so the call can't be expected right after the click.
	await expect.poll(() => exportDocuments.mock.calls.length).toBe(1);
	expect(dialogs.showSaveDialog).toHaveBeenCalledWith(expect.objectContaining({ defaultPath: "shop.o_r'ders.json" }));
	const [request, { onStart, onProgress, signal }] = exportDocuments.mock.calls[0] as [ExportRequest, ExportOptions];
	expect(request.query.maxTimeMS).toBeUndefined();
	expect(request).toMatchObject({
		dataServiceId: 7,
		ns: `shop.o"r'ders`,
		filePath: '/home/ann/a.json',
		query: {
			filter: { a: 1 },
			hint: { a: 1 },
			sort: [['a', -1]],
			limit: 5,
			projection: { size: 1, a: { b: 1 }, _id: 0 },
		},
		format: { fileType: 'json', jsonFormatVariant: 'default' },
	});
	// The modal must wait for onStart, since an error before it is shown in the modal itself.
	await expect.element(screen.getByTestId('export-modal')).toBeVisible();
	onStart();
	await expect.element(screen.getByTestId('export-modal')).not.toBeInTheDocument();
	// A running export is registered as work under its file's name, and findWork lists it.
	expect(findWork()).toEqual(['the export to "a.json"']);
	const toast = screen.getByTestId('toast-export-toast');
	onProgress(1, 'WRITE');
	await expect.element(toast).toHaveTextContent(`Exporting "shop.o"r'ders" to a.json…1 document written.`);

	// The first export is still pending, so this request must bring up the notice and not a new
	// dialog.
	openExport(globalAppRegistry, {});
	await expect.element(screen.getByText('Export is disabled as there is an export already in progress.')).toBeVisible();
	await screen.getByRole('button', { name: 'Cancel' }).click();
	// Closing the connection aborts the signal. The reason has to be read after that, and its
	// message is what the toast then shows.
	disconnect();
	result.reject(signal.reason);
	await expect.element(toast).toHaveTextContent('Failed to export with the following error:The connection was closed.');
});

test('of many fields, further ones are shown when the user wants them', async () => {
	// 150 fields make two portions: 100 at first, then the remaining 50.
	const paths = Array.from({ length: 150 }, (_, index) => [`field${index}`]);
	const { screen, next } = await open({ query }, createExporter(paths));
	await screen.getByText('Select fields in table').click();
	await next();
	const more = screen.getByTestId('show-more-fields-export-button');
	await more.click();
	// Counted from field0, field100 is the 101st and thus the first of the new rows. With all 150
	// shown, the button has gone.
	await expect.element(screen.getByRole('checkbox', { name: 'Include field100 in' })).toHaveFocus();
	await expect.element(more).not.toBeInTheDocument();
});

test('nothing is exported where that is switched off', async () => {
	const preferences = new ReadOnlyPreferenceAccess({ enableImportExport: false });
	const { exporter } = createExporter();
	const { screen, globalAppRegistry } = await renderDialogs(ExportPlugin, { exporter, preferences });
	openExport(globalAppRegistry, { query });
	// Gives the event a turn of the event loop to take effect; without the wait the check would
	// pass even if a dialog were about to open.
	await new Promise(resolve => setTimeout(resolve));
	expect(screen.getByRole('dialog').elements()).toEqual([]);
});

test("a file that can't be written is told in the dialog", async () => {
	const { exporter, result } = createExporter();
	const { screen } = await open({ exportFullCollection: true }, { exporter });
	// A whole collection starts at the last step, with none before it to go back to.
	await expect.element(screen.getByTestId('export-close-export-button')).toHaveTextContent('Cancel');
	expect(screen.getByTestId('export-collection-code-preview-wrapper').elements()).toEqual([]);
	await screen.getByTestId('export-button').click();
	// Rejected without a call of onStart, which is what puts the message in the dialog and not in
	// a toast.
	result.reject(new Error('EACCES'));
	await expect.element(screen.getByText('Error creating output file: EACCES')).toBeVisible();
});

test('a pipeline is exported as it is, with the time limit of the preferences', async () => {
	const { exporter, exportDocuments, result } = createExporter();
	// The preview is to show the pipeline's own 60,000 ms, while the request must carry the 500 ms
	// of the preferences.
	const aggregation = { stages: [{ $match: {} }], options: { maxTimeMS: 60_000, collation: undefined } };
	const { screen, code } = await open({ aggregation }, { exporter });
	await expect.element(screen.getByText(/^Aggregation on shop/)).toBeVisible();
	await expect.element(code).toHaveTextContent(/aggregate\( \[{ \$match: {} }\], { maxTimeMS: 60000 }\);/);
	await screen.getByText('CSV').click();
	await expect.element(screen.getByText(/may lose type information/)).toBeVisible();
	await screen.getByTestId('export-button').click();
	await expect
		.poll(() => exportDocuments.mock.calls[0]?.[0])
		.toMatchObject({
			aggregation: { ...aggregation, options: { maxTimeMS: 500 } },
			format: { fileType: 'csv' },
		});
	const [, { onStart, signal }] = exportDocuments.mock.calls[0] as [ExportRequest, ExportOptions];
	onStart();
	const toast = screen.getByTestId('toast-export-toast');
	await toast.getByRole('button', { name: 'stop' }).click();
	// The stop action aborts with a cancel error, which is how a user's wish differs from a closed
	// connection.
	expect(isCancelError(signal.reason)).toBe(true);
	// An aborted export resolves and doesn't reject, so the 3 documents already written are still
	// reported and their file can be shown.
	result.resolve({ docsWritten: 3, aborted: true });
	await expect.element(toast).toHaveTextContent('Export aborted.3 documents written.show file');
});

test('a projection says itself which fields are exported; all formats are accessible in the dark', async () => {
	// The projection leads straight to the format step, so no click on Next is needed here.
	const { screen } = await open({ query: { ...query, projection: { a: 1 } } }, createExporter(), true);
	await expect.element(screen.getByTestId('export-projection-banner')).toBeVisible();
	// The variants are inside a closed accordion until then.
	await screen.getByRole('button', { name: 'Advanced JSON Format' }).click();
	await screen.getByText('Relaxed Extended JSON').click();
	await expect.element(screen.getByText(/will lose precision/)).toBeVisible();
	await expectAccessible('the formats, in the dark');
});
