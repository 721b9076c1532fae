import parseQuery, { toJSString } from '@gannet/veltodb-query-parser';
import isEmpty from 'lodash/isEmpty';
import type { QueryProperties } from './query-storage';

const shownOptions = ['filter', 'collation', 'sort', 'project', 'limit', 'skip', 'update', 'hint'] as const;

/** What people see of a query: the options that were set. */
export function pickSetOptions(query: QueryProperties): QueryProperties {
	const options: QueryProperties = { ...query, update: readUpdate(query) };
	return Object.fromEntries(
		shownOptions
			.map(name => [name, options[name]] as const)
			.filter(([, value]) => (typeof value === 'object' ? !isEmpty(value) : value)),
	);
}

/** The text knows the types of its numbers. */
const readUpdate = ({ update, updateText }: QueryProperties): unknown =>
	updateText && isReadable(updateText) ? parseQuery(updateText) : update;

function isReadable(text: string): boolean {
	try {
		parseQuery(text);
		return true;
	} catch {
		return false;
	}
}

/** The options that were set as texts: as they were typed, where that is known and can be read. */
export function printOptions(query: QueryProperties): Record<string, string> {
	const typed: Record<string, string | undefined> = { ...query.texts, update: query.updateText };
	const print = ([name, value]: [string, unknown]) => {
		const text = typed[name];
		return [name, text && isReadable(text) ? text : (toJSString(value) ?? '')];
	};
	return Object.fromEntries(Object.entries(pickSetOptions(query)).map(print));
}

/** A query for the clipboard. A filter alone can be pasted where filters are written. */
export function printForClipboard(query: QueryProperties): string {
	const texts = Object.entries(printOptions(query));
	if (texts.length === 1 && texts[0][0] === 'filter') return texts[0][1];
	const text = `{\n${texts.map(([name, text]) => `  ${name}: ${text.replaceAll('\n', '\n  ')}`).join(',\n')}\n}`;
	// A comment at the end of an option would take in the comma behind it.
	return isReadable(text) ? text : (toJSString(pickSetOptions(query)) ?? '');
}
