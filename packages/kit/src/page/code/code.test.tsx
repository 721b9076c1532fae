/*
 * Tests `Code` in a browser, since copying, folding and scrolling depend on focus, layout and the
 * clipboard. The first test spies on the clipboard and settles its promise by hand; the folding
 * test measures where lines lie on the page. The others check the choice of language, the presence
 * of the panel and the tab stop.
 */
import clamp from 'lodash/clamp';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Code } from './code';

// Puts the real clipboard method back, so that no later test inherits the spy.
afterEach(() => {
	vi.restoreAllMocks();
});

const panel = () => document.querySelector('[data-testid=palisade-code-panel]');

test('says that it copied once the text is on the clipboard, and when it could not', async () => {
	// Takes `resolve` out of the promise, so the test can look at the time before the text is
	// written.
	let finishWriting = () => {};
	const writing = new Promise<void>(resolve => {
		finishWriting = resolve;
	});
	const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockReturnValueOnce(writing);
	const onCopy = vi.fn();
	const screen = await render(<Code onCopy={onCopy}>db.stats()</Code>);
	const button = screen.getByRole('button', { name: 'Copy' });
	(button.element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	// `onCopy` has run already, while the message still waits for the clipboard.
	expect([writeText.mock.calls, onCopy.mock.calls.length]).toEqual([[['db.stats()']], 1]);
	expect(document.querySelector('[role=alert]')).toBeNull();
	finishWriting();
	await expect.element(screen.getByRole('alert')).toHaveTextContent('Copied!');
	await expect.element(button).toHaveFocus();
	await vi.waitFor(() => expect(document.querySelector('[role=alert]')).toBeNull(), 3000);

	writeText.mockRejectedValueOnce(new Error('Denied'));
	// The button still has the focus, so the space bar presses it again, this time with a refused
	// write.
	await userEvent.keyboard(' ');
	await expect.element(screen.getByRole('alert')).toHaveTextContent("Couldn't copy");
});

test('long code starts with its first lines', async () => {
	const text = (lines: number) => Array.from({ length: lines }, (_, index) => `line ${index + 1}`).join('\n');
	const screen = await render(<Code expandable>{text(6)}</Code>);
	/** The share of a line above the block's lower edge. */
	const shown = (line: string) => {
		const edge = document.querySelector('pre')?.getBoundingClientRect().bottom ?? 0;
		const { top, height } = screen.getByText(line).element().getBoundingClientRect();
		// With the edge at 100, a line from 90 to 110 gives (100 - 90) / 20 = 0.5. Lines wholly
		// above or below the edge are clamped to 1 or 0.
		return clamp((edge - top) / height, 0, 1);
	};
	const toggle = screen.getByTestId('pal-code-expand_button');
	await expect.element(toggle).toHaveTextContent('Click to expand (6 lines)');
	expect([shown('line 5'), shown('line 6')]).toEqual([1, 0]);
	await toggle.click();
	await expect.element(toggle).toHaveTextContent('Click to collapse');
	// The height changes in a transition, so the last line comes into view some time after the
	// click.
	await vi.waitFor(() => expect(shown('line 6')).toBe(1));

	// Five lines are exactly what a folded block shows, so there is nothing to expand.
	await screen.rerender(<Code expandable>{text(5)}</Code>);
	expect(toggle.query()).toBeNull();
	expect(shown('line 5')).toBe(1);
});

test('a language is chosen by the name of its option', async () => {
	const options = [
		{ displayName: 'Node', language: 'javascript' as const },
		{ displayName: 'Text', language: 'none' as const },
	];
	const onChange = vi.fn();
	const screen = await render(
		<Code language="Node" languageOptions={options} onChange={onChange}>
			return 1
		</Code>,
	);
	// The keyword is marked because the name `Node` was turned into its language, `javascript`.
	expect(document.querySelector('.pal-highlight-keyword')?.textContent).toBe('return');
	await screen.getByRole('button', { name: 'Language Picker' }).click();
	await screen.getByRole('option', { name: 'Text' }).click();
	expect(onChange.mock.calls).toEqual([[options[1]]]);
});

test('without anything to press there is no panel', async () => {
	const screen = await render(<Code showWindowChrome />);
	expect(panel()).toBeNull();
	// The copy button is off, and the `<b>` is dropped because it is no `IconButton`.
	await screen.rerender(
		<Code copyable={false} showCustomActionButtons customActionButtons={[<b key="b">No button</b>]} />,
	);
	expect(panel()).toBeNull();
	await screen.rerender(<Code />);
	expect(panel()).not.toBeNull();
});

test('code that is too wide can be scrolled with the keyboard', async () => {
	await render(<Code>{'wide '.repeat(200)}</Code>);
	const pre = document.querySelector('pre') as HTMLElement;
	expect(pre.tabIndex).toBe(0);
	await render(<Code>narrow</Code>);
	// The first block is still on the page, so the narrow one has index 1.
	expect(document.querySelectorAll('pre')[1].tabIndex).toBe(-1);
});
