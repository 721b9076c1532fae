/*
 * Checks the file controls in a browser, from the dialogs of the runtime up to the paths that
 * reach `onChange`. The first tests call the backend over `fakeDialogs` directly; most later ones
 * go through `renderPicker`, which puts such a backend in a provider and keeps the paths as an
 * owner would. The dialogs answer through promises, so the results are awaited with `vi.waitFor`
 * or `expect.element`.
 */
import { StrictMode, useState } from 'react';
import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createDesktopFileInputBackend, FileInputBackendProvider } from './file-input-backend';
import { FilePickerDialog, type FilePickerDialogProps } from './file-picker-dialog';
import { FileSelector } from './file-selector';

/** The runtime's dialogs, which answer with the given paths. */
const fakeDialogs = (filePaths: string[] = []) => ({
	showOpenDialog: vi.fn(async () => ({ canceled: filePaths.length === 0, filePaths })),
	showSaveDialog: vi.fn(async () => ({ canceled: filePaths.length === 0, filePath: filePaths[0] })),
	getPathForFile: vi.fn(async (file: File) => `/home/${file.name}`),
});

describe('the backend over the runtime', () => {
	const pem = { name: 'Certificates', extensions: ['pem'] };
	test.each([
		[{ accept: '.JSON' }, ['openFile'], [{ name: '.json file', extensions: ['json'] }]],
		[
			{ accept: '.pem, .crt, image/*', filters: [pem] },
			['openFile'],
			[pem, { name: '.crt file', extensions: ['crt'] }],
		],
		[{ multi: true, properties: ['openDirectory' as const] }, ['openDirectory', 'multiSelections'], []],
		[{ properties: ['openFile' as const, 'multiSelections' as const] }, ['openFile'], []],
	])('%j asks for the right files', async (options, properties, filters) => {
		const dialogs = fakeDialogs();
		// Nothing is awaited before the check: the backend runs up to the call of the dialog at
		// once and waits only for its answer.
		createDesktopFileInputBackend(dialogs)().openFileChooser({ ...options, mode: 'open', title: 'Choose' });
		expect(dialogs.showOpenDialog).toHaveBeenCalledWith(
			expect.objectContaining({ title: 'Choose', properties, filters }),
		);
	});

	test('listeners are told the paths, none after a cancel, nothing after a failure', async () => {
		const dialogs = fakeDialogs(['/home/a.json']);
		const backend = createDesktopFileInputBackend(dialogs)();
		const told: unknown[] = [];
		const stop = backend.onFilesChosen(paths => told.push(['first', paths]));
		backend.onFilesChosen(paths => told.push(['second', paths]));
		backend.openFileChooser({ mode: 'save' });
		await vi.waitFor(() =>
			expect(told).toEqual([
				['first', ['/home/a.json']],
				['second', ['/home/a.json']],
			]),
		);
		// From here on only the second listener may hear anything.
		stop();
		// Each answer set with `Once` is used up by the next call. The failure goes to the first
		// chooser below, the cancel to the second, so the order of these four lines matters.
		dialogs.showSaveDialog.mockRejectedValueOnce(new Error('No window'));
		backend.openFileChooser({ mode: 'save' });
		dialogs.showSaveDialog.mockResolvedValueOnce({ canceled: true, filePath: '' });
		backend.openFileChooser({ mode: 'save' });
		// The first two entries come from the choice above. One more in all means that the failure
		// told nobody and the cancel told an empty list.
		await vi.waitFor(() => expect(told.slice(2)).toEqual([['second', []]]));
	});
});

async function renderPicker(dialogs?: ReturnType<typeof fakeDialogs>, props: Partial<FilePickerDialogProps> = {}) {
	const onChange = vi.fn();
	// Without dialogs there is no provider either, and the picker falls back to its own file
	// input.
	const backend = dialogs && createDesktopFileInputBackend(dialogs);
	function Picker() {
		const [values, setValues] = useState(props.values);
		// A new function with each render, so the picker has to exchange its listener each time
		// without losing or doubling a call.
		const change = (paths: string[]) => {
			onChange(paths);
			setValues(paths);
		};
		// `values` and `onChange` stand after the spread props, so the state here wins, while a
		// test may still replace the id, the label and the mode.
		return <FilePickerDialog id="ca" label="Authority" mode="open" {...props} values={values} onChange={change} />;
	}
	const screen = await render(
		<StrictMode>
			{backend ? <FileInputBackendProvider createFileInputBackend={backend} children={<Picker />} /> : <Picker />}
		</StrictMode>,
	);
	return { screen, onChange, button: screen.getByTestId('file-input-button') };
}

test('the button and the label open the dialog, the button shows the names of the files', async () => {
	const dialogs = fakeDialogs(['/home/a.pem', 'C:\\keys\\b.pem']);
	const { screen, button, onChange } = await renderPicker(dialogs, { multi: true, showFileOnNewLine: true });
	await expect.element(button).toHaveTextContent('Select files…');
	await button.click();
	await expect.element(button).toHaveTextContent('a.pem, b.pem');
	await screen.getByText('Authority').click();
	// One call for the button and one for the label. A listener left over from strict mode's
	// second run of the effects would make it more.
	await vi.waitFor(() => expect(onChange).toHaveBeenCalledTimes(2));
	await screen.getByRole('button', { name: 'Remove file' }).first().click();
	// The first button takes away the first path only; the rest is reported as a whole list.
	expect(onChange).toHaveBeenLastCalledWith(['C:\\keys\\b.pem']);
});

test('a disabled control opens nothing', async () => {
	const dialogs = fakeDialogs();
	const { screen, button } = await renderPicker(dialogs, { disabled: true });
	// `force` skips the wait for an enabled element, which would never end here.
	await button.click({ force: true });
	await screen.getByText('Authority').click({ force: true });
	expect(dialogs.showOpenDialog).not.toHaveBeenCalled();
});

test('it opens by itself once, and a cancel reports no files', async () => {
	const dialogs = fakeDialogs();
	const { onChange } = await renderPicker(dialogs, { autoOpen: true });
	// One call, with an empty list as its only argument.
	await vi.waitFor(() => expect(onChange.mock.calls).toEqual([[[]]]));
	expect(dialogs.showOpenDialog).toHaveBeenCalledOnce();
});

test('without a backend the files of the page have no paths', async () => {
	const file = new File(['x'], 'a.pem');
	const { screen, onChange } = await renderPicker();
	await userEvent.upload(screen.getByTestId('file-input'), file);
	// The page can't tell the path of a file, so each file counts as an empty text instead of
	// being left out.
	await vi.waitFor(() => expect(onChange).toHaveBeenCalledWith(['']));
	// The first picker is still on the page, so this one needs a test id of its own.
	const withBackend = await renderPicker(fakeDialogs(), { dataTestId: 'second' });
	await userEvent.upload(withBackend.screen.getByTestId('second'), file);
	await vi.waitFor(() => expect(withBackend.onChange).toHaveBeenCalledWith(['/home/a.pem']));
});

test('a file selector gives the files themselves, the same one twice too', async () => {
	const names: string[] = [];
	await render(
		<FileSelector
			data-testid="diagram"
			onSelect={files => names.push(...files.map(file => file.name))}
			trigger={props => <button type="button" {...props} />}
		/>,
	);
	const file = new File(['{}'], 'shop.vdm');
	await userEvent.upload(page.getByTestId('diagram'), file);
	await userEvent.upload(page.getByTestId('diagram'), file);
	// The second upload of the same file counts because the selector empties its input after each
	// choice.
	expect(names).toEqual(['shop.vdm', 'shop.vdm']);
});
