import type { FindOptions } from '../protocol';

/** The names under which the places are marked: all of them, and the one that the user is at. */
const [all, current] = ['found-text', 'found-text-current'];
const styles = `
	::highlight(${all}), .${all}, .${all} * { background: #ffe212; color: #001e2b; }
	::highlight(${current}), .${current}, .${current} * { background: #ff9a33; color: #001e2b; }
	.${all}, .${current} { forced-color-adjust: none; } /* high contrast would take the marks away */
`;

/** A place in a long text, and the class of its mark. */
export interface FoundText {
	from: number;
	to: number;
	className: string;
}

/** A text of which the page shows only what is in view. Its owner marks places in it, and brings the user to one. */
interface LongText {
	read(): string;
	mark(places: readonly FoundText[], current?: FoundText): void;
}

/** A text that isn't drawn before it is needed. `draw` does it at once; from then on it is searched where it stands. */
interface UndrawnText {
	read(): string;
	draw(): void;
}

const longTexts = new WeakMap<Node, LongText | UndrawnText>();

/** Has a text searched in place of what its element shows, until the returned function is called. */
export function addLongText(element: Element, text: LongText | UndrawnText) {
	longTexts.set(element, text);
	return () => {
		longTexts.delete(element);
		if ('draw' in text) markDrawnSoon();
	};
}

interface Place {
	/** In a long text it is where the text stands, and the offsets tell the rest. */
	range: Range;
	longText?: LongText | UndrawnText;
	from: number;
	to: number;
}

/** More than anybody goes through. Millions of marks would hold up the page. */
const maxPlaces = 10_000;

let searched = '';
let place: Place | undefined;
let markedTexts: LongText[] = [];

/** Marks a text wherever the page has it, and goes to the next place or, at first, to the first one. Tells whether there is any. */
export function findInPage(text: string, { forward = true, findNext = false }: FindOptions = {}): boolean {
	const from = findNext ? place : undefined;
	const isAhead = (place: Place) => !from || compare(place, from) === (forward ? 1 : -1);
	const drawn = new Set<LongText | UndrawnText>();
	let places: Place[];
	for (;;) {
		places = findPlaces(text);
		place = forward ? (places.find(isAhead) ?? places[0]) : (places.findLast(isAhead) ?? places.at(-1));
		const { longText } = place ?? {};
		// Each long text is drawn once: one that can't be drawn mustn't be asked for ever.
		if (!longText || !('draw' in longText) || drawn.has(longText)) break;
		drawn.add(longText);
		longText.draw();
	}

	searched = text;
	addStyles();
	markShown(places);
	const marked = new Highlight(...(place && !place.longText ? [place.range] : []));
	marked.priority = 1;
	CSS.highlights.set(current, marked);
	markLongTexts(places);
	if (place && !place.longText) scrollTo(place.range);
	return place !== undefined;
}

function markShown(places: readonly Place[]) {
	const shown = places.filter(({ longText }) => !longText);
	CSS.highlights.set(all, new Highlight(...shown.map(({ range }) => range)));
}

let isMarkingSoon = false;

/** Marks what scrolling draws while the user looks through what was found. */
function markDrawnSoon() {
	if (!place || isMarkingSoon) return;
	isMarkingSoon = true;
	requestIdleCallback(() => {
		isMarkingSoon = false;
		if (place) markShown(findPlaces(searched));
	});
}

export function stopFindInPage() {
	place = undefined;
	for (const name of [all, current]) CSS.highlights.delete(name);
	markLongTexts([]);
}

/** Brings a text to the middle of whatever scrolls around it, unless it is in sight. Its element may be higher than the view. */
function scrollTo(range: Range) {
	for (let element = range.startContainer.parentElement; element; element = element.parentElement) {
		const { overflowX, overflowY } = getComputedStyle(element);
		const [text, view] = [range.getBoundingClientRect(), element.getBoundingClientRect()];
		const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';
		if (scrolls(overflowY) && (text.top < view.top || text.bottom > view.bottom))
			element.scrollTop += (text.top + text.bottom - view.top - view.bottom) / 2;
		if (scrolls(overflowX) && (text.left < view.left || text.right > view.right))
			element.scrollLeft += (text.left + text.right - view.left - view.right) / 2;
	}
}

const compare = (a: Place, b: Place) =>
	a.range.compareBoundaryPoints(Range.START_TO_START, b.range) || Math.sign(a.from - b.from);

function markLongTexts(places: readonly Place[]) {
	const marks = new Map<LongText, FoundText[]>();
	for (const each of places) {
		const { longText, from, to } = each;
		if (!longText || 'draw' in longText) continue;
		const marksOfText = marks.get(longText) ?? [];
		marksOfText.push({ from, to, className: each === place ? current : all });
		marks.set(longText, marksOfText);
	}
	for (const text of markedTexts) if (!marks.has(text)) text.mark([]);
	for (const [text, found] of marks) {
		text.mark(
			found,
			found.find(({ className }) => className === current),
		);
	}
	markedTexts = [...marks.keys()];
}

const sheet = new CSSStyleSheet();
function addStyles() {
	if (document.adoptedStyleSheets.includes(sheet)) return;
	sheet.replaceSync(styles);
	document.adoptedStyleSheets.push(sheet);
}

/** The places of a text in the order of the page. One may begin in one element and end in the next, but not in the next line. */
function findPlaces(text: string): Place[] {
	const nodes: { node: Node; start: number }[] = [];
	let content = '';
	const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, node => {
		if (longTexts.has(node.parentNode as Node)) return NodeFilter.FILTER_REJECT;
		const { display, visibility, clipPath } = getComputedStyle(
			node instanceof Element ? node : (node.parentElement as Element),
		);
		// What is clipped away completely is for screen readers.
		if (display === 'none' || clipPath === 'inset(50%)') return NodeFilter.FILTER_REJECT;
		const hasText = node instanceof Text || longTexts.has(node);
		return hasText && visibility === 'visible' ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
	});
	let line: Element | undefined;
	while (walker.nextNode()) {
		const node = walker.currentNode;
		const itsLine = findLine(node);
		if (itsLine !== line) content += '\n';
		line = itsLine;
		nodes.push({ node, start: content.length });
		content += longTexts.get(node)?.read() ?? (node as Text).data;
	}

	const pattern = new RegExp(text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'), 'giu');
	let index = 0;
	const findPoint = (offset: number): [Node, number] => {
		while ((nodes[index + 1]?.start ?? Number.POSITIVE_INFINITY) <= offset) index++;
		const { node, start } = nodes[index] as (typeof nodes)[0];
		return [node, offset - start];
	};
	const places: Place[] = [];
	for (const { index: start, 0: found } of content.matchAll(pattern)) {
		const range = new Range();
		const [node, from] = findPoint(start);
		const longText = longTexts.get(node);
		if (longText) range.selectNodeContents(node);
		else {
			range.setStart(node, from);
			const [endNode, offset] = findPoint(start + found.length - 1);
			range.setEnd(endNode, offset + 1);
		}
		places.push({ range, longText, from, to: from + found.length });
		if (places.length === maxPlaces) break;
	}
	return places;
}

/** The element in whose lines a text stands. A long text has lines of its own. */
function findLine(node: Node) {
	let element = longTexts.has(node) ? (node as Element) : node.parentElement;
	while (element && ['inline', 'contents'].includes(getComputedStyle(element).display)) element = element.parentElement;
	return element ?? undefined;
}
