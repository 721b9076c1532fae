/*
 * Browser tests of the tabs: selection by mouse and keyboard, selection held by an owner, the
 * links between titles and panels, duplicate names and stable widths. Most draw the same three
 * tabs, A, B and C, with B disabled, and read the outcome from ARIA roles in the document.
 */
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Tab, Tabs, type TabsProps } from './tabs';

const printError = vi.spyOn(console, 'error');
beforeEach(() => {
	// The reset also clears the silencing, so it has to be set again before each test.
	printError.mockReset().mockImplementation(() => {});
});

/**
 * The cast lets a test pass just some of the props, or none, in which case the tabs select
 * themselves.
 */
const draw = (props: Partial<TabsProps> = {}, disabledClick = vi.fn()) =>
	render(
		<Tabs aria-label="Letters" {...(props as TabsProps)}>
			<Tab name="A" data-testid="a">
				Panel A
			</Tab>
			<Tab name="B" disabled onClick={disabledClick}>
				Panel B
			</Tab>
			<Tab name="C">Panel C</Tab>
		</Tabs>,
	);

const selectedTab = () => document.querySelector('[role=tab][aria-selected=true]')?.textContent;
const panels = () => Array.from(document.querySelectorAll('[role=tabpanel]'), panel => panel.textContent);
const focused = () => document.activeElement?.textContent;

test('tabs select themselves, by mouse and by arrow keys that wrap around and skip disabled tabs', async () => {
	const disabledClick = vi.fn();
	const screen = await draw({}, disabledClick);
	expect([selectedTab(), panels()]).toEqual(['A', ['Panel A']]);
	await screen.getByRole('tab', { name: 'B' }).click({ force: true });
	expect(disabledClick).not.toHaveBeenCalled();
	await screen.getByRole('tab', { name: 'C' }).click();
	expect([selectedTab(), panels()]).toEqual(['C', ['Panel C']]);

	// Starting at C, the first step right wraps to A and the next skips B to reach C; the steps
	// left mirror this. Home, and an arrow with Control, change nothing. Focus has to move along
	// with the selection.
	for (const [keys, expected] of [
		['{ArrowRight}', 'A'],
		['{ArrowRight}', 'C'],
		['{ArrowLeft}', 'A'],
		['{ArrowLeft}', 'C'],
		['{Home}', 'C'],
		['{Control>}{ArrowRight}{/Control}', 'C'],
	]) {
		await userEvent.keyboard(keys);
		expect([keys, selectedTab(), focused()]).toEqual([keys, expected, expected]);
	}
});

test('a given selection is only reported, in the form in which it was given', async () => {
	const byIndex = vi.fn();
	const screen = await draw({ selected: 0, setSelected: byIndex });
	await screen.getByRole('tab', { name: 'C' }).click();
	// The selection was given as a number, so the index 2 is reported; the disabled B counts too.
	// As the owner keeps passing 0, A stays selected.
	expect(byIndex.mock.calls).toEqual([[2]]);
	expect(selectedTab()).toBe('A');
	// Otherwise the document would hold two sets of tabs, and selectedTab would find the one from
	// the first.
	await screen.unmount();

	function Owner() {
		const [selected, setSelected] = useState('C');
		return (
			<Tabs aria-label="Letters" selected={selected} setSelected={setSelected}>
				<Tab name={<b>A</b>} />
				<Tab name="C" />
			</Tabs>
		);
	}
	const named = await render(<Owner />);
	await named.getByRole('tab', { name: 'A' }).click();
	expect(selectedTab()).toBe('A');
});

test('titles and panels name each other; all enabled panels can be kept', async () => {
	const screen = await draw({ forceRenderAllTabPanels: true });
	// The disabled B gets no panel even when the others are kept.
	expect(panels()).toEqual(['Panel A', 'Panel C']);
	await expect.element(screen.getByText('Panel C')).not.toBeVisible();
	// The panel's test id is formed from the one of its tab, "a".
	await expect.element(screen.getByTestId('a-panel')).toHaveAccessibleName('A');
	expect(screen.getByTestId('a').element().getAttribute('aria-controls')).toBe(
		screen.getByTestId('a-panel').element().id,
	);
});

test('tabs of the same name are reported, the first of them is selected by it', async () => {
	await render(
		<Tabs aria-label="Twins" selected="Twin">
			<Tab name="Twin">First</Tab>
			<Tab name="Twin">Second</Tab>
		</Tabs>,
	);
	expect(panels()).toEqual(['First']);
	expect(printError).toHaveBeenCalledWith('Multiple tabs should not share the same name text.');
});

test('a title keeps its width when it turns bold', async () => {
	const screen = await draw();
	const title = screen.getByRole('tab', { name: 'C' });
	const width = title.element().getBoundingClientRect().width;
	await title.click();
	// Makes sure the title really turned bold; without that, an equal width would prove nothing.
	expect(getComputedStyle(title.element()).fontWeight).toBe('700');
	expect(title.element().getBoundingClientRect().width).toBe(width);
});
