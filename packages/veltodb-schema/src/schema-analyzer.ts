import { BSONValue, Code, type Document } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { ALLOW_ABORT_INTERVAL_COUNT, allowAbort } from './allow-abort';
import { type AnalyzedField, type AnalyzedSchema, describeFields } from './analyzed-schema';
import { Sample } from './sample';
import { documentsOf } from './schema-stats';
import type { FieldEntry, TypeEntry } from './schema-tree';
import { chooseSemanticTypes, type SemanticTest } from './semantic-types';
import { TextCounts } from './text-counts';

export interface SchemaOptions {
	/** Names values by their meaning: all that are built in, or those set here; functions are tests of the caller's own. */
	semanticTypes?: boolean | Record<string, boolean | SemanticTest>;
	/** Keeps a sample of values; true by default. */
	storeValues?: boolean;
	/** Longer texts and binaries are cut before they are kept; 10,000 characters or bytes by default. */
	storedValuesLengthLimit?: number;
	/** Also tells how frequent texts are of which the sample has some twice; false by default. */
	countTexts?: boolean;
	/** Fails when there are more fields than this, those at all levels counted. */
	distinctFieldsAbortThreshold?: number;
	/** Looked at before each document. */
	signal?: AbortSignal;
}

/** The types of each field by its name, without numbers and values. */
export type SimplifiedSchema = Record<string, { types: SimplifiedType[] }>;
interface SimplifiedType {
	bsonType: string;
	types?: SimplifiedType[];
	fields?: SimplifiedSchema;
}

/** Gathers statistics of the fields of documents that are given to it one after the other. */
export class SchemaAnalyzer {
	readonly #options: SchemaOptions;
	readonly #semanticTypes: [name: string, test: SemanticTest][];
	readonly #schemaAnalysisRoot = { fields: new Map<string, FieldEntry>(), count: 0 };
	#fieldsCount = 0;
	#fieldAndTypeAnalysisCounter = 0;
	/** Absent while it has to be made anew. */
	#schemaResult?: AnalyzedSchema;

	constructor(options: SchemaOptions = {}) {
		this.#options = options;
		this.#semanticTypes = [...chooseSemanticTypes(options.semanticTypes ?? false)];
	}

	/** Adds a document. The next one has to wait until this one is through. */
	async analyzeDoc(document: Document): Promise<void> {
		this.#schemaResult = undefined;
		for (const _pause of this.#visitFields(document, [], this.#schemaAnalysisRoot.fields)) await allowAbort();
		this.#schemaAnalysisRoot.count++;
	}

	getResult(): AnalyzedSchema {
		const { count, fields } = this.#schemaAnalysisRoot;
		this.#schemaResult ??= { count, fields: describeFields(fields, count) };
		return this.#schemaResult;
	}

	/** The paths of all fields, each before those below it. */
	getSchemaPaths(): string[][] {
		return pathsOf(this.getResult().fields);
	}

	getSimplifiedSchema(): SimplifiedSchema {
		return simplifyFields(this.#schemaAnalysisRoot.fields);
	}

	/** Yields whenever it is time for a pause. */
	*#visitFields(document: Document, parentPath: string[], fields: Map<string, FieldEntry>): Generator<void> {
		for (const name of Object.keys(document)) {
			if (this.#takeStep()) yield;
			let field = fields.get(name);
			if (!field) {
				field = { name, path: [...parentPath, name], count: 0, types: new Map() };
				fields.set(name, field);
				this.#increaseFieldCount();
			}
			field.count++;
			if (this.#takeStep()) yield;
			const type = this.#countValue(document[name], field.path, field.types);
			if (type.fields || type.types) yield* this.#visitContent(document[name], type);
		}
	}

	*#visitContent(value: unknown, { path, fields, types }: TypeEntry): Generator<void> {
		if (fields) yield* this.#visitFields(value as Document, path, fields);
		if (!types) return;
		for (const element of value as unknown[]) {
			if (this.#takeStep()) yield;
			const type = this.#countValue(element, path, types);
			if (type.fields || type.types) yield* this.#visitContent(element, type);
		}
	}

	#countValue(value: unknown, path: string[], types: Map<string, TypeEntry>): TypeEntry {
		const bsonType = typeNameOf(value);
		const semantic = this.#semanticTypes.find(([, test]) => test(value, path));
		const name = semantic ? semantic[0] : bsonType;
		let type = types.get(name);
		if (!type) {
			type = { name, bsonType, path, count: 0, ...this.#makeContent(name, bsonType) };
			types.set(name, type);
		}
		type.count++;
		type.lengths?.push((value as unknown[]).length);
		const { storedValuesLengthLimit = 10_000 } = this.#options;
		type.sample?.offer(value, storedValuesLengthLimit);
		type.texts?.add(value as string, storedValuesLengthLimit);
		return type;
	}

	#makeContent(name: string, bsonType: string): Partial<TypeEntry> {
		if (name === 'Array') return { types: new Map(), lengths: [] };
		if (name === 'Document') return { fields: new Map() };
		if (name === 'Null' || this.#options.storeValues === false) return {};
		return {
			sample: new Sample(['String', 'Binary', 'Code'].includes(bsonType) ? 100 : 10_000),
			...(this.#options.countTexts && bsonType === 'String' && { texts: new TextCounts() }),
		};
	}

	#takeStep(): boolean {
		return this.#fieldAndTypeAnalysisCounter++ % ALLOW_ABORT_INTERVAL_COUNT === 0;
	}

	#increaseFieldCount(): void {
		const { distinctFieldsAbortThreshold: threshold } = this.#options;
		if (threshold && ++this.#fieldsCount > threshold)
			throw new Error(`Schema analysis aborted: Fields count above ${threshold}`);
	}
}

function typeNameOf(value: unknown): string {
	if (typeof value === 'string') return 'String';
	if (value instanceof BSONValue) return value instanceof Code && value.scope ? 'CodeWScope' : value._bsontype;
	const name = Object.prototype.toString.call(value).slice('[object '.length, -1);
	return name === 'Object' ? 'Document' : name;
}

function pathsOf(fields: AnalyzedField[]): string[][] {
	return fields.flatMap(field => [field.path, ...documentsOf(field).flatMap(type => pathsOf(type.fields ?? []))]);
}

function simplifyFields(fields: Map<string, FieldEntry>): SimplifiedSchema {
	const result: SimplifiedSchema = {};
	for (const { name, types } of fields.values()) setField(result, name, { types: simplifyTypes(types) });
	return result;
}

function simplifyTypes(types: Map<string, TypeEntry>): SimplifiedType[] {
	return [...types.values()]
		.sort((a, b) => b.count - a.count)
		.map(({ bsonType, types, fields }) => ({
			bsonType,
			...(types && { types: simplifyTypes(types) }),
			...(fields && { fields: simplifyFields(fields) }),
		}));
}
