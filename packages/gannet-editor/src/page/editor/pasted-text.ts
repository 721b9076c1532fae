import { syntaxTree } from '@codemirror/language';
import { EditorView } from '@codemirror/view';
import { EJSON } from '@gannet/bson';
import { toCanonicalEJSONString } from '@gannet/document-model';
import parseQuery, { toJSString } from '@gannet/veltodb-query-parser';

/** What is pasted between quotes or into a comment is a text, whatever it looks like. */
const createFilter = (convert: (text: string, place: string) => string) =>
	EditorView.clipboardInputFilter.of((text, state) => {
		const { name } = syntaxTree(state).resolveInner(state.selection.main.from);
		return /String$|Comment$|^PropertyName$/.test(name) ? text : convert(text, name);
	});

/** Each turns what is pasted into what the language of its editor knows. */
export const pasteIntoShellSyntax = createFilter(toShellSyntax);
export const pasteIntoJSON = createFilter(toExtendedJSON);

/** The beginning of a record that is another value. `$regex` stays: it is an operator of the server, too. */
export const wrapper =
	/^\{\s*"\$(oid|date|uuid|binary|timestamp|regularExpression|code|symbol|minKey|maxKey|undefined|number\w+)"/;

const texts = /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\\n])*'|`(?:\\[\s\S]|[^`\\])*`/;
/** It looks back from its own beginning alone: from each of many blanks that would take seconds. */
const bareDate =
	/(?=[+\d-])(?<=(?:^|[:,[(])\s*)(?:[+-]\d\d)?\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d+)?(?:Z|[+-]\d\d:\d\d)/;
const textsAndBraces = new RegExp(`${texts.source}|[{}]`, 'g');
const textsAndDates = new RegExp(`${texts.source}|${bareDate.source}`, 'g');

/** The shell's output and the list of documents show dates as such; in what is copied from there they become calls. */
function callDates(text: string): string {
	const called = text.replace(textsAndDates, token => (/^["'`]/.test(token) ? token : `ISODate('${token}')`));
	return called !== text && [called, `{${called}}`].some(isShellSyntax) ? called : text;
}

/** Extended JSON in a text becomes what the shell writes, such as `ObjectId('…')` for `{"$oid": "…"}`. */
export function toShellSyntax(text: string): string {
	const starts: number[] = [];
	const values: { start: number; end: number; value: string }[] = [];
	for (const { 0: token, index } of text.matchAll(textsAndBraces)) {
		if (token === '{') starts.push(index);
		const start = token === '}' ? starts.pop() : undefined;
		if (start === undefined) continue;
		const end = index + 1;
		const value = readWrapper(text.slice(start, end));
		if (value === undefined) continue;
		// Values that stand in this one are a part of it.
		while ((values.at(-1)?.start ?? 0) > start) values.pop();
		values.push({ start, end, value });
	}
	let done = 0;
	let result = '';
	for (const { start, end, value } of values) {
		result += text.slice(done, start) + value;
		done = end;
	}
	return callDates(result + text.slice(done));
}

function readWrapper(text: string): string | undefined {
	if (!wrapper.test(text)) return undefined;
	try {
		return String(toJSString(EJSON.parse(text, { relaxed: false }), 0));
	} catch {
		return undefined;
	}
}

const textsAndGaps = new RegExp(`${texts.source}|\\}(?:\\s*,)?\\s*\\{`, 'g');
const isGap = (token: string) => token.startsWith('}');

/** Values and documents of the shell become Extended JSON, and documents that follow each other a list, unless they are in one. */
function toExtendedJSON(text: string, place: string): string {
	const areSeveral = place !== 'Array' && text.match(textsAndGaps)?.some(isGap);
	const list = text.replace(textsAndGaps, token => (isGap(token) ? '},\n{' : token));
	const texts = areSeveral ? [text, `[${list}]`] : [text];
	const json = texts.find(isJSON);
	if (json) return json;
	for (const candidate of texts) {
		const value = readShellSyntax(callDates(candidate));
		if (typeof value !== 'object' || value === null) continue;
		const [tree] = JSON.parse(toCanonicalEJSONString([value], { keepsDoubles: true }));
		return JSON.stringify(tree, null, 2);
	}
	return text;
}

function isJSON(text: string): boolean {
	try {
		JSON.parse(text);
		return true;
	} catch {
		return false;
	}
}

const isShellSyntax = (text: string) => Boolean(readShellSyntax(text));

function readShellSyntax(text: string): unknown {
	try {
		return parseQuery(text);
	} catch {
		return undefined;
	}
}
