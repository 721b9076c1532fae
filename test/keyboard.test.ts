import { VeltoClient } from '@gannet/driver/host';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import type { Locator, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './program';

/** Notes what a screen reader says by itself: what changes in live regions, and alerts that appear. */
const listen = `{
	const live = '[aria-live]:not([aria-live=off]), [role=status], [role=alert], [role=log]';
	globalThis.heard = [];
	new MutationObserver(changes => {
		for (const { target, addedNodes } of changes) {
			const region = (target.closest ? target : target.parentElement)?.closest(live);
			const alerts = [...addedNodes].flatMap(node => (node.querySelectorAll ? [node, ...node.querySelectorAll('*')] : []));
			for (const element of [region, ...alerts.filter(node => node.matches('[role=alert]'))])
				if (element?.textContent) heard.push(element.textContent);
		}
	}).observe(document.body, { subtree: true, childList: true, characterData: true });
}`;

function useKeyboard(window: Page) {
	const focused = window.locator(':focus');
	return {
		focused,
		/** Presses a key until the focus has arrived. */
		async goTo(target: Locator, key = 'Tab') {
			const passed: string[] = [];
			while (!(await target.and(focused).count())) {
				if (passed.length > 60) throw new Error(`${key} doesn't lead to ${target}, only to ${passed.join(', ')}`);
				await window.keyboard.press(key);
				passed.push(
					await window.evaluate<string>(
						'document.activeElement.ariaLabel ?? document.activeElement.textContent.slice(0, 30)',
					),
				);
			}
		},
		async hear(text: string | RegExp) {
			const getHeard = () => window.evaluate<string[]>('heard');
			await expect.poll(getHeard).toContainEqual(expect.stringMatching(text));
			await window.evaluate('heard.length = 0');
			expect(await focused.count(), `the focus after "${text}"`).toBe(1);
		},
	};
}

test('somebody who neither sees nor points connects, queries, edits, inserts, runs a pipeline and disconnects', async () => {
	const deployment = await startDemoDeployment();
	onTestFinished(() => deployment.close());
	const client = await new VeltoClient(deployment.connectionString).connect();
	onTestFinished(() => client.close());
	const customers = client.db('shop').collection('customers');
	const program = await startProgram();
	onTestFinished(() => program.stop());
	const window = await program.getWindow();
	const { keyboard } = window;
	const { focused, goTo, hear } = useKeyboard(window);
	const dialog = window.getByRole('dialog');
	const button = (name: string) => window.getByRole('button', { name, exact: true });
	const row = (name: string) => window.getByRole('treeitem', { name, exact: true });
	const { host } = new URL(deployment.connectionString);
	await button('Add new connection').first().waitFor();
	await window.evaluate(listen);

	await goTo(button('Add new connection'));
	await keyboard.press('Enter');
	await dialog.getByRole('textbox', { name: 'URI' }).and(focused).waitFor();
	await keyboard.press('Control+A');
	await keyboard.insertText(deployment.connectionString);
	await goTo(dialog.getByRole('button', { name: 'Save & Connect' }));
	await keyboard.press('Enter');
	await hear('Connected to');
	await dialog.waitFor({ state: 'detached' });

	await row('shop').waitFor();
	await goTo(window.getByRole('treeitem'));
	await goTo(row('shop'), 'ArrowDown');
	await keyboard.press('ArrowRight');
	await row('customers').waitFor();
	await goTo(row('customers'), 'ArrowDown');
	await keyboard.press('Enter');
	await hear('1 – 25 of 600');

	const filter = { 'address.country': 'PT' };
	const count = await customers.countDocuments(filter);
	await goTo(window.getByRole('textbox', { name: 'Filter' }));
	await window.getByRole('textbox', { name: 'Filter' }).getByText('{}').waitFor();
	await keyboard.type("'address.country': 'PT'");
	await keyboard.press('Enter');
	await hear(`1 – 25 of ${count}`);

	const [first] = await customers.find(filter).limit(1).toArray();
	const item = window.getByTestId('document-list-item').first();
	await goTo(window.getByLabel(/^Document \w{24}$/));
	await keyboard.press('Enter');
	await goTo(item.getByRole('button', { name: 'Edit document' }));
	await keyboard.press('Enter');
	await goTo(item.getByRole('textbox', { name: /email/ }));
	await keyboard.press('Control+A');
	await keyboard.type('new@example.com');
	await goTo(item.getByRole('button', { name: 'Update' }));
	await keyboard.press('Enter');
	await hear('Document updated.');
	expect(await customers.findOne({ _id: first?._id })).toEqual({ ...first, email: 'new@example.com' });

	await goTo(button('Add data'), 'Shift+Tab');
	await keyboard.press('Enter');
	await goTo(window.getByRole('menuitem', { name: 'Insert document' }), 'ArrowDown');
	await keyboard.press('Enter');
	await dialog.getByRole('textbox').and(focused).waitFor();
	await keyboard.press('Control+A');
	await keyboard.insertText('{ "_id": 1 }');
	await keyboard.press('Control+M'); // the way out of an editor in which Tab is part of the text
	await goTo(dialog.getByRole('button', { name: 'Insert' }));
	await keyboard.press('Enter');
	await hear('Document failed validation');
	await goTo(dialog.getByRole('textbox'), 'Shift+Tab');
	await keyboard.press('Control+A');
	await keyboard.insertText(JSON.stringify({ ...first, _id: 1 }));
	await keyboard.press('Control+M');
	await goTo(dialog.getByRole('button', { name: 'Insert' }));
	await keyboard.press('Enter');
	await hear(`of ${count + 1}`);
	await dialog.waitFor({ state: 'detached' });
	expect(await customers.countDocuments({ _id: 1 })).toBe(1);

	await goTo(window.getByRole('tab', { name: 'Documents' }), 'Shift+Tab');
	await keyboard.press('ArrowRight');
	await button('first stage.').waitFor();
	const stages = { $match: filter, $sort: { email: 1 }, $skip: 1 };
	for (const [index, [operator, body]] of Object.entries(stages).entries()) {
		await goTo(button('Add stage').last());
		await keyboard.press('Enter');
		await window.getByRole('combobox', { name: 'Select a stage operator' }).locator('input').and(focused).waitFor();
		await keyboard.type(operator);
		await keyboard.press('Enter');
		await window
			.getByRole('textbox', { name: `Body of stage ${index + 1}` })
			.and(focused)
			.waitFor();
		await keyboard.press('Control+A');
		await keyboard.insertText(JSON.stringify(body));
		await keyboard.press('Control+M');
	}
	await keyboard.press('Control+Enter');
	await hear('Showing 1 – 20');
	await goTo(button('count results'));
	await keyboard.press('Enter');
	await hear(`Showing 1 – 20 of ${count}`);
	await button('Refresh document count').and(focused).waitFor();

	await goTo(window.getByRole('treeitem'), 'Shift+Tab');
	await keyboard.press('Home');
	await row(host).and(focused).waitFor();
	await goTo(row(host).getByRole('button', { name: 'Show actions' }));
	await keyboard.press('Enter');
	await goTo(window.getByRole('menuitem', { name: 'Disconnect' }), 'ArrowDown');
	await keyboard.press('Enter');
	// The pipeline isn't saved.
	await goTo(dialog.getByRole('button', { name: 'Close tab' }));
	await keyboard.press('Enter');
	await row('shop').waitFor({ state: 'detached' });
	await window.getByRole('tree').locator(':focus').waitFor();
});
