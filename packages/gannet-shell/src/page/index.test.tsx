/*
 * Drives the shell workspace in a real browser, with the test in the part of the host. serveShells
 * notes what the page asks for in the variables below and takes its results from answer, which a
 * test replaces to hold a command open or to learn the id of its shell. open renders a window with
 * the given tabs on top of that, and beforeEach puts the variables back. Most checks read the text
 * of the shell as one string: commands, results, prompt and pending input in a row. The last test
 * calls the runtime without a window.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { type Connection, LostCallError, serve } from '@gannet/ferrule-ipc';
import { globalAppRegistry } from '@gannet/gannet-app-registry';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { findWork } from '@gannet/gannet-components/page';
import { expectAccessible } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { createPreferencesAccess, Preferences } from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import type { AnyWorkspacePlugin, Workspace } from '@gannet/gannet-workspaces/page';
import type { ShellListener } from '@gannet/shell-runtime';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type Shells, shellHistoryName, shellsName } from '..';
import { ShellWorkspace } from '.';
import { getShellRuntime, openShellRuntime } from './shell-runtime';

/**
 * Code that was evaluated as typed, oldest first; history has the newest first.
 */
let inputs: string[];
let hidesSecrets: boolean | undefined;
let history: string[];
let loadHistory: () => Promise<string[]>;
/**
 * The listeners of live shells by id. An entry lasts as long as its run call, so the size tells
 * how many shells there are.
 */
let running: Map<string, ShellListener>;
let databases: (string | undefined)[];
let answer: (code: string, id: string) => unknown;
let preferences: Preferences;

beforeEach(() => {
	[inputs, history, running, databases] = [[], ['older'], new Map(), []];
	answer = code => `= ${code}`;
	loadHistory = async () => history;
	preferences = new Preferences({ logger: createNoopLogger() });
	sessionStorage.clear();
});

/** Shells whose answers are given by the test. */
function serveShells(page: Connection) {
	serve(page, shellsName, {
		async run(id, { database }, listener, { signal }) {
			databases.push(database);
			running.set(id, listener);
			// Stays pending until the page aborts the call, as the real host does.
			await new Promise(resolve => signal.addEventListener('abort', resolve));
			running.delete(id);
		},
		async evaluate(id, code, { isTyped = false, hidesSecrets: hides } = {}) {
			hidesSecrets = hides;
			// Answered before anything is noted, so a question about the version appears neither
			// in inputs nor at answer.
			if (code === 'version()') return { type: null, printable: '2.5.5' };
			// Code that the page evaluates by itself gets an empty result and isn't noted.
			if (!isTyped) return { type: null, printable: undefined };
			inputs.push(code);
			return { type: null, printable: await answer(code, id) };
		},
		getCompletions: async () => [],
		getShellPrompt: async () => 'shop>',
		interrupt: async () => true,
	});
	// Calls loadHistory through a function, so that a test can still replace it once the window is
	// being served.
	serve(page, shellHistoryName, { load: () => loadHistory(), add: async input => void history.unshift(input) });
}

async function open(tabs: Partial<Workspace>[] = [{}]) {
	const access = createPreferencesAccess(() => preferences);
	const { provider: Provider } = ShellWorkspace;
	const workspace = {
		...ShellWorkspace,
		// Puts the test's own preferences around the plugin, so that a change saved in the middle
		// of a test reaches the open shell.
		provider: (props: object) => (
			<PreferencesProvider value={access}>
				<Provider {...props} />
			</PreferencesProvider>
		),
	} as AnyWorkspacePlugin;
	// A tab is a shell on connection 'a' unless the test says otherwise; an empty object is enough
	// for one.
	return renderTestWindow({
		workspaces: [workspace],
		serveHost: serveShells,
		tabs: tabs.map(tab => ({ type: 'Shell', connectionId: 'a', ...tab }) as Workspace),
		dataService: new FakeDataService({}),
	});
}

const input = page.getByRole('textbox', { name: 'Shell input' });
const shell = page.getByTestId('shell');

test('a shell that starts slowly says so, and has the focus until it can be typed in', async () => {
	// Does nothing until the page asks for the history; from then on it lets the shell start.
	let load = () => {};
	loadHistory = () =>
		new Promise(resolve => {
			load = () => resolve(history);
		});
	await open();
	await expect.element(page.getByText('Starting shell')).toBeVisible();
	// The message itself has the focus, so it isn't left on the body of the page while there is no
	// input.
	expect(document.activeElement).toHaveTextContent(/^Starting shell$/);
	load();
	await expect.element(input).toHaveFocus();
});

test('what happens while another tab is shown is there when the user comes back', async () => {
	await open([{}, { initialEvaluate: 'begin', initialInput: 'draft' }]);
	// In a row: the command, its result "= begin", the prompt and the text that is still to be
	// run.
	await expect.element(shell).toHaveTextContent(/^begin= beginshopdraft$/);
	await expect.element(input).toHaveFocus();
	let finish = (_: string) => {};
	// Keeps the next command running until finish is called, here while the other tab is shown.
	answer = () =>
		new Promise(resolve => {
			finish = resolve;
		});
	await userEvent.keyboard('{Enter}');
	await expect.element(page.getByRole('status', { name: 'Running' })).toBeVisible();
	const tabs = page.getByRole('tab');
	await tabs.first().click();
	await expect.element(shell).toHaveTextContent(/^shop$/);
	finish('done');
	// 'begin' was added before 'draft', and 'older' was there from the start.
	await expect.poll(() => history).toEqual(['draft', 'begin', 'older']);
	await tabs.last().click();
	// The initial command doesn't run again.
	await expect.element(shell).toHaveTextContent(/^begin= begindraftdoneshop$/);
	// The answer is now the code itself, so 'next' has to appear twice below, as command and as
	// result.
	answer = code => code;
	await input.click();
	await userEvent.keyboard('next{Enter}');
	await expect.element(shell).toHaveTextContent(/draftdonenextnextshop$/);

	// What is printed once the user is back stays when the command ends.
	let shellId = '';
	answer = (_, id) =>
		new Promise(resolve => {
			// There are two shells, so the id is needed to print through the listener of the right
			// one.
			[shellId, finish] = [id, resolve];
		});
	await userEvent.keyboard('long{Enter}');
	await expect.element(page.getByRole('status', { name: 'Running' })).toBeVisible();
	await tabs.first().click();
	await expect.element(shell).toHaveTextContent(/^shop$/);
	await tabs.last().click();
	await expect.element(shell).toHaveTextContent(/nextlong$/);
	// Printed before the command has ended, so it must stand between 'long' and 'end'.
	running.get(shellId)?.onPrint([{ type: null, printable: 'printed' }]);
	await expect.element(shell).toHaveTextContent(/nextlongprinted$/);
	finish('end');
	await expect.element(shell).toHaveTextContent(/nextlongprintedendshop$/);
	// 'begin' is there once, although its tab was left and shown again.
	expect(inputs).toEqual(['begin', 'draft', 'next', 'long']);
	expect(running.size).toBe(2);
});

test('other features hear of what the shell writes', async () => {
	await open();
	await expect.poll(() => running.size).toBe(1);
	const [listener] = running.values();
	const events: unknown[] = [];
	const noteWrite = (...args: unknown[]) => events.push(args);
	// Pushes the bare argument, whereas noteWrite pushes a list, so the two events can be told
	// apart.
	const noteRefresh = (about: unknown) => events.push(about);
	globalAppRegistry.on('documents-written', noteWrite).on('refresh-databases', noteRefresh);
	const about = { connectionId: 'a' };
	await listener.onWritten(['shop.orders', 'shop.a.b']);
	// Takes the events out as it reads them, so the next check starts with none. The name after
	// the first dot may have dots of its own and arrives whole.
	expect(events.splice(0)).toEqual([
		[{ ns: 'shop.orders' }, about],
		[{ ns: 'shop.a.b' }, about],
	]);
	await listener.onWritten(['shop']);
	// A thousand collections cause one refresh and not a thousand events; the other one comes from
	// the bare 'shop' above.
	await listener.onWritten(Array.from({ length: 1000 }, (_, index) => `shop.c${index}`));
	expect(events).toEqual([about, about]);
	// The registry is shared by the tests of this file, so the listeners would go on hearing later
	// ones.
	globalAppRegistry.removeListener('documents-written', noteWrite).removeListener('refresh-databases', noteRefresh);
});

test('a password is asked for whenever the user comes to the tab', async () => {
	await open([{ initialEvaluate: 'login' }, {}]);
	const tabs = page.getByRole('tab');
	await tabs.first().click();
	await expect.element(shell).toHaveTextContent(/^login= loginshop$/);
	let shellId = '';
	let finish = (_: string) => {};
	answer = (_, id) =>
		new Promise(resolve => {
			[shellId, finish] = [id, resolve];
		});
	await input.click();
	// 'next' is typed while 'ask' is still running; it must be in the input when the command has
	// ended.
	await userEvent.keyboard('ask{Enter}next');
	await expect.poll(() => shellId).toBeTruthy();
	await tabs.last().click();
	await expect.element(shell).toHaveTextContent(/^shop$/);
	// Not awaited, as the promise settles once the user has answered. The question comes while the
	// other tab is shown.
	const password = running.get(shellId)?.onPrompt('Enter password', 'password');
	await tabs.first().click();
	const field = page.getByLabelText('Enter password:');
	await expect.element(field).toHaveFocus();
	// Leaving the tab without an answer must not end the question; its field is there again and
	// has the focus.
	await tabs.last().click();
	await tabs.first().click();
	await expect.element(field).toHaveFocus();
	await userEvent.keyboard('s3cret{Enter}');
	expect(await password).toBe('s3cret');
	finish('done');
	// The password doesn't show up between the command and its result.
	await expect.element(shell).toHaveTextContent(/askdoneshopnext$/);
});

test('a command can be selected together with its result', async () => {
	answer = code => (code === 'first' ? 5 : 42);
	await open([{ initialEvaluate: 'first', initialInput: 'secon' }]);
	await expect.element(shell).toHaveTextContent(/^first5shopsecon$/);
	await expect.element(input).toHaveFocus();
	// Completes 'secon', which also shows that the caret stands behind the initial input.
	await userEvent.keyboard('d{Enter}');
	await expect.element(shell).toHaveTextContent(/^first5second42shop$/);
	await input.hover(); // a tooltip of the test before may cover the text
	// From the left edge of the first command to a point right of the last result.
	const ends = { sourcePosition: { x: 0, y: 5 }, targetPosition: { x: 100, y: 5 } };
	await userEvent.dragAndDrop(shell.getByText('first'), shell.getByText('42'), ends);
	// The prompt isn't part of the selection.
	expect(String(getSelection()).split('\n')).toEqual(['first', '5', 'second', '42']);
});

test('a tab asks before a running script or a long text ends with it', async () => {
	let finish = () => {};
	answer = () =>
		new Promise(resolve => {
			finish = () => resolve('done');
		});
	await open([{}, {}]);
	await page.getByRole('tab').first().click();
	await input.click();
	await userEvent.keyboard('loop{Enter}');
	await expect.element(page.getByRole('status', { name: 'Running' })).toBeVisible();
	await page.getByRole('tab').last().click();
	// The script counts although its tab isn't the one shown.
	expect(findWork()).toEqual(['the running script']);
	finish();
	await expect.poll(() => findWork()).toEqual([]);
	await input.click();
	await userEvent.keyboard('db.people.deleteMany(');
	// These 21 characters are too few to be worth a question; with the rest of the command they
	// are enough.
	expect(findWork()).toEqual([]);
	// A doubled brace types a single one, because a brace alone begins the name of a key.
	await userEvent.keyboard("{{ status: 'old', at: {{ $lt: ISODate('2020-01-01') }");
	expect(findWork()).toEqual(['the text typed into the shell']);
	await page.getByRole('tab').last().hover();
	await page.getByRole('button', { name: 'Close Tab' }).last().click();
	await expect.element(page.getByRole('dialog')).toHaveTextContent('the text typed into the shell');
	await page.getByRole('button', { name: 'Cancel' }).click();
});

test('scripts learn whether connection strings are protected', async () => {
	await open();
	await expect.element(shell).toHaveTextContent('shop');
	expect(hidesSecrets).toBe(false);
	await preferences.savePreferences({ protectConnectionStrings: true });
	await input.click();
	// The setting is passed along with an evaluation, so a command has to run before the host can
	// see the change.
	await userEvent.keyboard('x{Enter}');
	await expect.poll(() => hidesSecrets).toBe(true);
});

test('a shell ends with its tab', async () => {
	await open();
	await expect.element(shell).toHaveTextContent('shop');
	await page.getByRole('button', { name: 'Shell Info' }).click();
	// The number is the answer that serveShells gives to version().
	await expect.element(page.getByRole('heading', { name: 'veltosh v2.5.5' })).toBeVisible();
	await expectAccessible('what the shell is');
	await page.getByRole('button', { name: 'Close', exact: true }).click();
	await page.getByRole('tab').hover();
	await page.getByRole('button', { name: 'Close Tab' }).click();
	await expect.poll(() => running.size).toBe(0);
});

test('who wants only to read has no shell, whatever it is doing; the next one begins below what was there', async () => {
	await open([{ initialEvaluate: 'begin' }]);
	await expect.element(shell).toHaveTextContent(/^begin= beginshop$/);
	// Never settles: the shell has to end without waiting for its command.
	answer = () => new Promise(() => {});
	await input.click();
	await userEvent.keyboard('forever{Enter}');
	await expect.element(page.getByRole('status', { name: 'Running' })).toBeVisible();
	await userEvent.keyboard('typed');
	// As if the user had switched databases; the next shell must begin in this one.
	for (const listener of running.values()) await listener.onDatabaseChange('old');
	await preferences.savePreferences({ readOnly: true });
	await expect.element(page.getByText('VeltoDB Shell is disabled in your Settings.')).toBeVisible();
	await expect.poll(() => running.size).toBe(0);
	await preferences.savePreferences({ readOnly: false });
	// Output and unfinished input come from before the shell was disabled.
	await expect.element(shell).toHaveTextContent(/^begin= beginforever.*typed$/);
	// The new shell runs neither the initial command nor the interrupted one again.
	expect([running.size, inputs]).toEqual([1, ['begin', 'forever']]);
	expect(databases.at(-1)).toBe('old');
});

test('who had a command running when the window lost its host hears that it may be done', async () => {
	// Rejects as a call does whose host went away before it answered.
	const evaluate = () => Promise.reject(new LostCallError('The process has ended'));
	const shells = { run: async () => {}, evaluate } as unknown as Shells;
	const followers = { onWritten() {}, onDatabaseChange() {} };
	openShellRuntime('lost', shells, { dataServiceId: 1, connectionId: 'a' }, () => false, followers);
	// 'unsure' and not a plain failure: the command may have taken effect before the answer was
	// lost.
	await expect(getShellRuntime('lost')?.evaluate('db.orders.drop()')).rejects.toMatchObject({ effect: 'unsure' });
});
