import type { Environment, NamespaceKind } from './environments';

/** What kind of word a row holds. */
export type Kind =
	| 'stage'
	| 'accumulator'
	| `accumulator:${'window' | 'bottom-n' | 'top-n'}`
	| 'bson'
	| 'bson-type-aliases'
	| 'conv'
	| `expr:${ExpressionGroup}`
	| 'json-schema'
	| 'query'
	| 'variable:system'
	| `field:${'identifier' | 'reference'}`;

type ExpressionGroup =
	| 'arith'
	| 'array'
	| 'bit'
	| 'bool'
	| 'comp'
	| 'cond'
	| 'date'
	| 'get'
	| 'literal'
	| 'obj'
	| 'regex'
	| 'set'
	| 'string'
	| 'text'
	| 'type'
	| 'var';

/** The first server version that knows a word. */
export type Version = `${number}.${number}.${number}`;

/** One word that completion offers. */
export interface CompletionRow {
	/** The text that is offered and inserted. */
	value: string;
	meta: Kind;
	/** The first server version that knows the word, or a range of versions. */
	version: Version | `>=${string}`;
	name?: string;
	label?: string;
	score?: number;
	description?: string;
	/** The text to insert, with stops like "${1:number}" that the editor visits in turn. */
	snippet?: string;
	/** Of an accumulator: the first server version that knows it in `$project`, too. */
	projectVersion?: Version;
	/** Of a query operator: whether it finds places. */
	geospatial?: boolean;
	/** Since when another operator replaces this one. */
	deprecated?: Version;
	replacement?: `$${string}`;
	/** Of a stage: what its snippet sets, as a comment that the snippet can follow. */
	comment?: string;
	/** Of a stage: where it is offered. */
	env?: readonly Environment[];
	namespaces?: readonly NamespaceKind[];
	/** Of a stage: the versions of the stable API that include it. */
	apiVersions?: readonly number[];
	/** Of a stage: whether it writes to a collection. */
	outputStage?: boolean;
	/** Of a stage: whether it reads all of its input before it gives anything. */
	fullScan?: boolean;
	/** Of a stage: whether it can only stand first. */
	firstStage?: boolean;
}

/** A row of the tables. */
export interface Word extends CompletionRow {
	name: string;
	score: 1;
}

type Further = Omit<CompletionRow, 'name' | 'value' | 'score' | 'meta' | 'version'>;

export const word = (name: string, meta: Kind, version: CompletionRow['version'], further?: Further): Word => ({
	name,
	value: name,
	score: 1,
	meta,
	version,
	...further,
});
