import type { CollectionTabEvents, Registry } from '@gannet/collection-tab-contracts';
import { ConnectionString } from '@gannet/connection-string';
import { FakeDataService } from '@gannet/data-service-types';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible } from '@gannet/gannet-components/test';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ExportToLanguage } from '.';
import { countPipelineStages } from './store';

/** Opens a collection's tab and gives the registry on which its parts tell each other what to open. */
async function open(preferences = {}) {
	let registry: Registry<CollectionTabEvents> | undefined;
	const Listener = registerGannetPlugin(
		{
			name: 'Listener',
			component: () => null,
			activate(_props: object, { localAppRegistry }) {
				registry = localAppRegistry;
				return { store: {}, deactivate() {} };
			},
		},
		{},
	);
	const dataService = new FakeDataService({ shop: { orders: {} } });
	const connectionString = new ConnectionString('veltodb://ann:secret@localhost/?appName=VeltoDB+Gannet+1&tls=false');
	dataService.getConnectionString = () => connectionString;
	await renderTestWindow({
		collectionTabs: { modals: [ExportToLanguage, Listener] },
		tabs: [{ type: 'Collection', connectionId: 'a', namespace: 'shop.orders' }],
		dataService,
		preferences,
	});
	await expect.poll(() => registry).toBeTruthy();
	return registry as Registry<CollectionTabEvents>;
}

const output = page.getByTestId('export-to-language-output');
const box = (name: string) => page.getByRole('checkbox', { name });

async function choose(language: string) {
	await page.getByTestId('export-to-language-modal').getByRole('button', { name: 'Language Picker' }).last().click();
	await page.getByRole('option', { name: language }).click();
	// Until the list has faded out, Escape is for it.
	await expect.element(page.getByRole('listbox')).not.toBeInTheDocument();
}

test('a query becomes code of the chosen language, alone or as a program', async () => {
	const registry = await open();
	registry.emit('open-query-export-to-language', { filter: '{a:1}', sort: '', limit: '5', hint: '{}' }, 'Query');
	await expect.element(page.getByRole('dialog', { name: 'Export Query To Language' })).toBeVisible();
	await expect.element(page.getByTestId('export-to-language-input')).toHaveTextContent('{ a: 1 }');
	await expect.element(output).toHaveTextContent("{'a': 1}");
	await expect.element(page.getByText('Without it the code has only the filter.')).toBeVisible();

	await page.getByText('Include Driver Syntax').click();
	await page.getByText('Include Import Statements').click();
	await expect.element(output).toHaveTextContent('from veltodb import VeltoClient');
	await expect.element(output).toHaveTextContent("VeltoClient('veltodb://ann:secret@localhost/?tls=false')");
	await expect.element(output).toHaveTextContent('.limit(5)');
	await expect.element(output).not.toHaveTextContent('.sort');

	await choose('Java');
	await page.getByText('Use Builders').click();
	await expect.element(output).toHaveTextContent('var filter = eq("a", 1);');
	await choose('Go');
	await expect.element(output).toHaveTextContent('filter := veltodb.Document{{"a", 1}}');
	expect(box('Use Builders').query()).toBeNull();
	await expectAccessible('a query as code');

	await userEvent.keyboard('{Escape}');
	await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
	registry.emit(
		'open-query-export-to-language',
		{ filter: '', collation: "{ locale: 'de' }", hint: '{}' },
		'Delete Query',
	);
	await expect.element(page.getByRole('dialog', { name: 'Export Delete Query To Language' })).toBeVisible();
	await expect
		.element(output)
		.toHaveTextContent('DeleteMany(filter, veltodb.Document{{"collation", veltodb.Document{{"locale", "de"}}}})');
	await choose('Java');
	await expect.element(box('Use Builders')).toBeChecked();
});

test('a wrong text shows why it has no translation, and stays as it was typed', async () => {
	const registry = await open();
	registry.emit('open-query-export-to-language', { filter: '{a:1,b:0b1}' }, 'Query');
	await expect
		.element(page.getByRole('alert'))
		.toHaveTextContent("extraneous input 'b1' expecting {'}', ','} (line 1, column 9)");
	await expect.element(page.getByTestId('export-to-language-input')).toHaveTextContent('{a:1,b:0b1}');
	await expect.element(output).toHaveTextContent(/^$/);

	registry.emit('open-query-export-to-language', { filter: '{}', sort: '{\n  a }' }, 'Query');
	await page.getByText('Include Driver Syntax').click();
	await expect.element(page.getByRole('alert')).toHaveTextContent('Sort: ');
	await expect.element(page.getByRole('alert')).toHaveTextContent('(line 2, column 5)');
	await page.getByText('Include Driver Syntax').click();

	expect(() => registry.emit('open-query-export-to-language', {}, 'Pipeline' as never)).toThrow(
		'Export mode "Pipeline" is not a valid export mode value for query export',
	);
	registry.emit('open-aggregation-export-to-language', '[{ $match: { $expr: true } }]');
	await expect.element(page.getByRole('dialog', { name: 'Export Pipeline To Language' })).toBeVisible();
	await expect.element(output).toHaveTextContent("[{'$match': {'$expr': True}}]");
	expect(page.getByRole('alert').query()).toBeNull();
});

test('the password is hidden from those who may not see it', async () => {
	const registry = await open({ protectConnectionStrings: true });
	registry.emit('open-query-export-to-language', { filter: '{}' }, 'Query');
	await page.getByText('Include Driver Syntax').click();
	await expect.element(output).toHaveTextContent('VeltoClient(');
	await expect.element(output).not.toHaveTextContent('secret');
});

test.each([
	['[{ $match: {} }, { $limit: 5 }]', 2],
	['{ $match: {} }', -1],
	['[', -1],
])('the stages of %s are counted', (text, count) => {
	expect(countPipelineStages(text)).toBe(count);
});
