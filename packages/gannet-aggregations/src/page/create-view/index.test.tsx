/*
 * Runs the whole dialog in a browser against a fake data service, from the event that opens it to
 * the tab that shows the new view. The registry is a real one, since the plugin is opened through
 * it and reports the new view there. One rendered dialog serves both parts of the test, so the
 * second part also shows that nothing of the first is left over.
 */
import type { CollectionEvents } from '@gannet/collection-tab-contracts';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistry } from '@gannet/gannet-app-registry';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CreateView } from '.';

test('a refused view can be given another name; one that is made opens in a tab of its own', async () => {
	// The view and its source differ in collation, so the arguments of createView tell which of
	// the two was read.
	const dataService = new FakeDataService({
		shop: {
			orders: { collation: { locale: 'de' } },
			paid: { type: 'view', view_on: 'orders', pipeline: [{ $skip: 1 }], collation: { locale: 'fr' } },
		},
	});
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
	const open = (view: CollectionEvents['open-create-view'][0]) =>
		globalAppRegistry.emit('open-create-view', view, { connectionId: 'a' });
	open({ duplicateOf: 'shop.paid' });
	const dialog = screen.getByRole('dialog', { name: 'Duplicate View' });
	await dialog.getByRole('textbox', { name: 'Name' }).fill('$');
	const createView = vi.fn(async () => {});
	dataService.answers.createView = createView;
	// Holding the call keeps the dialog in its running state until the test fails it, or the
	// progress line might be gone before it is seen.
	const call = dataService.hold('createView');
	await userEvent.keyboard('{Enter}');
	await expect.element(dialog.getByText('Creating view…')).toBeVisible();
	call.fail(new Error('Invalid collection name'));
	await expect.element(dialog.getByText('Invalid collection name')).toBeVisible();
	// A duplicate is made of what collectionInfo says of shop.paid: its source, its pipeline and
	// its own collation 'fr'.
	expect(await call.called).toEqual(['$', 'shop.orders', [{ $skip: 1 }], { collation: { locale: 'fr' } }]);
	await dialog.getByRole('button', { name: 'Cancel' }).click();

	open({ source: 'shop.orders', pipeline: [{ $limit: 1 }], collation: null });
	const second = screen.getByRole('dialog', { name: 'Create a View' });
	// Opening starts from the closed state, so the refused name '$' is gone.
	await expect.element(second.getByRole('textbox', { name: 'Name' })).toHaveValue('');
	await second.getByRole('textbox', { name: 'Name' }).fill('first');
	await second.getByRole('button', { name: 'Create' }).click();
	await expect.element(second).not.toBeInTheDocument();
	// The request has the collation null, so that of shop.orders, 'de', takes its place.
	expect(createView).toHaveBeenCalledWith('first', 'shop.orders', [{ $limit: 1 }], { collation: { locale: 'de' } });
	expect(events).toHaveBeenCalledWith('shop.first', { connectionId: 'a' });
	expect(openCollectionWorkspace).toHaveBeenCalledWith('a', 'shop.first', { newTab: true });
});
