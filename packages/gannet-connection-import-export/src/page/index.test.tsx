/*
 * Drives the import and export dialogs in a browser page, with fakes for the storage, the host and
 * the file dialogs, and checks both what the user sees and what reaches the fakes. `show` renders
 * the component under its providers and hands back the screen with the mocks. A test then opens a
 * dialog by an event on the global registry, picks the file, fills in the form and submits it.
 * File contents travel through the host's `invoke`; turning them into connections and back is left
 * to the storage.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import type { ConnectionStorage } from '@gannet/connection-storage';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import type { Connection } from '@gannet/ferrule-ipc';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { AppRegistryProvider, HostProvider } from '@gannet/gannet-app-registry/page';
import {
	createDesktopFileInputBackend,
	FileInputBackendProvider,
	GannetComponentsProvider,
} from '@gannet/gannet-components/page';
import { expectAccessible } from '@gannet/gannet-components/test';
import { GannetConnections } from '@gannet/gannet-connections/page';
import { type AllPreferences, ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ConnectionImportExport } from '.';

/**
 * The id doubles as the host, so a connection without a name is listed by host and port:
 * `createInfo('d')` appears as `d:27017`. With no name the spread adds nothing, and the connection
 * is no favorite.
 */
const createInfo = (id: string, name?: string): ConnectionInfo => ({
	id,
	connectionOptions: { connectionString: `veltodb://${id}:27017/` },
	...(name && { favorite: { name }, savedConnectionType: 'favorite' }),
});

/** A window with two saved connections, and a disk on which every file dialog finds this path. */
async function show(path: string, preferences: Partial<AllPreferences> = {}) {
	// `a` is listed as `Prod` and `b` as `b:27017`. An imported file that holds the id `a` again
	// collides with the first.
	const infos = [createInfo('a', 'Prod'), createInfo('b')];
	// Has no answer of its own. A test that imports must set one before it picks the file, or the
	// dialog gets undefined instead of a list.
	const deserialize = vi.fn<ConnectionStorage['deserializeConnections']>();
	const importConnections = vi.fn<ConnectionStorage['importConnections']>(async () => {});
	// The empty `withoutSecrets` makes the export a whole success; a test that wants the warning
	// replaces this answer once.
	const exportConnections = vi.fn<ConnectionStorage['exportConnections']>(async () => ({
		content: 'exported',
		withoutSecrets: [],
	}));
	// The cast keeps the type check from asking for the other methods, so a component that starts
	// to call one of them fails only when the tests run.
	const storage = {
		loadAll: async () => infos,
		findUnreadable: async () => ({ count: 0, folder: '' }),
		deserializeConnections: deserialize,
		importConnections,
		exportConnections,
	} as unknown as ConnectionStorage;
	// The second argument is an array that begins with the method's name. `read` gives the text
	// that must later arrive in `importConnections` as `content`; other methods, such as
	// `writePrivate`, resolve to undefined.
	const invoke = vi.fn(async (_service: string, [method]: unknown[]) => (method === 'read' ? 'contents' : undefined));
	// Both dialogs answer at once with the given path, so one click on the file button is a
	// complete choice.
	const createFileInputBackend = createDesktopFileInputBackend({
		showOpenDialog: async () => ({ canceled: false, filePaths: [path] }),
		showSaveDialog: async () => ({ canceled: false, filePath: path }),
		getPathForFile: async () => '',
	});
	await page.viewport(1025, 640);
	const screen = await render(
		<PreferencesProvider value={new ReadOnlyPreferenceAccess(preferences)}>
			<GannetComponentsProvider>
				<HostProvider value={{ invoke } as unknown as Connection}>
					<ConnectionStorageProvider value={storage}>
						<FileInputBackendProvider createFileInputBackend={createFileInputBackend}>
							<AppRegistryProvider>
								<GannetConnections appName="Gannet" connectFn={async () => Promise.reject(new Error())}>
									<ConnectionImportExport />
								</GannetConnections>
							</AppRegistryProvider>
						</FileInputBackendProvider>
					</ConnectionStorageProvider>
				</HostProvider>
			</GannetComponentsProvider>
		</PreferencesProvider>,
	);
	return { screen, invoke, deserialize, importConnections, exportConnections };
}

/** The kit's colour for descriptions of disabled fields is as faint as the fields. */
const faint = '[data-testid="pal-form_field-description"]';

test('a file is looked through before its connections are imported', async () => {
	const { screen, deserialize, importConnections } = await show('/file.json');
	// Without a passphrase the error also carries `passphraseRequired`, which the dialog turns
	// into a request for one. For a wrong passphrase `Object.assign` gets `false` and adds
	// nothing, so the message itself is shown.
	deserialize.mockImplementation(async ({ options }) => {
		if (options?.passphrase === 'right') return [createInfo('a', 'Prod'), createInfo('c', 'Test'), createInfo('d')];
		throw Object.assign(new Error('wrong passphrase'), !options?.passphrase && { passphraseRequired: true });
	});
	// The second event must be ignored, because a dialog is already open. The button looked up
	// next is therefore the one for the import.
	globalAppRegistry.emit('open-import-connections', { context: 'menuBar' });
	globalAppRegistry.emit('open-export-connections', { context: 'menuBar' });
	const button = screen.getByRole('button', { name: 'Import' });
	await expect.element(button).toBeDisabled();
	await screen.getByTestId('file-input-button').click();
	await expect.element(screen.getByText('Passphrase required')).toBeVisible();
	const passphrase = screen.getByLabelText('Decryption Password');
	await expect.element(passphrase).toHaveFocus();
	await passphrase.fill('wrong');
	await expect.element(screen.getByText('wrong passphrase')).toBeVisible();
	await expect.element(button).toBeDisabled();
	await passphrase.fill('right');
	const names = () =>
		screen
			.getByRole('checkbox')
			.elements()
			.map(box => [box.ariaLabel, (box as HTMLInputElement).checked]);
	// `Prod` has the id of a saved connection and starts unchecked, so nothing is overwritten
	// unless the user asks for it. The two new ones start checked.
	await expect.poll(names).toEqual([
		['Select all', false],
		['Prod', false],
		['Test', true],
		['d:27017', true],
	]);
	await expect.element(passphrase).toBeDisabled();
	const warning = screen.getByText(/will be overwritten/);
	expect(warning.elements()).toEqual([]);
	await screen.getByText('Prod').click();
	await expect.element(warning).toBeVisible();
	// Takes `d` out of the choice; it is put back after the failure below.
	await screen.getByText('d:27017').click();
	await expectAccessible('import', faint);

	// A failed import leaves the dialog open with its error, and the button stays disabled until
	// the form changes. Checking `d` again is that change.
	importConnections.mockRejectedValueOnce(new Error('disk full'));
	await button.click();
	await expect.element(screen.getByText('Error: disk full')).toBeVisible();
	await expect.element(button).toBeDisabled();
	await screen.getByText('d:27017').click();
	await button.click();
	await expect.element(screen.getByText('Import successful')).toBeVisible();
	// `useTransfer` closes the dialog before it opens the toast, so this needs no further wait.
	expect(screen.getByRole('dialog').elements()).toEqual([]);
	expect(importConnections.mock.lastCall?.[0]).toMatchObject({
		content: 'contents',
		options: {
			passphrase: 'right',
			filterConnectionIds: ['a', 'c', 'd'],
			trackingProps: { context: 'menuBar', connection_ids: ['a', 'c', 'd'] },
		},
	});
});

test('what was read before is dropped for another passphrase, and when a file is chosen again', async () => {
	const { screen, deserialize } = await show('/file.json');
	let answer = (_infos: ConnectionInfo[]) => {};
	// The first read hangs until the test calls `answer`; later ones find an empty list.
	deserialize.mockImplementationOnce(() => new Promise(resolve => (answer = resolve)));
	deserialize.mockResolvedValue([]);
	globalAppRegistry.emit('open-import-connections', {});
	await screen.getByTestId('file-input-button').click();
	await vi.waitFor(() => expect(deserialize).toHaveBeenCalled());
	await expect.element(screen.getByText('Reading the file…')).toBeVisible();
	// The new passphrase aborts the pending read and starts another, whose empty list is shown as
	// an error.
	await screen.getByLabelText('Decryption Password').fill('x');
	await expect.element(screen.getByText('Error: File does not contain any connections')).toBeVisible();
	expect(deserialize.mock.calls[0]?.[0].signal?.aborted).toBe(true);
	answer([createInfo('c', 'Test')]);
	// Gives the late answer a turn to reach the page. Without it the next check could pass before
	// the stale list had a chance to appear.
	await new Promise(resolve => setTimeout(resolve));
	expect(screen.getByText('Test').elements()).toEqual([]);

	// The same file, which somebody has mended.
	deserialize.mockResolvedValue([createInfo('d', 'Mended')]);
	// The path is the same as before, so the dialog must read on each choice and not just when the
	// path changes.
	await screen.getByTestId('file-input-button').click();
	await expect.element(screen.getByText('Mended')).toBeVisible();
});

test('the chosen connections are exported, with the secrets only for whoever may see them', async () => {
	const { screen, invoke, exportConnections } = await show('/file.json');
	globalAppRegistry.emit('open-export-connections', { context: 'connectionsList' });
	const button = screen.getByRole('button', { name: 'Export' });
	await screen.getByTestId('file-input-button').click();
	// The connections start out checked, so this one click empties the choice and disables the
	// button.
	(screen.getByRole('checkbox', { name: 'Select all' }).element() as HTMLInputElement).click();
	await expect.element(button).toBeDisabled();
	await screen.getByText('b:27017').click();
	await screen.getByLabelText('Encryption Password').fill('secret');
	await expectAccessible('export', faint);
	// A name in `withoutSecrets` turns the plain success into a warning that lists it.
	exportConnections.mockResolvedValueOnce({ content: 'exported', withoutSecrets: ['b:27017'] });
	await button.click();
	await expect.element(screen.getByText('Export successful')).toBeVisible();
	await expect.element(screen.getByText(/lacks the passwords of b:27017/)).toBeVisible();
	expect(exportConnections.mock.lastCall?.[0]).toMatchObject({
		options: {
			passphrase: 'secret',
			filterConnectionIds: ['b'],
			trackingProps: { context: 'connectionsList' },
			removeSecrets: false,
		},
	});
	// The host writes the file last, with the path from the save dialog and the content that the
	// storage gave.
	expect(invoke.mock.lastCall).toEqual(['ChosenFiles', ['writePrivate', '/file.json', 'exported']]);
});

test('protected connection strings are exported without their secrets', async () => {
	// The preference takes the decision from the user: both fields are locked, so the export must
	// go out with an empty passphrase and `removeSecrets` set.
	const { screen, exportConnections } = await show('/file.json', { protectConnectionStrings: true });
	globalAppRegistry.emit('open-export-connections', {});
	await expect.element(screen.getByTestId('connection-export-remove-secrets')).toBeDisabled();
	await expect.element(screen.getByLabelText('Encryption Password')).toBeDisabled();
	await screen.getByTestId('file-input-button').click();
	await screen.getByRole('button', { name: 'Export' }).click();
	await vi.waitFor(() => expect(exportConnections).toHaveBeenCalled());
	expect(exportConnections.mock.lastCall?.[0].options).toMatchObject({ passphrase: '', removeSecrets: true });
});
