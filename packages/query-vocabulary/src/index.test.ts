/*
 * Checks the package through its public entry: which words a set of options leaves, what the stage
 * lists hold, whether the texts to insert parse as code, and how field names are written. The
 * expected counts are totals over the vocabulary, so a word added or removed shifts them. Two
 * helpers reduce a result to its stages, and the tests for versions and the stable API look
 * through them.
 */
import { parse } from 'acorn';
import { expect, test } from 'vitest';
import {
	BSON_TYPES,
	type CompletionOptions,
	FULL_SCAN_STAGES,
	getFilteredCompletions,
	OUT_STAGES,
	REQUIRED_AS_FIRST_STAGE,
	SKYLOFT_SEARCH_TEMPLATES,
	SKYLOFT_VECTOR_SEARCH_TEMPLATE,
	STAGE_OPERATOR_NAMES,
	STAGE_OPERATORS,
	VALIDATION_TEMPLATE,
	wrapField,
} from '.';

/**
 * The kinds come after the spread, so a meta in the options is overridden and the answer holds
 * stages alone.
 */
const stages = (options: CompletionOptions) =>
	getFilteredCompletions({ ...options, meta: ['stage'] }).map(({ value }) => value);
/**
 * A name with two rows counts as offered while one of them is left: for the environment "qdl",
 * $merge stays because of its second row.
 */
const without = (options: CompletionOptions) => STAGE_OPERATOR_NAMES.filter(name => !stages(options).includes(name));

test('offers every word unless told otherwise', () => {
	const rows = getFilteredCompletions();
	expect(rows).toHaveLength(297);
	for (const row of rows) expect(row).toMatchObject({ name: row.value, score: 1 });
	// Three positions pin the order of the whole list as well as its content: the first word, one
	// at index 33 and the last.
	expect([rows[0].value, rows[33].value, rows.at(-1)?.value]).toEqual(['$accumulator', 'Code', '$$USER_ROLES']);
});

// The numbers can be checked against the 40 stage rows. "8.0.0-rc3" loses just $rankFusion, which
// needs 8.1.0, so 39 remain; "8" is no full version and filters nothing, so all 40 do. An empty
// list of environments matches no stage but leaves other kinds alone: 297 - 40 = 257.
test.each<[string, CompletionOptions, number]>([
	['one kind', { meta: ['conv'] }, 9],
	['groups', { meta: ['accumulator:*'] }, 15],
	['kinds without groups', { meta: ['*'] }, 162],
	['no kind', { meta: [] }, 0],
	['an old server', { meta: ['accumulator'], serverVersion: '4.4.0' }, 14],
	['system variables of an old server', { meta: ['variable:system'], serverVersion: '4.0.0' }, 6],
	['stages of an old server', { meta: ['stage'], serverVersion: '4.2.0' }, 32],
	['stages of a pre-release', { meta: ['stage'], serverVersion: '8.0.0-rc3' }, 39],
	['stages of an unknown server', { meta: ['stage'], serverVersion: '8' }, 40],
	['the data federation', { meta: ['stage'], stage: { env: 'qdl' } }, 32],
	['own servers', { meta: ['stage'], stage: { env: 'on-prem' } }, 34],
	['several environments', { meta: ['stage'], stage: { env: ['on-prem', 'skyloft'] } }, 38],
	['time series', { meta: ['stage'], stage: { namespace: 'timeseries' } }, 32],
	['databases', { meta: ['stage'], stage: { namespace: 'db' } }, 34],
	['the stable API', { stage: { apiVersion: 1 } }, 291],
	['no environment', { stage: { env: [] } }, 257],
])('counts the words for %s', (_name, options, count) => {
	expect(getFilteredCompletions(options)).toHaveLength(count);
});

test('follows a range of versions', () => {
	// $vectorSearch has a gap in its range, from 7.0.0 up to 7.0.2. The cases 6.0.10 and 10.0.0
	// also fail if versions are compared as text, where "10" sorts before "6".
	for (const [serverVersion, known] of Object.entries({
		'6.0.9': false,
		'6.0.10': true,
		'7.0.1': false,
		'7.0.2': true,
		'10.0.0': true,
	}))
		expect(stages({ serverVersion }).includes('$vectorSearch'), serverVersion).toBe(known);
});

test('knows which stages write, read everything or stand first', () => {
	const names = (rows: readonly { value: string }[]) => rows.map(({ value }) => value).join(' ');
	// These are rows, not distinct names, so a stage with one row per group of environments
	// appears twice.
	expect(names(OUT_STAGES)).toBe('$merge $merge $out $out');
	expect(names(FULL_SCAN_STAGES)).toBe('$bucket $bucketAuto $group');
	expect(names(REQUIRED_AS_FIRST_STAGE)).toBe(
		'$changeStream $collStats $currentOp $documents $indexStats $listLocalSessions $vectorSearch',
	);
	// These are the stages whose list of API versions is empty.
	expect(without({ stage: { apiVersion: 1 } }).join(' ')).toBe(
		'$collStats $indexStats $rankFusion $search $searchMeta $vectorSearch',
	);
});

test('offers fields by name and as references', () => {
	const fields = ['a', { name: 'b c', description: 'String' }];
	// Each field gives two rows, the plain name first and then the one with a dollar sign. Unlike
	// the words of the vocabulary, these rows carry no name or score, and toEqual would report
	// them if they did.
	expect(getFilteredCompletions({ fields, meta: ['field:*'] })).toEqual([
		{ value: 'a', meta: 'field:identifier', version: '0.0.0' },
		{ value: '$a', meta: 'field:reference', version: '0.0.0' },
		{ value: 'b c', meta: 'field:identifier', version: '0.0.0', description: 'String' },
		{ value: '$b c', meta: 'field:reference', version: '0.0.0', description: 'String' },
	]);
});

test('every text to insert is code whose stops are numbered in order', () => {
	const texts = [
		...STAGE_OPERATORS.map(({ comment, snippet }) => comment + snippet),
		...[...BSON_TYPES, ...SKYLOFT_SEARCH_TEMPLATES, SKYLOFT_VECTOR_SEARCH_TEMPLATE].map(({ snippet }) => snippet ?? ''),
		VALIDATION_TEMPLATE,
	];
	for (const text of texts) {
		// Matches stops with or without a default text, so both "${1}" and "${1:number}" count.
		const stops = [...text.matchAll(/\$\{(\d+)(:[^{}]+)?\}/g)].map(match => Number(match[1]));
		// Compares the numbers with 1, 2, 3 and so on in order of appearance, so a gap, a repeat
		// or a swapped pair fails. Stops inside a commented-out part of a snippet, as in $out,
		// count too.
		expect(stops, text).toEqual(stops.map((_, index) => index + 1));
		// The parentheses make a leading brace open an object instead of a block. Each stop
		// becomes the name x, which is valid as a key, a value, a shorthand property or the
		// content of a string.
		const code = `(${text.replace(/\$\{.*?\}/g, 'x')})`;
		// A row without a snippet ends up here as "()", which is a syntax error, so a forgotten
		// snippet fails as well.
		expect(() => parse(code, { ecmaVersion: 2023 }), text).not.toThrow();
	}
	expect(STAGE_OPERATORS.find(({ name }) => name === '$limit')?.comment).toBe(
		'/**\n * Provide the number of documents to limit.\n */\n',
	);
	expect(VALIDATION_TEMPLATE.split('\n')).toHaveLength(29);
});

// Reserved words and letters beyond ASCII may stand bare as property names. Digits may do so only
// when the number reads back as the same text.
test.each([
	['class', 'class'],
	['$match', '$match'],
	['_id', '_id'],
	['größe', 'größe'],
	['0', '0'],
	['1000', '1000'],
	// Bare, these would name the fields "1000", "31", "8" and "a".
	['1e3', '"1e3"'],
	['0x1F', '"0x1F"'],
	['08', '"08"'],
	['\\u0061', '"\\\\u0061"'],
	['12345678901234567890', '"12345678901234567890"'],
	['1.5', '"1.5"'],
	['a-b', '"a-b"'],
	['first name', '"first name"'],
	['', '""'],
	['a"b\\c', '"a\\"b\\\\c"'],
	['a\nb', '"a\\nb"'],
])('writes the field %s as %s', (name, text) => {
	// 12345678901234567890 needs its quotes because a bare number would be rounded and name the
	// field "12345678901234567000".
	expect(wrapField(name)).toBe(text);
	// biome-ignore lint/security/noGlobalEval: it has to be the same field to whoever reads it
	expect(Object.keys(eval(`({${text}: 1})`))).toEqual([name]);
});

test('writes names in quotes when it has to', () => {
	// The second argument forces quotes on a name that is a plain identifier and could stand bare.
	expect(wrapField('orders', true)).toBe('"orders"');
});
