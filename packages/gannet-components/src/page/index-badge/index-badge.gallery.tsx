/*
 * Gives the gallery an index with an ascending, a descending and a "2dsphere" key.
 */
import { IndexKeysBadge } from './index-badge';

export default {
	'Keys of an index': () => (
		<IndexKeysBadge
			keys={[
				{ field: 'lastName', value: 1 },
				{ field: 'age', value: -1 },
				{ field: 'place', value: '2dsphere' },
			]}
		/>
	),
};
