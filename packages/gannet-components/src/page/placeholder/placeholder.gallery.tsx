/*
 * Shows two bars of the default length range and a longer one.
 */
import { Placeholder } from './placeholder';

export default {
	Texts: () => (
		<div style={{ display: 'grid', gap: 8 }}>
			<Placeholder />
			<Placeholder />
			<Placeholder minChar={20} maxChar={40} />
		</div>
	),
};
