import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistryProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { ConnectionInfoProvider, GannetConnections, useConnectionActions } from '@gannet/gannet-connections/page';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { FieldStore, type FieldStoreService, fieldStoreServiceLocator, useAutocompleteFields } from '.';

const connections = ['a', 'b'].map(id => ({
	id,
	connectionOptions: { connectionString: `veltodb://${id}:27017/` },
}));

const services: Record<string, FieldStoreService> = {};

/** A feature of one connection that feeds the store, and shows what editors offer. */
const Feature = registerGannetPlugin(
	{
		name: 'Feature',
		component: function Fields() {
			const fields = useAutocompleteFields('shop.orders');
			return <output>{fields.map(({ value, description }) => `${value}: ${description}`).join(', ')}</output>;
		},
		activate: ({ id }: { id: string }, { fieldStore }) => {
			services[id] = fieldStore;
			return { store: {} };
		},
	},
	{ fieldStore: fieldStoreServiceLocator },
);

function Connection({ id }: { id: string }) {
	const { connect, disconnect } = useConnectionActions();
	return (
		<section aria-label={id}>
			<button type="button" onClick={() => connect(connections.find(info => info.id === id) as never)}>
				Connect
			</button>
			<button type="button" onClick={() => disconnect(id)}>
				Disconnect
			</button>
			<ConnectionInfoProvider connectionInfoId={id}>
				<AppRegistryProvider>
					<Feature id={id} />
				</AppRegistryProvider>
			</ConnectionInfoProvider>
		</section>
	);
}

test('fields of documents are known to the editors of their collection for as long as the connection is open', async () => {
	const screen = await render(
		<AppRegistryProvider>
			<ConnectionStorageProvider value={{ loadAll: async () => [], save: async () => {} } as never}>
				<GannetConnections
					preloadStorageConnectionInfos={connections}
					connectFn={async () => new FakeDataService({ shop: { orders: {} } })}
				>
					<FieldStore>
						<Connection id="a" />
						<Connection id="b" />
					</FieldStore>
				</GannetConnections>
			</ConnectionStorageProvider>
		</AppRegistryProvider>,
	);
	const [a, b] = ['a', 'b'].map(name => screen.getByRole('region', { name }));
	await a.getByRole('button', { name: 'Connect', exact: true }).click();
	await b.getByRole('button', { name: 'Connect', exact: true }).click();
	await expect.element(b.getByRole('status')).toBeInTheDocument();

	await services.a.updateFieldsFromDocuments('shop.orders', [{ total: 'none', items: [[{ price: 1 }]] }]);
	await services.a.updateFieldsFromDocuments('shop.orders', [{ total: 5, ['__proto__']: true }]);
	await services.a.updateFieldsFromDocuments('shop.customers', [{ name: 'Ann' }]);
	await services.b.updateFieldsFromDocuments('shop.orders', [{ other: 1 }]);
	const fieldsOfA = 'items: Array, items.price: Number, total: String | Number, __proto__: Boolean';
	await expect.element(a.getByRole('status')).toHaveTextContent(fieldsOfA);
	await expect.element(b.getByRole('status')).toHaveTextContent('other: Number');

	const broken = [null as never];
	await services.a.updateFieldsFromDocuments('shop.orders', broken);
	await expect.element(a.getByRole('status')).toHaveTextContent(fieldsOfA);

	await a.getByRole('button', { name: 'Disconnect' }).click();
	await expect.element(a.getByRole('status')).not.toBeInTheDocument();
	await a.getByRole('button', { name: 'Connect', exact: true }).click();
	await expect.element(a.getByRole('status')).toBeInTheDocument();
	await expect.element(a.getByRole('status')).toHaveTextContent(/^$/);
	await expect.element(b.getByRole('status')).toHaveTextContent('other: Number');
});
