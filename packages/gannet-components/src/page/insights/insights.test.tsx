/*
 * Renders SignalPopover in a real browser and checks both what the user sees and what the hooks of
 * the provider are told. Each test makes its own hooks, which write to one list, so the order of
 * events across different hooks can be checked as well. The badge and card locators are looked up
 * anew at each use, which is why they can be shared by the tests and used after a card has gone.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GannetComponentsProvider } from '../provider/provider';
import { PerformanceSignals } from './performance-signals';
import { SignalPopover, type SignalPopoverProps } from './signal-popover';

const signals = [
	PerformanceSignals.get('query-executed-without-index'),
	PerformanceSignals.get('lookup-in-view'),
	PerformanceSignals.get('lookup-in-stage'),
];
const badge = page.getByTestId('insight-badge-button');
const card = page.getByTestId('insight-signal-card');
/**
 * Reads the attribute at once, without the retries of expect.element, so the card has to be in the
 * page already.
 */
const shownId = () => card.element().getAttribute('data-signal-id');

function hooks() {
	const told: string[] = [];
	// An entry holds the hook's name and the signal's id, such as "open lookup-in-view".
	const tell = (name: string) => (id: string) => told.push(`${name} ${id}`);
	return {
		told,
		props: {
			onSignalMount: tell('mount'),
			onSignalOpen: tell('open'),
			onSignalClose: tell('close'),
			onSignalLinkClick: tell('link'),
			onSignalPrimaryActionClick: tell('action'),
		},
	};
}

test('several insights are walked through, from the first at each opening', async () => {
	const { told, props } = hooks();
	const onPopoverOpenChange = vi.fn();
	const draw = (more: Partial<SignalPopoverProps>) => (
		<GannetComponentsProvider {...props}>
			<SignalPopover signals={signals} onPopoverOpenChange={onPopoverOpenChange} {...more} />
		</GannetComponentsProvider>
	);
	const screen = await render(draw({}));
	// A new array with the same ids must not report them again: there are still three mounts.
	await screen.rerender(draw({ signals: [...signals] }));
	expect(told).toEqual(signals.map(({ id }) => `mount ${id}`));

	await badge.click();
	const next = page.getByRole('button', { name: 'Show next insight' });
	const previous = page.getByRole('button', { name: 'Show previous insight' });
	await expect.element(previous).toHaveAttribute('aria-disabled', 'true');
	await next.click();
	await next.click();
	expect(shownId()).toBe('lookup-in-stage');
	await expect.element(page.getByText('Insight 3 of 3')).toBeVisible();
	await expect.element(next).toHaveAttribute('aria-disabled', 'true');
	await page.getByRole('button', { name: 'Close' }).click();
	await expect.element(card).not.toBeInTheDocument();
	// The card was closed at the third insight, yet opens at the first.
	await badge.click();
	expect(shownId()).toBe('query-executed-without-index');
	expect(onPopoverOpenChange.mock.calls).toEqual([[true], [false], [true]]);
	// The first three entries are the mounts. Each step reports the insight it arrives at as
	// opened, without a close for the one it leaves.
	expect(told.slice(3)).toEqual([
		'open query-executed-without-index',
		'open lookup-in-view',
		'open lookup-in-stage',
		'close lookup-in-stage',
		'open query-executed-without-index',
	]);
});

test('an insight offers its action or a link to one', async () => {
	const { told, props } = hooks();
	const onPrimaryActionButtonClick = vi.fn();
	const draw = (signal: SignalPopoverProps['signals']) => (
		<GannetComponentsProvider {...props}>
			<SignalPopover signals={signal} />
		</GannetComponentsProvider>
	);
	// This signal has a label but no link, so the button only appears because the copy brings a
	// handler.
	const screen = await render(draw({ ...signals[0], onPrimaryActionButtonClick }));
	await badge.click();
	await page.getByRole('button', { name: 'Create index' }).click();
	expect(onPrimaryActionButtonClick).toHaveBeenCalledOnce();
	expect(told.at(-1)).toBe('action query-executed-without-index');
	// The popover keeps its state through the rerender, so the new insight shows without another
	// click on the badge.
	await screen.rerender(draw(PerformanceSignals.get('non-skyloft-text-regex-usage-in-view')));
	await expect.element(page.getByRole('link', { name: 'Try Skyloft Search' })).toHaveAttribute('target', '_blank');
	await screen.rerender(draw(signals[1]));
	expect(page.getByTestId('insight-signal-primary-action').elements()).toEqual([]);
});

test('a badge that scrolls out of view closes its popover', async () => {
	const { told, props } = hooks();
	const { container } = await render(
		<GannetComponentsProvider {...props}>
			<div style={{ height: 200, overflow: 'auto' }}>
				<SignalPopover signals={signals[1]} />
				<div style={{ height: 1000 }} />
			</div>
		</GannetComponentsProvider>,
	);
	await badge.click();
	await expect.element(card).toBeVisible();
	// The spacer of 1000 pixels makes the 200 pixel box scrollable; 500 pixels take the badge out
	// of it.
	container.querySelector('div')?.scrollTo({ top: 500 });
	await expect.element(card).not.toBeInTheDocument();
	expect(told.at(-1)).toBe('close lookup-in-view');
});
