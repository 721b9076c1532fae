/*
 * Checks in a browser that what is typed before the connection editor has loaded ends up in its
 * dialog. A gate holds back './prepare-options', which the editor loads together with its modal,
 * so a test can type while no dialog exists yet. Once open, the gate stays open for the whole
 * file, so the test that needs it shut has to run first.
 */
import type { ConnectionStorage } from '@gannet/connection-storage';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistryProvider } from '@gannet/gannet-app-registry/page';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import type { ConnectFunction } from '@gannet/veltodb-data-service';
import { flushSync } from 'react-dom';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetConnections, useConnectionActions } from '.';

/**
 * The mock below is hoisted above the imports, so what it uses must be hoisted too. A promise runs
 * its executor at once, so `open` is already the resolver when it is returned.
 */
const gate = vi.hoisted(() => {
	let open = () => {};
	const opened = new Promise<void>(resolve => {
		open = resolve;
	});
	return { opened, open };
});
// Gives the real module, only late. A connect imports it as well and would wait for the same gate.
vi.mock('./prepare-options', async importOriginal => {
	await gate.opened;
	return importOriginal();
});

function CreateButton() {
	const { createNewConnection } = useConnectionActions();
	return (
		<button type="button" onClick={createNewConnection}>
			create
		</button>
	);
}

async function openWindow() {
	const connectFn = vi.fn<ConnectFunction>(async () => new FakeDataService());
	const storage = {
		load: async () => {},
		loadAll: async () => [],
		save: async () => {},
	} as unknown as ConnectionStorage;
	const screen = await render(
		<AppRegistryProvider>
			<GannetComponentsProvider>
				<ConnectionStorageProvider value={storage}>
					<GannetConnections connectFn={connectFn}>
						<CreateButton />
					</GannetConnections>
				</ConnectionStorageProvider>
			</GannetComponentsProvider>
		</AppRegistryProvider>,
	);
	return { screen, connectFn, create: screen.getByRole('button', { name: 'create' }) };
}

test('what is typed while the editor loads stands in its connection string', async () => {
	const { screen, create } = await openWindow();
	const uri = screen.getByRole('textbox', { name: 'URI' });
	await create.click();
	await userEvent.keyboard('a{Escape}');
	await expect.element(create).toHaveFocus();
	await create.click();
	await userEvent.keyboard('veltodb://db');
	expect(screen.getByRole('dialog').elements()).toEqual([]);
	gate.open();
	const field = screen.getByRole('dialog').getByRole('textbox', { name: 'URI' });
	await expect.element(field).toHaveValue('veltodb://db');
	// Goes to whatever has the focus, so this also shows that the caret stands behind the text
	// that was handed over.
	await userEvent.keyboard('.example');
	await expect.element(field).toHaveValue('veltodb://db.example');
	await screen.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(uri).not.toBeInTheDocument();
	await expect.element(create).toHaveFocus();
});

test('Enter that is pressed while the editor loads connects as soon as it is there', async () => {
	const { screen, connectFn, create } = await openWindow();
	gate.open();
	flushSync(() => (create.element() as HTMLElement).click());
	document.execCommand('insertText', false, 'veltodb://db');
	document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
	await expect.poll(() => connectFn.mock.lastCall?.[0].connectionOptions.connectionString).toContain('veltodb://db/');
	await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});
