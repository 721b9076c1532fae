/*
 * Runs the whole plugin in a browser, over a fake data service and a storage made of a few
 * functions. show draws a list with a section for each connection, in which Feature and Tab stand
 * under the providers of that connection. Tests act through the buttons and wait for texts such as
 * "a is connected". With hold, a test keeps an attempt pending, acts in the midst of it, and may
 * then let it fail.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import type { ConnectionStorage } from '@gannet/connection-storage';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { FakeDataService } from '@gannet/data-service-types';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { AppRegistryProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { GannetComponentsProvider, useTabTheme } from '@gannet/gannet-components/page';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import {
	ConnectionInfoProvider,
	ConnectionTabThemeProvider,
	connectionScopedAppRegistryLocator,
	dataServiceLocator,
	GannetConnections,
	useConnectionActions,
	useConnectionInfo,
	useConnectionsWithStatus,
} from '.';
import { createInfo } from './test-store';

beforeEach(async () => {
	// The tests use the same ids again, and a disconnect remembered for "a" would otherwise reach
	// into the next test.
	sessionStorage.clear();
	await page.viewport(1200, 900);
});

/**
 * Stands for any feature inside a connection: its text shows which connection it finds, and
 * activate takes what the two locators hand it.
 */
const Feature = registerGannetPlugin(
	{
		name: 'Feature',
		component: () => <p>inside of {useConnectionInfo().title}</p>,
		activate(_props: object, { dataService, registry }) {
			// Names no connection. The first test expects the global registry to get the event
			// with the connection's id added.
			registry.emit('open-import', { namespace: 'a.b', origin: 'test' });
			return { store: { state: { dataService } } };
		},
	},
	{ dataService: dataServiceLocator, registry: connectionScopedAppRegistryLocator },
);

/**
 * Shows the theme as text, so that a test can wait for a color; "grey" means that no theme
 * applies.
 */
const Tab = () => <p>tab in {useTabTheme()?.['--workspace-tab-background-color'] ?? 'grey'}</p>;

/**
 * The status is part of the button's text, so one button is found as "a is initial" first and as
 * "a is connected" later.
 */
function List() {
	const { connect, editConnection } = useConnectionActions();
	return useConnectionsWithStatus().map(({ connectionInfo, connectionStatus }) => (
		<section key={connectionInfo.id}>
			<button type="button" onClick={() => connect(connectionInfo)}>
				{connectionInfo.id} is {connectionStatus}
			</button>
			<button type="button" onClick={() => editConnection(connectionInfo.id)}>
				edit
			</button>
			<ConnectionTabThemeProvider connectionId={connectionInfo.id}>
				<Tab />
			</ConnectionTabThemeProvider>
			<ConnectionInfoProvider connectionInfoId={connectionInfo.id}>
				<AppRegistryProvider>
					<Feature />
				</AppRegistryProvider>
			</ConnectionInfoProvider>
		</section>
	));
}

function CreateButton() {
	const { createNewConnection } = useConnectionActions();
	return (
		<button type="button" onClick={createNewConnection}>
			create
		</button>
	);
}

async function show(infos: ConnectionInfo[], autoConnect?: ConnectionInfo) {
	// All connections of one rendering share this service, so a hold on it applies whichever of
	// them connects.
	const dataService = new FakeDataService({ shop: {} });
	const storage = {
		// Hands out the caller's own array and not a copy: what a test pushes into it later is
		// there at the next load.
		loadAll: async () => infos,
		findUnreadable: async () => ({ count: 0 }),
		load: async () => {},
		save: async () => {},
	} as unknown as ConnectionStorage;
	const screen = await render(
		<AppRegistryProvider>
			<GannetComponentsProvider>
				<ConnectionStorageProvider value={storage}>
					<GannetConnections
						connectFn={async ({ signal }) => {
							// The signal is passed on so that cancelling reaches a connect that is
							// still pending.
							await dataService.connect({ signal });
							return dataService;
						}}
						onAutoconnectInfoRequest={autoConnect && (async () => autoConnect)}
					>
						<CreateButton />
						<List />
					</GannetConnections>
				</ConnectionStorageProvider>
			</GannetComponentsProvider>
		</AppRegistryProvider>,
	);
	return { dataService, screen };
}

test('features have the data service of the connection that they stand in, for as long as it is open', async () => {
	const opened = vi.fn();
	// Listens before anything is drawn, because Feature emits as soon as it is activated.
	globalAppRegistry.on('open-import', opened);
	const { dataService, screen } = await show([createInfo('b')], createInfo('a'));
	await expect.element(screen.getByText('inside of a:27017')).toBeVisible();
	await expect.element(screen.getByText('Connected to a:27017')).toBeVisible();
	await expect.element(screen.getByText('b is initial')).toBeVisible();
	// Exactly once, although the list has two sections: "b" isn't open, so its Feature has not
	// emitted anything.
	expect(opened).toHaveBeenCalledExactlyOnceWith({ namespace: 'a.b', origin: 'test' }, { connectionId: 'a' });

	await screen.unmount();
	// Unmounting doesn't wait for the service to be closed, so the test has to.
	await vi.waitFor(() => expect(dataService.isConnected()).toBe(false));
	expect(sessionStorage.length).toBe(0); // the user has not closed it
});

/** A toast that has just come still moves, so that a real click may miss what is on it. */
async function clickOnToast(button: Locator) {
	await expect.element(button).toBeVisible();
	// Calls the element's own click, which needs no position on the screen.
	(button.element() as HTMLElement).click();
}

test('an attempt can be cancelled, and a failed one reviewed', async () => {
	const { dataService, screen } = await show([createInfo('a')]);
	// Has to come before the click; otherwise the fake service could connect before there is
	// anything to cancel.
	const held = dataService.hold('connect');
	await screen.getByText('a is initial').click();
	// Makes sure that the attempt has reached the service, so that a running one gets cancelled.
	await held.called;
	await clickOnToast(screen.getByRole('button', { name: 'CANCEL' }));
	await expect.element(screen.getByText('a is disconnected')).toBeVisible();
	await expect.element(screen.getByText('Connecting to')).not.toBeInTheDocument();

	// Fails the next connect in advance, so the click below leads straight to the error.
	dataService.hold('connect').fail(new Error('refused'));
	await screen.getByText('a is disconnected').click();
	await expect.element(screen.getByText('There was a problem connecting to a:27017')).toBeVisible();
	await clickOnToast(screen.getByRole('button', { name: 'REVIEW' }));
	await expect.element(screen.getByText('There was a problem')).not.toBeInTheDocument();
	const editor = screen.getByRole('dialog', { name: 'New Connection' });
	await expect.element(editor.getByText('refused')).toBeVisible();
	// The failure was meant for one call: the same details connect this time, and the editor
	// closes.
	await editor.getByRole('button', { name: 'Connect', exact: true }).click();
	await expect.element(screen.getByText('a is connected')).toBeInTheDocument();
	await expect.element(editor).not.toBeInTheDocument();
});

test('a connection that does not answer can be mended while it is still being tried', async () => {
	const { dataService, screen } = await show([createInfo('a')]);
	const held = dataService.hold('connect');
	await screen.getByText('a is initial').click();
	await held.called;
	await screen.getByText('edit').click();
	const name = screen.getByRole('textbox', { name: 'Name' });
	await name.fill('Mended');
	// The attempt ends while the user is typing. Its error has to appear in the editor without
	// putting the old name back.
	held.fail(new Error('timed out'));
	await expect.element(screen.getByTestId('connection-error-summary')).toHaveTextContent('timed out');
	await expect.element(name).toHaveValue('Mended');

	const second = dataService.hold('connect');
	await screen.getByRole('button', { name: 'Connect', exact: true }).click();
	await second.called;
	await expect.element(name).not.toBeInTheDocument();
	await screen.getByText('edit').click();
	await name.fill('Mended again');
	// The second attempt is still held. The editor disconnects it before it starts anew, and the
	// third connect, which nothing holds, goes through.
	await screen.getByRole('button', { name: 'Save & Connect' }).click();
	await expect.element(screen.getByText('inside of Mended again')).toBeVisible();
});

test('a connection is created, and edited while it is open', async () => {
	const { screen } = await show([]);
	await screen.getByText('create').click();
	// The field that takes what is typed until the dialog is there has the same name.
	await expect.element(screen.getByRole('dialog').getByRole('textbox', { name: 'URI' })).toHaveFocus();
	// A new connection can't connect without being saved. The exact name matters, as "Save &
	// Connect" contains "Connect" too.
	expect(screen.getByRole('button', { name: 'Connect', exact: true }).elements()).toEqual([]);
	await userEvent.keyboard('veltodb://new/{Enter}');
	// The test doesn't know the id of the new connection, so it looks for the end of the text.
	const item = screen.getByText(/ is connected$/);
	await expect.element(item).toBeInTheDocument();

	await screen.getByText('edit').click();
	await expect.element(screen.getByRole('textbox', { name: 'Name' })).toHaveFocus();
	await screen.getByRole('textbox', { name: 'Name' }).fill('Shop');
	await screen.getByRole('button', { name: 'Color' }).click();
	await screen.getByRole('option', { name: 'Blue' }).click();
	await screen.getByRole('button', { name: 'Save', exact: true }).click();
	await expect.element(screen.getByText('inside of Shop')).toBeVisible();
	// The saved color reaches the tab of a connection that is already open, without connecting
	// again.
	await expect.element(screen.getByText('tab in #D5EFFF')).toBeVisible();
});

test('what another window has saved is known when the user comes back', async () => {
	const infos = [createInfo('a')];
	const { screen } = await show(infos);
	await expect.element(screen.getByText('a is initial')).toBeVisible();
	// Does what another window would do: the storage has one more, and the window learns of it on
	// getting the focus.
	infos.push(createInfo('b'));
	window.dispatchEvent(new FocusEvent('focus'));
	await expect.element(screen.getByText('b is initial')).toBeVisible();

	// What the user is typing stays.
	await screen.getByText('create').click();
	infos.push(createInfo('c'));
	window.dispatchEvent(new FocusEvent('focus'));
	// Looks right after the event, while the editor is open: the list must not have changed under
	// the user.
	expect(screen.getByText('c is initial').elements()).toEqual([]);
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
	// No other focus event is sent: closing the editor is enough for the new connection to appear.
	await expect.element(screen.getByText('c is initial')).toBeVisible();
});

test('outside of a connection there is none to find', async () => {
	// Stands inside the plugin but under no ConnectionInfoProvider, where the hook has to throw
	// instead of giving an empty title.
	const Outside = () => <p>{useConnectionInfo().title}</p>;
	// React reports errors of rendering to the console; this one is expected and would only
	// clutter the output.
	const silence = vi.spyOn(console, 'error').mockImplementation(() => {});
	const storage = { loadAll: async () => [] } as unknown as ConnectionStorage;
	await expect(
		render(
			<AppRegistryProvider>
				<ConnectionStorageProvider value={storage}>
					<GannetConnections connectFn={async () => new FakeDataService()}>
						<Outside />
					</GannetConnections>
				</ConnectionStorageProvider>
			</AppRegistryProvider>,
		),
	).rejects.toThrow('Can not access connection info inside a `useConnectionInfo` hook');
	silence.mockRestore();
});
