/*
 * Checks the form blocks in a browser by their roles, names and texts, as a user would find them.
 * Many tests pass a mock as the handler and leave the props alone, so a click shows what is
 * reported while the block keeps to what its owner last said; `rerender` then plays the owner's
 * answer. Others need a small component with state, because they look at what happens after the
 * change. The scrolling and width tests measure the real layout.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { type Locator, page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Accordion } from './accordion';
import { CollapsibleFieldSet } from './collapsible-field-set';
import { OptionsToggle } from './options-toggle';
import { SelectList } from './select-list';
import { ErrorSummary, WarningSummary } from './summaries';

test('a summary shows one problem plainly, two as a list, and the first of more with the others behind it', async () => {
	const screen = await render(<ErrorSummary errors="No host." />);
	const banner = screen.getByRole('alert');
	// Matches from start to end, so that a count or a link beside the text would fail.
	await expect.element(banner).toHaveTextContent(/^No host\.$/);
	await screen.rerender(<ErrorSummary errors={['No host.', 'No port.']} />);
	expect(screen.getByRole('listitem').elements()).toHaveLength(2);
	await screen.rerender(<ErrorSummary errors={['No host.', 'No port.', 'No user.']} />);
	// The full stop of the first problem gives way to the comma, and the count leaves that problem
	// out: three in all make "other 2".
	await expect.element(banner).toHaveTextContent(/^No host, and other 2 problems\. View all$/);
	await screen.getByText('View all').hover();
	// The tooltip lists every problem, the first one too.
	await expect.element(page.getByRole('tooltip')).toHaveTextContent('No host.No port.No user.');
});

test('a summary offers an action only when it has a name', async () => {
	const onAction = vi.fn();
	const screen = await render(<WarningSummary warnings="Slow" onAction={onAction} />);
	// The handler alone is not enough, since a button without a text would have no name.
	expect(screen.getByRole('button').elements()).toEqual([]);
	await screen.rerender(<WarningSummary warnings="Slow" onAction={onAction} actionText="Review" />);
	await screen.getByTestId('banner-action').click();
	expect(onAction).toHaveBeenCalledOnce();
});

test('an accordion opens and closes by itself or as its owner says', async () => {
	const setOpen = vi.fn();
	const screen = await render(
		<Accordion text="Options" defaultOpen setOpen={setOpen}>
			Inside
		</Accordion>,
	);
	const heading = screen.getByRole('button', { name: 'Options', expanded: true });
	await expect.element(screen.getByRole('region', { name: 'Options' })).toHaveTextContent('Inside');
	await heading.click();
	expect(setOpen.mock.calls).toEqual([[false]]);
	// The closed section is gone from the page, not merely hidden.
	expect(screen.getByRole('region').elements()).toEqual([]);

	// Takes the place of the accordion above, so its own state lives on, closed by the click
	// before. The owner's word has to win over it.
	const owned = (open: boolean) => <Accordion text="Owned" open={open} setOpen={setOpen} />;
	await screen.rerender(owned(true));
	await screen.rerender(owned(false));
	await screen.getByRole('button', { name: 'Owned' }).click();
	expect(setOpen).toHaveBeenLastCalledWith(true);
	// The mock changes nothing, so `open` is still false. The section stays closed although the
	// click asked for the opposite.
	expect(screen.getByRole('region').elements()).toEqual([]);
});

test('the options toggle keeps its width while its text changes', async () => {
	function Options() {
		const [isExpanded, setIsExpanded] = useState(false);
		return (
			<OptionsToggle
				aria-controls="options"
				data-testid="toggle"
				label={expanded => (expanded ? 'Fewer' : 'Many more options')}
				isExpanded={isExpanded}
				onToggleOptions={() => setIsExpanded(!isExpanded)}
			/>
		);
	}
	const screen = await render(<Options />);
	// Measures the element around the toggle, which would shrink if it followed the text from
	// "Many more options" to "Fewer".
	const width = () => screen.getByTestId('toggle').element().parentElement?.clientWidth;
	const before = width();
	await screen.getByRole('button', { name: 'More Options', expanded: false }).click();
	await expect.element(screen.getByRole('button', { name: 'Fewer Options', expanded: true })).toBeVisible();
	expect(width()).toBe(before);
});

test('fields show while their check box is checked, which a click on its label changes once', async () => {
	const onToggle = vi.fn();
	const fields = (toggled: boolean) => (
		<CollapsibleFieldSet
			label="Capped"
			description="Newest only."
			helpUrl="https://veltodb.example/capped"
			toggled={toggled}
			onToggle={onToggle}
			data-testid="capped"
		>
			<input aria-label="Size" />
		</CollapsibleFieldSet>
	);
	const screen = await render(fields(false));
	expect(screen.getByRole('textbox').elements()).toEqual([]);
	await screen.getByTestId('capped-label').click();
	// Exactly one call: a click on a label can reach its check box a second time, and that would
	// toggle it back.
	expect(onToggle.mock.calls).toEqual([[true]]);
	await screen.rerender(fields(true));
	await expect.element(screen.getByRole('group').getByLabelText('Size')).toBeVisible();
	// The link is named after the field, as "Learn More" alone wouldn't say about what.
	await expect.element(screen.getByRole('link', { name: 'Capped' })).toHaveTextContent('Learn More');
});

test('what opens below the lower edge scrolls into sight, as far as there is room', async () => {
	// The frame shows 200 pixels and the spacer takes 160 of them, so a field opened under the
	// check box starts near or below the lower edge. The accordion holds more than 400 pixels,
	// which can't fit at all.
	function Form() {
		const [isCapped, setIsCapped] = useState(false);
		return (
			<div data-testid="frame" style={{ height: 200, overflow: 'auto' }}>
				<div style={{ height: 160 }} />
				<CollapsibleFieldSet label="Capped" toggled={isCapped} onToggle={setIsCapped}>
					<input aria-label="Size" style={{ display: 'block', height: 30 }} />
				</CollapsibleFieldSet>
				<Accordion text="More">
					<p>First</p>
					<div style={{ height: 400 }} />
				</Accordion>
			</div>
		);
	}
	const screen = await render(<Form />);
	const frame = screen.getByTestId('frame').element().getBoundingClientRect();
	// Gives a function, so that each poll measures anew while the frame scrolls. The frame itself
	// stays where it is and is measured once; 2 pixels on either side allow for rounding and
	// borders.
	const isInSight = (locator: Locator) => () => {
		const { top, bottom } = locator.element().getBoundingClientRect();
		return top > frame.top - 2 && bottom < frame.bottom + 2;
	};
	await screen.getByText('Capped').click();
	await expect.poll(isInSight(screen.getByLabelText('Size'))).toBe(true);
	const more = screen.getByRole('button', { name: 'More' });
	await more.click();
	await expect.poll(isInSight(screen.getByText('First'))).toBe(true);
	// The section is higher than the frame, so scrolling must stop early enough to keep the
	// heading in sight together with the first line.
	await expect.poll(isInSight(more)).toBe(true);
});

test('a select list reports the whole choice, for one and for all', async () => {
	const onChange = vi.fn();
	// `a` and `c` are selected and `b` is not, which makes the box for all of them neither checked
	// nor unchecked.
	const items = ['a', 'b', 'c'].map(id => ({ id, title: `Item ${id}`, hint: `About ${id}`, selected: id !== 'b' }));
	const label = { name: 'Items', displayLabelKey: 'title', ariaLabelKey: 'hint' } as const;
	const screen = await render(<SelectList items={items} label={label} onChange={onChange} />);
	// Reads the selection out of the last reported list, in the order of the items.
	const chosen = () => onChange.mock.lastCall?.[0].map((item: { selected: boolean }) => item.selected);
	const all = screen.getByRole('checkbox', { name: 'Select all' });
	expect((all.element() as HTMLInputElement).indeterminate).toBe(true);
	(all.element() as HTMLInputElement).click();
	expect(chosen()).toEqual([true, true, true]);
	await screen.getByText('Item a').click();
	// Counts from the props, not from the report before: the mock never passed `[true, true,
	// true]` back, so `a` goes off from `[true, false, true]`.
	expect(chosen()).toEqual([false, false, true]);
	await expect.element(screen.getByRole('checkbox', { name: 'About c' })).toBeChecked();

	await screen.rerender(<SelectList items={items.slice(3)} label={label} onChange={onChange} />);
	// The slice is empty. With no items the box must be off, although "all are selected" holds for
	// an empty list.
	await expect.element(all).not.toBeChecked();

	const many = Array.from({ length: 3000 }, (_, index) => ({ ...items[0], id: `${index}`, title: `Item ${index}` }));
	await screen.rerender(<SelectList items={many} label={label} onChange={onChange} />);
	await expect.element(screen.getByText('Item 1', { exact: true })).toBeVisible();
	// Only a part of the 3000 rows may be on the page at a time.
	expect(screen.getByRole('checkbox').elements().length).toBeLessThan(100);
	await screen.getByText('Item 1', { exact: true }).click();
	// The report still covers every item, including those without a row.
	expect(chosen()).toHaveLength(3000);
});
