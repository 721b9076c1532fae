/*
 * Drives the whole console in a real browser, with true key presses, against a runtime whose
 * answers each test sets. An owner component keeps output, history, busy state and question and
 * passes them back as props, as the console expects of its parent. Tests begin with open(), which
 * makes a new runtime and waits for the prompt; what was run is then read from the runtime's
 * inputs, and what is shown from the page. The runtime and the last rendered history are shared
 * through module variables, so neither may be used before open().
 */
import { Int32, Long, ObjectId } from '@gannet/bson';
import { findInPage, stopFindInPage } from '@gannet/desktop-runtime/page';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { expectAccessible } from '@gannet/gannet-components/test';
import type { EvaluationListener } from '@gannet/shell-api';
import type { Runtime, RuntimeResult } from '@gannet/shell-runtime';
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type Question, Shell, type ShellOutputEntry, type ShellProps } from '.';
import { createEntry } from './output/output-entry';

/** A shell whose answers are given by the test. */
class FakeRuntime implements Runtime {
	listener: EvaluationListener = {};
	inputs: string[] = [];
	interrupts = 0;
	/**
	 * Tests replace this to print, fail, wait or return a result of some type. By default 'x'
	 * gives the untyped text '= x'.
	 */
	answer: (code: string) => RuntimeResult | Promise<RuntimeResult> = code => ({ type: null, printable: `= ${code}` });

	async evaluate(code: string, { isTyped = false } = {}) {
		// The console's own question for a custom prompt comes without isTyped. The undefined
		// answer makes it go on to getShellPrompt(), and such questions stay out of inputs.
		if (!isTyped) return { type: null, printable: undefined };
		this.inputs.push(code);
		return this.answer(code);
	}
	/** By what was typed before the cursor. */
	completions: Record<string, string[]> = { 'db.o': ['db.orders', 'db.order_items'], 'f(db.o': ['f(db.orders'] };
	/**
	 * The whole text before the cursor has to equal a key. For 'unknown' the list is empty.
	 */
	getCompletions = async (line: string) => (this.completions[line] ?? []).map(completion => ({ completion }));
	/**
	 * The console draws the bracket as an icon, so the tests look for 'shop' alone.
	 */
	getShellPrompt = async () => 'shop> ';
	setEvaluationListener(listener: EvaluationListener) {
		const previous = this.listener;
		this.listener = listener;
		return previous;
	}
	async interrupt() {
		// This only counts. A running answer goes on until the test itself ends it.
		this.interrupts++;
		return true;
	}
}

let runtime: FakeRuntime;
let history: readonly string[];

/** Keeps what the console reports, as a tab does. */
function Owner(props: Partial<ShellProps>) {
	const [output, setOutput] = useState<readonly ShellOutputEntry[]>([]);
	// The second entry has two lines, so that an arrow key can move within an entry before it
	// leaves it.
	const [known, setKnown] = useState<readonly string[]>(['older', 'function f() {\n}']);
	const [isBusy, setIsBusy] = useState(false);
	const [question, setQuestion] = useState<Question | null>(null);
	// Each rendering copies the state out, so a test sees the history as the parent last got it.
	history = known;
	return (
		<GannetComponentsProvider>
			<div style={{ height: 600 }}>
				<Shell
					runtime={runtime}
					output={output}
					onOutputChanged={setOutput}
					history={known}
					onHistoryChanged={setKnown}
					isOperationInProgress={isBusy}
					onOperationStarted={() => setIsBusy(true)}
					onOperationEnd={() => setIsBusy(false)}
					question={question}
					onQuestionChanged={setQuestion}
					{...props}
				/>
			</div>
		</GannetComponentsProvider>
	);
}

/**
 * A locator searches anew whenever it is used, so these two serve all tests although each renders
 * its own console.
 */
const input = page.getByRole('textbox', { name: 'Shell input' });
const shell = page.getByTestId('shell');

async function open(props?: Partial<ShellProps>) {
	// The console keeps its lists by runtime. A new one keeps entries of an earlier test out of
	// this one.
	runtime = new FakeRuntime();
	await page.viewport(1000, 700);
	const screen = await render(<Owner {...props} />);
	// The prompt arrives only after two asynchronous calls to the runtime. Keys pressed earlier
	// would race with them.
	await expect.element(page.getByText('shop', { exact: true })).toBeVisible();
	await input.click();
	return screen;
}

// A selection left behind would change the next test: outside a field, Ctrl+C interrupts only when
// nothing is selected.
afterEach(() => getSelection()?.removeAllRanges());

test('printed lines stand between the input and its result; hidden commands leave no trace', async () => {
	await open();
	runtime.answer = async () => {
		// The line is printed while the command still runs, so it has to stand before the result
		// that is returned after it.
		runtime.listener.onPrint?.([{ type: null, printable: 'printed', rawValue: 0 }], 'print');
		return { type: null, printable: 'result' };
	};
	await userEvent.keyboard('go{Enter}');
	// Text content has no breaks between lines: input, print, result and the new prompt run
	// together.
	await expect.element(shell).toHaveTextContent(/goprintedresultshop/);
	// The blank line never reaches the runtime. db.auth(1) does, but it must be missing from the
	// history checked below.
	await userEvent.keyboard(' {Enter}db.auth(1){Enter}');
	await expect.poll(() => runtime.inputs).toEqual(['go', 'db.auth(1)']);
	await expect.poll(() => history).toEqual(['go', 'older', 'function f() {\n}']);
	await userEvent.keyboard('{Control>}l{/Control}');
	await expect.element(shell).toHaveTextContent(/^shop$/);
});

test('the arrow keys lead through the history and back to what was being typed', async () => {
	await open();
	await userEvent.keyboard('draft{ArrowUp}');
	await expect.element(input).toHaveTextContent('older');
	await userEvent.keyboard('{ArrowUp}');
	// Text content drops the line break of the entry, which is really 'function f() {\n}'.
	await expect.element(input).toHaveTextContent('function f() {}');
	await userEvent.keyboard('{ArrowUp}{ArrowUp}'); // to the first line, and no further back
	await expect.element(input).toHaveTextContent('function f() {}');
	// The cursor is in the first line of two: the first press moves it to the last line, and the
	// second leaves the entry for the newer one.
	await userEvent.keyboard('{ArrowDown}{ArrowDown}');
	await expect.element(input).toHaveTextContent('older');
	// One more step forward brings the draft back, with the cursor at its end, so that 's' makes
	// 'drafts' of it.
	await userEvent.keyboard('{ArrowDown}s{Enter}');
	await expect.poll(() => runtime.inputs).toEqual(['drafts']);
	// At once: what quick hands type next comes at its end.
	const arrowUp = new KeyboardEvent('keydown', { key: 'ArrowUp', keyCode: 38, bubbles: true, cancelable: true });
	// Both calls run without an await between them. If the recalled text came only with a later
	// rendering, '.x' would be inserted into the old one.
	input.element().dispatchEvent(arrowUp);
	document.execCommand('insertText', false, '.x');
	await expect.element(input).toHaveTextContent(/^drafts\.x$/);
});

test('while something runs it can only be interrupted', async () => {
	await open();
	let fail = (_: Error) => {};
	// The promise stays open until the test calls fail, so the console is busy for as long as the
	// test needs.
	runtime.answer = () =>
		new Promise((_, reject) => {
			fail = reject;
		});
	await userEvent.keyboard('loop{Enter}');
	await expect.element(page.getByRole('status', { name: 'Running' })).toBeVisible();
	// The command is in the history although it hasn't ended.
	expect(history[0]).toBe('loop');
	// Enter must not submit and Ctrl+L must not clear while 'loop' runs; only Ctrl+C has an
	// effect. That 'loop' still stands before the error further down shows that nothing was
	// cleared.
	await userEvent.keyboard('more{Enter}{Control>}l{/Control}{Control>}c{/Control}');
	expect(runtime.interrupts).toBe(1);
	// With the focus on the output, the console's own key handler has to interrupt, not the
	// editor's.
	(shell.element() as HTMLElement).focus();
	await userEvent.keyboard('{Control>}c{/Control}');
	expect(runtime.interrupts).toBe(2);
	// Each extra field shows up in its own place: codeName in the brackets after the name, effect
	// as a sentence on the server, and errInfo once the error is opened.
	fail(Object.assign(new Error('was interrupted'), { codeName: 'Stopped', errInfo: { a: 1 }, effect: 'unsure' }));
	await expect.element(shell).toHaveTextContent(/loopError\[Stopped\]: was interrupted\. The server may have/);
	await page.getByRole('button', { name: 'Error[Stopped]:' }).click();
	await expect.element(page.getByText('Additional information:')).toBeVisible();
	expect(runtime.inputs).toEqual(['loop']);
	// What was typed meanwhile is whole.
	await expect.element(input).toHaveTextContent(/^more$/);
	await input.click();
	// Nothing runs any more, so the count stays at 2.
	await userEvent.keyboard('text{Control>}c{/Control}');
	expect(runtime.interrupts).toBe(2);
});

test('Enter submits what was typed; a completion has to be chosen', async () => {
	await open();
	await userEvent.keyboard('db.o');
	await expect.element(page.getByRole('option').first()).toBeVisible();
	// The list is open but nothing in it is chosen, so Enter belongs to the input.
	await userEvent.keyboard('{Enter}');
	await expect.poll(() => runtime.inputs).toEqual(['db.o']);
	await userEvent.keyboard('db.o');
	await expect.element(page.getByRole('option').first()).toBeVisible();
	// A list that has just opened ignores keys for a moment, so the key is pressed again until the
	// second option is selected.
	await expect
		.poll(async () => {
			await userEvent.keyboard('{ArrowDown}');
			return page.getByRole('option').nth(1).element().ariaSelected;
		})
		.toBe('true');
	await userEvent.keyboard('{Enter}');
	// Either option would do: 'db.orders' and 'db.order_items' both begin so. What counts is that
	// Enter took a completion and ran nothing.
	await expect.element(input).toHaveTextContent(/^db\.order/);
	expect(runtime.inputs).toHaveLength(1);
	await userEvent.keyboard('{Enter}f(db.o');
	await expect.element(page.getByRole('option')).toBeVisible();
	await new Promise(resolve => setTimeout(resolve, 100)); // a new list takes no keys yet
	await userEvent.keyboard('{ArrowDown}{Enter}');
	await expect.element(input).toHaveTextContent(/^f\(db\.orders$/);
	expect(runtime.inputs).toHaveLength(2);
});

test('Tab completes also before there is a list, and leads on from an empty prompt only', async () => {
	await open();
	await userEvent.keyboard('f(db.o');
	// Completions come asynchronously, and one press may be too early. Under poll the key is
	// pressed until the text is complete.
	const complete = async () => {
		await userEvent.keyboard('{Tab}');
		return input.element().textContent;
	};
	await expect.poll(complete).toBe('f(db.orders');
	// 'unknown' has no completions. Tab must then keep both text and focus, or '.x' would not land
	// behind it.
	await userEvent.keyboard('){Enter}unknown{Tab}.x{Enter}');
	await expect.poll(() => runtime.inputs).toEqual(['f(db.orders)', 'unknown.x']);
	await userEvent.keyboard('db.o');
	await expect.element(page.getByRole('option').first()).toBeVisible();
	await expect.poll(complete).toBe('db.orders');
	// This empties the input, so the next Tab is free to move the focus on.
	await userEvent.keyboard('{Enter}');
	await userEvent.keyboard('{Tab}');
	await expect.element(input).not.toHaveFocus();
});

test('what is unfinished goes on in a new line, wherever Enter is pressed', async () => {
	await open();
	// In key descriptions '{{' types a single brace. Enter is pressed at the end and, after
	// ArrowUp, in an earlier line; neither may submit while brackets are open.
	await userEvent.keyboard(
		"db.people.deleteMany({{{Enter}status: 'old',{Enter}at: {{{Enter}{ArrowUp}{Enter}{ArrowDown}",
	);
	expect(runtime.inputs).toEqual([]);
	// With the last brackets closed, Enter submits the whole text even from a line above the end.
	await userEvent.keyboard('$lt: 5 } }){ArrowUp}{ArrowUp}{Enter}');
	// The editor indents new lines, so white space is left out of the comparison.
	const isSame = (text = '') => text.replace(/\s+/g, '') === "db.people.deleteMany({status:'old',at:{$lt:5}})";
	await expect.poll(() => runtime.inputs.map(isSame)).toEqual([true]);
	// A mistake has to be seen.
	await userEvent.keyboard('f()){Enter}');
	await expect.poll(() => runtime.inputs[1]).toBe('f())');
	// A string can't go on in the next line, so waiting for its end would be no use. 'use shop-'
	// is a command, and its hyphen is no operator that lacks an operand.
	await userEvent.keyboard("f('a{Enter}use shop-{Enter}");
	await expect.poll(() => runtime.inputs.slice(2)).toEqual(["f('a", 'use shop-']);
	// A function's body may have its brace in the next line.
	await userEvent.keyboard('function f() {Enter}{{}{Enter}');
	await expect.poll(() => runtime.inputs[4]).toBe('function f() \n{}');
	// Nor does a list of completions change that.
	await userEvent.keyboard('f(db.o');
	await expect.element(page.getByRole('option')).toBeVisible();
	// The first Enter opens a new line, because the bracket is open and no completion is chosen.
	// The second submits.
	await userEvent.keyboard('{Enter}){Enter}');
	await expect.poll(() => runtime.inputs[5]).toMatch(/^f\(db\.o\n\s*\)$/);
	// A pattern or text that isn't closed takes the brackets after it, also in an earlier line.
	const wrong = ['f(/a[/])', "f('x)\n  g()", 'f(/x)\n  g()'];
	for (const text of wrong) {
		// '[' is doubled because it is special in key descriptions. Shift+Enter breaks the line in
		// any case, and the two spaces after the break come from the editor's indentation.
		await userEvent.keyboard(`${text.replace('[', '[[').replace('\n  ', '{Shift>}{Enter}{/Shift}')}{Enter}`);
	}
	await expect.poll(() => runtime.inputs.slice(6)).toEqual(wrong);
	// Here the pattern is closed: the slash in the character class and the escaped one don't end
	// it. Just the round bracket is open, so the first Enter goes on in a new line.
	await userEvent.keyboard('f(/[[/]\\//i{Enter}){Enter}');
	await expect.poll(() => runtime.inputs[9]).toMatch(/^f\(\/\[\/\]\\\/\/i\n\s*\)$/);
});

// Each row has the text, the cursor's place in it and the text after Tab. At 6 the cursor stands
// in 'db.UPP|ER.find()', and 'ER' must not be left behind the completion. At 3 it stands right
// after the dot, and 'find' stays.
test.each([
	['db.UPPER.find()', 6, 'db.UPPER.find()'],
	['db.find()', 3, 'db.UPPERfind()'],
])('in the midst of "%s", a completion takes the place of the name', async (text, place, completed) => {
	await open();
	runtime.completions = { [text.slice(0, place)]: ['db.UPPER'] };
	await userEvent.keyboard(`${text}{Home}${'{ArrowRight}'.repeat(place)}`);
	await expect
		.poll(async () => {
			await userEvent.keyboard('{Tab}');
			return input.element().textContent;
		})
		.toBe(completed);
});

test('Ctrl+W deletes a word, and does nothing when none is left', async () => {
	await open();
	const taken: boolean[] = [];
	// The listener is on the window, so it sees the event after the console's handlers and can
	// tell whether they kept the browser from acting on it.
	const listen = (event: KeyboardEvent) => event.key === 'w' && taken.push(event.defaultPrevented);
	addEventListener('keydown', listen);
	await userEvent.keyboard('one more{Control>}w{/Control}');
	await expect.element(input).toHaveTextContent(/^one$/);
	// The first press deletes 'one', and the second finds an empty input. It has to be prevented
	// as well, or the browser would close the tab.
	await userEvent.keyboard('{Control>}ww{/Control}');
	removeEventListener('keydown', listen);
	expect(taken).toEqual([true, true, true]);
});

test('after output was selected, all of it is copied, and what is typed then gets into the input', async () => {
	// Only the last 20 entries are drawn at once, so most of these 600 have to be supplied when
	// the selection is copied.
	const lines = Array.from({ length: 600 }, (_, line) => `line ${line}`);
	await open({ output: lines.map(value => createEntry({ format: 'output', value })) });
	const entries = [...shell.element().children];
	(shell.element() as HTMLElement).focus();
	getSelection()?.setBaseAndExtent(entries[0] as Element, 0, entries[599] as Element, 1);
	document.execCommand('copy');
	expect(String(getSelection()).match(/line \d+/g)).toEqual(lines);
	// The focus is still on the output. 'x' moves it to the input before the character is
	// inserted, so nothing is lost.
	await userEvent.keyboard('x y');
	await expect.element(input).toHaveTextContent(/^x y$/);
	(shell.element() as HTMLElement).focus();
	// Ctrl+W pressed on the output deletes 'y' in the input, and 'z' follows in its place.
	await userEvent.keyboard('{Control>}w{/Control}z');
	await expect.element(input).toHaveTextContent(/^x z$/);
});

test('a password is asked for in the place of the input', async () => {
	await open();
	runtime.answer = async () => ({
		type: null,
		printable: await runtime.listener.onPrompt?.('Enter password', 'password'),
	});
	const field = page.getByLabelText('Enter password:');
	await userEvent.keyboard('ask{Enter}');
	await expect.element(field).toHaveFocus();
	// Ctrl+W removes 'wrong' in this field too, so 'secret' alone is the answer.
	await userEvent.keyboard('wrong{Control>}w{/Control}secret{Enter}');
	await expect.element(shell).toHaveTextContent(/asksecretshop/);
	await expect.element(input).toHaveFocus();
	await userEvent.keyboard('again{Enter}');
	await expect.element(field).toHaveFocus();
	await userEvent.keyboard('{Escape}');
	await expect.element(shell).toHaveTextContent(/againError: Canceled by usershop/);
	await userEvent.keyboard('last{Enter}');
	await expect.element(field).toHaveFocus();
	// Ctrl+C both interrupts and rejects the question. Escape, tried before, rejects it without an
	// interrupt, hence a count of 1.
	await userEvent.keyboard('{Control>}c{/Control}');
	await expect.element(shell).toHaveTextContent(/lastError: Canceled by usershop/);
	expect(runtime.interrupts).toBe(1);
	await expect.element(input).toHaveFocus();
});

test('everything in the console has a name that assistive technology can tell', async () => {
	await open({ initialEvaluate: 'x' });
	await expectAccessible('a result and the prompt');
});

test('what comes is told once, and shortly', async () => {
	await open({ initialEvaluate: 'x' });
	const log = page.getByRole('log');
	// The input 'x' is an entry as well, but the log leaves out what the user typed.
	await expect.element(log).toHaveTextContent(/^= x$/);
	runtime.answer = async code => {
		runtime.listener.onPrint?.([{ type: null, printable: 'printed', rawValue: 0 }], 'print');
		if (code === 'fail') throw Object.assign(new Error('No such field'), { name: 'TypeError' });
		return { type: 'Cursor', printable: { documents: [{ text: 'y'.repeat(1000) }], cursorHasMore: false } };
	};
	await userEvent.keyboard('find{Enter}');
	// The text is cut at 300 characters. The brackets and the field's name take some of them,
	// which leaves a little under 300 of the 1000 letters before the ellipsis.
	await expect.element(log).toHaveTextContent(/^= xprinted\[ { text: 'y{280,290}…$/);
	await userEvent.keyboard('{Control>}l{/Control}fail{Enter}');
	await expect.element(log).toHaveTextContent(/^printedTypeError: No such field$/);
	runtime.answer = () => ({ type: 'ShowCollectionsResult', printable: [{ name: 'a', badge: '' }, { name: 'b' }] });
	await userEvent.keyboard('{Control>}l{/Control}show collections{Enter}');
	// Of collections the log tells the names without their badges.
	await expect.element(log).toHaveTextContent(/^a, b$/);
});

test.each(['result', 'partialResult'])(
	'a bulk write that has failed in its midst first says what it has done: %s',
	async field => {
		await open();
		// The message names what was inserted and modified. The deleted count of 0 is left out,
		// and so are the matched documents.
		const result = { insertedCount: 100_000, matchedCount: 3, modifiedCount: 2, deletedCount: 0, insertedIds: {} };
		runtime.answer = async () => {
			throw Object.assign(new Error('E11000 duplicate key'), { name: 'VeltoBulkWriteError', [field]: result });
		};
		await userEvent.keyboard('x{Enter}');
		const text = 'VeltoBulkWriteError: 100000 inserted, 2 modified. E11000 duplicate key';
		await expect.element(shell).toHaveTextContent(text);
		await expect.element(page.getByRole('log')).toHaveTextContent(text);
	},
);

test('"Find" draws what it finds in old output, one place after the other', async () => {
	// A thousand documents make more than one block of 200 lines, so 'item 990' lies in a block
	// that isn't drawn at first.
	const items = Array.from({ length: 1000 }, (_, index) => `item ${index}`);
	const output = [
		createEntry({ format: 'output', type: 'Cursor', value: { documents: items.map(name => ({ name })) } }),
		createEntry({ format: 'output', type: 'Help', value: { help: 'All items' } }),
		...Array.from({ length: 100 }, (_, line) => createEntry({ format: 'output', value: `line ${line}` })),
	];
	await open({ output });
	const getPlace = () => [...(CSS.highlights.get('found-text-current') ?? [])][0] as Range | undefined;
	// Gives the text of the block around the current match, but false when nothing is found or the
	// match lies outside the 600 pixels of the console.
	const find = (text: string, options?: Parameters<typeof findInPage>[1]) => {
		const isFound = findInPage(text, options);
		const { top = -1, bottom = -1 } = getPlace()?.getBoundingClientRect() ?? {};
		return isFound && top > 0 && bottom < 600 && getPlace()?.startContainer.parentElement?.closest('pre')?.textContent;
	};
	expect(find('item 99')).toContain('item 99');
	await expect.poll(() => getPlace()?.startContainer.textContent).toBe("'item 99'");
	// 'item 99' is also the beginning of 'item 990', which is therefore the next match; searching
	// backward returns to the first.
	find('item 99', { findNext: true });
	expect(getPlace()?.startContainer.textContent).toBe("'item 990'");
	find('item 99', { findNext: true, forward: false });
	expect(getPlace()?.startContainer.textContent).toBe("'item 99'");
	expect(find('ALL ITEMS')).toBe('All items');
	// What goes out of view keeps its height, or the place would move.
	await expect.element(page.getByText('line 0', { exact: true })).toBeVisible();
	const { scrollHeight } = shell.element();
	// The jump takes the help text out of view. Once it is no longer drawn, the full height must
	// be what it was.
	find('line 60');
	await expect.poll(() => page.getByText('All items').length).toBe(0);
	expect(shell.element().scrollHeight).toBe(scrollHeight);
	// Only the value has such a name, not what is drawn of it.
	expect(find('help:')).toBe(false);
	stopFindInPage();
});

test('two characters change places, at the end of the line as well', async () => {
	await open();
	// At the end the two characters before the cursor change places: 'abcd' becomes 'abdc'. Two
	// steps left put the cursor between 'b' and 'd', which gives 'adbc'.
	await userEvent.keyboard('abcd{Control>}t{/Control}');
	await expect.element(input).toHaveTextContent('abdc');
	await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{Control>}t{/Control}');
	await expect.element(input).toHaveTextContent('adbc');
});

test('initial commands run one after the other, and long output is cut at its old end', async () => {
	// The empty command is skipped. The other two make four entries, 'a', '= a', 'b' and '= b',
	// and the limit of 3 drops the first.
	await open({ initialEvaluate: ['a', '', 'b'], maxOutputLength: 3 });
	await expect.element(shell).toHaveTextContent(/^Only the last 3 outputs are kept\.= ab= bshop$/);
	expect(runtime.inputs).toEqual(['a', 'b']);
});

// Each row has a title, the type, the value and a part of the text expected on the page, with
// every run of white space as one space. So 2048 bytes read '2.00 KiB', and system collections
// come after the others.
test.each<[string, string | null, unknown, string]>([
	['texts', null, 'a\nb', 'a b'],
	['numbers', null, 5, '5'],
	['names', 'Database', 'shop', 'shop'],
	[
		'documents',
		'Document',
		{ _id: new ObjectId('6955c008a1b2c3d4e5000000'), n: [new Int32(1), Long.fromNumber(2)], at: new Date(0) },
		`{ _id: ObjectId("6955c008a1b2c3d4e5000000"), n: [ Int32(1), Long("2") ], at: 1970-01-01T00:00:00.000Z }`,
	],
	['functions', 'InspectResult', '[Function: f]', '[Function: f]'],
	[
		'databases',
		'ShowDatabasesResult',
		[
			{ name: 'admin', sizeOnDisk: 1000 },
			{ name: 'a', sizeOnDisk: 2048 },
		],
		'admin 1000 B a 2.00 KiB',
	],
	[
		'collections',
		'ShowCollectionsResult',
		[{ name: 'system.views' }, { name: 'orders', badge: '[view]' }],
		'orders [view] system.views',
	],
	['empty results', 'CursorIterationResult', { documents: [], cursorHasMore: false }, 'no cursor'],
	['long results', 'Cursor', { documents: [{ a: 1 }], cursorHasMore: true }, '{ a: 1 } Type "it" for more'],
	['statistics', 'StatsResult', { orders: { count: 1 } }, 'orders { count: 1 }'],
	['an empty profile', 'ShowProfileResult', { count: 0, result: [] }, 'db.system.profile is empty. Use'],
	[
		'a profile',
		'ShowProfileResult',
		{ count: 1, result: [{ op: 'query', ns: 'a.b', millis: 3, ts: new Date(0), slow: false }] },
		'slow:false',
	],
	['help', 'Help', { help: 'Text', attr: [{ name: 'find', description: 'Finds' }] }, 'Text find Finds'],
])('%s are shown by their type', async (_, type, printable, text) => {
	await open();
	runtime.answer = () => ({ type, printable });
	await userEvent.keyboard('x{Enter}');
	// biome-ignore lint/performance/useDomNodeTextContent: lines count, too
	await expect.poll(() => (shell.element() as HTMLElement).innerText.replace(/\s+/g, ' ')).toContain(text);
});
