/*
 * Checks the tokenizer on its own and then the drawn table in a browser, since the last test reads
 * computed borders and heights. The helper reduces tokens to short strings and drops those without
 * a class, so plain text and most punctuation don't show up in the expected lists.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { tokenizeLines } from './highlight';
import { Language } from './language';
import { Syntax } from './syntax';

/** The tokens that have a meaning, as "classes:text". */
const shown = (text: string, language: Language) =>
	tokenizeLines(text, language).map(line =>
		line.flatMap(({ text, className }) => className?.replaceAll('pal-highlight-', '').concat(':', text) ?? []),
	);

test('code becomes lines of named tokens', () => {
	expect(shown('\n\n/* one\n\n\ttwo */\nclass A {}\nfunction go() { return 1.0; }\n\n', 'js')).toEqual([
		['comment:/* one'],
		[],
		['comment:  two */'],
		['keyword class:class', 'title class:A'],
		['keyword function:function', 'title function:go', 'keyword:return', 'number:1.0'],
	]);
	// Without a language the line stays a single token with no class; the empty lines after it are
	// gone.
	expect(tokenizeLines('{ "a": 1 }\n\n', 'none')).toEqual([[{ text: '{ "a": 1 }' }]]);
	expect(tokenizeLines('\n', 'json')).toEqual([]);
});

test('every language is known to the highlighter', () => {
	// A language that no grammar or alias covers makes the highlighter throw, which fails this
	// test.
	for (const language of Object.values(Language)) expect(tokenizeLines('a', language)).toHaveLength(1);
});

test('lines keep their height, their numbers and their highlight', async () => {
	// Entries in highlightLines mean the shown numbers, not positions. The range is given in
	// reverse and still covers 5 and 6.
	const { container } = await render(
		<Syntax language="none" showLineNumbers lineNumberStart={3} highlightLines={[3, [6, 5]]}>
			{'three\n\nfive\nsix\nseven'}
		</Syntax>,
	);
	const rows = Array.from(container.querySelectorAll('tr'));
	expect(rows.map(row => [row.textContent, row.className !== ''])).toEqual([
		['3three', true],
		['4', false],
		['5five', true],
		['6six', true],
		['7seven', false],
	]);
	const borders = rows.map(row => getComputedStyle(row.cells[0]).borderTopWidth);
	// Row 4 draws the line that closes row 3, row 6 has none because it follows the highlighted
	// row 5, and row 7 closes that pair.
	expect(borders).toEqual(['1px', '1px', '1px', '0px', '1px']);
	expect(rows[1].offsetHeight).toBeGreaterThanOrEqual(20);
});
