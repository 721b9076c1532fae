/*
 * Checks the description of a wanted index, fills in what a listing shows, and compares the result
 * with the indexes that exist. `completeSpecification` has to run first: it refuses bad input,
 * with the help of `checkOptions`, and adds the defaults. `isKnown` then expects completed
 * specifications on both sides, because a default missing on one side would count as a difference.
 * Each refusal is a thrown `CommandError` whose message shows the values through `describe`.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { isEqual } from '../query/compare';
import { toNumber } from '../query/numbers';
import { isDocument, isNumeric, isTruthy } from '../query/values';
import { describe } from './describe';

/**
 * The only strings that a field of the key may have as its value; other values must be numbers.
 */
const kinds = ['text', '2dsphere', '2d', 'hashed'];
/**
 * An option that isn't listed here is refused before anything else is looked at.
 */
const options = [
	...['v', 'key', 'name', 'background', 'unique', 'sparse', 'hidden', 'expireAfterSeconds', 'partialFilterExpression'],
	...['collation', 'storageEngine', 'weights', 'default_language', 'language_override', 'textIndexVersion'],
	...['2dsphereIndexVersion', 'bits', 'min', 'max', 'bucketSize', 'wildcardProjection', 'clustered', 'prepareUnique'],
];

/**
 * Each of these may be a boolean or a number; one left undefined is passed over.
 */
const switches = ['background', 'unique', 'sparse', 'hidden', 'clustered', 'prepareUnique'];
const optionsOfId = ['v', 'key', 'name', 'collation'];

/**
 * Goes by truthiness, so a caller can pass the offending thing itself, such as the name of an
 * option or a filter document.
 */
function refuseIf(isWrong: unknown, message: string, code: ConstructorParameters<typeof CommandError>[0]) {
	if (isWrong) throw new CommandError(code, message);
}

/** Refuses options that don't go with the fields of the index, or with each other. */
function checkOptions(specification: Document) {
	const { key, unique, sparse, expireAfterSeconds, partialFilterExpression, wildcardProjection } = specification;
	for (const option of switches) {
		const value = specification[option];
		refuseIf(
			value !== undefined && typeof value !== 'boolean' && !isNumeric(value),
			`The field '${option}' has value ${option}: ${describe(value)}, which is not convertible to bool`,
			'TypeMismatch',
		);
	}
	const fields = Object.keys(key);
	// Only `{ _id: 1 }` counts; `{ _id: -1 }` and `{ _id: 1, a: 1 }` are ordinary indexes.
	const isOfId = fields.join() === '_id' && isNumeric(key._id) && toNumber(key._id) === 1;
	// Either false or undefined, or the name of the first option that doesn't fit: `unique: true`
	// on `{ _id: 1 }` gives 'unique', which the message then quotes.
	const notOfId = isOfId && Object.keys(specification).find(option => !optionsOfId.includes(option));
	refuseIf(
		notOfId,
		`The field '${notOfId}' is not valid for an _id index specification.`,
		'InvalidIndexSpecificationOption',
	);
	// True for `$**` and `a.$**`, but not for `a$**`, as the wildcard must be a whole part of the
	// path.
	const isWildcard = fields.some(field => /(^|\.)\$\*\*$/.test(field));
	const hasLifetime = expireAfterSeconds !== undefined;
	refuseIf(
		wildcardProjection && !isWildcard,
		"The field 'wildcardProjection' is only allowed in a wildcard index",
		'BadValue',
	);
	// The first pair that applies decides the message: a wildcard index that is both unique and
	// sparse is refused for being unique.
	for (const [isWrong, message] of [
		[
			isTruthy(unique) && Object.values(key).includes('hashed'),
			'Currently hashed indexes cannot guarantee uniqueness. Use a regular index.',
		],
		[isTruthy(unique) && isWildcard, "Index type 'wildcard' does not support the unique option"],
		[isTruthy(sparse) && isWildcard, "Index type 'wildcard' does not support the sparse option"],
		[hasLifetime && isWildcard, "Index type 'wildcard' cannot have a TTL"],
		[hasLifetime && fields.length > 1, 'TTL indexes are single-field indexes, compound indexes do not support TTL.'],
		[isTruthy(sparse) && partialFilterExpression, 'cannot mix "partialFilterExpression" and "sparse" options'],
	])
		refuseIf(isWrong, String(message), 'CannotCreateIndex');
}

/** How the index will be listed, with what the server adds to special kinds. */
export function completeSpecification(given: Document): Document {
	// `background` is taken out, so it is neither listed nor compared by `isKnown`; its type is
	// still checked, since `checkOptions` gets `given`.
	const { name, key, v = 2, background: _, ...rest } = given;
	const unknown = Object.keys(given).find(option => !options.includes(option));
	if (unknown)
		throw new CommandError(
			'InvalidIndexSpecificationOption',
			`Error in specification ${describe(given)} :: caused by :: The field '${unknown}' is not valid for an index specification.`,
		);
	if (!isDocument(key) || !Object.keys(key).length)
		throw new CommandError('CannotCreateIndex', 'Index keys cannot be empty.');
	if (typeof name !== 'string' || !name)
		throw new CommandError('FailedToParse', "The 'name' field is a required property of an index specification");
	for (const [field, kind] of Object.entries(key)) {
		// Also catches empty parts of a path, as in `a..b` or `a.`.
		if (field === '' || field.split('.').includes(''))
			throw new CommandError('CannotCreateIndex', 'Index keys cannot be an empty field.');
		if (typeof kind === 'string' && !kinds.includes(kind))
			throw new CommandError('CannotCreateIndex', `Unknown index plugin '${kind}'`);
		// The sign and size of a number don't matter here, but 0 is refused.
		if (typeof kind !== 'string' && !(isNumeric(kind) && toNumber(kind) !== 0))
			throw new CommandError('CannotCreateIndex', `Values in the index key pattern cannot be ${describe(kind)}.`);
	}
	// Comes after the checks of `key`, because it reads the fields of `key` without testing that
	// it is a document.
	checkOptions(given);
	const lifetime = rest.expireAfterSeconds;
	// From 0 up to, but not including, 2 ** 31: 2147483647 passes and 2147483648 is refused.
	if (lifetime !== undefined && !(isNumeric(lifetime) && toNumber(lifetime) >= 0 && toNumber(lifetime) < 2 ** 31))
		throw new CommandError(
			'CannotCreateIndex',
			`TTL index 'expireAfterSeconds' is out of range: ${describe(lifetime)}`,
		);
	// All text fields share one pair in the listed key: `{ a: 1, b: 'text' }` becomes `{ a: 1,
	// _fts: 'text', _ftsx: 1 }`, and `b` lives on in the weights as `{ b: 1 }`.
	const texts = Object.keys(key).filter(field => key[field] === 'text');
	// `rest` is spread last, so weights or a language that were given replace the defaults as a
	// whole.
	return {
		v,
		key: texts.length
			? {
					...Object.fromEntries(Object.entries(key).filter(([field]) => !texts.includes(field))),
					_fts: 'text',
					_ftsx: 1,
				}
			: key,
		name,
		...(texts.length && {
			weights: Object.fromEntries(texts.map(field => [field, 1])),
			default_language: 'english',
			language_override: 'language',
			textIndexVersion: 3,
		}),
		...(Object.values(key).includes('2dsphere') && { '2dsphereIndexVersion': 3 }),
		...rest,
	};
}

/** Whether the same index exists already; refuses one that only differs in its name or its options. */
export function isKnown(existing: Document[], wanted: Document): boolean {
	const withoutName = ({ name: _, ...rest }: Document) => rest;
	const sameName = existing.find(({ name }) => name === wanted.name);
	// The name is compared before the key. An equal specification makes `createIndex` do nothing,
	// while any other under the same name is an error.
	if (sameName) {
		if (isEqual(sortFields(sameName), sortFields(wanted))) return true;
		throw new CommandError(
			'IndexKeySpecsConflict',
			`An existing index has the same name as the requested index. When index names are not specified, they are auto generated and can cause conflicts. Please refer to our documentation. Requested index: ${describe(wanted)}, existing index: ${describe(sameName)}`,
		);
	}
	// These three together identify an index, so the same key with another collation can exist
	// under a second name.
	const sameKey = existing.find(({ key, collation, partialFilterExpression }) =>
		isEqual([key, collation, partialFilterExpression], [wanted.key, wanted.collation, wanted.partialFilterExpression]),
	);
	if (!sameKey) return false;
	// Both ways end in a refusal; the comparison only picks the message, depending on whether more
	// than the name differs.
	if (isEqual(sortFields(withoutName(sameKey)), sortFields(withoutName(wanted))))
		throw new CommandError('IndexOptionsConflict', `Index already exists with a different name: ${sameKey.name}`);
	throw new CommandError(
		'IndexOptionsConflict',
		`An equivalent index already exists with a different name and options. Requested index: ${describe(wanted)}, existing index: ${describe(sameKey)}`,
	);
}

/**
 * Makes the order of the options irrelevant. Only the top level is sorted, so the fields inside
 * `key` reach `isEqual` in the order they were given.
 */
const sortFields = (document: Document) =>
	Object.fromEntries(Object.entries(document).sort(([a], [b]) => (a < b ? -1 : 1)));
