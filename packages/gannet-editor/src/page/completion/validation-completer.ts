import { type CompletionSource, snippet } from '@codemirror/autocomplete';
import {
	type CompleterOptions,
	type CompletionEntry,
	entriesOf,
	type Quoting,
	toCompletionResult,
} from './completion-result';
import { fieldsUnderPath, keyPathAt } from './key-path';
import { createQueryAutocompleter } from './query-completer';
import { isInQuotes, wordBefore } from './tokens';

const schemaSnippet = snippet(`{\n\t$jsonSchema: {\n\t\t\${}\n\t}\n}`);

/** Completes the rules that documents of a collection have to keep: a JSON schema or a query. */
export function createValidationAutocompleter(options: CompleterOptions = {}): CompletionSource {
	const keywords = entriesOf(options, ['json-schema', 'bson', 'query']);
	const fields = entriesOf(options, ['field:identifier']);
	const typeNames = entriesOf(options, ['bson-type-aliases']);
	const queryOperators = entriesOf(options, ['query']);
	const queryOperatorNames = new Set(queryOperators.map(({ value }) => value));
	const completeQuery = createQueryAutocompleter(options);

	return context => {
		const text = context.state.doc.toString();
		// The option replaces the whole text, so it is offered only while there is nothing to lose.
		if (!text.trim()) {
			const option = { label: '$jsonSchema', info: 'json-schema validation object', apply: schemaSnippet };
			return { from: 0, to: text.length, filter: false, options: [option] };
		}
		const found = wordBefore(context);
		if (!found) return null;

		const { word, token } = found;
		const offer = (entries: readonly CompletionEntry[], quoting: Quoting = 'needed') =>
			toCompletionResult(word, entries, isInQuotes(token, context.state) ? 'never' : quoting);
		const path = keyPathAt(token, text);
		const [beforeLast, last] = [path.at(-2), path.at(-1)];
		if (!path.length) return offer(queryOperators);
		if (path.some(key => key !== '$jsonSchema' && queryOperatorNames.has(key))) return completeQuery(context);
		if (beforeLast === 'required' || last === 'properties') {
			// Required fields are listed as texts, described ones are keys.
			return offer(fieldsUnderPath(fields, describedField(path)), last === 'properties' ? 'needed' : 'always');
		}
		if (last === 'bsonType' || beforeLast === 'bsonType') return offer(typeNames, 'always');
		return offer(keywords);
	};
}

/**
 * The field whose schema a path leads into: "a.b" for `$jsonSchema.properties.a.properties.b.properties`, also when the
 * schema is that of a list's items or one of several.
 */
function describedField(path: readonly string[]): string {
	const fields: string[] = [];
	for (let index = 0; index < path.length - 1; index++) {
		// Any name can follow, also one that means something elsewhere.
		if (path[index] === 'properties') fields.push(path[++index]);
	}
	return fields.join('.');
}
