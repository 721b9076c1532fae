import type { Document } from '@gannet/bson';

/** How documents are encoded and decoded; given with any call and inherited from collection, database and client. */
export interface BSONOptions {
	/** Fields of the answer, by name, that stay encoded. */
	fieldsAsRaw?: Document;
	/** Gives 64-bit integers as `bigint`. */
	useBigInt64?: boolean;
	/** False keeps the value classes `Int32`, `Long` and `Double` instead of numbers. */
	promoteValues?: boolean;
	promoteBuffers?: boolean;
	promoteLongs?: boolean;
	serializeFunctions?: boolean;
	ignoreUndefined?: boolean;
	/** Keeps regular expressions as `BSONRegExp`. */
	bsonRegExp?: boolean;
	/** Gives documents as the bytes that the server sent. */
	raw?: boolean;
	enableUtf8Validation?: boolean;
}

const names = [
	'fieldsAsRaw',
	'useBigInt64',
	'promoteValues',
	'promoteBuffers',
	'promoteLongs',
	'serializeFunctions',
	'ignoreUndefined',
	'bsonRegExp',
	'raw',
	'enableUtf8Validation',
] as const satisfies (keyof BSONOptions)[];

export function pluckBSONSerializeOptions(options: BSONOptions): BSONOptions {
	const plucked: Document = {};
	for (const name of names) if (options[name] !== undefined) plucked[name] = options[name];
	return plucked;
}
