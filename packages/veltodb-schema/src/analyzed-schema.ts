import { EJSON, ObjectId } from '@gannet/bson';
import type { Sample } from './sample';
import type { FieldEntry, TypeEntry } from './schema-tree';
import type { CountedText, TextCounts } from './text-counts';

export interface AnalyzedSchema {
	/** Documents analysed. */
	count: number;
	fields: AnalyzedField[];
}

/** "Parent" is the analysed documents for a field at the top, and the documents that hold it for one further down. */
export interface AnalyzedField {
	name: string;
	/** The keys from the top down to this field. Positions in lists are no part of it. */
	path: string[];
	/** Times present in its parent. */
	count: number;
	/** The name of its only type, or the names of all. */
	type: string | string[];
	/** The share of its parents that have it. */
	probability: number;
	hasDuplicates: boolean;
	/** The most frequent type first; "Undefined" comes last when some parents lack the field. */
	types: AnalyzedType[];
}

export interface AnalyzedType {
	/** The kind of value ("String", "Int32", "Document" …), or the semantic type. */
	name: string;
	path: string[];
	count: number;
	/** The share of the parents, or for the elements of lists the share of all elements. */
	probability: number;
	/** Distinct values in the sample. Lists and documents have no sample. */
	unique?: number;
	hasDuplicates?: boolean;
	/** The sample, at most 100 texts and binaries or 10,000 other values. */
	values?: unknown[];
	/** The texts among the values that were cut, by their places. Those that were the same text have the same mark. */
	cutTexts?: Record<number, string>;
	/** If asked for, and the sample has a text twice: the most frequent of all texts, at most 100. */
	frequentTexts?: CountedText[];
	/** The kind of value, also where `name` is a semantic type. */
	bsonType: string;
	/** Of lists: what their elements are. */
	types?: AnalyzedType[];
	/** Of lists: how many elements all of them have. */
	totalCount?: number;
	/** Of lists: the length of each. */
	lengths?: number[];
	averageLength?: number;
	/** Of documents. */
	fields?: AnalyzedField[];
}

export function describeFields(fields: Map<string, FieldEntry>, parentCount: number): AnalyzedField[] {
	return [...fields.values()].map(field => describeField(field, parentCount)).sort(compareNames);
}

function compareNames({ name: a }: AnalyzedField, { name: b }: AnalyzedField): number {
	if (a === '_id' || b === '_id') return a === '_id' ? -1 : 1;
	const [lowerA, lowerB] = [a.toLowerCase(), b.toLowerCase()];
	return lowerA < lowerB ? -1 : lowerA > lowerB ? 1 : 0;
}

function describeField({ name, path, count, types: entries }: FieldEntry, parentCount: number): AnalyzedField {
	const types = describeTypes(entries, parentCount);
	if (count < parentCount) types.push(describeAbsence(path, parentCount - count, parentCount));
	return {
		name,
		path,
		count,
		type: types.length === 1 ? types[0].name : types.map(type => type.name),
		probability: count / parentCount,
		hasDuplicates: types.some(type => type.hasDuplicates),
		types,
	};
}

/** The type that stands for the parents without the field. */
const describeAbsence = (path: string[], count: number, parentCount: number): AnalyzedType => ({
	name: 'Undefined',
	bsonType: 'Undefined',
	unique: count === 1 ? 1 : 0,
	hasDuplicates: count > 1,
	path,
	count,
	probability: count / parentCount,
});

function describeTypes(types: Map<string, TypeEntry>, total: number): AnalyzedType[] {
	return [...types.values()].map(type => describeType(type, total)).sort((a, b) => b.count - a.count);
}

function describeType(type: TypeEntry, total: number): AnalyzedType {
	const { name, path, count, bsonType } = type;
	return {
		name,
		path,
		count,
		probability: count / total,
		...(name === 'Null' && { unique: 1, hasDuplicates: true }),
		...(type.sample && describeSample(type.sample, type.texts)),
		bsonType,
		...(type.types && type.lengths && describeLists(type.types, type.lengths)),
		...(type.fields && { fields: describeFields(type.fields, count) }),
	};
}

function describeSample({ values, cutTexts }: Sample, texts?: TextCounts) {
	const keys = new Set();
	for (const [place, value] of values.entries()) {
		const mark = cutTexts?.[place];
		// With its mark a text that was cut is longer than any whole one.
		keys.add(mark ? value + mark : distinctKey(value));
	}
	const hasDuplicates = keys.size !== values.length;
	return {
		unique: keys.size,
		hasDuplicates,
		values,
		...(cutTexts && { cutTexts }),
		...(hasDuplicates && texts && { frequentTexts: texts.getMostFrequent(100) }),
	};
}

function describeLists(types: Map<string, TypeEntry>, lengths: number[]) {
	const totalCount = lengths.reduce((sum, length) => sum + length, 0);
	return { types: describeTypes(types, totalCount), totalCount, lengths, averageLength: totalCount / lengths.length };
}

/** Two values of one type are the same when their keys are. */
function distinctKey(value: unknown): unknown {
	if (typeof value !== 'object' || value === null) return value;
	if (value instanceof ObjectId) return value.hex;
	if (value instanceof Date) return value.getTime();
	if ('_bsontype' in value && 'value' in value) return value.value;
	return EJSON.stringify(value);
}
