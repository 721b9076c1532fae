import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistryProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { ConnectionInfoProvider, GannetConnections, useConnectionActions } from '@gannet/gannet-connections/page';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import {
	collectionModelLocator,
	databaseModelLocator,
	GannetInstanceStore,
	NamespaceProvider,
	useCanWrite,
	useWriteObstacle,
	veltoDBInstanceLocator,
} from '.';

const info = { id: 'a', connectionOptions: { connectionString: 'veltodb://localhost:27017/' } };

const Collection = registerGannetPlugin(
	{
		name: 'Collection',
		component: ({ text }: { text?: string }) => <p>{text}</p>,
		activate: (_props, { collection, instance }) => ({
			store: { state: { text: `${collection.name} on ${instance.hostname}` } },
		}),
	},
	{ collection: collectionModelLocator, instance: veltoDBInstanceLocator },
);

const Database = registerGannetPlugin(
	{ name: 'Database', component: () => null, activate: () => ({ store: {} }) },
	{ database: databaseModelLocator },
);

function Tab({ children = <Collection /> }) {
	const { connect, disconnect } = useConnectionActions();
	const [namespace, setNamespace] = useState('shop.orders');
	const [fallback, setFallback] = useState<string | null>();
	return (
		<>
			<button type="button" onClick={() => connect(info)}>
				Connect
			</button>
			<button type="button" onClick={() => disconnect('a')}>
				Disconnect
			</button>
			<button type="button" onClick={() => setNamespace('shop.gone')}>
				Show another
			</button>
			<ConnectionInfoProvider connectionInfoId="a">
				<p>Fallback: {fallback}</p>
				<NamespaceProvider namespace={namespace} onNamespaceFallbackSelect={setFallback}>
					{children}
				</NamespaceProvider>
			</ConnectionInfoProvider>
		</>
	);
}

const renderWindow = (tab = <Tab />, dataService = new FakeDataService({ shop: { orders: {} } })) =>
	render(
		<AppRegistryProvider>
			<ConnectionStorageProvider value={{ loadAll: async () => [], save: async () => {} } as never}>
				<GannetConnections preloadStorageConnectionInfos={[info]} connectFn={async () => dataService}>
					<GannetInstanceStore>{tab}</GannetInstanceStore>
				</GannetConnections>
			</ConnectionStorageProvider>
		</AppRegistryProvider>,
	);

test('a tab finds the models of its connection and namespace while that is open', async () => {
	const screen = await renderWindow();
	await screen.getByRole('button', { name: 'Connect', exact: true }).click();
	await expect.element(screen.getByText('orders on localhost')).toBeVisible();
	await screen.getByRole('button', { name: 'Show another' }).click();
	await expect.element(screen.getByText('Fallback: shop')).toBeVisible();
	await screen.getByRole('button', { name: 'Disconnect' }).click();
	await expect.element(screen.getByText('Fallback: shop')).not.toBeInTheDocument();
});

test('what begins a write knows at once when nobody can write, and why', async () => {
	const dataService = new FakeDataService({ shop: { orders: {} } });
	const Access = () => {
		const obstacle = useWriteObstacle();
		return <p>{useCanWrite() ? 'Writable' : obstacle}</p>;
	};
	const screen = await renderWindow(
		<Tab>
			<Access />
		</Tab>,
		dataService,
	);
	await screen.getByRole('button', { name: 'Connect', exact: true }).click();
	await expect.element(screen.getByText('Writable')).toBeVisible();
	dataService.changeTopology('Single', ['RSSecondary']);
	const reason = 'Single connection to server type: Secondary is not writable';
	await expect.element(screen.getByText(reason)).toBeVisible();
	dataService.changeTopology('Single', ['RSPrimary']);
	await expect.element(screen.getByText('Writable')).toBeVisible();
});

test('the model of a database is not to be had in the scope of a collection', async () => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.spyOn(console, 'warn').mockImplementation(() => {});
	const screen = await renderWindow(
		<Tab>
			<Database />
		</Tab>,
	);
	const failure = new Promise<string>(resolve => {
		const take = (event: ErrorEvent) => {
			event.preventDefault();
			resolve(event.message);
		};
		window.addEventListener('error', take, { once: true });
	});
	await screen.getByRole('button', { name: 'Connect', exact: true }).click();
	expect(await failure).toContain('Tried to locate Database model, but got Collection model instead.');
});
