/*
 * Shows one group of three boxes for each `RadioBoxSize`, stacked in a column. No group gets a
 * `value`, so the `default` box looks chosen until another one is clicked.
 */
import { css } from '../foundation/style-instance';
import { RadioBox, RadioBoxSize } from './radio-box';
import { RadioBoxGroup } from './radio-box-group';

const column = css({ display: 'flex', flexDirection: 'column', gap: 16 });

export default {
	sizes: () => (
		<div className={column}>
			{Object.values(RadioBoxSize).map(size => (
				<RadioBoxGroup key={size} aria-label={size} size={size}>
					<RadioBox value="one" default>
						One document at a time
					</RadioBox>
					<RadioBox value="all">All of them</RadioBox>
					<RadioBox value="none" disabled>
						None
					</RadioBox>
				</RadioBoxGroup>
			))}
		</div>
	),
};
