import { databasesText, profileText } from './command-outputs';
import { describeError, isError } from './error-output';
import { inspect } from './inspect';
import type { ShellOutputEntry } from './output-entry';

const readers: Record<string, (value: never) => string> = {
	ShowDatabasesResult: databasesText,
	ShowProfileResult: profileText,
};

/** Reading a large result takes a while, and each step through what was found reads all of them again. */
const texts = new WeakMap<ShellOutputEntry, string>();

function toText({ type, value }: ShellOutputEntry): string {
	if (typeof value === 'string') return value;
	if (isError(value)) return `${value.name}: ${describeError(value)}`;
	const read = readers[type ?? ''];
	if (read) return read(value as never);
	const { documents } = Object(value) as { documents?: unknown[] };
	return Array.isArray(documents) ? documents.map(inspect).join('\n') : inspect(value);
}

/** What an entry says, without its looks. It may have a little more than is drawn, such as names of fields. */
export function readEntry(entry: ShellOutputEntry): string {
	const text = texts.get(entry) ?? toText(entry);
	texts.set(entry, text);
	return text;
}
