/*
 * Drives the segmented control in a browser with key presses and clicks, then checks what is
 * selected, what has the focus and what `onChange` was told. Several tests share `Example`, whose
 * four options include a disabled B, so that moving on from A has something to skip. The others
 * build their own options, to try names, panels and a second choice.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Icon } from '../icon/icon';
import { SegmentedControl, type SegmentedControlProps } from './segmented-control';
import { SegmentedControlOption } from './segmented-control-option';

const press = (keys: string) => userEvent.keyboard(keys);
/**
 * Finds only the first selected tab in document order, which is why the test with two choices
 * collects its own list.
 */
const selected = () => document.querySelector('[aria-selected=true]')?.textContent;
const Example = (props: SegmentedControlProps) => (
	<SegmentedControl aria-controls="panel" {...props}>
		{['A', 'B', 'C', 'D'].map(name => (
			<SegmentedControlOption key={name} value={name} disabled={name === 'B'}>
				{name}
			</SegmentedControlOption>
		))}
	</SegmentedControl>
);

test('the arrow keys go round the enabled options and select them', async () => {
	const onChange = vi.fn();
	await render(<Example onChange={onChange} />);
	// Without a default the first option is selected, and mounting alone reports nothing.
	expect([selected(), onChange.mock.calls]).toEqual(['A', []]);
	await userEvent.tab();
	await press('{ArrowRight}{ArrowRight}{ArrowRight}{ArrowLeft}');
	// Right from A skips B and reaches C, then D, then wraps to A; left from there wraps back to
	// D.
	expect(onChange.mock.calls.flat()).toEqual(['C', 'D', 'A', 'D']);
	expect([selected(), document.activeElement?.textContent]).toEqual(['D', 'D']);
});

test('or only reach them, when focus and selection are apart', async () => {
	const onChange = vi.fn();
	await render(<Example onChange={onChange} followFocus={false} defaultValue="C" />);
	await userEvent.tab();
	await press('{ArrowRight}');
	expect([selected(), document.activeElement?.textContent]).toEqual(['C', 'D']);
	// The browser turns Enter on a focused button into a click, and the click selects.
	await press('{Enter}');
	expect([selected(), onChange.mock.calls]).toEqual(['D', [['D']]]);
});

test('its owner decides, and a click on what is selected says nothing', async () => {
	const onChange = vi.fn();
	const screen = await render(<Example value="A" onChange={onChange} />);
	for (const name of ['A', 'C', 'C']) await screen.getByText(name).click();
	// The click on A matches the value and is dropped. C is reported twice because the owner never
	// took it over, so it is still a change the second time.
	expect([selected(), onChange.mock.calls.flat()]).toEqual(['A', ['C', 'C']]);
	// No option has this value, yet one must stay reachable with Tab: the first enabled one steps
	// in.
	await screen.rerender(<Example value="nothing" onChange={onChange} />);
	await userEvent.tab();
	await userEvent.tab({ shift: true });
	expect(document.querySelectorAll('[tabindex="0"]')).toHaveLength(1);
});

test('an option may be chosen beside the one that its owner names', async () => {
	const options = [
		<SegmentedControlOption key="a" value="a" children="A" />,
		<SegmentedControlOption key="b" value="b" children="B" checked />,
	];
	const chosen = () => Array.from(document.querySelectorAll('[aria-selected=true]'), option => option.textContent);
	const screen = await render(<SegmentedControl aria-controls="panel" value="a" children={options} />);
	expect(chosen()).toEqual(['A', 'B']);
	// The new key makes React mount a fresh control, which now keeps its value itself and
	// therefore ignores `checked`.
	await screen.rerender(<SegmentedControl key="own" aria-controls="panel" children={options} />);
	expect(chosen()).toEqual(['A']);
});

test.each<[SegmentedControlProps, string]>([
	[{ label: 'View' }, 'View'],
	[{ label: 'View', 'aria-label': 'View of documents' }, 'View of documents'],
	[{ name: 'view' }, 'view'],
])('control and options go by the names given to them: %o', async (props, name) => {
	const screen = await render(
		<SegmentedControl aria-controls="panel" {...props}>
			<SegmentedControlOption value="list" aria-label="As a list" glyph={<Icon glyph="List" />} />
			<SegmentedControlOption value="table" aria-controls="table" glyph={<Icon glyph="Table" />}>
				Table
			</SegmentedControlOption>
		</SegmentedControl>,
	);
	// An explicit `aria-label` goes before the label's text, and `name` serves when there is
	// neither.
	const list = screen.getByRole('tablist', { name, exact: true });
	// The first option takes over the control's panel; the second names its own, which wins.
	await expect.element(list.getByRole('tab', { name: 'As a list' })).toHaveAttribute('aria-controls', 'panel');
	await expect.element(list.getByRole('tab', { name: 'Table', exact: true })).toHaveAttribute('aria-controls', 'table');
});

test('keeps its keys to itself, but not those of the window', async () => {
	const around: string[] = [];
	await render(
		// biome-ignore lint/a11y: stands for tabs around the control
		<div onKeyDown={event => around.push(event.key)}>
			<Example />
		</div>,
	);
	await userEvent.tab();
	await press('{ArrowRight}x{Escape}{Control>}s{/Control}');
	// The arrow and the x stop at the control. Pressing Control already counts as a key with
	// Control held, so it passes too.
	expect(around).toEqual(['Escape', 'Control', 's']);
});
