import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistry } from '@gannet/gannet-app-registry';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CreateView } from '.';

test('a refused view can be given another name; one that is made opens in a tab of its own', async () => {
	const dataService = new FakeDataService({ shop: { orders: {} } });
	const openCollectionWorkspace = vi.fn();
	const globalAppRegistry = new AppRegistry();
	const events = vi.fn();
	globalAppRegistry.on('view-created', events);
	const Dialog = CreateView.withMockServices({
		connections: { getDataServiceForConnection: () => dataService, getConnectionById: () => undefined } as never,
		workspaces: { openCollectionWorkspace } as never,
		track: () => {},
		globalAppRegistry,
	});
	const screen = await render(<Dialog />);
	const open = (duplicate?: boolean) =>
		globalAppRegistry.emit(
			'open-create-view',
			{ source: 'shop.orders', pipeline: [{ $limit: 1 }], duplicate },
			{ connectionId: 'a' },
		);
	open(true);
	const dialog = screen.getByRole('dialog', { name: 'Duplicate View' });
	await dialog.getByRole('textbox', { name: 'Name' }).fill('$');
	const createView = vi.fn(async () => {});
	dataService.answers.createView = createView;
	const call = dataService.hold('createView');
	await userEvent.keyboard('{Enter}');
	await expect.element(dialog.getByText('Creating view…')).toBeVisible();
	call.fail(new Error('Invalid collection name'));
	await expect.element(dialog.getByText('Invalid collection name')).toBeVisible();
	await dialog.getByRole('button', { name: 'Cancel' }).click();

	open();
	const second = screen.getByRole('dialog', { name: 'Create a View' });
	await expect.element(second.getByRole('textbox', { name: 'Name' })).toHaveValue('');
	await second.getByRole('textbox', { name: 'Name' }).fill('first');
	await second.getByRole('button', { name: 'Create' }).click();
	await expect.element(second).not.toBeInTheDocument();
	expect(createView).toHaveBeenCalledWith('first', 'shop.orders', [{ $limit: 1 }], {});
	expect(events).toHaveBeenCalledWith('shop.first', { connectionId: 'a' });
	expect(openCollectionWorkspace).toHaveBeenCalledWith('a', 'shop.first', { newTab: true });
});
