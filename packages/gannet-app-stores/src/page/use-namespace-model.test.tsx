/*
 * Checks `useNamespaceModel` through a small component that shows the model, a button with the
 * error, or 'nothing'. Each test starts with an instance whose lists aren't loaded, so the hook
 * has to fetch them from the fake data service. Held answers let a test decide when a request ends
 * and how, and the `onFallback` spy tells whether the hook took a namespace for missing.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { VeltoDBInstance } from '@gannet/instance-model';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { useNamespaceModel } from './use-namespace-model';

function setup() {
	const dataService = new FakeDataService({ shop: { orders: {}, users: {} } });
	const instance = new VeltoDBInstance({ preferences: new ReadOnlyPreferenceAccess() });
	const onFallback = vi.fn();
	const Shown = ({ namespace }: { namespace: string }) => {
		const { model, error, retry } = useNamespaceModel(namespace, { dataService, instance }, onFallback);
		if (error) {
			return (
				<button type="button" onClick={retry}>
					{error}
				</button>
			);
		}
		return <p>{model ? `${model.modelType} ${model._id}` : 'nothing'}</p>;
	};
	return { dataService, instance, onFallback, Shown };
}

test('a namespace leads to its model, also after it was renamed', async () => {
	const { instance, onFallback, Shown } = setup();
	const screen = await render(<Shown namespace="shop.orders" />);
	await expect.element(screen.getByText('Collection shop.orders')).toBeVisible();
	// Renames the model in place, as the hook has to find the same model under its new name.
	instance.databases.get('shop')?.collections.get('shop.orders')?.set({ _id: 'shop.sales' });
	await screen.rerender(<Shown namespace="shop.sales" />);
	// Not awaited: the model has to be there in the very render that brings the new name, without
	// a moment of 'nothing'.
	expect(screen.container).toHaveTextContent('Collection shop.sales');
	await screen.rerender(<Shown namespace="shop" />);
	await expect.element(screen.getByText('Database shop')).toBeVisible();
	expect(onFallback).not.toHaveBeenCalled();
});

// A missing collection falls back to its database, a missing database to null, even if a
// collection was asked for.
test.each([
	['shop.gone', 'shop'],
	['gone.orders', null],
	['gone', null],
])('without %s there is still %s', async (namespace, fallback) => {
	const { onFallback, Shown } = setup();
	const screen = await render(<Shown namespace={namespace} />);
	// The text can't show when the search is over, since it is 'nothing' during the search too.
	await vi.waitFor(() => expect(onFallback).toHaveBeenCalledWith(fallback));
	expect(screen.container).toHaveTextContent('nothing');
});

test('a list that could not be loaded tells of no loss, and is tried again', async () => {
	const { dataService, instance, onFallback, Shown } = setup();
	dataService.hold('listCollections').fail(new Error('interrupted'));
	const screen = await render(<Shown namespace="shop.orders" />);
	const button = screen.getByRole('button', { name: 'interrupted' });
	await expect.element(button).toBeVisible();
	// Set up before the click, so that it catches the request of the new attempt.
	const second = dataService.hold('listCollections');
	await button.click();
	await second.called;
	// A new attempt clears the old error at once, while its answer is still out.
	await expect.element(button).not.toBeInTheDocument();
	second.fail(new Error('interrupted'));
	await expect.element(button).toBeVisible();
	// Nobody clicks this time: after a failure the hook listens for new lists, so one loaded
	// elsewhere is enough.
	await instance.databases.get('shop')?.fetchCollections({ dataService });
	await expect.element(screen.getByText('Collection shop.orders')).toBeVisible();
	expect(onFallback).not.toHaveBeenCalled();
});

test('an answer that comes too late changes nothing', async () => {
	const { dataService, onFallback, Shown } = setup();
	const held = dataService.hold('listDatabases');
	const screen = await render(<Shown namespace="shop.gone" />);
	await held.called;
	await screen.rerender(<Shown namespace="shop.users" />);
	// The search for `shop.gone` goes on only now and finds nothing, but another namespace is
	// shown by then, so it must not report a fallback.
	held.release();
	await expect.element(screen.getByText('Collection shop.users')).toBeVisible();
	expect(onFallback).not.toHaveBeenCalled();
});
