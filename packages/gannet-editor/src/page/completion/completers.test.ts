/*
 * Feeds short texts, with a "|" at the cursor, to the completion sources and checks the labels
 * they offer and what a choice does to the text. Cases go through `complete`, which builds an
 * editor for the language, asks the source once, and returns a `choose` that applies an option to
 * that same editor. Label tables name a few options that have to be there and a few that must not,
 * so other words in the vocabulary don't matter. The suite for saved queries also shares one
 * `onApply` mock, whose list of calls is compared exactly.
 */
import { CompletionContext, type CompletionSource } from '@codemirror/autocomplete';
import { EditorView } from '@codemirror/view';
import { describe, expect, test, vi } from 'vitest';
import { type EditorLanguage, languageSupport } from '../editor/languages';
import { createAggregationAutocompleter } from './aggregation-completer';
import { createDocumentAutocompleter } from './document-completer';
import { createQueryAutocompleter } from './query-completer';
import {
	createQueryHistoryAutocompleter,
	createQueryWithHistoryAutocompleter,
	type SavedQuery,
} from './query-history-completer';
import { createSearchIndexAutocompleter } from './search-index-completer';
import { createStageAutocompleter } from './stage-completer';
import { createValidationAutocompleter } from './validation-completer';

/** Asks a source at the mark "|" of a text. */
async function complete(source: CompletionSource, marked: string, language: EditorLanguage = 'javascript-expression') {
	// Only the first "|" is the mark. Nothing before it is removed, so the position also holds in
	// the cleaned text: `[$|]` gives 2 in `[$]`.
	const pos = marked.indexOf('|');
	const editor = new EditorView({ doc: marked.replace('|', ''), extensions: languageSupport(language) });
	// `true` makes this an explicit request, as if the user had asked for the list, so a source
	// may answer even where no word was begun.
	const result = await source(new CompletionContext(editor.state, pos, true, editor));
	return {
		result,
		labels: result?.options.map(({ label }) => label) ?? [],
		/** The text after an option was chosen, with a mark at the cursor. */
		choose(label: string) {
			const option = result?.options.find(each => each.label === label);
			if (!result || !option) throw new Error(`"${label}" isn't offered`);
			// A result may leave out `to`, which then means the cursor. The merged list of queries
			// and history does so.
			const { from, to = pos } = result;
			// Snippets and saved queries bring a function that acts on the editor itself. Other
			// options are plain text, and those without `apply` insert their label.
			if (typeof option.apply === 'function') option.apply(editor, option, from, to);
			else editor.dispatch({ changes: { from, to, insert: option.apply ?? option.label } });
			return editor.state.doc.toString();
		},
	};
}

/**
 * The names cover the cases that differ: one that needs quotes as a key, paths of two and three
 * levels, and a description that looks like markup.
 */
const fields = [
	'name',
	'first name',
	'address.city',
	'address.geo.type',
	{ name: 'size', description: '<b>Int32</b>' },
];

describe('queries and stages', () => {
	const query = createQueryAutocompleter({ fields });
	const stage = (stageOperator: string) => createStageAutocompleter({ fields, stageOperator });
	const pipeline = createAggregationAutocompleter({ fields });

	// Sources return their whole list and leave the narrowing to the editor. This is why `$g` in a
	// query still gets `ObjectId` and `name`.
	test.each<[what: string, source: CompletionSource, text: string, offered: string[], missing: string[]]>([
		['a query', query, '{ a: $g| }', ['$gt', 'ObjectId', 'name'], ['$abs', '$match', '$name']],
		['a string of a query', query, "{ word: 'wo|' }", ['word'], ['$gt', 'name']],
		['$match', stage('$match'), '{ $|}', ['$gt', 'ObjectId', 'name'], ['$abs', '$sum']],
		['$group', stage('$group'), '{ a: $|}', ['$abs', '$sum', '$topN', 'name'], ['$gt_', '$name', '$match']],
		['$addFields', stage('$addFields'), '{ a: $|}', ['$abs', 'name'], ['$avg_', '$addToSet']],
		['a reference', stage('$project'), "{ a: '$|' }", ['$name', '$address.city'], ['$abs', 'name']],
		['a new stage', pipeline, '[{ $match: {} }, $|]', ['$match', '$group'], ['$gt', '$abs']],
		['the key of a stage', pipeline, '[{ $matc| }]', ['$match', '$group'], ['$gt']],
		['the body of $match', pipeline, '[{ $match: { a: { $| } } }]', ['$gt'], ['$match', '$abs']],
		['the second stage', pipeline, "[{ $match: {} }, { '$group': { a: $| } }]", ['$addToSet'], ['$group']],
	])('%s', async (_, source, text, offered, missing) => {
		const { labels } = await complete(source, text);
		expect(labels).toEqual(expect.arrayContaining(offered));
		// What remains after the filter are the unwanted labels themselves, so a failure names
		// them.
		expect(labels.filter(label => missing.includes(label))).toEqual([]);
	});

	test('only what the server knows', async () => {
		const offered = async (serverVersion?: string) =>
			(await complete(createAggregationAutocompleter({ serverVersion }), '[$|]')).labels;
		// `$addFields` proves that the old server gets a list at all, and the last case that
		// without a version nothing is held back.
		expect(await offered('3.6.0')).not.toContain('$unionWith');
		expect(await offered('3.6.0')).toContain('$addFields');
		expect(await offered('7.0.0')).toContain('$unionWith');
		expect(await offered()).toContain('$unionWith');
	});

	test.each([
		...['// $g|', '{ /* $g| */ }', '{ a: | }'],
		...['{ a: 10| }', '{ a: -1.5| }', '{ a: null| }', '{ a: true| }', '{ a: /name/i| }', 'a: /name/i|'],
	])('nothing in %s', async text => {
		const sources = [query, pipeline, stage('$group'), createValidationAutocompleter({ fields })];
		// Checks the result and not the labels, since `labels` is empty for null and for a list
		// without options alike.
		for (const source of sources) expect((await complete(source, text)).result).toBeNull();
	});

	test('a list that was opened for the first letters of null ends with it', async () => {
		const validFor = (await complete(stage('$project'), '{ a: n| }')).result?.validFor as RegExp;
		// The expression has no anchors of its own, so it is tried here against the whole word.
		// Its lookahead refuses `null` only where the word ends there, so `nulls` passes.
		const isKept = (text: string) => new RegExp(`^(?:${validFor.source})$`).test(text);
		expect(['nu', 'null', 'nulls'].filter(isKept)).toEqual(['nu', 'nulls']);
	});

	test('fields are inserted in quotes where they need them', async () => {
		expect((await complete(query, '{ n| }')).choose('name')).toBe('{ name }');
		expect((await complete(query, '{ n| }')).choose('first name')).toBe('{ "first name" }');
		// The reference already stands in quotes, so the name goes in bare and the typed pair
		// stays.
		expect((await complete(stage('$project'), "{ a: '$a|' }")).choose('$address.city')).toBe("{ a: '$address.city' }");
	});

	test('a stage is inserted whole, or after its name where that is typed', async () => {
		// Outside of an object the snippet brings its own braces and indents the body by two
		// spaces. Where a key is typed, as in the next case, it is name and body alone.
		expect((await complete(pipeline, '[$co|]')).choose('$count')).toMatch(/^\[\{\n {2}\$count: [^{]+\n\}\]$/);
		expect((await complete(pipeline, '[{ $co| }]')).choose('$count')).toMatch(/^\[\{ \$count: [^{]+ \}\]$/);
	});

	// Without a body after it, the snippet also replaces the quotes around the word, which would
	// otherwise enclose a whole stage. With a body only the name changes: `"$so": {}` keeps its
	// quotes and its `{}`.
	test.each([
		['[{ "$co|" }]', "[{ $count: 'string' }]"],
		['["$co|"]', "[{\n  $count: 'string'\n}]"],
		['[{ $so|: {} }]', '[{ $count: {} }]'],
		['[{ "$so|": {} }]', '[{ "$count": {} }]'],
	])('a stage keeps the text valid: %s', async (text, expected) => {
		expect((await complete(pipeline, text)).choose('$count')).toBe(expected);
	});

	test('descriptions link to the manual and are never read as markup', async () => {
		const infoOf = async (source: CompletionSource, text: string, label: string) => {
			const option = (await complete(source, text)).result?.options.find(each => each.label === label);
			// Gives `false` if the option or its panel is lacking, and the expectations that
			// follow then fail.
			return (typeof option?.info === 'function' && option.info(option)) as unknown as HTMLElement;
		};
		// Had the description been parsed as markup, the text would be `Int32` without the tags.
		expect((await infoOf(query, '{ s| }', 'size')).textContent).toBe('<b>Int32</b>');
		const source = createAggregationAutocompleter({ utmSource: 'gannet', utmMedium: 'product' });
		const link = (await infoOf(source, '[$|]', '$match')).querySelector('a');
		expect(link?.href).toMatch(/\/operator\/aggregation\/match\/\?utm_source=gannet&utm_medium=product$/);
		// `dispatchEvent` returns false only if a listener prevented the default, which takes a
		// cancelable event. The link does this to leave the focus in the editor.
		expect(link?.dispatchEvent(new MouseEvent('mousedown', { cancelable: true }))).toBe(false);
	});
});

describe('validation rules', () => {
	const source = createValidationAutocompleter({ fields });

	test('start with a schema, which never takes the place of a text', async () => {
		const empty = await complete(source, '|');
		expect(empty.labels).toEqual(['$jsonSchema']);
		expect(empty.choose('$jsonSchema')).toMatch(/^\{\s+\$jsonSchema: \{\s+\}\s+\}$/);
		// After a complete object there is no place for another one, so even an explicit request
		// gets null.
		expect((await complete(source, '{ $jsonSchema: {} } |')).result).toBeNull();
	});

	// The place of the cursor decides what is offered. Below `address`, fields are named from
	// there: `address.geo.type` becomes `geo.type` and `name` drops out. `items` keeps that
	// parent, and `anyOf` adds none.
	test.each([
		['{ $| }', ['$gt', '$jsonSchema'], ['name', 'required']],
		['{ $jsonSchema: { r| } }', ['required', 'properties'], ['name', 'double']],
		['{ $jsonSchema: { required: [n|] } }', ['name', 'address.city'], ['required']],
		['{ $jsonSchema: { properties: { n| } } }', ['name'], ['required']],
		['{ $jsonSchema: { properties: { address: { properties: { c| } } } } }', ['city', 'geo.type'], ['name']],
		['{ $jsonSchema: { properties: { address: { items: { properties: { c| } } } } } }', ['city'], ['name']],
		['{ $jsonSchema: { anyOf: [{ required: [n|] }] } }', ['name'], ['required']],
		['{ $jsonSchema: { anyOf: [{ properties: { n| } }] } }', ['name'], ['required']],
		['{ $jsonSchema: { properties: { a: { bsonType: d| } } } }', ['double'], ['required']],
		['{ $and: [{ n| }] }', ['name', '$gt'], ['required']],
	])('%s', async (text, offered, missing) => {
		const { labels } = await complete(source, text);
		expect(labels).toEqual(expect.arrayContaining(offered));
		expect(labels.filter(label => missing.includes(label))).toEqual([]);
	});

	// A value typed bare gains quotes, one typed inside quotes gains no second pair, and a key
	// such as `name` needs none.
	test.each([
		['{ $jsonSchema: { bsonType: [d|] } }', 'double', '{ $jsonSchema: { bsonType: ["double"] } }'],
		['{ $jsonSchema: { bsonType: "d|" } }', 'double', '{ $jsonSchema: { bsonType: "double" } }'],
		['{ $jsonSchema: { required: [n|] } }', 'name', '{ $jsonSchema: { required: ["name"] } }'],
		['{ $jsonSchema: { required: ["a|"] } }', 'address.city', '{ $jsonSchema: { required: ["address.city"] } }'],
		['{ $jsonSchema: { properties: { n| } } }', 'name', '{ $jsonSchema: { properties: { name } } }'],
	])('texts are inserted in quotes, once: %s', async (text, label, expected) => {
		expect((await complete(source, text)).choose(label)).toBe(expected);
	});
});

test('a search index maps fields', async () => {
	const source = createSearchIndexAutocompleter({ fields });
	expect((await complete(source, '{ mappings: { fields: { n| } } }')).labels).toContain('name');
	// Field names belong under `mappings.fields`; one level higher there is nothing to offer.
	expect((await complete(source, '{ mappings: { n| } }')).labels).toEqual([]);
	const quoted = await complete(source, '{ "mappings": { "fields": { "f|" } } }', 'json');
	expect(quoted.choose('first name')).toBe('{ "mappings": { "fields": { "first name" } } }');
});

// This source filters by itself, so the lists are exact. Case is ignored (`Fi` finds `first
// name`), JSON labels carry quotes, and inside a string value the words of the text are offered
// instead, here `a`.
test.each<[text: string, language: EditorLanguage, labels: string[]]>([
	['{"a": 1, "Fi|"}', 'json', ['"first name"']],
	['{"a": 1, "|"}', 'json', ['"name"', '"first name"']],
	['{"a": 1, n|}', 'json', ['"name"']],
	['{"a": "n|"}', 'json', ['a']],
	['{ a: 1, N| }', 'javascript-expression', ['name']],
	['{ "f|": 1 }', 'javascript-expression', ['"first name"']],
])('the keys of a document: %s', async (text, language, labels) => {
	const completion = await complete(createDocumentAutocompleter(['name', 'first name']), text, language);
	expect(completion.labels).toEqual(labels);
});

test('a chosen key takes the place of the one at the cursor', async () => {
	// Only `n` before the cursor is compared, but the whole token `"na"` is replaced. Otherwise
	// the `a` would be left behind.
	const completion = await complete(createDocumentAutocompleter(['name']), '{"n|a": 1}', 'json');
	expect(completion.choose('"name"')).toBe('{"name": 1}');
});

describe('saved queries', () => {
	// The day serves as the query's identity in the tables below, so it has to differ between
	// queries.
	const saved = (day: number, queryProperties: object, type: SavedQuery['type'] = 'recent'): SavedQuery => ({
		type,
		lastExecuted: new Date(2024, 0, day),
		queryProperties: { ...queryProperties },
	});
	// Kept in rising order of time, because the first and last entries set the range of the boost.
	const savedQueries = [
		saved(1, { filter: { name: 'Ann' } }),
		saved(2, { filter: { age: 5, name: 'Bob' }, sort: { age: -1 } }),
		saved(3, { filter: { size: { $gt: 1 } }, limit: 10 }, 'favorite'),
	];
	const onApply = vi.fn();
	const options = { savedQueries, onApply, queryProperty: 'filter', theme: 'light' as const };
	const history = createQueryHistoryAutocompleter(options) as CompletionSource;

	// Quotes, braces, commas and spaces don't count in the comparison. `name:ann` equals a whole
	// pair, so nothing is left to complete. `name:bobage:5` is used up by the second query's pairs
	// although their order differs.
	test.each([
		['{|}', [1, 2, 3]],
		['{ na|', [1, 2]],
		["{ name: 'Ann'|", []],
		["{ name: 'Bob', age: 5|", [2]],
		['{ size: {|', [3]],
		['{ other|', []],
	])('those that go on from %s', async (text, days) => {
		const { result } = await complete(history, text);
		// Turns the boost back into the day: -99, 0 and 99 give 1, 2 and 3.
		expect(result?.options.map(({ boost }) => 2 + (boost ?? 0) / 99)).toEqual(days);
	});

	test('are told with all of their options, and applied as a whole', async () => {
		const completion = await complete(history, '{|}');
		const option = completion.result?.options[1];
		// The filter stands without its name, the other options after theirs. Line breaks are
		// collapsed because longer values may be spread over several lines.
		expect(option?.displayLabel?.replace(/\s+/g, ' ')).toBe("{ age: 5, name: 'Bob' }, sort: { age: -1 }");
		const panel = (typeof option?.info === 'function' && option.info(option)) as unknown as HTMLElement;
		expect(Array.from(panel.querySelectorAll('label'), label => label.textContent)).toEqual(['filter', 'sort']);
		expect(panel.querySelector('pre')?.textContent).toBe("{\n  age: 5,\n  name: 'Bob'\n}");
		expect(panel.querySelector('pre span')?.className).toBeTruthy();
		// Choosing leaves the text alone and hands the saved query to `onApply`. The exact list of
		// calls holds because no other test here chooses from the history.
		expect(completion.choose(option?.label ?? '')).toBe('{}');
		expect(onApply.mock.calls).toEqual([[savedQueries[1]]]);
	});

	test('stand below the usual completions, alone in an empty query', async () => {
		const both = createQueryWithHistoryAutocompleter({ ...options, options: { fields } });
		const { result } = await complete(both, '{ na| }');
		const sections = result?.options.map(({ section }) => typeof section === 'object' && section.name);
		// The usual completion starts at the word, 2, and the history at the cursor, 4; the
		// smaller one wins. `false` stands for an option without a section.
		expect([result?.from, sections?.at(0), sections?.at(-1)]).toEqual([2, false, 'Query History']);
		expect((await complete(both, '{|}')).labels).toHaveLength(3);
		// `{}` never falls back to the usual completions, even if there is no history to show.
		expect(
			(await complete(createQueryWithHistoryAutocompleter({ ...options, savedQueries: [] }), '{|}')).labels,
		).toEqual([]);
	});
});
