import { setWindowEndpoint, type WindowEndpoint } from '@gannet/ferrule-ipc';
import { GannetComponentsProvider, showConfirmation } from '@gannet/gannet-components/page';
import { StrictMode } from 'react';
import { Provider } from 'react-redux';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { FindBar } from './find-bar';
import { activateFind, toggleBar } from './store';

test('the bar takes the focus, tells when there is nothing, and gives the focus back', async () => {
	const call = async (name: string, text: string) => (name === 'app:find-in-page' ? text === 'shop' : undefined);
	setWindowEndpoint({ call } as Partial<WindowEndpoint> as WindowEndpoint);
	const { store, context } = activateFind();
	const screen = await render(
		<StrictMode>
			<GannetComponentsProvider>
				<Provider store={store} context={context}>
					<button type="button">Before</button>
					<button type="button" role="tab" aria-controls="panel">
						Tab
					</button>
					<div role="tabpanel" id="panel">
						Content
					</div>
					<FindBar />
				</Provider>
			</GannetComponentsProvider>
		</StrictMode>,
	);
	const before = screen.getByRole('button', { name: 'Before' });
	await before.click();
	store.dispatch(toggleBar());
	await expect.element(screen.getByRole('textbox')).toHaveFocus();
	await userEvent.keyboard('shops{Enter}');
	await expect.element(screen.getByRole('status')).toHaveTextContent('No results');
	await userEvent.keyboard('{Backspace}{Enter}');
	await expect.element(screen.getByRole('status')).toBeEmptyDOMElement();
	for (const [key, isConfirmed] of [
		['{Enter}', true],
		['{Escape}', false],
	] as const) {
		const answer = showConfirmation({});
		await expect.element(page.getByRole('button', { name: 'Confirm' })).toHaveFocus();
		await userEvent.keyboard(key);
		expect(await answer).toBe(isConfirmed);
		await expect.element(screen.getByRole('textbox')).toHaveFocus();
	}
	await userEvent.keyboard('{Escape}');
	await expect.element(before).toHaveFocus();
	expect(screen.getByRole('textbox').elements()).toEqual([]);

	store.dispatch(toggleBar());
	await expect.element(screen.getByRole('textbox')).toHaveFocus();
	before.element().remove();
	await userEvent.keyboard('{Escape}');
	await expect.element(screen.getByRole('tab')).toHaveFocus();
});
