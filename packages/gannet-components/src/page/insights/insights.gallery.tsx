/*
 * Shows the badge with one hint and with three, and the card by itself.
 */
import { Body } from '@gannet/kit/page';
import { PerformanceSignals } from './performance-signals';
import { SignalCard } from './signal-card';
import { SignalPopover } from './signal-popover';

const query = PerformanceSignals.get('query-executed-without-index');
const several = [query, PerformanceSignals.get('lookup-in-view'), PerformanceSignals.get('unbound-array')];
const row = { display: 'flex', gap: 120 };

export default {
	'One insight and several': () => (
		<div style={row}>
			<SignalPopover signals={query} />
			<SignalPopover signals={several} />
			<Body>Next to the badges</Body>
		</div>
	),
	// Outside the popover nothing limits the card, so the wrapper sets the 315 pixels that the
	// popover's panel has.
	Card: () => (
		<div style={{ width: 315 }}>
			<SignalCard {...query} hasMultiSignals={false} />
		</div>
	),
};
