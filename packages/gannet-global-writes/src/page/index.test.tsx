/*
 * Drives the Global Writes sub-tab in a browser page, drawn in a test window on top of a simulated
 * cloud cluster. A test opens the tab through the shared helper, which turns a TestCluster into
 * the answers of the cloud service, and then checks what the user sees. Where a request is sent,
 * the test also looks at what the cluster has stored. The table of stages at the end brings the
 * tab into its different statuses, to check accessibility in both themes.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { CloudServicesProvider } from '@gannet/skyloft-service/page';
import { createTestCloud } from '@gannet/skyloft-service/test';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { GlobalWritesTab } from '.';
import { metadata, TestCluster } from './test-cluster';

/**
 * Lays the changes over a fresh TestCluster, so a test names just what differs from the default
 * cluster. The cluster that is returned is the one that answers the tab, so what the tab has sent
 * can be read from it.
 */
async function open(
	changes: Partial<TestCluster> = {},
	preferences = {},
	skyloftMetadata: typeof metadata | undefined = metadata,
) {
	const cluster = Object.assign(new TestCluster(), changes);
	const services = createTestCloud(cluster.answer);
	const screen = await renderTestWindow({
		collectionTabs: { tabs: [GlobalWritesTab] },
		services: tabs => <CloudServicesProvider value={services}>{tabs}</CloudServicesProvider>,
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders.eu', initialSubtab: 'GlobalWrites' }],
		dataService: new FakeDataService({ shop: { 'orders.eu': {} } }),
		connection: { skyloftMetadata },
		preferences: { enableGlobalWrites: true, ...preferences },
	});
	// The name has to match exactly, because a role locator otherwise takes any button whose name
	// contains the text.
	const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
	return { cluster, screen, press };
}

/**
 * These three belong together: the user's choice, the same choice as the cloud service stores it,
 * and a key on the cluster that satisfies it. With the last two, the tab reports a correct shard
 * key.
 */
const wanted = { customShardKey: 'customerId', isShardKeyUnique: false, isCustomShardKeyHashed: false };
/**
 * The namespace is "shop.orders.eu" and splits at the first dot, so the dot in "orders.eu" belongs
 * to the collection.
 */
const managed = { db: 'shop', collection: 'orders.eu', ...wanted };
const shardKey = { key: { location: 1, customerId: 1 } };

test('the user chooses a shard key, and cancels the request', async () => {
	const { cluster, screen, press } = await open();
	await page.viewport(1200, 1200); // the news of the connection would slide over the form
	const submit = screen.getByRole('button', { name: 'Shard Collection' });
	// Without a second field there is no complete key, so nothing can be submitted yet.
	await expect.element(submit).toBeDisabled();
	await screen.getByPlaceholder('Second shard key field').fill('customer.id');
	await screen.getByRole('option', { name: 'Field: "customer.id"' }).click();
	await press('Advanced Shard Key Configuration');
	await screen.getByText('Use hashed index as the shard key').click();
	await screen.getByText('Pre-split data for even distribution.').click();
	// The minus sign doesn't get through: the request that reaches the cluster below says 8.
	await screen.getByRole('textbox', { name: 'chunks per shard' }).fill('-8');
	await submit.click();
	await expect.element(screen.getByText('Sharding your collection …')).toBeVisible();
	expect(cluster.managedNamespaces).toEqual([
		{
			db: 'shop',
			collection: 'orders.eu',
			customShardKey: 'customer.id',
			isShardKeyUnique: false,
			isCustomShardKeyHashed: true,
			presplitHashedZones: true,
			numInitialChunks: 8,
		},
	]);

	// The first button merely opens the question; the request is taken back when that is
	// confirmed.
	await press('Cancel Request');
	await press('Confirm');
	await expect.element(submit).toBeVisible();
	expect(cluster.managedNamespaces).toEqual([]);
	// The view with the pressed button is gone, so the focus has to be on the view that took its
	// place, which is marked with its status.
	expect(document.activeElement?.getAttribute('data-status')).toBe('unsharded');
});

test('a sharded collection comes with examples, and with the zones of all locations', async () => {
	const { screen } = await open({ managedNamespaces: [managed], shardKey });
	await expect
		.element(screen.getByTestId('sample-finding-documents'))
		.toHaveTextContent('use shopdb["orders.eu"].find({"location": "US-NY", "customerId": "<id_value>"})');
	// Reads the first cell of each row from the page. It is a function because the poll calls it
	// again until the table has changed.
	const rows = () =>
		[...document.querySelectorAll('[aria-label="Zone Mapping"] tbody tr')].map(
			row => row.querySelector('td')?.textContent,
		);
	// Before a row is expanded, the countries alone are listed, not their parts.
	await expect.poll(rows).toEqual(['United States (US)', 'Ireland (IE)']);
	await screen.getByRole('button', { name: 'Expand row' }).click();
	const search = screen.getByRole('searchbox', { name: 'Search for a location' });
	await search.fill('york');
	// A part that matches brings its country along, while Ohio and Ireland drop out.
	await expect.poll(rows).toEqual(['United States (US)', 'New York (US-NY)']);
	await search.fill('');
	// With the search emptied, the United States stay expanded, so Ohio is listed too.
	await expect.poll(rows).toEqual(['United States (US)', 'New York (US-NY)', 'Ohio (US-OH)', 'Ireland (IE)']);
});

test('the sub-tab is there only where writes can be distributed', async () => {
	const { screen } = await open({}, {}, { ...metadata, supports: { globalWrites: false } });
	// Waits until the tabs are drawn. Before that, the missing sub-tab would prove nothing.
	await expect.element(screen.getByTestId('collection-tabs')).toBeInTheDocument();
	await expect.element(screen.getByRole('tab', { name: 'Global Writes' })).not.toBeInTheDocument();
});

test('in read-only mode nothing can be changed', async () => {
	const { screen } = await open({}, { readOnly: true });
	// The explanation stays in read-only mode, and waiting for it makes sure that the form has
	// been drawn before its button is looked for.
	await expect.element(screen.getByText('Once you shard your collection, it cannot be unsharded.')).toBeVisible();
	await expect.element(screen.getByRole('button', { name: 'Shard Collection' })).not.toBeInTheDocument();
});

/**
 * One row for each status that the tab shows once it has loaded without failing, with a text by
 * which its view is recognised. A key that begins with "region" is invalid, for instance, and a
 * unique key where a non-unique one was asked for is a mismatch.
 */
const stages: [text: string, changes: Partial<TestCluster>][] = [
	['To use Global Writes,', {}],
	['Sharding your collection …', { managedNamespaces: [managed] }],
	['There was an error', { managedNamespaces: [managed], errorText: 'Cannot shard shop.orders.eu' }],
	['It looks like', { shardKey }],
	['To configure Global Writes,', { shardKey: { key: { region: 1 } } }],
	['Your requested shard key', { managedNamespaces: [managed], shardKey: { ...shardKey, unique: true } }],
	['All documents in your collection', { managedNamespaces: [managed], shardKey }],
];

const themes = ['light', 'dark'] as const;

// Two themes with seven stages each make 14 cases. The stage is spread behind the theme, so theme
// and text fill the title in that order.
test.each(themes.flatMap(theme => stages.map(stage => [theme, ...stage] as const)))(
	'everybody can use the tab in the %s theme where it says “%s”',
	async (theme, text, changes) => {
		await setSystemTheme(theme);
		const { screen, press } = await open(changes);
		await expect.element(screen.getByText(text).first()).toBeVisible();
		// The form appears just in some of the stages. Its advanced part is opened and an option
		// chosen there, so that the controls inside are checked as well.
		if (screen.getByTestId('shard-collection-form').query()) {
			await press('Advanced Shard Key Configuration');
			await screen.getByText('Use hashed index as the shard key').click();
		}
		await expectAccessible(text);
	},
);
