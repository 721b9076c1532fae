/*
 * Runs the select in a browser and checks it from outside: by the button's text, the roles in the
 * page and what has the focus. The tests go through mouse, keys, given values, changing options,
 * groups and scrolling. Where a result may take a moment to settle, the check waits with
 * `vi.waitFor`.
 */
import { Fragment } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Icon } from '../icon/icon';
import { Option, OptionGroup, Select, type SelectProps } from './select';

const press = (keys: string) => userEvent.keyboard(keys);
const button = () => document.querySelector('button') as HTMLButtonElement;
const shown = () => button().textContent;
const isOpen = () => document.querySelector('[role=listbox]') !== null;
const rows = () => [...document.querySelectorAll('[role=option]')].map(row => row.textContent);
/**
 * With the focus on the button this is the button's text, with a focused row it is the row's.
 */
const focused = () => document.activeElement?.textContent;
const checked = () => [...document.querySelectorAll('[aria-checked=true]')].map(row => row.textContent);

const planets = [
	<Option key="1">Mercury</Option>,
	<Option key="2" value="v">
		Venus
	</Option>,
	<Option key="3" disabled>
		Earth
	</Option>,
];
const Planets = (props: SelectProps) => (
	<Select label="Planet" {...props}>
		{props.children ?? planets}
	</Select>
);

test('a choice by mouse shows, is told and closes the list', async () => {
	const onChange = vi.fn();
	const screen = await render(<Planets onChange={onChange} />);
	const page = screen.getByRole('button', { name: 'Planet' });
	expect(shown()).toBe('Select');
	await page.click();
	// `force` skips the wait for an element that is ready for a click, which a disabled row isn't.
	await screen.getByRole('option', { name: 'Earth' }).click({ force: true });
	expect([onChange.mock.calls.length, isOpen()]).toEqual([0, true]);
	await screen.getByRole('option', { name: 'Venus' }).click();
	await vi.waitFor(() => expect([shown(), isOpen(), focused()]).toEqual(['Venus', false, 'Venus']));
	await page.click();
	expect(checked()).toEqual(['Venus']);
	await screen.getByRole('option', { name: 'Select' }).click();
	await vi.waitFor(() => expect([shown(), isOpen()]).toEqual(['Select', false]));
	// Deselecting is told as an empty string; the click on Earth was not told at all.
	expect(onChange.mock.calls.map(([value]) => value)).toEqual(['v', '']);
});

// Earth is disabled and gets skipped: going down from the button reaches Select, Mercury, Venus
// and then Select again. Without the deselecting row, going up starts from the end with Venus. The
// cases with a single key are those in which nothing may open.
test.each<[string, Partial<SelectProps>, string[], string[]]>([
	[
		'with deselection',
		{},
		['{ArrowDown}', '{ArrowDown}', '{ArrowDown}', '{ArrowDown}'],
		['Select', 'Mercury', 'Venus', 'Select'],
	],
	['without', { allowDeselect: false }, ['{ArrowUp}', '{ArrowUp}', '{ArrowUp}'], ['Venus', 'Mercury', 'Venus']],
	['with another key held', {}, ['{Shift>}{ArrowDown}{/Shift}'], ['Select']],
	['while disabled', { disabled: true }, ['{ArrowDown}'], ['Select']],
])('the arrow keys open the list and go round it, %s', async (_, props, keys, expected) => {
	await render(<Planets {...props} />);
	await userEvent.tab();
	const reached = [];
	for (const key of keys) {
		await press(key);
		reached.push(focused());
	}
	expect(reached).toEqual(expected);
	expect(isOpen()).toBe(keys.length > 1);
});

test.each(['{Enter}', ' '])('the key "%s" opens, and chooses once', async key => {
	const onChange = vi.fn();
	await render(<Planets onChange={onChange} />);
	await userEvent.tab();
	await press(key);
	await vi.waitFor(() => expect(isOpen()).toBe(true));
	// The first arrow reaches the placeholder row, the second Mercury.
	await press(`{ArrowDown}{ArrowDown}${key}`);
	await vi.waitFor(() => expect([shown(), isOpen(), focused()]).toEqual(['Mercury', false, 'Mercury']));
	// Choosing puts the focus back on the button while the key is still being handled, and the key
	// mustn't count there a second time.
	expect(onChange).toHaveBeenCalledOnce();
});

test('Tab, Escape, a press and a focus elsewhere close the list without a choice', async () => {
	const screen = await render(
		<>
			<Planets />
			<button type="button" style={{ position: 'fixed', bottom: 0 }}>
				Next
			</button>
		</>,
	);
	// Two arrows put the focus on Mercury, which must not become the choice. After Tab the focus
	// is on Next: the select gives it back to the button, and the browser then moves on from
	// there.
	for (const [leave, focus] of [
		[() => press('{Escape}'), 'Select'],
		[() => press('{Tab}'), 'Next'],
		[() => screen.getByText('Next').click(), 'Next'],
		[() => (screen.getByText('Next').element() as HTMLElement).focus(), 'Next'],
	] as const) {
		button().focus();
		await press('{ArrowDown}{ArrowDown}');
		await leave();
		await vi.waitFor(() => expect([isOpen(), shown(), focused()]).toEqual([false, 'Select', focus]));
	}
});

// Earth is among the options but disabled, so its value selects nothing. `A{1}` has two children,
// whose joined text is the value.
test.each<[string, SelectProps, string]>([
	[
		'the last of equal values',
		{
			defaultValue: 'x',
			children: [
				<Option key="1" value="x">
					A
				</Option>,
				<Option key="2" value="x">
					B
				</Option>,
			],
		},
		'B',
	],
	['no disabled option by its value', { value: 'Earth', readOnly: true }, 'Select'],
	['an option by its text', { defaultValue: 'A1', children: <Option>A{1}</Option> }, 'A1'],
	['nothing for an unknown value', { value: '', readOnly: true }, 'Select'],
])('selects %s', async (_, props, text) => {
	await render(<Planets {...props} />);
	expect(shown()).toBe(text);
});

test('a controlled select shows what its owner says', async () => {
	const onChange = vi.fn();
	const screen = await render(<Planets value="v" onChange={onChange} />);
	await userEvent.click(button());
	await screen.getByRole('option', { name: 'Mercury' }).click();
	// The owner hears of Mercury but keeps passing `v`, so the button goes on showing Venus.
	expect([onChange.mock.lastCall?.[0], shown()]).toEqual(['Mercury', 'Venus']);
});

test('a choice outlives new options, as long as it is among them', async () => {
	const option = (text: string, disabled = false) => (
		<Option key={text} value={text.toLowerCase()} disabled={disabled}>
			{text}
		</Option>
	);
	const Page = ({ children }: SelectProps) => <Planets defaultValue="a">{children}</Planets>;
	const screen = await render(<Page>{[option('A'), option('B')]}</Page>);
	await userEvent.click(button());
	await screen.getByRole('option', { name: 'B' }).click();
	const texts = [];
	// B stays chosen though it became disabled. Once it is gone the default A takes over, and B's
	// return doesn't bring the old choice back.
	for (const children of [[option('B', true), option('A')], [option('A')], [option('A'), option('B')]]) {
		await screen.rerender(<Page>{children}</Page>);
		texts.push(shown());
	}
	expect(texts).toEqual(['B', 'A', 'A']);
});

test('draws groups and glyphs, and drops what is neither', async () => {
	const [error, warn] = [vi.spyOn(console, 'error'), vi.spyOn(console, 'warn')].map(spy =>
		spy.mockImplementation(() => {}),
	);
	await render(
		<Planets defaultValue="Moon">
			<OptionGroup label="Closed" disabled>
				<Option glyph={<Icon glyph="Cloud" />}>Venus</Option>
			</OptionGroup>
			{false}
			<Fragment key="more">
				<Option>Moon</Option>
				<Option disabled>Sun</Option>
			</Fragment>
			<b>Stray</b>
		</Planets>,
	);
	await userEvent.click(button());
	expect([rows(), checked()]).toEqual([['Select', 'Venus', 'Moon', 'Sun'], ['Moon']]);
	// The role sits on the inner list, so the group's label isn't part of this text.
	expect(document.querySelector('[role=group]')?.textContent).toBe('Venus');
	// The first arrow reaches the placeholder row; the second skips Venus, which is disabled
	// through its group.
	await press('{ArrowDown}{ArrowDown}');
	expect(focused()).toBe('Moon');
	// The `false` among the children is dropped without a word; the stray element is logged.
	expect(error?.mock.calls.flat()).toEqual(['`Select` instance received child that is not `Option` or `OptionGroup`.']);
	expect(warn?.mock.calls.flat()).toEqual([
		'Palisade Select: Combining grouped and ungrouped Select Options can cause styling issues',
	]);
	vi.restoreAllMocks();
});

test('opens where the choice is, as wide as the button', async () => {
	const children = Array.from({ length: 100 }, (_, index) => <Option key={index}>{`Option ${index}`}</Option>);
	await render(<Planets defaultValue="Option 50">{children}</Planets>);
	await userEvent.click(button());
	const list = document.querySelector('[role=listbox]') as HTMLElement;
	const row = document.querySelector('[aria-checked=true]') as HTMLElement;
	await vi.waitFor(() => {
		const [outer, inner] = [list.getBoundingClientRect(), row.getBoundingClientRect()];
		// A hundred rows overflow the list, so it reaches its full 274 pixels and has to scroll to
		// centre the choice.
		expect([outer.width, list.offsetHeight]).toEqual([button().offsetWidth, 274]);
		expect(Math.abs(outer.top + outer.height / 2 - (inner.top + inner.height / 2))).toBeLessThan(2);
	});
});
