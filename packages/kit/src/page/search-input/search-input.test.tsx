/*
 * Drives the search field with a real pointer and keyboard, and once renders its menu alone.
 * Handlers write into the shared list `told`, whose order shows how choosing, changing the text
 * and submitting follow each other. `options` and `highlighted` read the open menu from the page;
 * with the menu closed they find nothing.
 */
import { createRef, type ReactNode, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SearchInput, type SearchInputProps } from './search-input';
import { SearchResult } from './search-result';
import { SearchResultsMenu } from './search-results-menu';

const Group = ({ children }: { children?: ReactNode }) => (
	<li>
		<ul>{children}</ul>
	</li>
);
// `SearchInput` knows a group by this name alone, so any component that bears it will do.
Group.displayName = 'SearchResultGroup';

let told: string[];
// A new list for each test. The handler in `threeResults` is created only once, but it looks up
// the variable when it is called and so finds the current list.
beforeEach(() => {
	told = [];
});

async function renderSearch(props: SearchInputProps = {}) {
	const screen = await render(
		<SearchInput
			aria-label="Collections"
			onChange={({ target }) => told.push(`text ${target.value}`)}
			onSubmit={() => told.push(`submit ${document.querySelector('input')?.value}`)}
			{...props}
		/>,
	);
	return { screen, input: screen.getByRole('searchbox', { name: 'Collections' }) };
}
/**
 * Three results among things that don't count: the paragraph and the group without results are
 * dropped, and `berries` is numbered 1 although it sits in a group.
 */
const threeResults = [
	<SearchResult key="a" description="In shop">
		apples
	</SearchResult>,
	<p key="p">not a result</p>,
	<Group key="group">
		<SearchResult>berries</SearchResult>
	</Group>,
	<Group key="empty">nothing in it</Group>,
	<SearchResult key="c" onClick={() => told.push('click')}>
		cherries
	</SearchResult>,
];
const options = () => [...document.querySelectorAll('[role=option]')].map(option => option.textContent);
const highlighted = () => document.querySelector('[role=option][aria-selected=true] strong')?.textContent;

test('is a plain field without results', async () => {
	const { screen, input } = await renderSearch();
	expect(screen.getByRole('button').elements()).toEqual([]);
	await input.fill('ab');
	await userEvent.keyboard('{ArrowDown}{Enter}');
	await screen.getByRole('button', { name: 'Clear search' }).click();
	await expect.element(input).toHaveFocus();
	await expect.element(input).toHaveValue('');
	// Without a menu, submitting leaves the text alone; the last entry comes from the clear
	// button.
	expect(told).toEqual(['text ab', 'submit ab', 'text ']);
	expect(options()).toEqual([]);
});

test('the arrow keys go round the results, and Enter takes one', async () => {
	const { input } = await renderSearch({ children: threeResults });
	await input.click();
	await expect.poll(options).toEqual(['applesIn shop', 'berries', 'cherries']);
	const seen = [highlighted()];
	for (const key of ['{ArrowDown}', '{ArrowDown}', '{ArrowDown}', '{ArrowUp}']) {
		await userEvent.keyboard(key);
		seen.push(highlighted());
		// The focus stays in the input, so its `aria-activedescendant` has to name the element
		// that looks highlighted.
		expect(document.getElementById(input.element().getAttribute('aria-activedescendant') ?? '')?.textContent).toContain(
			highlighted(),
		);
	}
	// From 0 the keys lead to 1, 2, round to 0, and back up to 2.
	expect(seen).toEqual(['apples', 'berries', 'cherries', 'apples', 'cherries']);
	// Escape closes the menu but keeps the `x`, so that the next key makes it `xy`.
	await userEvent.keyboard('x{Escape}');
	await expect.poll(options).toEqual([]);
	await userEvent.keyboard('y');
	// The highlight outlives the closing: it is still on the third result.
	await expect.poll(highlighted).toBe('cherries');
	// The key that accepts a word of an input method takes nothing else.
	input.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
	await userEvent.keyboard('{Enter}');
	await expect.poll(options).toEqual([]);
	// Enter clicks the result, which puts its text into the field; the browser then submits the
	// form, and submitting empties the field. Had the composing Enter counted, `click` would
	// appear twice.
	expect(told).toEqual(['text x', 'text xy', 'click', 'text cherries', 'submit cherries', 'text ']);
	await expect.element(input).toHaveValue('');
});

test('a click on a result searches for it, one elsewhere only closes the menu', async () => {
	const outside = vi.fn();
	const Owner = () => {
		const [text, setText] = useState('');
		return (
			<>
				<button type="button" onClick={outside}>
					Outside
				</button>
				<SearchInput
					value={text}
					onChange={({ target }) => {
						told.push(target.value);
						setText(target.value);
					}}
					onSubmit={() => told.push('submit')}
				>
					{threeResults}
				</SearchInput>
			</>
		);
	};
	const screen = await render(<Owner />);
	const input = screen.getByRole('searchbox');
	await input.click();
	await screen.getByText('Outside').click();
	await expect.poll(options).toEqual([]);
	// The click that closes the menu is used up by that and doesn't reach the button.
	expect(outside).not.toHaveBeenCalled();
	await input.click();
	await screen.getByText('berries').click();
	// The text is changed before the form is submitted and cleared after it, and the owner is told
	// of both changes.
	await expect.poll(() => told).toEqual(['berries', 'submit', '']);
	await expect.element(input).toHaveFocus();
	await expect.element(input).toHaveValue('');
});

test.each<[string, SearchInputProps]>([
	['No results found', { children: [] }],
	['Loading results', { children: threeResults, state: 'loading' }],
])('says "%s"', async (text, props) => {
	const { input } = await renderSearch(props);
	await input.click();
	// The notice is an option itself, and while loading it replaces the three results that were
	// given.
	await expect.poll(options).toEqual([text]);
});

test('does nothing while disabled', async () => {
	const { screen, input } = await renderSearch({ children: threeResults, value: 'a', disabled: true });
	await input.click({ force: true });
	await expect.element(input).not.toHaveFocus();
	// The pointer can't focus the field, but a script can; even then keys neither change the text
	// nor open the menu.
	(input.element() as HTMLElement).focus();
	await userEvent.keyboard('x{ArrowDown}');
	await screen.getByRole('button', { name: 'Clear search' }).click({ force: true });
	expect([options(), told]).toEqual([[], []]);
});

test('the results have a footer, but not while they load', async () => {
	const [box, highlighted, menu] = [createRef<HTMLDivElement>(), createRef<HTMLElement>(), createRef<HTMLDivElement>()];
	const draw = (isLoading: boolean) => (
		<div ref={box}>
			<SearchResultsMenu
				ref={menu}
				open
				refEl={box}
				highlighted={highlighted}
				isLoading={isLoading}
				footerSlot={<a href="#all">Show all</a>}
				data-testid="list"
			>
				{[<SearchResult key="a">apples</SearchResult>]}
			</SearchResultsMenu>
		</div>
	);
	const screen = await render(draw(false));
	const footer = screen.getByRole('link', { name: 'Show all' });
	await expect.element(footer).toBeVisible();
	// The footer stands next to the list, not within it, so it isn't one of the options.
	expect(screen.getByTestId('list').element().contains(footer.element())).toBe(false);
	await screen.rerender(draw(true));
	expect(footer.elements()).toEqual([]);
});
