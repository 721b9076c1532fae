/*
 * Runs the whole connection dialog in a browser and checks its tabs from the outside. Each test
 * opens a tab through `show`, edits fields as a user would and then reads what Save hands over. A
 * table covers simple edits together with the way back; the tests after it follow longer paths
 * through proxy and SSH, OIDC, encryption keys, URI options, locked tabs and accessibility. The
 * file dialog is replaced by one that answers with `chosenPath`.
 */
import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';
import {
	createDesktopFileInputBackend,
	FileInputBackendProvider,
	GannetComponentsProvider,
} from '@gannet/gannet-components/page';
import { expectAccessible } from '@gannet/gannet-components/test';
import { setCodemirrorEditorValue } from '@gannet/gannet-editor/page';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ConnectionFormModal } from '../connection-form-modal';
import type { ConnectionFormSettings } from '../connection-form-settings';

// The layout of the form depends on the size of the window, so each test starts with the same one.
beforeEach(() => page.viewport(1200, 1000));

/** The path that the next file dialog gives. */
let chosenPath = '';
/**
 * The path is read when the dialog opens, so a test has to set it before its click. An empty path
 * counts as a canceled dialog.
 */
const showOpenDialog = async () => ({ canceled: !chosenPath, filePaths: chosenPath ? [chosenPath] : [] });
const createFileInputBackend = createDesktopFileInputBackend({
	showOpenDialog,
	// Nothing is saved to a file here. This and the next function merely complete the backend, and
	// the cast covers what the stubs leave out.
	showSaveDialog: async () => ({ canceled: true }),
	getPathForFile: async () => '',
} as unknown as Parameters<typeof createDesktopFileInputBackend>[0]);

/**
 * Switches on optional parts of the form, so that the tests can reach their fields. A test that
 * wants them gone gives its own settings to `show`.
 */
const settings = {
	enableOidc: true,
	showKerberosPasswordField: true,
	showOIDCDeviceAuthFlow: true,
	enableDebugUseCsfleSchemaMap: true,
};

/** Opens a tab of the form of a connection. */
async function show(
	options: ConnectionOptions,
	tab: string,
	other: ConnectionFormSettings = settings,
	darkMode = false,
) {
	const onSave = vi.fn<(info: ConnectionInfo) => void>();
	const openSettingsModal = vi.fn();
	const screen = await render(
		<GannetComponentsProvider darkMode={darkMode}>
			<FileInputBackendProvider createFileInputBackend={createFileInputBackend}>
				<ConnectionFormModal
					isOpen
					setOpen={() => {}}
					{...other}
					initialConnectionInfo={{ id: 'a', connectionOptions: options }}
					onSaveClicked={onSave}
					onConnectClicked={() => {}}
					openSettingsModal={openSettingsModal}
				/>
			</FileInputBackendProvider>
		</GannetComponentsProvider>,
	);
	// The tabs are loaded only when the section is opened, so this click has to come first. The
	// next one waits until its tab is there.
	await screen.getByText('Advanced Connection Options').click();
	await screen.getByRole('tab', { name: tab, exact: true }).click();
	const panel = screen.getByRole('tabpanel');
	return {
		screen,
		panel,
		openSettingsModal,
		/** What Save hands over. */
		async getOptions(): Promise<ConnectionOptions> {
			// Each call clicks Save again and takes the latest call of the mock, so it can be used
			// after every step. The dialog stays open because `isOpen` is fixed and `setOpen` does
			// nothing.
			await screen.getByTestId('save-button').click();
			return onSave.mock.lastCall?.[0].connectionOptions as ConnectionOptions;
		},
	};
}

type Panel = Awaited<ReturnType<typeof show>>['panel'];
type Action = (panel: Panel) => Promise<unknown>;
/**
 * The rows of the table exist before any form is drawn. So these helpers return a function that
 * gets the panel later.
 */
const type =
	(label: string, text: string): Action =>
	panel =>
		panel.getByLabelText(label, { exact: true }).fill(text);
const choose =
	(name: string): Action =>
	panel =>
		panel.getByText(name, { exact: true }).click();
const pick =
	(label: string, path: string): Action =>
	async panel => {
		// Set when the action runs, not when the row is made, or the rows would overwrite each
		// other's path.
		chosenPath = path;
		await panel.getByText(label).click();
	};

/** An edit, what it makes of the connection string, and the edit that takes it back, with what is left then. */
test.each<[tab: string, before: string, edit: Action, after: string, back: Action, left?: string]>([
	['General', 'a:1/', choose('veltodb+srv'), '+srv://a/', choose('veltodb'), 'a:27017/'],
	['General', 'h1:1,h2:2,h3/', choose('veltodb+srv'), '+srv://h1/', choose('veltodb'), 'h1:27017/'],
	['General', 'a/', choose('Direct Connection'), 'a/?directConnection=true', choose('Direct Connection')],
	['General', 'a:1/', p => p.getByLabelText('Add').click(), 'a:1,a:2/', p => p.getByLabelText('Remove').last().click()],
	['Authentication', 'a/', type('Username', 'ä@'), '%C3%A4%40@a/', type('Username', '')],
	['Authentication', 'u@a/', type('Password', 'p:/'), 'u:p%3A%2F@a/', type('Password', '')],
	[
		'Authentication',
		'a/',
		type('Authentication Database', 'db'),
		'a/?authSource=db',
		type('Authentication Database', ''),
	],
	[
		'Authentication',
		'u:p@a/?authSource=x',
		choose('LDAP'),
		'a/?authMechanism=PLAIN&authSource=%24external',
		choose('Username/Password'),
		'a/',
	],
	[
		'Authentication',
		'a/?authMechanism=GSSAPI',
		type('Service Name', 'db'),
		'a/?authMechanism=GSSAPI&authMechanismProperties=SERVICE_NAME:db',
		type('Service Name', ''),
	],
	[
		'Authentication',
		'a/?authMechanism=GSSAPI',
		choose('Forward and reverse'),
		'a/?authMechanism=GSSAPI&authMechanismProperties=CANONICALIZE_HOST_NAME:forwardAndReverse',
		choose('None'),
	],
	[
		'Authentication',
		'u:p@a/?authMechanism=GSSAPI',
		choose('Provide password directly'),
		'u@a/?authMechanism=GSSAPI',
		choose('Provide password directly'),
		'u@a/?authMechanism=GSSAPI',
	],
	[
		'Authentication',
		'a/?authMechanism=VELTODB-AWS',
		type('AWS Session Token', 't'),
		'a/?authMechanism=VELTODB-AWS&authMechanismProperties=AWS_SESSION_TOKEN:t',
		type('AWS Session Token', ''),
	],
	['TLS/SSL', 'a/?ssl=true', choose('Off'), 'a/?tls=false', choose('Default'), 'a/'],
	[
		'TLS/SSL',
		'a/',
		pick('Certificate Authority (.pem)', '/ca.pem'),
		'a/?tls=true&tlsCAFile=/ca.pem',
		p => p.getByRole('button', { name: 'Remove file' }).click(),
		'a/?tls=true',
	],
	['TLS/SSL', 'a/?tls=true', choose('tlsInsecure'), 'a/?tls=true&tlsInsecure=true', choose('tlsInsecure')],
	['Advanced', 'a/', choose('Nearest'), 'a/?readPreference=nearest', choose('Default')],
	['Advanced', 'a/', type('Replica Set Name', 'rs'), 'a/?replicaSet=rs', type('Replica Set Name', '')],
	['Advanced', 'a/', type('Default Authentication Database', 'b'), 'a/b', type('Default Authentication Database', '')],
	[
		'Advanced',
		'a/?appName=x',
		type('appName Value', 'y'),
		'a/?appName=y',
		p => p.getByLabelText('Remove').click(),
		'a/',
	],
])('%s: an edit of %s changes its own part, and back', async (tab, before, edit, after, back, left = before) => {
	const withScheme = (text: string) => (text.startsWith('+') ? `veltodb${text}` : `veltodb://${text}`);
	const { panel, getOptions } = await show({ connectionString: withScheme(before) }, tab);
	await edit(panel);
	// The whole options are compared, so an edit that also sets something beside the connection
	// string fails here.
	expect(await getOptions()).toEqual({ connectionString: withScheme(after) });
	// This works on the result of the first edit. Where it can't restore everything, the row says
	// what is left: 'h1:1,h2:2,h3/' comes back as 'h1:27017/', since the other hosts and the port
	// were dropped on the way.
	await back(panel);
	expect(await getOptions()).toEqual({ connectionString: withScheme(left) });
});

test('one way to the servers excludes the others, and errors stand at their fields and tabs', async () => {
	const { screen, panel, getOptions, openSettingsModal } = await show(
		{ connectionString: 'veltodb://localhost/?proxyHost=p&proxyPort=1' },
		'Proxy/SSH',
	);
	await expect.element(panel.getByLabelText('Proxy Hostname')).toHaveValue('p');
	await panel.getByText('SSH with Password').click();
	await panel.getByLabelText('SSH Port').fill('2222');
	// Choosing SSH has removed both proxy parameters from the string. The first edit of the tunnel
	// fills in an empty host and username, and the port remains the text from the field.
	expect(await getOptions()).toMatchObject({
		connectionString: 'veltodb://localhost/',
		sshTunnel: { host: '', port: '2222', username: '' },
	});
	// The host is still the empty one that came with the port, so connecting has to fail with a
	// message at that field and a count in the title of the tab.
	await screen.getByTestId('connect-button').click();
	await expect.element(panel.getByText('A hostname is required to connect with an SSH tunnel.')).toBeVisible();
	await expect.element(screen.getByRole('tab', { name: 'Proxy/SSH (2 errors)' })).toBeVisible();
	await panel.getByLabelText('SSH Hostname').fill('jump');
	await panel.getByText('SSH with Identity File').click();
	chosenPath = '/key';
	await panel.getByText('SSH Identity File').click();
	// The chosen file arrives some time after the click, so the options are saved repeatedly until
	// it is there. The host must outlast the change to another kind of SSH login.
	await expect
		.poll(async () => (await getOptions()).sshTunnel)
		.toMatchObject({ host: 'jump', identityKeyFile: '/key' });
	await panel.getByText('Application-level Proxy').click();
	await panel.getByRole('button', { name: 'application-level proxy settings' }).click();
	expect(openSettingsModal).toHaveBeenCalledWith('proxy');
	await panel.getByText('None', { exact: true }).click();
	// 'None' stores an explicit false; the key isn't removed.
	expect((await getOptions()).useApplicationLevelProxy).toBe(false);
});

test('the options of OIDC are kept only where they differ from what is usual', async () => {
	const { panel, getOptions } = await show(
		{ connectionString: 'veltodb://a/?authMechanism=VELTODB-OIDC' },
		'Authentication',
	);
	await panel.getByText('OIDC Options').click();
	const names = [
		'Consider Target Endpoint Trusted',
		'Use ID token instead of Access Token',
		'Send a nonce in the Auth Code Request',
		'Use Application-Level Proxy Settings',
		'Enable Device Authentication Flow',
	];
	// Some labels say the opposite of the option behind them. The nonce is sent by default, for
	// example, so the first click on its box switches it off and stores
	// `skipNonceInAuthCodeRequest`.
	for (const name of names) await panel.getByText(name, { exact: true }).click();
	expect((await getOptions()).oidc).toEqual({
		enableUntrustedEndpoints: true,
		passIdTokenAsAccessToken: true,
		skipNonceInAuthCodeRequest: true,
		shareProxyWithConnection: true,
		allowedFlows: ['auth-code', 'device-auth'],
	});
	for (const name of names) await panel.getByText(name, { exact: true }).click();
	// After the second round the switches are back where they began, and their options must be
	// gone instead of being stored as false. The list of flows stays, with its one usual entry.
	expect((await getOptions()).oidc).toEqual({ allowedFlows: ['auth-code'] });
});

test('a key for in-use encryption is made, named and checked', async () => {
	const { screen, panel, getOptions } = await show({ connectionString: 'veltodb://localhost/' }, 'In-Use Encryption');
	await panel.getByRole('button', { name: 'Local KMS' }).click();
	await panel.getByRole('button', { name: 'Generate Random Key' }).click();
	await expect.element(panel.getByText('Copy and save the key in an external location.')).toBeVisible();
	await expect.element(panel.getByTitle('Fully configured')).toBeInTheDocument();
	const { key } = (await getOptions()).fleOptions?.autoEncryption?.kmsProviders?.local ?? {};
	// `atob` gives one character for each byte, so the generated key has to be 96 bytes long.
	expect(atob(key)).toHaveLength(96);

	await panel.getByRole('button', { name: 'Add item' }).click();
	await expect.element(panel.getByRole('button', { name: 'Local KMS (2)' })).toBeVisible();
	await panel.getByRole('button', { name: 'Edit KMS provider name' }).last().click();
	// One Backspace is enough to empty the suggested name.
	await userEvent.keyboard('{Backspace}');
	await expect.element(panel.getByText('Name cannot be empty')).toBeVisible();
	await userEvent.keyboard('a b');
	await expect.element(panel.getByText('Name must be alphanumeric and may contain underscores')).toBeVisible();
	// Two presses of Backspace shorten 'a b' to 'a', which is a valid name, and Enter confirms it.
	await userEvent.keyboard('{Backspace>2}{/Backspace}{Enter}');
	// The typed name is stored after the kind of provider and a colon. The order is checked as
	// well: renaming must not move a provider.
	expect(Object.keys((await getOptions()).fleOptions?.autoEncryption?.kmsProviders ?? {})).toEqual([
		'local',
		'local:a',
	]);
	await panel.getByRole('button', { name: 'Remove KMS provider' }).last().click({ force: true });
	// The focused button has gone with its provider, so the focus has to move to the one that is
	// left. The locator must match a single element, so this also shows that one provider remains.
	await expect.element(panel.getByRole('button', { name: 'Edit KMS provider name' })).toHaveFocus();

	const editor = panel.getByRole('textbox', { name: 'EncryptedFieldsMap' }).element();
	// The helper takes the element with the id around the text box, not the text box itself. The
	// text '1' can be parsed but is no document, which leads to the error expected below.
	await setCodemirrorEditorValue(editor.closest('[id]') as HTMLElement, '1');
	await screen.getByTestId('connect-button').click();
	await expect.element(panel.getByText('EncryptedFieldConfig is invalid: Field contained invalid input')).toBeVisible();
	await expect.element(panel.getByText(/^Key Vault namespace must be specified/)).toBeVisible();
});

test('an option that the string has can’t be added twice, and what is typed before its key goes with it', async () => {
	const { screen, panel, getOptions } = await show({ connectionString: 'veltodb://a/?appName=x&foo=1' }, 'Advanced');
	// The value is typed while its row has no key yet. It has to be kept until the key is chosen,
	// and then both enter the string as 'maxPoolSize=10'.
	await panel.getByRole('textbox', { name: 'URL Option Value' }).fill('10');
	await panel.getByRole('button', { name: 'new option select' }).click();
	await expect.element(screen.getByRole('option', { name: 'appName' })).toHaveAttribute('aria-disabled', 'true');
	await screen.getByRole('option', { name: 'maxPoolSize' }).click();
	expect((await getOptions()).connectionString).toBe('veltodb://a/?appName=x&foo=1&maxPoolSize=10');
	await expect.element(screen.getByRole('listbox')).not.toBeInTheDocument(); // it fades out
	await panel.getByRole('button', { name: 'appName select' }).click();
	await screen.getByRole('option', { name: 'retryWrites' }).click();
	// Another key for 'appName=x' keeps the value but deletes the old parameter and sets a new
	// one, so 'retryWrites=x' stands at the end.
	expect((await getOptions()).connectionString).toBe('veltodb://a/?foo=1&maxPoolSize=10&retryWrites=x');
});

test('what the settings leave out isn’t offered, and a string that can’t be read locks the tabs', async () => {
	const { screen, panel } = await show(
		{ connectionString: 'veltodb://a/?authMechanism=VELTODB-OIDC' },
		'Authentication',
		{
			showCSFLE: false,
			showKerberosAuth: false,
		},
	);
	const boxes = () => panel.getByRole('radio').elements();
	// Only the first four radio buttons are looked at, as further groups may follow them. Neither
	// Kerberos nor OIDC is among them, although the string itself names OIDC.
	expect((boxes() as HTMLInputElement[]).slice(0, 4).map(({ value }) => value)).toEqual([
		'DEFAULT',
		'VELTODB-X509',
		'PLAIN',
		'VELTODB-AWS',
	]);
	// Without in-use encryption, five of the six tabs remain.
	expect(screen.getByRole('tab').elements()).toHaveLength(5);
	await screen.getByRole('switch', { name: 'Edit Connection String' }).click();
	// This string isn't the default one, so it can't be typed into until the switch is on and the
	// question is confirmed.
	await screen.getByRole('button', { name: 'Confirm' }).click();
	const field = screen.getByRole('textbox', { name: 'URI' });
	await field.fill('velto');
	expect(panel.element().closest('[inert]')).not.toBeNull();
	// Half a word is no mistake yet.
	const message = screen.getByText('A connection string begins with');
	// `elements()` looks at once and doesn't wait, so this fails if the message comes right with
	// the typing. The next line then waits for it to appear.
	expect(message.elements()).toEqual([]);
	await expect.element(message).toBeVisible();
	await expect.element(field).toHaveAttribute('aria-invalid', 'true');
});

test.each([false, true])('every tab can be used by everybody (dark theme: %s)', async darkMode => {
	// Two hosts, a tunnel, TLS options and a key provider are filled in, so that the checks meet
	// more than empty tabs.
	const options: ConnectionOptions = {
		connectionString: 'veltodb://a,b/?authMechanism=VELTODB-OIDC&tls=true&tlsInsecure=true&appName=x',
		sshTunnel: { host: 'jump', port: 22, username: 'ann', password: 'secret' },
		fleOptions: { storeCredentials: false, autoEncryption: { kmsProviders: { local: { key: '' } } } },
	};
	const { screen, panel } = await show(options, 'Authentication', settings, darkMode);
	await panel.getByText('OIDC Options').click();
	for (const tab of screen.getByRole('tab').elements()) {
		// The content of a tab has to be on the page to be checked, so each one is opened in turn.
		await userEvent.click(tab);
		// Notes such as "Optional" are faint.
		await expectAccessible(`${tab.textContent}`, '[data-palid="pal-description"]');
	}
});
