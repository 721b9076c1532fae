import { isVersionWithin } from '@gannet/gannet-utils';
import memoize from 'lodash/memoize';
import { ACCUMULATORS } from './accumulators';
import { BSON_TYPE_ALIASES, BSON_TYPES } from './bson-types';
import type { CompletionRow, Kind } from './completion-row';
import { CONVERSION_OPERATORS } from './conversion-operators';
import type { Environment, NamespaceKind } from './environments';
import { EXPRESSION_OPERATORS } from './expression-operators';
import { JSON_SCHEMA } from './json-schema';
import { QUERY_OPERATORS } from './query-operators';
import { STAGE_OPERATORS } from './stage-operators';
import { SYSTEM_VARIABLES } from './system-variables';

const ALL_CONSTANTS: readonly CompletionRow[] = [
	ACCUMULATORS,
	BSON_TYPES,
	BSON_TYPE_ALIASES,
	CONVERSION_OPERATORS,
	EXPRESSION_OPERATORS,
	JSON_SCHEMA,
	QUERY_OPERATORS,
	STAGE_OPERATORS,
	SYSTEM_VARIABLES,
].flat();

type GroupOf<Name> = Name extends `${infer Group}:${string}` ? Group : never;

/** A kind of word, or all kinds of a group: `expr:*`. */
export type KindPattern = Kind | '*' | `${GroupOf<Kind>}:*`;

interface CompletionFilter {
	/** Words that this server doesn't know are left out. */
	serverVersion?: string;
	meta?: readonly KindPattern[];
	/** Where the aggregation runs: stages that can't run there are left out. */
	stage?: {
		env?: Environment | readonly Environment[];
		namespace?: NamespaceKind | readonly NamespaceKind[];
		apiVersion?: number | readonly number[];
	};
}

export interface CompletionOptions extends CompletionFilter {
	/** The fields of the documents, to be offered as well. */
	fields?: readonly (string | { name: string; description?: string })[];
}

export function getFilteredCompletions(
	{ fields = [], ...filter }: CompletionOptions = {},
	rows: readonly CompletionRow[] = ALL_CONSTANTS,
): CompletionRow[] {
	return [...rows, ...fields.flatMap(makeFieldRows)].filter(createConstantFilter(filter));
}

/** A field is written by its name in a query, and after a dollar sign in an expression. */
function makeFieldRows(field: string | { name: string; description?: string }): CompletionRow[] {
	const { name, description } = typeof field === 'string' ? { name: field, description: undefined } : field;
	return [
		{ value: name, meta: 'field:identifier', version: '0.0.0', description },
		{ value: `$${name}`, meta: 'field:reference', version: '0.0.0', description },
	];
}

function createConstantFilter({ serverVersion = '', meta, stage }: CompletionFilter): (row: CompletionRow) => boolean {
	// Few different ones stand in thousands of rows.
	const isKnown = memoize((since: string) => isVersionWithin(serverVersion, since));
	const isMeant = memoize((kind: string) => !meta || meta.some(pattern => matches(kind, pattern)));
	return row =>
		isMeant(row.meta) &&
		isKnown(row.version) &&
		overlaps(stage?.env, row.env) &&
		overlaps(stage?.namespace, row.namespaces) &&
		overlaps(stage?.apiVersion, row.apiVersions);
}

function overlaps<Value>(wanted: Value | readonly Value[] | undefined, known: readonly Value[] | undefined): boolean {
	return wanted === undefined || !known || [wanted].flat().some(value => known.includes(value as Value));
}

function matches(kind: string, pattern: string): boolean {
	const [parts, patternParts] = [kind.split(':'), pattern.split(':')];
	return (
		parts.length === patternParts.length && patternParts.every((part, index) => part === '*' || part === parts[index])
	);
}
