/*
 * Renders nested values by calling itself, so `{ a: [1, 'x'] }` becomes `{ a: [ 1, "x" ] }`.
 */
import { ObjectId } from '@gannet/bson';
import { isDocument, isNumeric } from '../query/values';

/** A value as the server's messages show it. */
export function describe(value: unknown): string {
	if (Array.isArray(value)) return `[ ${value.map(describe).join(', ')} ]`;
	if (isDocument(value)) {
		const fields = Object.entries(value).map(([name, field]) => `${name}: ${describe(field)}`);
		return fields.length ? `{ ${fields.join(', ')} }` : '{}';
	}
	if (value instanceof ObjectId) return `ObjectId('${value}')`;
	if (value instanceof Date) return `new Date(${value.getTime()})`;
	// Numbers stay bare, while a string gets its quotes and escapes from `JSON.stringify`.
	return isNumeric(value) ? String(value) : JSON.stringify(value);
}
