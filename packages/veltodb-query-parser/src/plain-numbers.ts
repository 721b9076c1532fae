import { Double, Int32 } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';

/** Numbers that need no constructor to keep their type are easier to read without one. */
export function withPlainNumbers(value: unknown): unknown {
	if (value instanceof Int32) return value.value;
	if (value instanceof Double)
		return Number.isInteger(value.value) || !Number.isFinite(value.value) ? value : value.value;
	if (Array.isArray(value)) return value.map(withPlainNumbers);
	const convert = ([name, field]: [string, unknown]): [string, unknown] => [name, withPlainNumbers(field)];
	if (value instanceof Map) return new Map([...value].map(convert));
	return isPlainRecord(value) ? Object.fromEntries(Object.entries(value).map(convert)) : value;
}
