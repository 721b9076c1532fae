import { BSONRegExp } from '@gannet/bson';
import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { isPlainRecord, setField } from '@gannet/gannet-utils';
import partition from 'lodash/partition';
import { holdsDecrypted } from './decrypted-keys';
import type { Document } from './document';
import type { Element } from './element';
import { isExpandable } from './values';

type PlainDocument = Record<string, unknown>;

/** Stands for a field that must not exist. */
const DoesNotExist = Symbol('DoesNotExist');

/** Stands for a record, whatever it holds. */
const AnyRecord = Symbol('AnyRecord');

/** Stands for a list of so many items, whatever they are. */
class ListOf {
	constructor(readonly size: number) {}
}

/** Stands for a record of so many fields. */
export class RecordOf {
	constructor(readonly size: number) {}
}

interface PathSegment {
	key: string;
	isArrayIndex: boolean;
}

interface FieldEntry {
	path: PathSegment[];
	value: unknown;
	/** A value that is asked for by itself is also found in a list. Somebody else may have made one of the field. */
	isNoItem?: boolean;
}

export interface QueryOptions {
	/** The paths of fields whose original value is asked for in any case, such as those that a collection is sharded by. */
	alwaysIncludeKeys?: string[][];
	/** The paths of encrypted fields that can be asked for. Of others the server knows only what it can't compare. */
	includableEncryptedKeys?: string[][];
	/** Asks for the very values of `alwaysIncludeKeys`: not as items of a list, nor as numbers of another type. */
	isExact?: boolean;
}

/** The changes inside a document or an element: what must stand on the server for them to apply, and what they write. */
export function recursivelyGatherFieldsAndValuesForUpdate(container: Document | Element, options: QueryOptions = {}) {
	const elements = [...(container.elements ?? [])];
	const segment = createSegment(container);
	const askFor = (element: Element): FieldEntry => ({
		path: [segment(element.key)],
		value: element.generateOriginalObject(),
		isNoItem: !element.decrypted,
	});
	const originalFields: FieldEntry[] = [];
	const newFields: FieldEntry[] = [];

	// Of two fields that were given one name the later one counts.
	const originals = new Map(elements.filter(element => !element.isAdded()).map(element => [element.key, element]));
	const remaining = new Map(
		elements
			.filter(element => !element.isRemoved() && !element.isUnnamed())
			.map(element => [element.currentKey, element]),
	);

	// An item added behind a list that somebody else has shortened or extended would leave a gap or take another's place.
	const hasNewPositions = container.elements?.isArray && elements.length > originals.size;
	if (hasNewPositions) originalFields.push({ path: [], value: new ListOf(originals.size) });
	let hasNewNames = false;

	for (const element of elements) {
		const { key, currentKey } = element;
		const isOriginal = originals.get(key) === element;
		const remains = remaining.get(currentKey) === element;
		const isInPlace = isOriginal && remains && !element.hasChangedKey();
		if (isInPlace && !element.isModified()) continue;
		if (isInPlace && canUpdateInside(element)) {
			const inside = recursivelyGatherFieldsAndValuesForUpdate(element, optionsInside(options, element));
			// Another item may stand in its place by now: only all that it holds tells it from others.
			if (container.elements?.isArray && isComparable(element, options)) originalFields.push(askFor(element));
			else originalFields.push(...prefix(segment(key), inside.originalFields));
			newFields.push(...prefix(segment(key), inside.newFields));
			continue;
		}
		if (remains) {
			if (!originals.has(currentKey) && !hasNewPositions) {
				hasNewNames = true;
				originalFields.push({ path: [segment(currentKey)], value: DoesNotExist });
			}
			newFields.push({ path: [segment(currentKey)], value: element.generateObject() });
		}
		if (isOriginal) {
			if (isComparable(element, options)) originalFields.push(askFor(element));
			if (!remaining.has(key)) newFields.push({ path: [segment(key)], value: DoesNotExist });
		}
	}
	// New fields ask for the record around them: where somebody has removed it, the server would make another one.
	if (hasNewNames && !container.isRoot() && !holdsDecrypted(container.elements?.source))
		originalFields.unshift({ path: [], value: AnyRecord });
	return { originalFields, newFields };
}

/** The fields of an unchanged document or element that `alwaysIncludeKeys` names. */
export function gatherSpecifiedFields(container: Document | Element, options: QueryOptions = {}): FieldEntry[] {
	const segment = createSegment(container);
	return [...(container.elements ?? [])].flatMap(element => {
		const paths = (options.alwaysIncludeKeys ?? []).filter(([key]) => key === String(element.key));
		if (paths.length === 0) return [];
		if (element.elements && paths.every(path => path.length > 1))
			return prefix(segment(element.key), gatherSpecifiedFields(element, optionsInside(options, element)));
		if (!isComparable(element, options)) return [];
		const isNoItem = options.isExact && !element.decrypted;
		return [{ path: [segment(element.key)], value: element.generateObject(), isNoItem }];
	});
}

const createSegment =
	({ elements }: Document | Element) =>
	(key: string | number): PathSegment => ({ key: String(key), isArrayIndex: Boolean(elements?.isArray) });

const prefix = (segment: PathSegment, fields: FieldEntry[]): FieldEntry[] =>
	fields.map(field => ({ ...field, path: [segment, ...field.path] }));

/** Lists that lost an item can only be written as a whole, and so can what replaced the original. */
const canUpdateInside = (element: Element) =>
	element.hasOriginalElements() && !(element.elements?.isArray && element.hasAnyRemovedChild());

const isComparable = (
	{ key, decrypted, originalExpandableValue }: Element,
	{ includableEncryptedKeys }: QueryOptions,
) =>
	!(decrypted || holdsDecrypted(originalExpandableValue)) ||
	Boolean(includableEncryptedKeys?.some(path => path.length === 1 && path[0] === String(key)));

function optionsInside({ alwaysIncludeKeys, includableEncryptedKeys }: QueryOptions, { key }: Element): QueryOptions {
	const inside = (paths: string[][] = []) =>
		paths.filter(path => path.length > 1 && path[0] === String(key)).map(path => path.slice(1));
	return {
		alwaysIncludeKeys: inside(alwaysIncludeKeys),
		includableEncryptedKeys: inside(includableEncryptedKeys),
	};
}

/** Whether fields have names that dotted paths can't hold. */
const needsExpressions = (fields: FieldEntry[]) =>
	fields.some(({ path }) => path.some(({ key }) => key === '' || key.startsWith('$') || key.includes('.')));

const dottedPath = ({ path }: FieldEntry) => path.map(({ key }) => key).join('.');

/** Names that the language takes for positions: it puts them before all others and sorts them. */
const isPosition = (name: string) => /^(0|[1-9]\d{0,9})$/.test(name);

/**
 * The server compares a record or a list as a whole, with the order of the fields. Where that isn't known any more, or
 * something inside can't be written as it is there, each member is compared by itself, and their number: somebody else
 * may have added one.
 */
function splitInexact(field: FieldEntry): FieldEntry[] {
	const { path, value } = field;
	if (!isInexact(value)) return [field];
	const isArrayIndex = Array.isArray(value);
	const members = Object.entries(value as PlainDocument);
	const size = isArrayIndex ? new ListOf(members.length) : new RecordOf(members.length);
	return [
		{ path, value: size },
		...members.flatMap(([key, member]) =>
			splitInexact({ ...field, path: [...path, { key, isArrayIndex }], value: member }),
		),
	];
}

function isInexact(value: unknown): boolean {
	if (!isExpandable(value)) return false;
	const [first, second] = Array.isArray(value) ? [] : Object.keys(value);
	return (
		(second !== undefined && isPosition(first)) ||
		Object.values(value).some(member => member === undefined || isInexact(member))
	);
}

/** A filter for the documents in which the fields have these values. */
export function getQueryForOriginalKeysAndValuesForSpecifiedFields(values: FieldEntry[]): PlainDocument {
	const fields = values.flatMap(splitInexact);
	const usesExpressions = needsExpressions(fields);
	// There is no operator for the number of fields. These expressions are known to all servers.
	const [expressed, named] = partition(fields, ({ value }) => usesExpressions || value instanceof RecordOf);
	const query = {};
	for (const field of named) setField(query, dottedPath(field), createCondition(field));
	if (expressed.length === 0) return query;
	const conditions = expressed.map(({ path, value }) =>
		createExpression(usesExpressions ? createGetFieldExpr(path) : createPathExpr(path), value),
	);
	return { ...query, $expr: conditions.length > 1 ? { $and: conditions } : conditions[0] };
}

/**
 * What the server calls the types of numbers. To it 5 and 5.00 are equal, so the type is asked for as well: somebody may
 * have changed just that, in a whole collection.
 */
const numberTypes = new Map([
	['Int32', 'int'],
	['Int64', 'long'],
	['Double', 'double'],
	['Decimal128', 'decimal'],
]);

/** Asks for the type first, since operators fail on values of other types than theirs. */
function createExpression(field: unknown, value: unknown): PlainDocument {
	const isOfType = (type: string) => ({ $eq: [{ $type: field }, type] });
	if (value instanceof ListOf) return { $cond: [isOfType('array'), { $eq: [{ $size: field }, value.size] }, false] };
	if (value instanceof RecordOf)
		return { $cond: [isOfType('object'), { $eq: [{ $size: { $objectToArray: field } }, value.size] }, false] };
	if (value === DoesNotExist) return isOfType('missing');
	if (value === AnyRecord) return isOfType('object');
	if (value === undefined) return isOfType('undefined');
	const isEqual = { $eq: [field, { $literal: value }] };
	const numberType = numberTypes.get(BsonTypeCaster.type(value));
	return numberType ? { $and: [isEqual, isOfType(numberType)] } : isEqual;
}

function createCondition({ value, isNoItem }: FieldEntry): unknown {
	if (value === DoesNotExist) return { $exists: false };
	if (value === AnyRecord) return { $type: 'object' };
	if (value instanceof ListOf) return { $size: value.size };
	const noList = isNoItem && !Array.isArray(value) && { $not: { $type: 'array' } };
	// Null comes with its type: by itself it would also find documents without the field.
	if (value === null) return { $eq: null, $type: 'null', ...noList };
	if (value === undefined) return { $type: 'undefined', ...noList };
	const numberType = numberTypes.get(BsonTypeCaster.type(value));
	if (numberType && noList) return { $eq: value, $type: numberType, ...noList };
	// Records of operators and patterns come with $eq: by themselves they would say what to look for.
	const isOperator = isPlainRecord(value) && Object.keys(value)[0]?.startsWith('$');
	const isPattern = value instanceof BSONRegExp || value instanceof RegExp;
	return noList || isOperator || isPattern ? { $eq: value, ...noList } : value;
}

/** An update that writes the fields: a record of operators, or a pipeline where only that can name them. */
export function generateUpdateDoc(fields: FieldEntry[]): PlainDocument | PlainDocument[] {
	if (needsExpressions(fields))
		return fields.map(({ path, value }) => ({ $replaceWith: createSetFieldExpr(path, value) }));
	const updateDoc: Record<string, PlainDocument> = {};
	for (const field of fields) {
		const isRemoved = field.value === DoesNotExist;
		const operator = isRemoved ? '$unset' : '$set';
		updateDoc[operator] ??= {};
		setField(updateDoc[operator], dottedPath(field), isRemoved ? true : field.value);
	}
	return updateDoc;
}

/** The item of a list, or nothing where that is gone or has become something else. */
const createItemExpr = (input: unknown, position: number) => ({
	$let: {
		vars: { list: input },
		in: { $cond: [{ $isArray: ['$$list'] }, { $arrayElemAt: ['$$list', position] }, '$$REMOVE'] },
	},
});

const createGetFieldExpr = (path: PathSegment[]) =>
	path.reduce<unknown>(
		(input, { key, isArrayIndex }) =>
			isArrayIndex ? createItemExpr(input, Number(key)) : { $getField: { field: { $literal: key }, input } },
		'$$ROOT',
	);

/** The same for servers before 5.0, where all names can stand in a path. */
const createPathExpr = (path: PathSegment[]) =>
	path.reduce<unknown>((input, { key, isArrayIndex }) => {
		if (isArrayIndex) return createItemExpr(input, Number(key));
		return typeof input === 'string' ? `${input}.${key}` : { $let: { vars: { record: input }, in: `$$record.${key}` } };
	}, '$$ROOT');

/** The whole document with the field set or removed. */
function createSetFieldExpr(path: PathSegment[], newValue: unknown): unknown {
	return path.reduceRight<unknown>(
		(value, { key, isArrayIndex }, i) => {
			const input = createGetFieldExpr(path.slice(0, i));
			return isArrayIndex
				? createSetItemExpr(input, Number(key), value)
				: { $setField: { field: { $literal: key }, input, value } };
		},
		newValue === DoesNotExist ? '$$REMOVE' : { $literal: newValue },
	);
}

function createSetItemExpr(input: unknown, position: number, value: unknown): unknown {
	const before = { $slice: ['$$input', 0, position] };
	const after = { $slice: ['$$input', position + 1, 2 ** 31 - 1] };
	return { $let: { vars: { input }, in: { $concatArrays: [...(position > 0 ? [before] : []), [value], after] } } };
}
