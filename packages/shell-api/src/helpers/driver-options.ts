import { Decimal128, type Document, Double, Int32, Long } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { getShellApiType } from '../framework/markers';
import type { Session } from '../session';
import { invalidArgument } from './errors';

// Scripts say yes by 1 and hand on numbers that they have read. The driver passes over whatever isn't of its own types, and
// then deletes all documents in place of one.

/** Options that are a yes or a no. */
const flags = new Set([
	'allowDiskUse',
	'allowPartialResults',
	'authorizedCollections',
	'authorizedDatabases',
	'awaitData',
	'bypassDocumentValidation',
	'causalConsistency',
	'forceServerObjectId',
	'j',
	'journal',
	'justOne',
	'multi',
	'nameOnly',
	'new',
	'noCursorTimeout',
	'oplogReplay',
	'ordered',
	'remove',
	'retryWrites',
	'returnKey',
	'returnNewDocument',
	'returnOriginal',
	'showExpandedEvents',
	'showRecordId',
	'singleBatch',
	'snapshot',
	'tailable',
	'upsert',
	'verboseResults',
]);

const numbers = new Set([
	'batchSize',
	'defaultTimeoutMS',
	'limit',
	'maxAwaitTimeMS',
	'maxCommitTimeMS',
	'maxTimeMS',
	'skip',
	'timeoutMS',
	'wtimeout',
	'wtimeoutMS',
]);

/** A number in any of its forms, or nothing. */
export const toNumber = (value: unknown): number | undefined => {
	if (typeof value === 'number') return value;
	const isNumber =
		typeof value === 'bigint' || [Int32, Long, Double, Decimal128].some(type => (value as object) instanceof type);
	return isNumber ? Number(value) : undefined;
};

const refusal = (name: string, expected: string, value: unknown) =>
	invalidArgument(`${JSON.stringify(name)} must be ${expected}, got ${typeof value}`);

/** Null is none. */
export function readNumber(name: string, value: unknown): number | undefined {
	if (value === undefined || value === null) return undefined;
	const number = toNumber(value);
	if (number === undefined) throw refusal(name, 'a number', value);
	return number;
}

export const isFlag = (value: unknown): boolean => typeof value === 'boolean' || toNumber(value) !== undefined;

/** True, false or a number, of which 0 is a no; null is none. */
export function readFlag(name: string, value: unknown): boolean | undefined {
	if (value === undefined || value === null) return undefined;
	if (!isFlag(value)) throw refusal(name, 'true or false', value);
	return Boolean(toNumber(value) ?? value);
}

function readOption(name: string, value: unknown): unknown {
	if (flags.has(name)) return readFlag(name, value);
	if (numbers.has(name)) return readNumber(name, value);
	if (name === 'w') return toNumber(value) ?? value;
	return name === 'writeConcern' && isPlainRecord(value) ? readOptions(value) : value;
}

/** The options of a call, each of the type that the driver knows. */
export function readOptions(options: unknown): Document {
	if (options === undefined || options === null) return {};
	if (typeof options !== 'object' || Array.isArray(options) || isFlag(options)) {
		throw invalidArgument(`The options must be an object, got ${typeof options}`);
	}
	const read = Object.entries(options).map(([name, value]) => [name, readOption(name, value)]);
	return Object.fromEntries(read.filter(([, value]) => value !== undefined && value !== null));
}

/** The same for the driver itself, whose session leads to the password. */
export function toDriverOptions(given: unknown): Document {
	const { session, ...options } = readOptions(given);
	if (session === undefined) return options;
	if (getShellApiType(session) !== 'Session') throw refusal('session', 'what startSession() gives', session);
	return { ...options, session: (session as Session)._session };
}
