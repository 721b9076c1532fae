/*
 * Times two things in a select with 1,000 options, opening it and moving through it by arrow keys,
 * each against a counterpart that works by hand on a plain copy of the list. State changes are
 * flushed synchronously, so the measured time holds the rendering and not just its scheduling.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { flushSync } from 'react-dom';
import { drawOnPage, plainCopy } from '../bench-page';
import { Option, Select } from './select';

const names = Array.from({ length: 1000 }, (_, index) => `Option ${index}`);
const list = () => document.querySelector('[role=listbox]') as HTMLElement;

/** Draws a select and opens it; the returned function takes it away again. */
function openSelect() {
	const { place, remove } = drawOnPage(
		<Select label="Name" defaultValue="Option 500">
			{names.map(name => (
				<Option key={name}>{name}</Option>
			))}
		</Select>,
	);
	flushSync(() => place.querySelector('button')?.click());
	// Reading a box forces the layout, so its cost falls into the measured time; the plain side
	// does the same.
	list().getBoundingClientRect();
	return remove;
}

async function measureOpening() {
	const close = openSelect();
	const pattern = list().cloneNode(true) as HTMLElement;
	close();
	return compare(
		() => openSelect()(),
		() => {
			const plain = plainCopy(pattern);
			document.body.append(plain);
			plain.getBoundingClientRect();
			plain.remove();
		},
	);
}

async function measureMoving() {
	const close = openSelect();
	// The event has to bubble, because the select hears keys on its root and not on the row.
	// `flushSync` renders one step before the next key is sent.
	const press = (key: string) =>
		flushSync(() => document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
	// Gives a row the focused look before the list is copied.
	press('ArrowDown');
	const plain = plainCopy(list());
	document.body.append(plain);
	const rows = [...plain.querySelectorAll<HTMLElement>('[role=option]')];
	let position = 0;
	const result = await compare(
		() => {
			list().querySelector<HTMLElement>('[aria-selected=true]')?.focus();
			for (let step = 0; step < 20; step++) press('ArrowDown');
		},
		() => {
			for (let step = 0; step < 20; step++) {
				const [last, next] = [rows[position], rows[++position % rows.length]];
				if (!last || !next) throw new Error('the list is empty');
				// Swapping the two class names hands the look of one row to the next.
				[last.className, next.className] = [next.className, last.className];
				next.focus();
			}
		},
	);
	plain.remove();
	close();
	return result;
}

export default [
	{ name: 'kit: open a select with 1,000 options', against: 'the same DOM by hand', aim: 3, run: measureOpening },
	{ name: 'kit: 20 arrow keys in it', against: 'moving a class and the focus', aim: 5, run: measureMoving },
] satisfies Benchmark[];
