import { Decimal128, Double, Int32, Long, typeName } from '@gannet/bson';
import { bsonStringifiers } from '@gannet/shell-service-provider';
import { format } from 'node-inspect-extracted';
import type { ShellResult } from '../shell-result';

/** The text of a single value; nothing for lists, documents and functions, which have lines of their own. */
function toText(value: unknown): string | undefined {
	if (typeof value === 'function') return undefined;
	if (typeof value !== 'object' || value === null) return String(value);
	if ([Int32, Long, Double, Decimal128].some(type => value instanceof type)) return String(value);
	if (typeName(value) === 'Date') {
		const date = value as Date;
		return Number.isNaN(date.getTime()) ? 'Invalid Date' : date.toISOString();
	}
	return bsonStringifiers[(value as { _bsontype?: string })._bsontype ?? '']?.call(value);
}

/** What is written to a console may begin with a pattern: `console.timeEnd` writes "%s: %s" and two values. */
export function fillPattern(values: readonly unknown[]): readonly unknown[] {
	const [pattern, ...others] = values;
	if (typeof pattern !== 'string' || !others.length) return values;
	const text = pattern.replace(/%[sdifjoOc%]/g, place => {
		if (place === '%%') return '%';
		return others.length ? format(place, others.shift()) : place;
	});
	return [text, ...others];
}

/** Values that stand side by side in a call of `print` do so on the screen, too: scripts print tables. */
export function joinPrinted(results: readonly ShellResult[]): ShellResult[] {
	const lines: ShellResult[] = [];
	let before: string | undefined;
	for (const result of results) {
		const text = toText(result.printable);
		if (text === undefined || before === undefined) {
			lines.push(result);
			before = text;
		} else {
			before += ` ${text}`;
			lines[lines.length - 1] = { type: null, rawValue: before, printable: before };
		}
	}
	return lines;
}
