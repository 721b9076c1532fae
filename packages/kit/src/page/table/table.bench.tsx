/*
 * Measures the kit's table against bare DOM doing the same work, once for drawing 1,000 rows and
 * once for reordering them. Both sides of a comparison end in a getBoundingClientRect call, which
 * forces layout, so that its cost is counted too.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { flushSync } from 'react-dom';
import { drawOnPage, plainCopy } from '../bench-page';
import { ModelTable } from './model-table';
import { usePalisadeTable } from './use-palisade-table';

/**
 * 7919 shares no factor with 1000, so the names are a shuffled set without duplicates: index 1
 * gives 919, index 2 gives 838.
 */
const data = Array.from({ length: 1000 }, (_, index) => ({ name: `Index ${(index * 7919) % 1000}`, size: index }));
const columns = [
	{ accessorKey: 'name', header: 'Name', enableSorting: true },
	{ accessorKey: 'size', header: 'Size', enableSorting: true },
];
const sorting = [{ id: 'name', desc: false }];

function Indexes() {
	return <ModelTable table={usePalisadeTable({ data, columns, initialState: { sorting } })} />;
}

async function measureDrawing() {
	const first = drawOnPage(<Indexes />);
	// Cloned before removal, so the plain side copies the finished markup without React.
	const pattern = first.place.cloneNode(true) as HTMLElement;
	first.remove();
	return compare(
		() => {
			const { place, remove } = drawOnPage(<Indexes />);
			place.getBoundingClientRect();
			remove();
		},
		() => {
			const plain = plainCopy(pattern);
			document.body.append(plain);
			plain.getBoundingClientRect();
			plain.remove();
		},
	);
}

async function measureSorting() {
	const { place, remove } = drawOnPage(<Indexes />);
	const body = place.querySelector('tbody') as HTMLElement;
	const plain = document.body.appendChild(plainCopy(place));
	const plainBody = plain.querySelector('tbody') as HTMLElement;
	const button = place.querySelector('button') as HTMLElement;
	const result = await compare(
		() => {
			// flushSync makes React commit the new order before the layout is read.
			flushSync(() => button.click());
			body.getBoundingClientRect();
		},
		() => {
			// The spread copies the live children first; append then moves the existing nodes and
			// creates none.
			plainBody.append(...[...plainBody.children].reverse());
			plainBody.getBoundingClientRect();
		},
	);
	plain.remove();
	remove();
	return result;
}

export default [
	{ name: 'kit: draw 1,000 sorted rows', against: 'the same DOM by hand', aim: 3, run: measureDrawing },
	{ name: 'kit: sort them the other way', against: 'turning the same rows round', aim: 3, run: measureSorting },
] satisfies Benchmark[];
