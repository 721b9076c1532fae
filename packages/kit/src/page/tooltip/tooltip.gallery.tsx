/*
 * Shows the tooltip live, by hover and by click, and then fixed open in every combination of
 * alignment and justification.
 */
import { Button } from '../button/button';
import { css } from '../foundation/style-instance';
import { Justify } from '../popover/placement';
import { Link } from '../typography/link';
import { Tooltip, tooltipAlignments } from './tooltip';

const grid = css({ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: '80px 24px', padding: '80px 120px' });
/**
 * Narrower than the 26 px notch on purpose of the layout: for start and end, `placeNotch` has to
 * shift the bubble by 19 px.
 */
const small = css({ width: 20, height: 20, border: '1px solid' });

/**
 * As `shouldClose`, this ends each request to close before `onClose` or any change of state.
 */
const keepOpen = () => false;

export default {
	'By pointer, focus and click': () => (
		<>
			<Tooltip trigger={<Button>Hover</Button>}>It takes half a second.</Tooltip>{' '}
			<Tooltip trigger={<Button>Click</Button>} triggerEvent="click" justify="middle" baseFontSize={16}>
				A longer text, which runs over several lines, with a <Link href="#more">link</Link>
			</Tooltip>
		</>
	),
	Placements: () => (
		<div className={grid}>
			{Object.values(tooltipAlignments).flatMap(align =>
				Object.values(Justify).map(justify => (
					<Tooltip
						key={align + justify}
						open
						shouldClose={keepOpen}
						align={align}
						justify={justify}
						renderMode="inline"
						trigger={<div className={small} />}
					>
						{align} {justify}
					</Tooltip>
				)),
			)}
		</div>
	),
};
