/*
 * Drives the cues in a real browser, where clicks, focus and scrolling decide what shows, and then
 * the manager alone, whose "show-cue" events reveal the order. What the user has seen is read back
 * from local storage, which all the tests share and which is therefore emptied before each. The
 * group "tour" is registered once for the whole file, with two steps, and the group tests count on
 * that number.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PerformanceSignals } from '../insights/performance-signals';
import { SignalPopover } from '../insights/signal-popover';
import { GannetComponentsProvider } from '../provider/provider';
import { GuideCue, type GuideCueProps } from './guide-cue';
import { type Cue as CueRecord, GuideCueManager, guideCueGroups } from './guide-cue-manager';

const key = 'gannet_guide_cues';
beforeEach(() => localStorage.removeItem(key));
guideCueGroups.set('tour', 2);

/**
 * The cue's id is also the text of its trigger and part of its title, so tests find both by it.
 * The props come last and can replace any default.
 */
const Cue = ({ cueId, ...props }: Partial<GuideCueProps> & { cueId: string }) => (
	<GuideCue
		cueId={cueId}
		title={`About ${cueId}`}
		description="Something new"
		trigger={({ ref }) => <p ref={ref}>{cueId}</p>}
		{...props}
	/>
);
const shown = () => page.getByRole('dialog');
/**
 * Matches the selector by which a cue recognises an element that is being moved by keyboard.
 */
const moved = { 'aria-roledescription': 'sortable', 'aria-pressed': true };

test('cues show one after the other, and never again', async () => {
	const onNext = vi.fn();
	const onPrimaryButtonClick = vi.fn();
	// Two cues bear the id "first": finishing one has to settle the other, so that "second" is
	// next.
	const cues = (
		<GannetComponentsProvider onNextGuideGue={onNext}>
			<Cue cueId="first" onPrimaryButtonClick={onPrimaryButtonClick} />
			<Cue cueId="first" />
			<Cue cueId="second" />
		</GannetComponentsProvider>
	);
	const screen = await render(cues);
	await expect.element(shown()).toHaveAccessibleName('About first');
	await page.getByRole('button', { name: 'Got it' }).click();
	await expect.element(page.getByRole('dialog', { name: 'About second' })).toBeVisible();
	expect(onPrimaryButtonClick).toHaveBeenCalledOnce();
	// A cue without a group is reported with step 1 and no groupId.
	expect(onNext.mock.calls).toEqual([[{ cueId: 'first', step: 1 }]]);
	await screen.unmount();
	// The same cues are added anew. "first" was finished and stays away; "second" was shown but
	// not finished, so it comes again.
	await render(cues);
	await expect.element(shown()).toHaveAccessibleName('About second');
	// A click on what the cue is about counts as well.
	await page.getByText('second', { exact: true }).click();
	await expect.element(shown()).not.toBeInTheDocument();
	// The records hold no step, and "first" is there once although two cues bear it.
	expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual([{ cueId: 'first' }, { cueId: 'second' }]);
});

test.each([
	['nobody types', <input key="a" aria-label="Busy" />],
	['what the keyboard moves is dropped', <button key="a" type="button" aria-label="Busy" {...moved} />],
])('a cue waits until %s', async (_, element) => {
	// The element has the focus before the cue exists, and the rerender passes the same keyed
	// element, so React keeps the node and its focus.
	const screen = await render(element);
	const busy = page.getByLabelText('Busy');
	(busy.element() as HTMLElement).focus();
	await screen.rerender(
		<>
			{element}
			<Cue cueId="patient" />
		</>,
	);
	await userEvent.keyboard('typed');
	// The cue checks 300 ms after its turn comes or the focus last moved, so after 400 ms a cue
	// that failed to wait would be open.
	await new Promise(resolve => setTimeout(resolve, 400));
	await expect.element(busy).toHaveFocus();
	expect(shown().elements()).toEqual([]);
	// Leaving the element fires focusout, which starts the check again; this time nothing holds
	// the cue back.
	await userEvent.tab();
	await expect.element(shown()).toHaveAccessibleName('About patient');
});

test('a cue shows only while its element is in sight; a click elsewhere ends them all', async () => {
	// Text that is no JSON has to count as nothing seen: the cues still show, and two proper
	// records replace it in the end.
	localStorage.setItem(key, '{ damaged');
	await render(
		<>
			<p>Elsewhere</p>
			<div data-testid="list" style={{ height: 100, overflow: 'auto' }}>
				<div style={{ height: 500 }} />
				<Cue cueId="low" />
				<Cue cueId="lower" />
			</div>
		</>,
	);
	// The filler of 500px in a list 100px high keeps both cues below the visible part until the
	// list is scrolled.
	const list = page.getByTestId('list').element();
	expect(shown().elements()).toEqual([]);
	list.scrollTo({ top: 500 });
	await expect.element(shown()).toHaveAccessibleName('About low');
	// Scrolling away closes the cue without marking it as seen, which is why it can return below.
	list.scrollTo({ top: 0 });
	await expect.element(shown()).not.toBeInTheDocument();
	list.scrollTo({ top: 500 });
	await expect.element(shown()).toBeVisible();
	await page.getByText('Elsewhere').click();
	await expect.element(shown()).not.toBeInTheDocument();
	// The click outside marks every cue as seen, so "lower" is recorded although it never showed.
	expect(JSON.parse(localStorage.getItem(key) ?? '')).toHaveLength(2);
});

test('the first insight introduces itself, but not over the card that the user has opened', async () => {
	await render(<SignalPopover signals={PerformanceSignals.get('unbound-array')} />);
	(page.getByRole('button', { name: 'Insight' }).element() as HTMLElement).click();
	await expect.element(page.getByTestId('insight-signal-card')).toBeVisible();
	await new Promise(resolve => setTimeout(resolve, 400)); // the hint would have come by now
	expect(shown().elements()).toEqual([]);
	await page.getByRole('button', { name: 'Close' }).click();
	// With the card closed the hint does come, and its button leads back to the card.
	await page.getByRole('button', { name: 'See insights in action' }).click();
	await expect.element(page.getByTestId('insight-signal-card')).toBeVisible();
});

test('the steps of a group follow one another, until the user leaves it', async () => {
	const onNext = vi.fn();
	const onNextGroup = vi.fn();
	const onOpenChange = vi.fn();
	const steps = (isComplete: boolean) => (
		<GannetComponentsProvider onNextGuideGue={onNext} onNextGuideCueGroup={onNextGroup}>
			<Cue cueId="sort" groupId="tour" step={2} />
			{isComplete && <Cue cueId="filter" groupId="tour" step={1} onOpenChange={onOpenChange} />}
			<Cue cueId="alone" />
		</GannetComponentsProvider>
	);
	// "tour" lacks its first step here, so "sort" has to wait, though it was added before "alone".
	const screen = await render(steps(false));
	await expect.element(shown()).toHaveAccessibleName('About alone');
	await page.getByRole('button', { name: 'Got it' }).click();
	await screen.rerender(steps(true));
	await expect.element(shown()).toHaveAccessibleName('About filter');
	await expect.element(shown()).toHaveAttribute('data-cueid', 'guide-cue-filter-tour');
	await page.getByRole('button', { name: 'Next' }).click();
	await expect.element(shown()).toHaveAccessibleName('About sort');
	await expect.element(page.getByText('2 of 2')).toBeVisible();
	// Closing a step leaves the whole group: this reports onNextGroup, not onNext, so "sort" is
	// missing from the onNext calls below.
	await page.getByRole('button', { name: 'Close Tooltip' }).click();
	await vi.waitFor(() =>
		expect(onNextGroup.mock.calls).toEqual([[{ cueId: 'sort', groupId: 'tour', step: 2, groupSteps: 2 }]]),
	);
	expect(onNext.mock.calls).toEqual([[{ cueId: 'alone', step: 1 }], [{ cueId: 'filter', groupId: 'tour', step: 1 }]]);
	// The closed state at the start is no change and is not reported.
	expect(onOpenChange.mock.calls).toEqual([[true], [false]]);
	expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual([
		{ cueId: 'alone' },
		{ cueId: 'filter', groupId: 'tour' },
		{ cueId: 'sort', groupId: 'tour' },
	]);
});

test('of a group the lowest step in sight comes first, ahead of cues that were added earlier', () => {
	const manager = new GuideCueManager();
	const order: string[] = [];
	manager.addEventListener('show-cue', event => order.push((event as CustomEvent<CueRecord>).detail.cueId));
	const [alone, first, second] = [
		{ cueId: 'alone', step: 1 },
		{ cueId: 'first', groupId: 'tour', step: 1 },
		{ cueId: 'second', groupId: 'tour', step: 2 },
	];
	// When "alone" is added the group still lacks step 1, so "alone" shows; "first" completes the
	// group but does not interrupt it.
	for (const cue of [second, alone, first]) manager.addCue(cue);
	expect(order.splice(0)).toEqual(['alone']);
	// Traced: "alone" leaves and "first" shows; "first" leaves and "second" shows; with "second"
	// seen, "first" is next; with the group seen, "alone" is left. A cue that comes back into
	// sight does not displace the one showing.
	manager.onCueIntersectionChange(false, alone);
	manager.onCueIntersectionChange(true, alone);
	manager.onCueIntersectionChange(false, first);
	manager.onCueIntersectionChange(true, first);
	manager.markCueAsVisited(second);
	manager.onNext();
	manager.markGroupAsVisited('tour');
	manager.onNext();
	expect(order.splice(0)).toEqual(['first', 'second', 'first', 'alone']);
	manager.markAllCuesAsVisited();
	manager.onNext();
	expect(order).toEqual([]);
});

test.each([
	['UnregisteredGroup', 'other', 1, 'Group other not registered.'],
	['InvalidCueStep', 'tour', 3, 'Group tour has only 2 steps. Can not add another with step:3.'],
	['DuplicateCueStep', 'tour', 1, 'Group tour already has Cue with step 1 registered.'],
	['GroupStepsComplete', 'tour', 1, 'Group tour has already 2 step(s). Can not add another one.'],
])('a wrong step of a group is refused: %s', (name, groupId, step, message) => {
	const manager = new GuideCueManager();
	manager.addCue({ cueId: 'first', groupId: 'tour', step: 1 });
	// With both steps present, step 1 is a duplicate as well, yet the full group is what gets
	// reported: that check has to come first.
	if (name === 'GroupStepsComplete') manager.addCue({ cueId: 'second', groupId: 'tour', step: 2 });
	expect(() => manager.addCue({ cueId: 'new', groupId, step })).toThrow(expect.objectContaining({ name, message }));
});
