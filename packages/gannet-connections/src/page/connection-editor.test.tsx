import type { ConnectionStorage } from '@gannet/connection-storage';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistryProvider } from '@gannet/gannet-app-registry/page';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetConnections, useConnectionActions } from '.';

const gate = vi.hoisted(() => {
	let open = () => {};
	const opened = new Promise<void>(resolve => {
		open = resolve;
	});
	return { opened, open };
});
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

test('what is typed while the editor loads stands in its connection string', async () => {
	const storage = { loadAll: async () => [] } as unknown as ConnectionStorage;
	const screen = await render(
		<AppRegistryProvider>
			<GannetComponentsProvider>
				<ConnectionStorageProvider value={storage}>
					<GannetConnections connectFn={async () => new FakeDataService()}>
						<CreateButton />
					</GannetConnections>
				</ConnectionStorageProvider>
			</GannetComponentsProvider>
		</AppRegistryProvider>,
	);
	const create = screen.getByRole('button', { name: 'create' });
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
	await userEvent.keyboard('.example');
	await expect.element(field).toHaveValue('veltodb://db.example');
	await screen.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(uri).not.toBeInTheDocument();
	await expect.element(create).toHaveFocus();
});
