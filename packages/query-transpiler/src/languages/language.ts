import type { CodeGenerator } from '../code-generator';
import type { RuleNode } from '../syntax/tree';

export type ExportMode = 'Pipeline' | 'Query' | 'Delete Query' | 'Update Query';

export type QueryPart =
	'filter' | 'project' | 'sort' | 'collation' | 'hint' | 'skip' | 'limit' | 'maxTimeMS' | 'aggregation';

/** What a whole program does. The methods have the names that they have in Node. */
export interface DriverProgram {
	readonly uri: string;
	readonly database: string;
	readonly collection: string;
	/** What the filter or the pipeline is called, and its code. */
	readonly variable: 'filter' | 'pipeline';
	readonly code: string;
	readonly method: 'find' | 'aggregate' | 'deleteMany';
	/** A document with what `deleteMany` takes beside the filter. The others have methods for it. */
	readonly deleteOptions?: string;
	readonly cursorCalls: readonly (readonly [method: string, argument: string])[];
}

/** Writes values in one output language. */
export interface Writers {
	readonly null: string;
	boolean(value: boolean): string;
	string(value: string): string;
	/** A plain number without a fraction, of at most 53 bits. */
	integer(digits: string): string;
	/** One that is stored with 64 bits. */
	long(digits: string): string;
	double(value: number): string;
	decimal128(digits: string): string;
	/** A new id without digits. */
	objectId(hex?: string): string;
	binary(base64: string, subtype: string): string;
	/** The present without a date. */
	date(value?: Date): string;
	/** The date that is so many milliseconds after the present, or before it. Never none. */
	dateFromNow(milliseconds: number): string;
	/** The present as a text, and in milliseconds. */
	dateText(): string;
	now(): string;
	/** Only where the language has regular expressions like those of shell syntax. */
	regExp?(pattern: string, flags: string): string;
	/** Makes a value of any other class of BSON. */
	construct(name: string, args: readonly string[]): string;
	array(elements: readonly string[], depth: number): string;
	object(members: readonly (readonly [key: string, value: string])[], depth: number): string;
	/** Divides whole numbers into a fraction. */
	divide(left: string, right: string): string;
	/** A whole program, without what has been declared. */
	driver?(program: DriverProgram): string;
	/** The same query with the driver's builders. Without a part it is a filter or a pipeline. */
	builders?(part: QueryPart | undefined, expression: RuleNode, generator: CodeGenerator): string;
	import(module: string, names: readonly string[]): string;
	/** What stands above the imports of a program. */
	readonly programHead?: string;
}

export interface Context {
	/** Notes what the code needs of a module. */
	readonly need: (module: string, ...names: string[]) => void;
	/** Notes what must stand before the code, once. */
	readonly declare: (statement: string) => void;
}

export type Language = (context: Context) => Writers;
