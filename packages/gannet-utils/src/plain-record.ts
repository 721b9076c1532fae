export type PlainRecord = Record<string, unknown>;

/** True for records as literals and parsers make them, and false for lists and for instances of any class. */
export function isPlainRecord(value: unknown): value is PlainRecord {
	if (typeof value !== 'object' || value === null) return false;
	const prototype = Object.getPrototypeOf(value);
	return prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** Sets a field whose name comes from outside: assigning to `__proto__` would change what the record inherits. */
export function setField(record: PlainRecord, name: string, value: unknown): void {
	if (name === '__proto__')
		Object.defineProperty(record, name, { value, writable: true, enumerable: true, configurable: true });
	else record[name] = value;
}
