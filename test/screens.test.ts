import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { buildSettings } from '@gannet/gannet-build-settings';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import axe from 'axe-core';
import { expect, onTestFinished, test } from 'vitest';
import { chooseFile, startProgram, typeIntoField } from './program';

const findProblems = readFileSync(join(import.meta.dirname, 'find-problems.js'), 'utf8');

/** The smallest window, a projector's when everything in it is larger, and the smallest one when it is twice as large. */
const sizes = {
	'100 %': { scale: 1, width: 1025, height: 640 },
	'144 %': { scale: 1.44, width: 889, height: 500 },
	'200 %': { scale: 2, width: 512, height: 320 },
};

function createHome() {
	const home = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	onTestFinished(() => rmSync(home, { recursive: true, maxRetries: 9, retryDelay: 100 }));
	const folder = join(home, '.config', buildSettings.FERRULE_PRODUCT_NAME, 'FavoriteQueries');
	mkdirSync(folder, { recursive: true });
	const _id = '00000000-0000-4000-8000-000000000001';
	const date = { $date: '2026-12-30T10:00:00Z' };
	const query = { _id, _name: 'Returned orders', _ns: 'shop.orders', filter: { status: 'returned' } };
	writeFileSync(join(folder, `${_id}.json`), JSON.stringify({ ...query, _lastExecuted: date, _dateSaved: date }));
	return home;
}

test('every screen can be used in the smallest window, enlarged, and in both themes', {
	timeout: 600_000,
}, async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const program = await startProgram({
		home: createHome(),
		args: ['--enableDataModeling', deployment.connectionString],
	});
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	window.setDefaultTimeout(20_000);
	const printed: string[] = [];
	window.on('console', message => printed.push(message.text()));
	const { host } = new URL(deployment.connectionString);
	const dialog = window.getByRole('dialog').last();
	const button = (name: string | RegExp) => window.getByRole('button', { name, exact: true }).first();
	const inDialog = (name: string | RegExp) => dialog.getByRole('button', { name, exact: true }).first();
	const row = (name: string) => window.getByRole('treeitem', { name, exact: true });
	const card = (name: string) => window.getByRole('gridcell', { name, exact: true });
	const subtab = (name: string) => window.getByRole('tablist', { name: 'Collection Tabs' }).getByRole('tab', { name });
	const tab = (name: string) => dialog.getByRole('tab', { name });
	const chooseItem = async (opener: string, item: string) => {
		await button(opener).click();
		await window.getByRole('menuitem', { name: item }).first().click();
	};
	const close = async () => {
		await window.keyboard.press('Escape');
		await dialog.waitFor({ state: 'detached' });
	};
	/** As "Zoom In" does it. */
	const setSize = async ({ scale, ...pixels }: (typeof sizes)['100 %']) => {
		await window.evaluate(`document.documentElement.style.setProperty('--scale', '${scale}')`);
		await window.setViewportSize(pixels);
	};

	const screens: Record<string, () => Promise<unknown>> = {
		Welcome: async () => {
			await window.getByRole('treeitem', { name: host, exact: true, expanded: true }).waitFor();
			await window.getByText('Connected to').waitFor();
		},
		'New connection': async () => {
			const toast = button('Close Message');
			while (await toast.count()) await toast.click({ timeout: 1000 }).catch(() => {});
			await button('Add new connection').click();
		},
		'Connection: General': () => dialog.getByText('Advanced Connection Options').click(),
		'Connection: Authentication': () => tab('Authentication').click(),
		'Connection: TLS': () => tab('TLS').click(),
		'Connection: Proxy': () => tab('Proxy').click(),
		'Connection: Encryption': () => tab('Encryption').click(),
		'Connection: Advanced': () => tab('Advanced').click(),
		Settings: async () => {
			await close();
			await window.keyboard.press('Control+,');
			await dialog.waitFor();
		},
		'Settings: Theme': () => tab('Theme').click(),
		'Settings: Privacy': () => tab('Privacy').click(),
		'Settings: Proxy': () => tab('Proxy').click(),
		'Settings: OIDC': () => tab('OIDC').click(),
		'Export connections': async () => {
			await close();
			await chooseItem('Show actions', 'Export connections');
			await dialog.waitFor();
		},
		Databases: async () => {
			await close();
			await row(host).click();
			await card('shop').waitFor();
		},
		'Create database': () =>
			window.getByTestId('namespace-grid-controls').getByRole('button', { name: 'Create database' }).click(),
		'Drop database': async () => {
			await close();
			await row('shop').hover();
			await row('shop').getByRole('button', { name: 'Drop database' }).click();
		},
		Collections: async () => {
			await close();
			await card('shop').click();
			await card('orders').waitFor();
		},
		'Create collection': () =>
			window.getByTestId('namespace-grid-controls').getByRole('button', { name: 'Create collection' }).click(),
		Documents: async () => {
			await close();
			await card('orders').click();
			await window.getByText('1 – 25 of 5000').first().waitFor();
		},
		'Documents: JSON': () => window.getByLabel('E-JSON View').click(),
		'Documents: table': () => window.getByLabel('Table View').click(),
		'Edited document': async () => {
			await window.getByLabel('Document list').click();
			await window.getByTestId('document-list-item').first().hover();
			await button('Edit document').click();
			await window.getByTestId('document-list-item').getByRole('button', { name: 'Cancel' }).waitFor();
		},
		'No results': async () => {
			await window.getByTestId('document-list-item').getByRole('button', { name: 'Cancel' }).click();
			const filter = window.getByRole('textbox', { name: 'Filter' });
			await filter.click();
			await filter.getByText('{}').waitFor();
			await window.keyboard.insertText("status: 'lost'");
			await window.keyboard.press('Enter');
			await window.getByText('No results').first().waitFor();
		},
		'Query options': async () => {
			await button('Reset query').click();
			await window.getByText('1 – 25 of 5000').first().waitFor();
			await button(/Options/).click();
		},
		'Insert document': () => chooseItem('Add data', 'Insert document'),
		'Update documents': async () => {
			await inDialog('Cancel').click();
			await button('Update').click();
		},
		'Delete documents': async () => {
			await inDialog('Cancel').click();
			await button('Delete').click();
		},
		Export: async () => {
			await close();
			await chooseItem('Export Data', 'Export the full collection');
		},
		'Export to language': async () => {
			await close();
			await button('Open export to language').click();
		},
		Explain: async () => {
			await close();
			await button('Explain query').click();
			await window.getByTestId('explain-plan-summary').waitFor();
		},
		Import: async () => {
			await close();
			await chooseItem('Add data', 'Import JSON or CSV file');
			await chooseFile(window, resolve('test/files/debian-releases.csv'));
			await window.getByRole('dialog', { name: 'Import' }).getByText('Lenny', { exact: true }).waitFor();
		},
		'Aggregations: stages': async () => {
			await close();
			await subtab('Aggregations').click();
			await window.getByRole('button', { name: 'first stage.' }).click();
			await typeIntoField(window, '$match');
			await window.keyboard.press('Enter');
			await window.getByTestId('stage-card').locator('.cm-content').and(window.locator(':focus')).waitFor();
			await window.keyboard.press('Control+A');
			await window.keyboard.insertText("{ status: 'open' }");
			await window.getByText('Sample of 10 documents').waitFor();
		},
		'Aggregations: focus mode': () => button('Open stage in focus mode').click(),
		'Aggregations: wizard': async () => {
			await close();
			await button('Toggle Stage Wizard').click();
		},
		'Aggregations: results': async () => {
			await button('Toggle Stage Wizard').click();
			await button('Run aggregation').click();
			await window.getByTestId('aggregation-results-range').waitFor();
		},
		'Aggregations: text': async () => {
			await button('Edit').click();
			await window.getByRole('tab', { name: 'Text' }).click();
		},
		'Schema: start': () => subtab('Schema').click(),
		Schema: async () => {
			await button('Analyze schema').click();
			await window.getByText('sample of 1000 documents').waitFor();
		},
		Indexes: () => subtab('Indexes').click(),
		'Create index': () => button(/^Create( Index)?$/i).click(),
		Validation: async () => {
			await close();
			await subtab('Validation').click();
		},
		'Validation: rules': async () => {
			await button('Generate rules').click();
			await window.getByText('Rules generated. Please review before applying.').waitFor();
		},
		'My Queries': async () => {
			await button('My Queries').click();
			await window.getByRole('gridcell', { name: 'Returned orders' }).waitFor();
		},
		Performance: async () => {
			await row(host).hover();
			await row(host).getByRole('button', { name: 'Show actions' }).click();
			await window.getByRole('menuitem', { name: 'View performance metrics' }).click();
			await window.locator('.serverstats-chart').first().waitFor(); // at the second poll
		},
		Shell: async () => {
			await row(host).hover();
			await row(host).getByRole('button', { name: 'Open VeltoDB shell' }).click();
			await window.getByTestId('shell').getByText('test').waitFor();
		},
		'Data Modeling': () => button('Data Modeling').click(),
		'New diagram': () => button('Generate diagram').click(),
		Diagram: async () => {
			const choose = async (field: string, option: string) => {
				await window.getByRole('combobox', { name: field }).click();
				await window.getByRole('option', { name: option }).first().click();
			};
			await window.getByLabel('New data model name').fill('Shop');
			await window.keyboard.press('Enter');
			await choose('Select connection', host);
			await button('Next').click();
			await choose('Select database', 'shop');
			await button('Next').click();
			await button('Generate').click();
			await window.getByRole('group', { name: 'orders', exact: true }).click();
		},
	};

	await window.evaluate(axe.source);
	await window.evaluate(findProblems);
	const found: Record<string, string[]> = {};
	for (const [name, show] of Object.entries(screens)) {
		await show().catch(cause => {
			throw new Error(`"${name}" doesn't open`, { cause });
		});
		await window.mouse.move(900, 5); // where nothing answers to the pointer
		for (const [size, pixels] of Object.entries(sizes)) {
			await setSize(pixels);
			// Colours are the same at each size.
			for (const colorScheme of size === '100 %' ? (['light', 'dark'] as const) : (['light'] as const)) {
				await window.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
				const problems = await window.evaluate<string[]>(`findProblems({ onlyColors: ${colorScheme === 'dark'} })`);
				if (problems.length) found[`${name}, ${size}, ${colorScheme}`] = problems;
			}
		}
		await setSize(sizes['100 %']);
	}
	expect(found).toEqual({});
	expect(printed).toEqual([]);
});
