/*
 * Exports two examples of the segmented control, both with the same five options: glyph and text,
 * text alone, a disabled one and a lone glyph among them. The control points to an empty panel
 * below it by a generated id.
 */
import { useId } from 'react';
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { controlSizes } from '../tokens/tokens';
import { SegmentedControl, type SegmentedControlProps } from './segmented-control';
import { SegmentedControlOption } from './segmented-control-option';

const column = css({ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 16 });

function Example(props: SegmentedControlProps) {
	const panelId = useId();
	return (
		<div>
			<SegmentedControl {...props} aria-controls={panelId}>
				<SegmentedControlOption value="list" glyph={<Icon glyph="Menu" />}>
					List
				</SegmentedControlOption>
				<SegmentedControlOption value="table" checked>
					Table
				</SegmentedControlOption>
				<SegmentedControlOption value="json" disabled>
					JSON
				</SegmentedControlOption>
				<SegmentedControlOption value="chart">Chart</SegmentedControlOption>
				<SegmentedControlOption value="more" glyph={<Icon glyph="Ellipsis" aria-label="More" />} />
			</SegmentedControl>
			<div id={panelId} role="tabpanel" aria-label="Panel" />
		</div>
	);
}

/**
 * `table` is marked `checked`, which counts only beside a given `value`. So the sizes, which pass
 * `defaultValue`, show one choice, while the last example shows `list` and `table` together.
 */
export default {
	sizes: () => (
		<div className={column}>
			{Object.values(controlSizes).map(size => (
				<Example key={size} size={size} label={size} defaultValue="table" />
			))}
		</div>
	),
	'with a second choice': () => <Example value="list" />,
};
