/*
 * Renders one strip in a real browser and follows it from wide to narrow and back. Each stage's
 * visibility is read from its `data-stage-visible` attribute, and each rerender builds on the
 * state the previous step left.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Pipeline } from './pipeline';
import { Stage } from './stage';

const names = ['$match', '$group', '$sort', '$limit', '$project'];

test('counts the stages that do not fit, and names them', async () => {
	const Example = ({ width, last = '$project' }: { width: number; last?: string }) => (
		<div style={{ width }}>
			<Pipeline>
				{names.slice(0, 4)}
				{false}
				<Stage data-testid="mine">{last}</Stage>
			</Pipeline>
		</div>
	);
	const screen = await render(<Example width={700} />);
	const shown = () =>
		screen
			.getByTestId('pipeline-stage')
			.elements()
			.map(stage => stage.getAttribute('data-stage-visible'));
	// Stages start out as `false` until they have been observed, hence the poll. There are five:
	// the `false` child makes no stage, and the ready-made `Stage` is not wrapped in another.
	await expect.poll(shown).toEqual(Array(5).fill('true'));
	expect(screen.getByTestId('pipeline').element().children).toHaveLength(1);

	await screen.rerender(<Example width={330} />);
	const hidden = () => names.filter((_, index) => shown()[index] === 'false');
	await expect.element(screen.getByText('+2', { exact: true })).toBeVisible();
	expect(hidden()).toEqual(['$limit', '$project']);
	// This stage is already hidden, so only its text changes, not its attribute.
	await screen.rerender(<Example width={330} last="$out" />);
	await userEvent.tab();
	const tooltip = screen.getByRole('tooltip');
	await expect.element(tooltip).toHaveTextContent('$limit$out');
	expect(tooltip.element().querySelectorAll('[role=presentation]')).toHaveLength(1);

	await screen.rerender(<Example width={700} />);
	await expect.poll(hidden).toEqual([]);
	expect(screen.getByTestId('pipeline').element().children).toHaveLength(1);
});
