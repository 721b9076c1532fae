/*
 * Times one keystroke in an open combobox with 2,000 matching options against putting a plain copy
 * of the same finished list on the page. Both sides read a rectangle at the end, which forces the
 * browser's layout, so that this work is timed too.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { flushSync } from 'react-dom';
import { drawOnPage, plainCopy } from '../bench-page';
import { Combobox } from './combobox';
import { ComboboxOption } from './combobox-options';

const names = Array.from({ length: 2000 }, (_, index) => `Collection ${index}`);
const list = () => document.querySelector('[popover] [role=listbox]') as HTMLElement;

/** Types into an open combobox: every option has the first letters, so that all of them are drawn each time. */
async function measureFiltering() {
	const { place, remove } = drawOnPage(
		<Combobox aria-label="Collection">
			{names.map(name => (
				<ComboboxOption key={name} value={name} />
			))}
		</Combobox>,
	);
	const input = place.querySelector('input') as HTMLInputElement;
	// React notes a value that is set through the element's own property, and then drops the input
	// event as no change. The setter of the prototype bypasses that note, so `onChange` runs.
	const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
	const type = (text: string) => {
		setValue?.call(input, text);
		flushSync(() => input.dispatchEvent(new Event('input', { bubbles: true })));
		list().getBoundingClientRect();
	};
	type('col');
	const pattern = list().cloneNode(true) as HTMLElement;
	let isLonger = false;
	const result = await compare(
		() => {
			// Repeating the same text would be no change, hence the switch between the two.
			isLonger = !isLonger;
			type(isLonger ? 'coll' : 'col');
		},
		() => {
			const plain = plainCopy(pattern);
			document.body.append(plain);
			plain.getBoundingClientRect();
			plain.remove();
		},
	);
	remove();
	return result;
}

export default [
	{ name: 'kit: filter 2,000 combobox options', against: 'the same DOM by hand', aim: 3, run: measureFiltering },
] satisfies Benchmark[];
