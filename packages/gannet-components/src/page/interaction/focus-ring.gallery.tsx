/*
 * Shows the ring of useFocusRing on plain buttons: inside, outside, and grey on hover with rounder
 * corners.
 */
import { Body } from '@gannet/kit/page';
import { type FocusRingOptions, useFocusRing } from './focus-ring';

/**
 * Everything but the title goes to the hook as its options.
 */
function Ringed({ title, ...options }: FocusRingOptions & { title: string }) {
	return (
		<Body
			as="button"
			type="button"
			{...useFocusRing(options)}
			style={{ padding: 12, margin: 8, border: 0, background: 'transparent' }}
		>
			{title}
		</Body>
	);
}

export default {
	'Reached by the keyboard': () => (
		<>
			<Ringed title="Inside" />
			<Ringed title="Outside" outer />
			<Ringed title="Grey under the pointer" hover radius={8} />
		</>
	),
};
