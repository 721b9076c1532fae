import type { FindOptions } from '../protocol';

/** The names under which the places are marked: all of them, and the one that the user is at. */
const [all, current] = ['found-text', 'found-text-current'];
const styles = `
	::highlight(${all}) { background: #ffe212; color: #001e2b; }
	::highlight(${current}) { background: #ff9a33; color: #001e2b; }
`;

let place: Range | undefined;

/** Marks a text wherever the page shows it, and goes to the next place or, at first, to the first one. */
export function findInPage(text: string, { forward = true, findNext = false }: FindOptions = {}) {
	const ranges = findRanges(text);
	const from = findNext ? place : undefined;
	const isAhead = (range: Range) =>
		!from || range.compareBoundaryPoints(Range.START_TO_START, from) === (forward ? 1 : -1);
	place = forward ? (ranges.find(isAhead) ?? ranges[0]) : (ranges.findLast(isAhead) ?? ranges.at(-1));

	addStyles();
	CSS.highlights.set(all, new Highlight(...ranges));
	const marked = new Highlight(...(place ? [place] : []));
	marked.priority = 1;
	CSS.highlights.set(current, marked);
	place?.startContainer.parentElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

export function stopFindInPage() {
	place = undefined;
	for (const name of [all, current]) CSS.highlights.delete(name);
}

const sheet = new CSSStyleSheet();
function addStyles() {
	if (document.adoptedStyleSheets.includes(sheet)) return;
	sheet.replaceSync(styles);
	document.adoptedStyleSheets.push(sheet);
}

/** The places of a text in the order of the page. One may begin in one element and end in the next, but not in the next line. */
function findRanges(text: string): Range[] {
	const nodes: { node: Text; start: number }[] = [];
	let content = '';
	const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, node => {
		const { display, visibility, clipPath } = getComputedStyle(
			node instanceof Element ? node : (node.parentElement as Element),
		);
		// What is clipped away completely is for screen readers.
		if (display === 'none' || clipPath === 'inset(50%)') return NodeFilter.FILTER_REJECT;
		return node instanceof Text && visibility === 'visible' ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
	});
	let line: Element | undefined;
	while (walker.nextNode()) {
		const node = walker.currentNode as Text;
		const itsLine = findLine(node);
		if (itsLine !== line) content += '\n';
		line = itsLine;
		nodes.push({ node, start: content.length });
		content += node.data;
	}

	const pattern = new RegExp(text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'), 'giu');
	let index = 0;
	const findPoint = (offset: number): [Text, number] => {
		while ((nodes[index + 1]?.start ?? Number.POSITIVE_INFINITY) <= offset) index++;
		const { node, start } = nodes[index] as (typeof nodes)[0];
		return [node, offset - start];
	};
	return Array.from(content.matchAll(pattern), ({ index: start, 0: { length } }) => {
		const range = new Range();
		range.setStart(...findPoint(start));
		const [node, offset] = findPoint(start + length - 1);
		range.setEnd(node, offset + 1);
		return range;
	});
}

/** The element in whose lines a text stands. */
function findLine(node: Text) {
	let element = node.parentElement;
	while (element && ['inline', 'contents'].includes(getComputedStyle(element).display)) element = element.parentElement;
	return element ?? undefined;
}
