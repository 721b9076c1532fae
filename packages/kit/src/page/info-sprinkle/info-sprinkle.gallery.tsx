/*
 * Shows the mark next to a span label, centred on one line in a flex row with an 8 pixel gap.
 */
import { css } from '../foundation/style-instance';
import { Label } from '../typography/typography';
import { InfoSprinkle } from './info-sprinkle';

const row = css({ display: 'flex', alignItems: 'center', gap: 8 });

export default {
	'beside a label': () => (
		<div className={row}>
			<Label as="span">Read preference</Label>
			<InfoSprinkle align="right">Which of the members may answer</InfoSprinkle>
		</div>
	),
};
