/*
 * Shows the sort controls above a list that follows them, and once disabled. The hook returns the
 * controls together with the chosen state, and the example passes that state on to the sorting
 * hook.
 */
import { Body } from '@gannet/kit/page';
import { useSortControls } from './sort-controls';
import { useSortedItems } from './use-sorted-items';

const items = [
	{ name: 'orders', size: 120 },
	{ name: 'customers', size: 30 },
	{ name: 'products', size: 250 },
];
const options = [
	{ name: 'name', label: 'Name' },
	{ name: 'size', label: 'Size of the collection' },
];

export default {
	'Sorted items': () => {
		const [controls, state] = useSortControls(options);
		return (
			<>
				{controls}
				{useSortedItems(items, state).map(({ name, size }) => (
					<Body key={name}>
						{name}: {size} MB
					</Body>
				))}
			</>
		);
	},
	// Takes only the controls from the pair, as there is no list to sort.
	Disabled: () => useSortControls(options, { isDisabled: true })[0],
};
