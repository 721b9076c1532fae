import type { Document } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { BSONLibrary } from '@gannet/shell-service-provider';
import type { Velto } from '../velto';
import { assertKeysDefined, validateExplainableVerbosity } from './arguments';
import { isFlag, readFlag, readOptions } from './driver-options';
import { invalidArgument } from './errors';

// What users write, in the form that the driver and the server expect.

/** Leaves out the fields that have no value: they would go out as null, which most commands refuse. */
export const withoutAbsent = (command: Document): Document =>
	Object.fromEntries(Object.entries(command).filter(([, value]) => value !== undefined));

/** Writes options into the base record, under the names that the map has for them; null leaves an option out. */
export function adaptOptions(names: Record<string, string | null>, base: Document, options: Document): Document {
	for (const [name, value] of Object.entries(options)) {
		const adapted = Object.hasOwn(names, name) ? names[name] : name;
		if (adapted != null) base[adapted] = value;
	}
	return base;
}

interface AggregateOptions {
	aggOptions: Document;
	/** What the driver wants to know of the database. */
	dbOptions: Document;
	explain?: string;
}

export function adaptAggregateOptions(given?: Document): AggregateOptions {
	const options = readOptions(given);
	const { readConcern, writeConcern, explain, ...aggOptions } = options;
	return {
		aggOptions,
		dbOptions: { ...('readConcern' in options && { readConcern }), ...writeConcern },
		...('explain' in options && { explain: validateExplainableVerbosity(explain) }),
	};
}

/** Of the four ways to say which version of a document is wanted the first in this order counts. */
export function processFindAndModifyOptions(options: Document): Document {
	const { returnDocument, returnOriginal, returnNewDocument, ...rest } = options;
	if ('returnDocument' in options) {
		if (returnDocument !== 'before' && returnDocument !== 'after') {
			throw invalidArgument("returnDocument needs to be either 'before' or 'after'");
		}
		return { ...rest, returnDocument };
	}
	if ('returnOriginal' in options) return { ...rest, returnDocument: returnOriginal ? 'before' : 'after' };
	const { new: isNew, ...others } = rest;
	const wantsNew = 'returnNewDocument' in options ? returnNewDocument : isNew;
	return { ...others, returnDocument: wantsNew ? 'after' : 'before' };
}

export function processRemoveOptions(options?: unknown): Document {
	return { justOne: false, ...(isFlag(options) ? { justOne: readFlag('justOne', options) } : readOptions(options)) };
}

/** Old scripts give two values, not options: whether to insert what isn't found, and to change all that is found. */
export function processUpdateOptions(options?: unknown, multi?: unknown): Document {
	const given = isFlag(options) ? { upsert: readFlag('upsert', options) } : readOptions(options);
	return multi === undefined ? given : { ...given, multi: readFlag('multi', multi) };
}

export function processMapReduceOptions(options: string | Document | undefined): Document {
	if (typeof options === 'string') return { out: options };
	if (!options || options.out === undefined) throw invalidArgument("Missing 'out' option");
	return options;
}

const encryptionOptions = [
	'keyVaultClient',
	'keyVaultNamespace',
	'kmsProviders',
	'schemaMap',
	'bypassAutoEncryption',
	'tlsOptions',
	'bypassQueryAnalysis',
	'encryptedFieldsMap',
];

export function processFLEOptions(options: Document): Document {
	assertKeysDefined(options, ['keyVaultNamespace', 'kmsProviders']);
	const unknown = Object.keys(options).find(name => !encryptionOptions.includes(name));
	if (unknown) throw new VeltoshInvalidInputError(`Unrecognized FLE Client Option ${unknown}`);
	const { keyVaultNamespace, schemaMap, encryptedFieldsMap } = options;
	const keyVaultClient = options.keyVaultClient as Velto | undefined;
	const kmsProviders = { ...options.kmsProviders };
	const key = kmsProviders.local?.key;
	if (key?._bsontype === 'Binary') kmsProviders.local = { key: key.bytes };
	const result: Document = {
		keyVaultClient: keyVaultClient?._serviceProvider.getRawClient(),
		keyVaultNamespace,
		kmsProviders,
		...(schemaMap && { schemaMap }),
		...(encryptedFieldsMap && { encryptedFieldsMap }),
	};
	for (const name of ['bypassAutoEncryption', 'bypassQueryAnalysis', 'tlsOptions']) {
		if (options[name] !== undefined) result[name] = options[name];
	}
	return result;
}

/** What a command about a user says of the password, by who turns it into the form that is stored. */
export function processDigestPassword(
	username: string,
	passwordDigestor: unknown,
	{ pwd }: Document,
	digest: (username: string, password: string) => string,
): Document {
	if (passwordDigestor === undefined) return {};
	if (passwordDigestor === 'server') return { digestPassword: true };
	if (passwordDigestor !== 'client') {
		throw invalidArgument(`Invalid field: passwordDigestor must be 'client' or 'server', got ${passwordDigestor}`);
	}
	if (typeof pwd !== 'string') {
		throw invalidArgument(`User passwords must be of type string. Was given password with type ${typeof pwd}`);
	}
	return { digestPassword: false, pwd: digest(username, pwd) };
}

/** Fields that the server takes as doubles only, by the command. */
const fieldsInDoubles = {
	replSetResizeOplog: ['size', 'minRetentionHours'],
	profile: ['sampleRate'],
	configureQueryAnalyzer: ['sampleRate'],
};

type DoubleClass = Pick<BSONLibrary, 'Double'>;

function withDoubles(record: Document, names: readonly string[], { Double }: DoubleClass): Document {
	const result = { ...record };
	for (const name of names) {
		const value = record[name];
		if (Number.isInteger(value) || value?._bsontype === 'Int32') result[name] = new Double(Number(value));
	}
	return result;
}

/** A whole number would go out as an integer, which some commands refuse. */
export function adjustRunCommand(command: Document, bson: DoubleClass): Document {
	let adjusted = command;
	for (const [name, fields] of Object.entries(fieldsInDoubles)) {
		if (Object.hasOwn(command, name)) adjusted = withDoubles(adjusted, fields, bson);
	}
	if (command.setParameter && isPlainRecord(command.mirrorReads)) {
		adjusted = { ...adjusted, mirrorReads: withDoubles(command.mirrorReads, ['samplingRate'], bson) };
	}
	return adjusted;
}
