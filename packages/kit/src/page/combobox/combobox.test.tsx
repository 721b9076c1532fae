/*
 * Drives the combobox in a real browser with keys and clicks, and checks the rows, chips, focus
 * and callbacks that follow. `renderCombobox` puts up the fruit options and notes in `told` what
 * the owner hears, in order; the list starts empty before each test. The small readers look at the
 * page anew at each call, so `expect.poll` can repeat them until React has drawn a change.
 */
import axe from 'axe-core';
import { createRef, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Combobox, type ComboboxProps } from './combobox';
import { ComboboxGroup, ComboboxOption } from './combobox-options';

/**
 * Most entries start with the name of their event, as in `['filter', 'an']`. Those of `onChange`
 * hold its bare arguments: `['mango']` for a single choice, the list of values and the change for
 * several.
 */
let told: unknown[][];
beforeEach(() => {
	told = [];
});

/**
 * Makes four rows, in the order Apple, Banana, Mango, a.b. The empty group and the paragraph must
 * add none, and a.b shows its value for want of a display name.
 */
const fruits = [
	<ComboboxOption key="apple" value="apple" displayName="Apple" />,
	<ComboboxGroup key="tropical" label="Tropical">
		<ComboboxOption value="banana" displayName="Banana" />
		<ComboboxOption value="mango" displayName="Mango" onClick={(_, value) => told.push(['click', value])} />
	</ComboboxGroup>,
	<ComboboxGroup key="empty" label="None" />,
	<p key="p">neither</p>,
	<ComboboxOption key="a.b" value="a.b" disabled />,
];

/**
 * The recording handlers come after the props, so an `onChange`, `onFilter` or `onClear` that a
 * test passes in is overridden. Other props, such as `onTextLeft`, get through.
 */
async function renderCombobox({ children = fruits, ...props }: ComboboxProps = {}) {
	const { multiselect } = props;
	const screen = await render(
		<Combobox
			label="Fruit"
			{...(props as object)}
			{...(multiselect
				? { multiselect, onChange: (...all) => told.push(all) }
				: { onChange: each => told.push([each]) })}
			onFilter={text => told.push(['filter', text])}
			onClear={() => told.push(['clear'])}
		>
			{children}
		</Combobox>,
	);
	return { screen, input: screen.getByRole('textbox', { name: 'Fruit' }) };
}

const menu = () => document.querySelector('[popover] [role=listbox]');
/**
 * Also empty when no menu is open, so a test that means "closed" has to ask `menu` for null.
 */
const rows = () => [...(menu()?.querySelectorAll('[role=option]') ?? [])].map(row => row.textContent);
/**
 * In the menu `aria-selected` marks where the arrow keys are, not what is chosen.
 */
const highlighted = () => menu()?.querySelector('[role=option][aria-selected=true]')?.textContent;
/** What a screen reader says at an arrow key. */
const announced = () =>
	document.getElementById(document.activeElement?.getAttribute('aria-activedescendant') ?? '')?.textContent;
const chips = () => [...document.querySelectorAll('[data-testid=pal-combobox-chip]')].map(chip => chip.textContent);
/**
 * A chip's button answers with its label, such as "Deselect Apple"; an element without a label
 * answers with its tag name.
 */
const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.tagName;
const press = (keys: string) => userEvent.keyboard(keys);
const clickElsewhere = () => userEvent.click(document.body, { position: { x: 5, y: 300 } });

const rules = { 'color-contrast': { enabled: false }, region: { enabled: false } };
/** The gallery's check, for what isn't in the gallery: open menus. */
async function expectAccessible() {
	const { violations } = await axe.run(document.body, { rules });
	// Comparing texts instead of a count makes a failure name the rule and the first element that
	// breaks it.
	expect(violations.map(({ id, nodes }) => `${id} ${nodes[0]?.html}`)).toEqual([]);
}

test('finds an option, takes it and names it', async () => {
	const { input } = await renderCombobox();
	await input.click();
	await expect.poll(rows).toEqual(['Apple', 'Banana', 'Mango', 'a.b']);
	const { violations } = await axe.run(document.body, {
		rules: { 'color-contrast': { enabled: false }, region: { enabled: false } },
	});
	expect(violations.map(({ id, nodes }) => `${id} ${nodes[0]?.html}`)).toEqual([]);

	await press('{ArrowUp}');
	await expect.poll(highlighted).toBe('a.b');
	expect(announced()).toBe('a.b');
	// The arrow keys do reach the disabled a.b, but Enter doesn't take it: the menu stays open and
	// "an" goes into an empty input.
	await press('{Enter}an');
	await expect.poll(rows).toEqual(['Banana', 'Mango']);
	// Two matches are in Banana and one is in Mango.
	expect([...(menu()?.querySelectorAll('strong') ?? [])].map(match => match.textContent)).toEqual(['an', 'an', 'an']);
	expect(highlighted()).toBe('Banana');
	await press('{ArrowDown}{ArrowDown}{ArrowDown}{Enter}');
	await expect.element(input).toHaveValue('Mango');
	await expect.poll(menu).toBeNull();
	// There is no `['click', 'mango']` here, because an option's own `onClick` runs for a click in
	// the menu and not for Enter.
	expect(told).toEqual([['filter', 'a'], ['filter', 'an'], ['mango']]);

	// The text of a taken option is no filter: the menu opens with all four rows.
	await press('{ArrowDown}');
	await expect.poll(rows).toHaveLength(4);
});

// "lookup" matches `$graphLookup`, `$lookupAll` and `$lookup`, in this order, and the highlight
// starts on `$lookup`, which has only a sign more. From that last row ArrowDown goes round to
// `$graphLookup`. Tab is stricter than Enter: it takes an option that the text names, so "look"
// gives nothing, and neither does a text after ArrowUp or Escape.
test.each([
	['lookup', '{Enter}', '$lookup'],
	['LOOK', '{Enter}', '$lookupAll'],
	['up', '{Enter}', '$graphLookup'],
	['sort', '{Enter}', 'sort'],
	['s', '{Backspace}{Enter}', '$graphLookup'],
	['lookup', '{ArrowDown}{Enter}', '$graphLookup'],
	['lookup', '{Tab}', '$lookup'],
	['sort', '{Tab}', 'sort'],
	['look', '{Tab}', ''],
	['lookup', '{ArrowUp}{Tab}', ''],
	['$lookup', '{Escape}{Tab}', ''],
])('"%s" and %s takes "%s", and leads where its owner wants', async (text, keys, taken) => {
	const names = ['$graphLookup', '$lookupAll', '$lookup', 'resort', '$sort', 'sort', '$**'];
	const body = createRef<HTMLButtonElement>();
	const screen = await render(
		<>
			<Combobox label="Stage" clearable={false} onChange={() => queueMicrotask(() => body.current?.focus())}>
				{names.map(name => (
					<ComboboxOption key={name} value={name} />
				))}
			</Combobox>
			<button type="button">Next</button>
			<button type="button" aria-label="Body" ref={body} />
		</>,
	);
	const input = screen.getByRole('textbox');
	await input.fill(text);
	await expect.poll(menu).not.toBeNull();
	if (keys === '{Enter}') expect(announced()).toBe(taken);
	await press(keys);
	await expect.element(input).toHaveValue(taken);
	// Without a choice Tab ends on Next, which has no label and so reads "BUTTON". A choice calls
	// `onChange`, whose microtask then moves the focus on to Body.
	expect(focused()).toBe(taken ? 'Body' : 'BUTTON');
});

test('an owner that takes any text gets it, though an option has only a sign more', async () => {
	const onTextLeft = vi.fn();
	const { input } = await renderCombobox({ onTextLeft, children: <ComboboxOption value="_id" /> });
	await input.fill('id');
	await expect.poll(announced).toBe('_id');
	// Without `onTextLeft` this would take `_id`, as "lookup" takes `$lookup` above. With it, the
	// owner gets the bare text and `onChange` stays silent.
	await clickElsewhere();
	expect(onTextLeft.mock.calls).toEqual([['id']]);
	expect(told).toEqual([['filter', 'id']]);
});

test('a menu that scrolls follows its highlight, of which nothing is ever cut off, and never has the focus', async () => {
	const screen = await render(
		<>
			<Combobox aria-label="Number" clearable={false}>
				{[...Array.from({ length: 20 }, (_, number) => `${number}th`), 'the last'].map(name => (
					<ComboboxOption key={name} value={name} />
				))}
			</Combobox>
			<button type="button">Next</button>
		</>,
	);
	const input = screen.getByRole('textbox');
	await input.click();
	const expectInSight = async (option: string) => {
		await expect.poll(highlighted).toBe(option);
		await vi.waitFor(() => {
			const list = menu()?.getBoundingClientRect();
			const row = menu()?.querySelector('[aria-selected=true]')?.getBoundingClientRect();
			expect(list && row && row.top >= list.top && row.bottom <= list.bottom).toBe(true);
		});
	};
	for (let option = 0; option < 10; option++) {
		await press('{ArrowDown}');
		await expectInSight(`${option}th`);
	}
	// The highlight goes from 9th back to 8th, which is still in sight, so the list has no reason
	// to move.
	const scrollTop = menu()?.scrollTop;
	await press('{ArrowUp}');
	await expectInSight('8th');
	expect(menu()?.scrollTop).toBe(scrollTop);
	await input.fill('the');
	await expect.poll(rows).toEqual(['the last']);
	// "th" is in all 21 names. The highlight stays on "the last", which jumps from the first row
	// to the 21st, so the list has to scroll after it.
	await press('{Backspace}');
	await expect.poll(rows).toHaveLength(21);
	await expectInSight('the last');
	await press('{Enter}{ArrowDown}');
	await expect.poll(rows).toHaveLength(21);
	await expectInSight('the last');
	// Browsers may make a scrolling element a tab stop of its own; Tab has to pass the list and
	// reach Next.
	await press('{Tab}');
	expect(focused()).toBe('BUTTON');
});

// Apple is chosen at the start. Closing takes "Banana" because it names an option, while "Ban"
// names none and a.b is disabled, so both fall back to Apple. When the owner holds `value`,
// closing changes nothing and calls nothing.
test.each([
	['Banana', {}, 'Banana', ['banana']],
	['Ban', {}, 'Apple', undefined],
	['Banana', { value: 'apple' }, 'Apple', undefined],
	['a.b', {}, 'Apple', undefined],
])('after typing "%s" and closing with %o its text is "%s"', async (typed, props, text, change) => {
	const { input } = await renderCombobox({ initialValue: 'apple', ...props });
	await expect.element(input).toHaveValue('Apple');
	await input.fill(typed);
	await clickElsewhere();
	await expect.element(input).toHaveValue(text);
	expect(told.filter(([event]) => event !== 'filter')).toEqual(change ? [change] : []);
});

test('follows its owner, also when the options come later', async () => {
	// A value without an option has no name to show, so the text stays empty until the options
	// arrive.
	const screen = await render(<Combobox aria-label="Fruit" value="mango" />);
	const input = screen.getByRole('textbox');
	await expect.element(input).toHaveValue('');
	await screen.rerender(
		<Combobox aria-label="Fruit" value="mango">
			{fruits}
		</Combobox>,
	);
	await expect.element(input).toHaveValue('Mango');
	await screen.rerender(
		<Combobox aria-label="Fruit" value={null}>
			{fruits}
		</Combobox>,
	);
	await expect.element(input).toHaveValue('');
});

test('collects several values in chips, which the keyboard reaches and removes one at a time', async () => {
	const { screen, input } = await renderCombobox({ multiselect: true, initialValue: ['apple', 'gone'] });
	// "gone" has no option and gets no chip, and it is missing from the values that `onChange`
	// reports below.
	expect(chips()).toEqual(['Apple']);
	await input.click();
	await expectAccessible();
	await press('man{Enter}');
	await screen.getByRole('option', { name: 'Banana' }).click();
	await expect.poll(chips).toEqual(['Apple', 'Mango', 'Banana']);
	await expect.element(input).toHaveValue('');
	// `splice(0)` empties `told` while reading it.
	expect(told.splice(0).filter(([event]) => event !== 'filter')).toEqual([
		[['apple', 'mango'], { diffType: 'insert', value: 'mango' }],
		[['apple', 'mango', 'banana'], { diffType: 'insert', value: 'banana' }],
	]);

	// From the empty input the steps are Banana, Mango and Apple; the fourth finds no chip further
	// left and stays.
	await press('{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}');
	expect(focused()).toBe('Deselect Apple');
	await press('{Enter}');
	expect([chips(), focused()]).toEqual([['Mango', 'Banana'], 'Deselect Mango']);
	await press(' ');
	expect([chips(), focused()]).toEqual([['Banana'], 'Deselect Banana']);
	// ArrowRight leaves the only chip for the input. The first Backspace there just goes back to
	// the chip, and the second removes it.
	await press('{ArrowRight}{Backspace}{Backspace}');
	expect(chips()).toEqual([]);
	await expect.element(input).toHaveFocus();
});

// Enter on a chosen option takes it out again, whereas leaving with its name typed keeps it:
// "Apple" with Tab stays `['apple']`, and "apple" with Enter leaves nothing.
test.each([
	['Mango{Tab}', ['apple', 'mango']],
	['Man{Tab}', ['apple']],
	['Apple{Tab}', ['apple']],
	['Mango{Enter}Apple{Enter}{Tab}', ['mango']],
	['apple{Enter}{Tab}', []],
])('with Apple chosen, "%s" leaves %o, also when its owner holds the values', async (keys, values) => {
	const Example = () => {
		const [value, setValue] = useState(['apple']);
		return (
			<Combobox label="Fruit" multiselect value={value} onChange={setValue} clearable={false}>
				{fruits}
			</Combobox>
		);
	};
	const screen = await render(
		<>
			<Example />
			<button type="button">Next</button>
		</>,
	);
	await screen.getByRole('textbox').click();
	await press(keys);
	await expect.element(screen.getByRole('button', { name: 'Next' })).toHaveFocus();
	await expect.poll(menu).toBeNull();
	expect(chips().map(chip => chip?.toLowerCase())).toEqual(values);
});

test('clears everything at once', async () => {
	const { screen, input } = await renderCombobox({ multiselect: true, initialValue: ['apple', 'mango'] });
	await input.click();
	// The caret in an empty input is already at the end, so one ArrowRight reaches the clear
	// button.
	await press('{ArrowRight}{Enter}');
	expect(told).toEqual([[[], { diffType: 'delete', value: ['apple', 'mango'] }], ['clear'], ['filter', '']]);
	await expect.element(input).toHaveFocus();
	expect(screen.getByRole('button', { name: 'Clear selection' }).elements()).toEqual([]);
});

test.each<[string, ComboboxProps]>([
	['Loading results...', { searchState: 'loading' }],
	['Could not get results!', { searchState: 'error' }],
	['No results found', { inputValue: 'x' }],
])('says "%s"', async (text, props) => {
	const { input } = await renderCombobox(props);
	await input.click();
	await expect.poll(() => menu()?.textContent).toBe(text);
	expect(rows()).toEqual([]);
});

test('shows the options that its owner picked, however the text reads', async () => {
	const { input } = await renderCombobox({ filteredOptions: ['mango'], inputValue: 'exotic' });
	await input.click();
	await expect.poll(rows).toEqual(['Mango']);
});

test('a click outside only closes the menu; one on a disabled combobox does nothing', async () => {
	const { screen, input } = await renderCombobox();
	await input.click();
	await expect.poll(rows).toHaveLength(4);
	await clickElsewhere();
	await expect.poll(menu).toBeNull();
	await expect.element(input).toHaveFocus();
	await screen.unmount();

	const disabled = await renderCombobox({ disabled: true, initialValue: 'apple' });
	// `force` clicks without waiting for the input to count as enabled.
	await disabled.input.click({ force: true });
	await expect.element(disabled.input).not.toHaveFocus();
	expect([menu(), disabled.screen.getByRole('button').elements()]).toEqual([null, []]);
});
