import type { ConnectionInfo } from '@gannet/connection-info';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import type { ComponentProps } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { defaultConnectionString } from '../connection-string-parts';
import { ConnectionFormModal } from './connection-form-modal';

beforeEach(() => page.viewport(1200, 900));

type Props = ComponentProps<typeof ConnectionFormModal>;

const createInfo = (connectionString: string, other: Partial<ConnectionInfo> = {}): ConnectionInfo => ({
	id: 'a',
	connectionOptions: { connectionString },
	...other,
});

async function show(info: ConnectionInfo, other: Partial<Props> = {}) {
	const handlers = {
		setOpen: vi.fn(),
		onCancel: vi.fn(),
		onSaveClicked: vi.fn<NonNullable<Props['onSaveClicked']>>(),
		onConnectClicked: vi.fn(),
		onSaveAndConnectClicked: vi.fn<NonNullable<Props['onSaveAndConnectClicked']>>(),
	};
	const draw = (changes: Partial<Props> = {}) => (
		<GannetComponentsProvider>
			<ConnectionFormModal isOpen {...handlers} initialConnectionInfo={info} {...other} {...changes} />
		</GannetComponentsProvider>
	);
	const screen = await render(draw());
	const field = screen.getByRole('textbox', { name: 'URI' });
	return {
		screen,
		handlers,
		field,
		getText: () => (field.element() as HTMLTextAreaElement).value,
		change: (changes: Partial<Props>) => screen.rerender(draw(changes)),
	};
}

test('a pasted connection string takes the place of the default one, and is saved with its name and colour', async () => {
	const { screen, handlers, field, getText } = await show(createInfo(defaultConnectionString));
	await expect.element(field).toHaveFocus();
	await userEvent.keyboard('veltodb://ann@prod{Enter}');
	await expect.element(screen.getByTestId('connection-error-summary')).toHaveTextContent('Password is missing.');
	expect(handlers.onSaveAndConnectClicked).not.toHaveBeenCalled();

	// In the middle of the text, which the form meanwhile completes for itself.
	await userEvent.keyboard('{ArrowLeft>5}{/ArrowLeft}:pw');
	expect(getText()).toBe('veltodb://ann:pw@prod');
	await expect.element(screen.getByRole('textbox', { name: 'Name' })).toHaveValue('prod');
	await screen.getByRole('button', { name: 'Color' }).click();
	await screen.getByRole('option', { name: 'Blue' }).click();
	await screen.getByText('Favorite this connection').click();
	await screen.getByRole('textbox', { name: 'Name' }).fill('Shop');
	await userEvent.keyboard('{Enter}');
	expect(handlers.onSaveAndConnectClicked).toHaveBeenCalledExactlyOnceWith({
		id: 'a',
		connectionOptions: { connectionString: 'veltodb://ann:pw@prod/' },
		favorite: { name: 'Shop', color: 'color3' },
		savedConnectionType: 'favorite',
	});
});

test('the advanced options open in sight, and the titles of their tabs stay below the pointer', async () => {
	await page.viewport(1280, 692);
	const { screen } = await show(createInfo(defaultConnectionString));
	await screen.getByText('Advanced Connection Options').click();
	await expect.element(screen.getByRole('textbox', { name: 'Host' })).toBeInViewport({ ratio: 1 });
	const tab = (name: string) => screen.getByRole('tab', { name });
	const getTop = () => tab('General').element().getBoundingClientRect().top;
	const top = getTop();
	for (const name of ['Advanced', 'Proxy/SSH']) {
		await tab(name).click();
		expect(getTop()).toBe(top);
	}
});

test('Escape asks before what was typed is lost, and the name that follows the hosts is there to be replaced', async () => {
	const { screen, handlers, field } = await show(createInfo(defaultConnectionString));
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to close the dialog?' });
	await expect.element(field).toHaveFocus();
	await userEvent.keyboard('veltodb://prod/');
	await screen.getByRole('textbox', { name: 'Name' }).click();
	await userEvent.keyboard('Shop');
	await expect.element(screen.getByRole('textbox', { name: 'Name' })).toHaveValue('Shop');
	await userEvent.keyboard('{Escape}');
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(question).not.toBeInTheDocument();
	expect(handlers.setOpen).not.toHaveBeenCalled();
	await userEvent.keyboard('{Escape}');
	await question.getByRole('button', { name: 'Close dialog' }).click();
	await vi.waitFor(() => expect(handlers.setOpen).toHaveBeenCalledExactlyOnceWith(false));
	await screen.unmount();

	const untouched = await show(createInfo(defaultConnectionString));
	await expect.element(untouched.field).toHaveFocus();
	await userEvent.keyboard('{Escape}');
	expect(untouched.handlers.setOpen).toHaveBeenCalledExactlyOnceWith(false);
	await untouched.change({ isUnsaved: true });
	await userEvent.keyboard('{Escape}');
	await expect.element(question).toBeVisible();
});

test('only whoever types in the connection string sees its password', async () => {
	const { screen, field, getText, change } = await show(
		createInfo('veltodb://ann:a-long-password@prod/', { lastUsed: new Date() }),
	);
	const masked = 'veltodb://ann:*****@prod/';
	await expect.element(field).toHaveAttribute('autocomplete', 'off'); // or the browser writes it to the disk
	await field.click({ force: true });
	expect(getText()).toBe(masked);
	const toggle = screen.getByRole('switch', { name: 'Edit Connection String' });
	const question = screen.getByRole('dialog', { name: 'Are you sure you want to edit your connection string?' });
	await toggle.click();
	await question.getByRole('button', { name: 'Cancel' }).click();
	await expect.element(toggle).not.toBeChecked();
	await toggle.click();
	await question.getByRole('button', { name: 'Confirm' }).click();
	await expect.element(toggle).toBeChecked();
	expect(getText()).toBe(masked);

	// The caret goes where the pointer is, also in the text that has just appeared.
	await field.click({ position: { x: 20, y: 18 } });
	await userEvent.keyboard('{Home}{ArrowRight>10}{/ArrowRight}jo');
	expect(getText()).toBe('veltodb://joann:a-long-password@prod/');
	await userEvent.tab();
	expect(getText()).toBe('veltodb://joann:*****@prod/');
	await field.fill('veltodb://ann:other@prod/');
	expect(getText()).toBe('veltodb://ann:other@prod/');
	// Nor does it stay in sight when the connection opens meanwhile.
	await change({ disableEditingConnectedConnection: true });
	expect(getText()).toBe('veltodb://ann:*****@prod/');
});

test.each<[string, Partial<Props>, string[], string]>([
	['new', { onConnectClicked: undefined }, ['Cancel', 'Save', 'Save & Connect'], 'Manage your connection settings'],
	['closed', {}, ['Cancel', 'Save', 'Connect', 'Save & Connect'], 'Manage your connection settings'],
	[
		'open',
		{
			disableEditingConnectedConnection: true,
			onDisconnectClicked: () => {},
			onConnectClicked: undefined,
			onSaveAndConnectClicked: undefined,
		},
		['Cancel', 'Save'],
		'While connected, you may only personalize',
	],
	[
		'protected',
		{ protectConnectionStrings: true },
		['Cancel', 'Save', 'Connect', 'Save & Connect'],
		'while the "Protect Connection String Secrets" setting is enabled.',
	],
])('what a connection that is %s offers', async (_state, props, buttons, text) => {
	const { screen, field } = await show(createInfo('veltodb://ann:pw@prod/', { lastUsed: new Date() }), props);
	await expect.element(screen.getByText(text)).toBeVisible();
	const footer = screen.getByTestId('connection-form-buttons').element();
	expect([...footer.children].map(button => button.textContent)).toEqual(buttons);
	const canUnlock = !props.disableEditingConnectedConnection && !props.protectConnectionStrings;
	expect(screen.getByRole('switch').elements()).toHaveLength(canUnlock ? 1 : 0);
	await expect.element(field).toBeDisabled();
});

test('a connection may be saved unfinished, and a failure is told', async () => {
	const info = createInfo('veltodb://@prod/?authMechanism=PLAIN', { favorite: { name: '' } });
	const { screen, handlers } = await show(info, { connectionErrorMessage: 'refused' });
	await expect.element(screen.getByRole('dialog', { name: 'Edit Connection' })).toBeVisible();
	const summary = screen.getByTestId('connection-error-summary');
	await expect.element(summary).toHaveTextContent('refused');
	await screen.getByRole('button', { name: 'Connect', exact: true }).click();
	await expect.element(summary).toHaveTextContent('Username is missing.');
	expect(handlers.onConnectClicked).not.toHaveBeenCalled();
	handlers.onSaveClicked.mockRejectedValueOnce(new Error('disk full'));
	await screen.getByRole('button', { name: 'Save', exact: true }).click();
	await expect.element(summary).toHaveTextContent('Unable to save connection: disk full');
});
