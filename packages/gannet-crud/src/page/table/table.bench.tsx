/*
 * Sets the drawing of a DocumentGrid with 100 documents of 300 fields against building the same
 * texts as plain elements. Both functions make their own place in the page, force a layout and
 * take the place away again, so that finished runs leave no elements behind for the next.
 */
import { Document } from '@gannet/document-model';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { topOfDocuments } from '../store/crud-state';
import type { CrudStore } from '../store/crud-store';
import { GridStore } from '../store/grid-store';
import { DocumentGrid } from './document-grid';
import { DrawnPortals, Portals } from './portals';

const rows = 100;
const fields = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`field${index}`, `text ${index}`]));

function createPlace() {
	const place = document.body.appendChild(document.createElement('div'));
	place.style.cssText = 'width: 1200px; height: 600px; overflow: auto';
	return place;
}

function drawTable() {
	const place = createPlace();
	const root = createRoot(place.appendChild(document.createElement('div')));
	const portals = new Portals();
	const state = { table: topOfDocuments };
	// The cast lets an object with just these three parts pass as a CrudStore.
	const store = { gridStore: new GridStore(), actions: {}, state } as unknown as CrudStore;
	// createPlace appends to the body, and appendChild then moves the element into the outer
	// place, so place.remove() takes it along.
	const grid = new DocumentGrid(place.appendChild(createPlace()), {
		store,
		portals,
		isEditable: false,
		theme: 'light',
	});
	const docs = Array.from({ length: rows }, () => new Document(fields));
	grid.show(docs, state.table, 1);
	// Without flushSync React could render only after this function has gone on, and the text
	// looked for below might be missing.
	flushSync(() =>
		root.render(
			<GannetComponentsProvider>
				<DrawnPortals portals={portals} />
			</GannetComponentsProvider>,
		),
	);
	// Asking for the box makes the browser lay out now, so that this work falls within the run.
	place.getBoundingClientRect();
	if (!place.textContent?.includes('text 1')) throw new Error('The table shows nothing');
	grid.destroy();
	root.unmount();
	place.remove();
}

function drawPlainly() {
	const place = createPlace();
	for (let row = 0; row < rows; row++) {
		const line = place.appendChild(document.createElement('div'));
		line.style.cssText = 'display: flex; width: max-content';
		for (const text of Object.values(fields)) {
			const cell = line.appendChild(document.createElement('div'));
			cell.style.width = '200px';
			cell.textContent = text;
		}
	}
	place.getBoundingClientRect();
	place.remove();
}

export default [
	{
		name: 'table of 100 documents with 300 fields, drawn',
		against: 'the same cells as plain elements',
		aim: 2,
		run: () => compare(drawTable, drawPlainly),
	},
] satisfies Benchmark[];
