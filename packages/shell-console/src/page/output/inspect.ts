import { bsonStringifiers } from '@gannet/shell-service-provider';
import { inspect as inspectObject } from 'node-inspect-extracted';

const hook = Symbol.for('nodejs.util.inspect.custom');
const prepared = new WeakSet<object>();

/** Lets the BSON values and dates in a value show as the shell writes them. */
function prepare(value: unknown): void {
	if (typeof value !== 'object' || value === null || prepared.has(value)) return;
	prepared.add(value);
	for (const item of value instanceof Map ? value.values() : Object.values(value)) prepare(item);
	const stringify = bsonStringifiers[(value as { _bsontype?: string })._bsontype ?? ''];
	const show =
		value instanceof Date ? () => (Number.isNaN(value.getTime()) ? 'Invalid Date' : value.toISOString()) : stringify;
	if (show && Object.isExtensible(value)) {
		Object.defineProperty(value, hook, { value: show, writable: true, configurable: true });
	}
}

/** A value as the shell writes it, each field on a line of its own. */
export function inspect(value: unknown): string {
	prepare(value);
	const options = { depth: 1000, breakLength: 0 };
	try {
		return inspectObject(value, options);
	} catch (error) {
		console.warn('Could not inspect bson object', value, error);
		return inspectObject(value, { ...options, customInspect: false });
	}
}
