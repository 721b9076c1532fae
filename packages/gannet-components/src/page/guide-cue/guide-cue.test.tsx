import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PerformanceSignals } from '../insights/performance-signals';
import { SignalPopover } from '../insights/signal-popover';
import { GannetComponentsProvider } from '../provider/provider';
import { GuideCue, type GuideCueProps } from './guide-cue';

const key = 'gannet_guide_cues';
beforeEach(() => localStorage.removeItem(key));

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

test('cues show one after the other, and never again', async () => {
	const onNext = vi.fn();
	const onPrimaryButtonClick = vi.fn();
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
	expect(onNext.mock.calls).toEqual([[{ cueId: 'first', step: 1 }]]);
	await screen.unmount();
	await render(cues);
	await expect.element(shown()).toHaveAccessibleName('About second');
	// A click on what the cue is about counts as well.
	await page.getByText('second', { exact: true }).click();
	await expect.element(shown()).not.toBeInTheDocument();
	expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual([{ cueId: 'first' }, { cueId: 'second' }]);
});

test('a cue shows only while its element is in sight; a click elsewhere ends them all', async () => {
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
	const list = page.getByTestId('list').element();
	expect(shown().elements()).toEqual([]);
	list.scrollTo({ top: 500 });
	await expect.element(shown()).toHaveAccessibleName('About low');
	list.scrollTo({ top: 0 });
	await expect.element(shown()).not.toBeInTheDocument();
	list.scrollTo({ top: 500 });
	await expect.element(shown()).toBeVisible();
	await page.getByText('Elsewhere').click();
	await expect.element(shown()).not.toBeInTheDocument();
	expect(JSON.parse(localStorage.getItem(key) ?? '')).toHaveLength(2);
});

test('the first insight introduces itself', async () => {
	await render(<SignalPopover signals={PerformanceSignals.get('unbound-array')} />);
	await page.getByRole('button', { name: 'See insights in action' }).click();
	await expect.element(page.getByTestId('insight-signal-card')).toBeVisible();
});
