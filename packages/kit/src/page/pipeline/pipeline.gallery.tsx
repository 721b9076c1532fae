/*
 * Shows three stages at full width, then all six in each size within 300 pixels, where some have
 * to give way to the counter.
 */
import { css } from '../foundation/style-instance';
import { PipelineSize } from './looks';
import { Pipeline } from './pipeline';

const narrow = css({ width: 300, marginBottom: 12 });

const stages = ['$match', '$group', '$sort', '$limit', '$project', '$out'];

export default {
	'all fit': () => <Pipeline>{stages.slice(0, 3)}</Pipeline>,
	'some are hidden': () => (
		<>
			{Object.values(PipelineSize).map(size => (
				<Pipeline key={size} size={size} className={narrow}>
					{stages}
				</Pipeline>
			))}
		</>
	),
};
