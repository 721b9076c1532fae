/*
 * Builds, once at module load, the completion rows for the aggregation variables whose names start
 * with two dollar signs. `word` makes each row from a name, the kind `variable:system`, a version
 * and a description, so an entry here is pure data and the form of a row is decided in
 * `completion-row`.
 */
import { word } from './completion-row';

/**
 * The names keep both dollar signs, while the descriptions speak of NOW or ROOT without them. The
 * rows are sorted neither by name nor by version: 3.6.0 stands before 3.0.0. The descriptions are
 * single-quoted strings, so backticks and `$<field>` in them are plain text; in a template literal
 * the first backtick would end the string.
 */
export const SYSTEM_VARIABLES = [
	word('$$NOW', 'variable:system', '4.2.0', {
		description:
			'A variable that returns the current datetime value. NOW returns the same value for all members of the deployment and remains the same throughout all stages of the aggregation pipeline.',
	}),
	word('$$CLUSTER_TIME', 'variable:system', '4.2.0', {
		description:
			'A variable that returns the current timestamp value. CLUSTER_TIME is only available on replica sets and sharded clusters. CLUSTER_TIME returns the same value for all members of the deployment and remains the same throughout all stages of the pipeline.',
	}),
	word('$$ROOT', 'variable:system', '2.4.0', {
		description:
			'References the root document, i.e. the top-level document, currently being processed in the aggregation pipeline stage.',
	}),
	word('$$CURRENT', 'variable:system', '2.4.0', {
		description:
			'References the start of the field path being processed in the aggregation pipeline stage. Unless documented otherwise, all stages start with CURRENT the same as ROOT. CURRENT is modifiable. However, since `$<field>` is equivalent to `$$CURRENT.<field>`, rebinding CURRENT changes the meaning of `$` accesses.',
	}),
	word('$$REMOVE', 'variable:system', '3.6.0', {
		description:
			'A variable which evaluates to the missing value. Allows for the conditional exclusion of fields. In a `$project`, a field set to the variable REMOVE is excluded from the output.',
	}),
	word('$$DESCEND', 'variable:system', '3.0.0', {
		description: 'One of the allowed results of a `$redact` expression.',
	}),
	word('$$PRUNE', 'variable:system', '3.0.0', { description: 'One of the allowed results of a `$redact` expression.' }),
	word('$$KEEP', 'variable:system', '3.0.0', { description: 'One of the allowed results of a `$redact` expression.' }),
	word('$$SEARCH_META', 'variable:system', '5.0.0', {
		description:
			'A variable that stores the metadata results of an Skyloft Search query. In all supported aggregation pipeline stages, a field set to the variable SEARCH_META returns the metadata results for the query. For an example of its usage, see Skyloft Search facet and count.',
	}),
	word('$$USER_ROLES', 'variable:system', '7.0.0', {
		description: 'A variable that stores the role names of the authenticated user running the command.',
	}),
];
