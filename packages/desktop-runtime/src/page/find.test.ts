/*
 * Searches small pages and reads the outcome from the highlight registry or, for a long text, from
 * what its mark callback receives. The search keeps its current place between calls, so the steps
 * within a test depend on their order.
 */
import { beforeEach, expect, test } from 'vitest';
import { addLongText, findInPage, stopFindInPage } from './find';

// Only a and b hold "one two" within one visible line: the two divs are lines of their own, and
// the three paragraphs after them are each hidden in a different way. In b the match also crosses
// from one text node into another.
beforeEach(() => {
	document.body.innerHTML = `
		<p id="a">One <b>Two</b></p>
		<div>one</div><div>two</div>
		<p hidden>one two</p><p style="visibility: hidden">one two</p><p style="clip-path: inset(50%)">one two</p>
		<div style="display: contents"><p id="b">3 * (ONE t<i>wo</i></p></div>`;
});

const marks = (name: string) => [...(CSS.highlights.get(name) ?? [])].map(String);
const getPlace = () => ([...(CSS.highlights.get('found-text-current') ?? [])][0] as Range | undefined)?.startContainer;
const isIn = (id: string) => document.getElementById(id)?.contains(getPlace() ?? null);

test('finds visible text across elements but not across lines, and goes round', () => {
	findInPage('one two');
	expect(marks('found-text')).toEqual(['One Two', 'ONE two']);
	expect(isIn('a')).toBe(true);
	findInPage('one two', { forward: true, findNext: true });
	expect(isIn('b')).toBe(true);
	findInPage('one two', { forward: true, findNext: true });
	expect(isIn('a')).toBe(true);
	findInPage('one two', { forward: false, findNext: true });
	expect(isIn('b')).toBe(true);
	// These characters have a meaning in regular expressions and must be found as they are.
	findInPage('* (o', { findNext: true });
	expect(marks('found-text')).toEqual(['* (O']);
	expect(findInPage('missing')).toBe(false);
	expect(getPlace()).toBeUndefined();

	// The failed search has left no current place, and without findNext a backward search begins
	// at the last match.
	findInPage('one two', { forward: false });
	expect(isIn('b')).toBe(true);
	stopFindInPage();
	expect(CSS.highlights.size).toBe(0);
});

test('a text that the page shows in part is searched as a whole, in its place', () => {
	// This div stands between a and b, so the matches of its long text must come between theirs.
	const element = document.querySelector('div') as Element;
	const text = 'One two\nthree ONE TWO';
	let [marks, place]: (string | undefined)[] = [];
	addLongText(element, {
		read: () => text,
		mark(places, current) {
			marks = places.map(({ from, to }) => text.slice(from, to)).join();
			place = current && text.slice(current.from, current.to);
		},
	});
	const places = Array.from({ length: 5 }, (_, index) => {
		expect(findInPage('one two', { findNext: index > 0 })).toBe(true);
		// While the current match is in a or b, mark gets no current place, and the highlight
		// tells where it is.
		return place ?? (isIn('a') ? 'a' : isIn('b') && 'b');
	});
	expect(places).toEqual(['a', 'One two', 'ONE TWO', 'b', 'a']);
	expect(marks).toBe('One two,ONE TWO');
	stopFindInPage();
	// Stopping hands an empty list to each long text that had marks.
	expect(marks).toBe('');
});

test('a place in a long element is scrolled to', () => {
	const lines = Array.from({ length: 200 }, (_, line) => `line ${line}`).join('\n');
	document.body.innerHTML = `<div style="height: 100px; overflow: auto"><pre>${lines}</pre></div>`;
	const view = document.querySelector('div')?.getBoundingClientRect() as DOMRect;
	findInPage('line 150');
	const place = ([...(CSS.highlights.get('found-text-current') ?? [])][0] as Range).getBoundingClientRect();
	expect(place.top).toBeGreaterThan(view.top);
	expect(place.bottom).toBeLessThan(view.bottom);
});
