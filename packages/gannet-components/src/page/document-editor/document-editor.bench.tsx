/*
 * Measures the document editor in a real page: how long drawing, the start of editing and a typed
 * letter take, and how many rows a letter draws again. The helpers mount React trees into the body
 * with flushSync, so that the work is done before a clock or a counter is read, and take their
 * trees down again afterwards. The exported list wraps them as benchmarks, whose run gives our
 * figure and the one to hold beside it, or leaves both to compare.
 */
import { Document as DocumentModel, Element } from '@gannet/document-model';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { GannetComponentsProvider } from '../provider/provider';
import { DocumentList } from './document-list';

const { Document } = DocumentList;

/**
 * The remainder picks a number, a text or a date in turn: field0 is 0, field1 is 'text 1', field2
 * is the date 2 ms after the epoch, field3 is 3.
 */
const fields = Object.fromEntries(
	Array.from({ length: 25 }, (_, index) => [`field${index}`, [index, `text ${index}`, new Date(index)][index % 3]]),
);
const makeDocuments = () => Array.from({ length: 25 }, () => new DocumentModel(fields));

function draw(node: ReactNode) {
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	// A plain render would be scheduled for later; flushSync has the elements in the page when it
	// returns.
	flushSync(() => root.render(<GannetComponentsProvider>{node}</GannetComponentsProvider>));
	// Laid out, too
	place.getBoundingClientRect();
	return {
		place,
		remove() {
			root.unmount();
			place.remove();
		},
	};
}

const drawDocuments = (editing = false) =>
	draw(makeDocuments().map(value => <Document key={value.uuid} value={value} editable editing={editing} />));

/** The same elements with their classes, without a thought behind them. */
const copyNode = (node: Node): ReactNode => {
	if (!(node instanceof HTMLElement)) return node.textContent;
	// The cast is for the type checker alone; the real tag name is drawn. Children stay undefined
	// where there are none, because React refuses even an empty array for a void element such as
	// input.
	const Tag = node.tagName.toLowerCase() as 'div';
	return (
		<Tag className={node.className} title={node.title}>
			{node.childNodes.length > 0 ? Array.from(node.childNodes, copyNode) : undefined}
		</Tag>
	);
};

/** How many rows are drawn again while a letter is typed into one of them. */
function countDrawnRows(testId: string, text: string): number {
	const { place, remove } = draw(<Document value={new DocumentModel(fields)} editable editing />);
	const input = place.querySelectorAll<HTMLInputElement>(`[data-testid=${testId}]`)[0];
	const isRevertable = Element.prototype.isRevertable;
	let rows = 0;
	// Each row asks once whether it has changes to take back.
	Element.prototype.isRevertable = function () {
		rows++;
		return isRevertable.call(this);
	};
	// The new draw has to happen while the counting method is in place, so it can't be left to
	// React's schedule.
	flushSync(() => {
		// React remembers the value it last saw through a setter on the node itself. The
		// prototype's setter goes round that, so the event counts as a change.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, text);
		input.dispatchEvent(new Event('input', { bubbles: true }));
	});
	Element.prototype.isRevertable = isRevertable;
	const isTaken = input.value === text;
	remove();
	// Without this check a selector or an event that no longer fits would pass as a very good
	// result.
	if (rows === 0 || !isTaken) throw new Error('nothing was typed');
	return rows;
}

const nextFrame = () => new Promise(requestAnimationFrame);

/** Milliseconds from the wish to edit a document of so many shown rows to the picture after it. */
async function beginEditing(rows: number): Promise<number> {
	const record = Object.fromEntries(Array.from({ length: rows }, (_, index) => [`field${index}`, `text ${index}`]));
	const model = new DocumentModel(record);
	model.setMaxVisibleElementsCount(rows);
	// The outer root draws nothing; the document gets a root of its own inside the place, once
	// that is a scrolling box.
	const { place, remove } = draw(null);
	place.style.cssText = 'height: 600px; overflow: auto';
	const root = createRoot(place.appendChild(document.createElement('div')));
	const show = (editing: boolean) =>
		flushSync(() =>
			root.render(
				<GannetComponentsProvider>
					<Document value={model} editable editing={editing} />
				</GannetComponentsProvider>,
			),
		);
	// The document is first shown for reading and given a frame, so that mounting it isn't part of
	// the time.
	show(false);
	await nextFrame();
	const start = performance.now();
	show(true);
	// A frame's callback runs before that frame is painted, so the second one tells that the first
	// was finished.
	await nextFrame();
	await nextFrame();
	const time = performance.now() - start;
	// The remove from draw knows the outer root alone, so this one is unmounted here.
	root.unmount();
	remove();
	return time;
}

/** Milliseconds from a letter in one of a thousand edited rows to the next layout. */
function typeAmongThousand(): number {
	const thousand = Object.fromEntries(Array.from({ length: 1000 }, (_, index) => [`field${index}`, `text ${index}`]));
	const model = new DocumentModel(thousand);
	model.setMaxVisibleElementsCount(1000);
	const { place, remove } = draw(<Document value={model} editable editing />);
	place.style.cssText = 'height: 600px; overflow: auto';
	const input = place.querySelectorAll('textarea')[0];
	input.focus();
	// Each round types another text, since the same one again would be no change.
	const times = Array.from({ length: 15 }, (_, round) => {
		const start = performance.now();
		flushSync(() => {
			Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(input, `typed ${round}`);
			input.dispatchEvent(new Event('input', { bubbles: true }));
		});
		place.getBoundingClientRect();
		return performance.now() - start;
	});
	remove();
	// Of 15 sorted times the one at index 7 is the median, so a single slow round doesn't decide.
	return times.sort((one, other) => one - other)[7];
}

export default [
	{
		name: 'document editor: a letter while 1,000 rows are edited, in ms',
		against: '35 ms',
		aim: 1,
		run: () => ({ ours: typeAmongThousand(), beside: 35 }),
	},
	{
		name: 'document editor: editing begins with 5,000 shown rows, in ms',
		against: 'five times as long as with 1,000',
		aim: 1.3,
		// Growth in step with the rows is the measure: if 1,000 rows take 40 ms, 5,000 are held
		// against 200 ms.
		run: async () => ({ ours: await beginEditing(5000), beside: 5 * (await beginEditing(1000)) }),
	},
	{
		name: 'document editor: 25 documents of 25 fields drawn',
		against: 'the same elements alone',
		aim: 3,
		run() {
			const sample = drawDocuments();
			const rows = sample.place.querySelectorAll('[data-document-element]').length;
			// Copied before the sample is removed, as unmounting empties the place.
			const copy = Array.from(sample.place.childNodes, copyNode);
			sample.remove();
			if (rows !== 625) throw new Error(`${rows} rows were drawn`);
			return compare(
				() => drawDocuments().remove(),
				() => draw(copy).remove(),
			);
		},
	},
	{
		name: 'document editor: rows drawn again for a letter in a value',
		against: 'one row',
		aim: 1,
		run: () => ({ ours: countDrawnRows('ferrule-document-value-editor', '7'), beside: 1 }),
	},
	{
		name: 'document editor: rows drawn again for a letter in a name',
		against: 'one row',
		aim: 1,
		// No other field is called 'name', so no second row has a duplicate to report.
		run: () => ({ ours: countDrawnRows('ferrule-document-key-editor', 'name'), beside: 1 }),
	},
] satisfies Benchmark[];
