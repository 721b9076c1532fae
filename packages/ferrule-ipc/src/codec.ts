import { BSONValue, dateOf, deserialize, EJSON, kDecoratedKeys, serialize, timeOf } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { joinBytes } from './bytes';
import { type ErrorRecord, fromErrorRecord, toErrorRecord } from './errors';

/**
 * Values cross as JSON, with a tagged record for everything that JSON doesn't know. Bytes never become text: they go
 * beside it, and the tags say where among them.
 */
interface Tagged {
	$: string;
	value?: unknown;
	keys?: unknown;
}

/** A function among the arguments of a call */
export type Callback = (...args: unknown[]) => unknown;

/** What a message holds beside its JSON. */
interface Packing {
	bytes: Uint8Array[];
	length: number;
	signals: AbortSignal[];
	/** Absent where functions are refused. */
	callbacks?: Callback[];
	/** The error that is being packed, behind those that lead to it. */
	errors: Error[];
	/** How many errors the first of them has led to. */
	innerErrors: number;
}

const createPacking = (callbacks?: Callback[]): Packing => ({
	bytes: [],
	length: 0,
	signals: [],
	callbacks,
	errors: [],
	innerErrors: 0,
});

function packBytes(value: Uint8Array, packing: Packing): Tagged {
	const start = packing.length;
	packing.bytes.push(value);
	packing.length += value.length;
	return { $: 'bytes', value: [start, value.length] };
}

/** How many BSON values make a list long enough to cross as BSON, which then takes a fifth of the time. */
const longList = 16;

function packList(value: unknown[], packing: Packing) {
	if (value.length >= longList && value.every(item => item instanceof BSONValue))
		return { $: 'bsonList', value: packBytes(serialize({ list: value }), packing) };
	return value.map(item => pack(item, packing));
}

function packRecord(value: Record<string, unknown>, packing: Packing) {
	const record: Record<string, unknown> = {};
	for (const key of Object.keys(value)) setField(record, key, pack(value[key], packing));
	return Object.hasOwn(record, '$') ? { $: 'record', value: record } : record;
}

/** How many errors cross inside another one at most: they can lead to each other in any number of ways. */
const maxInnerErrors = 100;

/** An error that leads back to itself lacks that there, and fields that can't be sent are left out. */
function packError(error: Error, packing: Packing): Tagged {
	const { errors, bytes, signals } = packing;
	if (errors.includes(error) || packing.innerErrors === maxInnerErrors) return { $: 'undefined' };
	if (errors.length) packing.innerErrors++;
	errors.push(error);
	const record = toErrorRecord(error, value => {
		const { length } = packing;
		const counts = [bytes.length, signals.length, errors.length] as const;
		try {
			return pack(value, packing);
		} catch (reason) {
			packing.length = length;
			[bytes.length, signals.length, errors.length] = counts;
			throw reason;
		}
	});
	errors.pop();
	if (!errors.length) packing.innerErrors = 0;
	return { $: 'error', value: record };
}

function packObject(value: object, packing: Packing): unknown {
	if (value instanceof Uint8Array) return packBytes(value, packing);
	if (value instanceof BSONValue) return { $: 'bson', value: EJSON.serialize(value, { relaxed: false }) };
	// as text, since JSON has no large integers
	if (value instanceof Date) return { $: 'date', value: timeOf(value)?.toString() };
	if (value instanceof Error) return packError(value, packing);
	if (value instanceof AbortSignal) {
		packing.signals.push(value);
		return { $: 'signal', value: value.aborted ? [pack(value.reason, packing)] : [] };
	}
	if (value instanceof RegExp) return { $: 'regexp', value: [value.source, value.flags] };
	if (value instanceof Map) return { $: 'map', value: pack([...value], packing) };
	if (value instanceof Set) return { $: 'set', value: pack([...value], packing) };
	const plain = Array.isArray(value) ? packList(value, packing) : packRecord(value as Record<string, unknown>, packing);
	const keys = (value as Record<symbol, unknown>)[kDecoratedKeys];
	return keys ? { $: 'decrypted', value: plain, keys } : plain;
}

function pack(value: unknown, packing: Packing): unknown {
	switch (typeof value) {
		case 'object':
			return value && packObject(value, packing);
		case 'number':
			if (Object.is(value, -0)) return { $: 'number', value: '-0' };
			return Number.isFinite(value) ? value : { $: 'number', value: String(value) };
		case 'undefined':
			return { $: 'undefined' };
		case 'bigint':
			return { $: 'bigint', value: String(value) };
		case 'function':
		case 'symbol':
			if (packing.callbacks && !packing.errors.length && typeof value === 'function')
				return { $: 'callback', value: packing.callbacks.push(value as Callback) - 1 };
			throw new TypeError(`A ${typeof value} can't be sent to another process`);
		default:
			return value;
	}
}

/** Gives the value back, or fails if it can't be sent. */
export function checkSendable(value: unknown) {
	pack(value, createPacking());
	return value;
}

/**
 * A value as text, with the bytes that it refers to and the abort signals that were in it. Its functions are added to
 * `callbacks`.
 */
export function encode(value: unknown, callbacks?: Callback[]) {
	const packing = createPacking(callbacks);
	const text = JSON.stringify(pack(value, packing));
	return { text, bytes: packing.length ? joinBytes(packing.bytes) : undefined, signals: packing.signals };
}

/** What a message's tags refer to. */
interface Unpacking {
	bytes?: Uint8Array;
	controller: AbortController;
	callBack?: CallBack;
}

/** Calls a function at the other end, given its place among the call's functions. */
type CallBack = (index: number, args: unknown[]) => unknown;

const unpackTagged: Record<string, (tagged: Tagged, unpacking: Unpacking) => unknown> = {
	undefined: () => undefined,
	number: ({ value }) => Number(value),
	bigint: ({ value }) => BigInt(value as string),
	date: ({ value }) => (value === undefined ? new Date(Number.NaN) : dateOf(BigInt(value as string))),
	bson: ({ value }) => EJSON.deserialize(value, { relaxed: false }),
	bsonList: ({ value }, unpacking) =>
		deserialize(unpack(value, unpacking) as Uint8Array, { promoteValues: false }).list,
	regexp: ({ value }) => new RegExp(...(value as [string, string])),
	bytes({ value }, { bytes }) {
		const [start, length] = value as [number, number];
		return length ? bytes?.subarray(start, start + length) : new Uint8Array();
	},
	signal({ value }, unpacking) {
		const reason = value as [unknown?];
		if (reason.length) unpacking.controller.abort(unpack(reason[0], unpacking));
		return unpacking.controller.signal;
	},
	callback:
		({ value }, { callBack }) =>
		(...args: unknown[]) =>
			callBack?.(value as number, args),
	error: ({ value }, unpacking) => fromErrorRecord(unpack(value, unpacking) as ErrorRecord),
	map: ({ value }, unpacking) => new Map(unpack(value, unpacking) as [unknown, unknown][]),
	set: ({ value }, unpacking) => new Set(unpack(value, unpacking) as unknown[]),
	record: ({ value }, unpacking) => unpackFields(value as Record<string, unknown>, unpacking),
	decrypted({ value, keys }, unpacking) {
		const record = unpack(value, unpacking) as object;
		return Object.defineProperty(record, kDecoratedKeys, { value: keys, configurable: true, writable: true });
	},
};

function unpackFields(record: Record<string, unknown>, unpacking: Unpacking) {
	for (const key of Object.keys(record)) {
		const value = record[key];
		if (typeof value === 'object' && value) setField(record, key, unpack(value, unpacking));
	}
	return record;
}

function unpack(value: unknown, unpacking: Unpacking): unknown {
	if (typeof value !== 'object' || !value) return value;
	if (Array.isArray(value)) {
		for (let i = 0; i < value.length; i++) value[i] = unpack(value[i], unpacking);
		return value;
	}
	if (!Object.hasOwn(value, '$')) return unpackFields(value as Record<string, unknown>, unpacking);
	return unpackTagged[(value as Tagged).$]?.(value as Tagged, unpacking);
}

/** The value of a text and the bytes that came with it. Abort signals in it become the controller's. */
export function decode(
	text: string,
	bytes: Uint8Array | undefined,
	controller: AbortController,
	callBack?: CallBack,
): unknown {
	return unpack(JSON.parse(text), { bytes, controller, callBack });
}
