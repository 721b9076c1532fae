/*
 * Gives the gallery an info link within running text, followed by a rule across the width.
 */
import { Body } from '@gannet/kit/page';
import { HorizontalRule } from '../horizontal-rule/horizontal-rule';
import { InlineInfoLink } from './inline-info-link';

export default {
	'In a text': () => (
		<>
			<Body>
				Collation <InlineInfoLink aria-label="Collation documentation" href="#collation" />
			</Body>
			<HorizontalRule />
		</>
	),
};
