/*
 * Turns the syntax tree of a query into Java code that calls the driver's static builders.
 * `createBuilders` picks an entry by the part of the query, and a `BuilderWriter` then descends:
 * filters go to conditions, conditions to field operators or pipeline stages, and these back to
 * filters where they nest. Methods return code as text and register imports through `need` on the
 * way. Where a construct has no builder, a method returns undefined or a check fails, and the
 * caller writes a plain document; input that breaks the rules of an operator throws an error
 * instead.
 */
import type { CodeGenerator } from '../code-generator';
import { ShellTranspilersRuntimeError, ShellTranspilersUnimplementedError } from '../errors';
import { evaluate } from '../evaluate';
import { getKeyValueList, getList } from '../syntax/literals';
import type { RuleNode } from '../syntax/tree';
import { getType, readSort } from '../types';
import type { Context, Writers } from './language';
import { fitsOnLine, indentBy } from './layout';

type Members = [key: string, value: RuleNode][];
type Sort = NonNullable<ReturnType<typeof readSort>>;

const logicalOperators = ['$and', '$or', '$nor'];

/** The operators on a field that are builders of the same name, with the value as it is. */
const plainOperators = new Set(
	['gt', 'lt', 'lte', 'gte', 'eq', 'ne', 'nin', 'in', 'type', 'all', 'size'].concat([
		'bitsAllSet',
		'bitsAllClear',
		'bitsAnySet',
		'bitsAnyClear',
	]),
);
const otherOperators = ['not', 'exists', 'elemMatch', 'mod', 'regex', 'options'];
const geoOperators = ['geoWithin', 'geoIntersects', 'near', 'nearSphere'];
/**
 * `options` is in this set though it has no builder of its own: it is recognized as an operator
 * and then merged into `regex`.
 */
const fieldOperators = new Set([...plainOperators, ...otherOperators, ...geoOperators]);

const accumulators = new Set([
	'sum',
	'avg',
	'first',
	'last',
	'max',
	'min',
	'push',
	'addToSet',
	'stdDevSamp',
	'stdDevPop',
]);

const isObject = (node: RuleNode) => node.kind === 'ObjectLiteralExpression';
const isArray = (node: RuleNode) => node.kind === 'ArrayLiteralExpression';
const isFieldOperator = (key: string) => key.startsWith('$') && fieldOperators.has(key.slice(1));

/**
 * The return type `never` lets a call stand as an expression, after `??` or in a conditional,
 * without widening the type of the result.
 */
const fail = (message: string): never => {
	throw new ShellTranspilersRuntimeError(message);
};

/**
 * A node of another kind is treated like an empty document, so both end in the same error and
 * callers may take the first member without a check.
 */
function getMembers(name: string, node: RuleNode): Members {
	const members = isObject(node) ? getKeyValueList(node) : [];
	return members.length ? members : fail(`${name} requires a non-empty document`);
}

function getElements(name: string, node: RuleNode): RuleNode[] {
	const elements = isArray(node) ? getList(node) : [];
	return elements.length ? elements : fail(`${name} requires a non-empty array`);
}

/**
 * Works on the text of the node, which is expected without spaces: `newRegExp(` matches. Leading
 * parentheses are skipped.
 */
const isPattern = ({ text }: RuleNode) => /^\(*(\/|(new)?(BSON)?RegExp\()/.test(text);

const projectionKinds = new Map([
	['true', 'include'],
	['1', 'include'],
	['false', 'exclude'],
	['0', 'exclude'],
]);
/**
 * Text that is not in the map, such as `'$a'` or `{$slice:2}`, gives undefined, which marks the
 * field as computed.
 */
const getProjectionKind = (text: string) => projectionKinds.get(text.toLowerCase());
const sortDirections = new Map([
	['1', 'ascending'],
	['-1', 'descending'],
]);

/**
 * The builders for `$near` take the geometry and both distances by position, so a document that
 * lacks one of them can't use them. Sorting the keys makes their order in the source irrelevant.
 */
const hasAllDistances = (near: RuleNode) =>
	isObject(near) &&
	getKeyValueList(near)
		.map(([key]) => key)
		.sort()
		.join() === '$geometry,$maxDistance,$minDistance';

/** Whether there are builders for all conditions on a field. Other documents are values, or written as they are. */
function hasBuilders(conditions: RuleNode): boolean {
	const members = isObject(conditions) ? getKeyValueList(conditions) : [];
	const names = members.map(([key]) => key);
	// One key that is no known operator is enough to make the whole document a value: `{ $gt: 1,
	// b: 2 }` is compared by equality.
	if (!names.length || !names.every(isFieldOperator)) return false;
	// Options without a pattern have nothing to be merged into.
	if (names.includes('$options') && !names.includes('$regex')) return false;
	return members.every(([key, value]) => {
		// Anything that isn't a document passes here on purpose: `#fieldOperator` accepts a
		// pattern and raises the error for the rest.
		if (key === '$not') return !isObject(value) || hasBuilders(value);
		// The builder takes a boolean that is worked out during compilation, so just literal
		// values qualify.
		if (key === '$exists') return /^(true|false|\d+)$/.test(value.text);
		// A pattern needs the operator by name: alone it would be matched and not compared.
		if (key === '$eq') return !isPattern(value);
		if (key.startsWith('$near')) return hasAllDistances(value);
		// The builders for bits take the mask as a number.
		return !key.startsWith('$bits') || !/^(\[|(new)?Bin)/.test(value.text);
	});
}

/**
 * Writes filters, projections, sorts and pipelines with the driver's static builders. What these can't say is written
 * as a plain document, which may stand wherever a builder's result may.
 */
export function createBuilders(need: Context['need'], write: Writers): NonNullable<Writers['builders']> {
	return (part, expression, generator) => {
		const writer = new BuilderWriter(need, write, generator);
		if (part === 'project' && isObject(expression)) return writer.projection(getKeyValueList(expression));
		// A hint may also be something that `readSort` can't read as a sort. It then falls through
		// to the next line and is written as an ordinary value.
		const sort = (part === 'sort' || part === 'hint') && readSort(expression);
		if (sort) return writer.sort(sort);
		if (part !== undefined && part !== 'filter' && part !== 'aggregation') return generator.generate(expression);
		// With no part given, or for a filter or an aggregation, the shape of the expression
		// decides: an array is a pipeline, the rest a filter.
		return isArray(expression) ? writer.pipeline(expression) : writer.filter(expression);
	};
}

/**
 * Holds no state of its own between calls beyond the three collaborators, so the methods can call
 * each other recursively. The order of calls shows just in the order in which imports are
 * registered.
 */
class BuilderWriter {
	readonly #need: Context['need'];
	readonly #write: Writers;
	readonly #generator: CodeGenerator;

	constructor(need: Context['need'], write: Writers, generator: CodeGenerator) {
		this.#need = need;
		this.#write = write;
		this.#generator = generator;
	}

	filter(node: RuleNode): string {
		// A variable or a call can't be split into conditions, so it is written as it stands.
		if (!isObject(node)) return this.#plain(node);
		return this.#all(getKeyValueList(node).map(([key, value]) => this.#condition(key, value)));
	}

	pipeline(array: RuleNode): string {
		// A stage is a document with a `$` key, so it can go through `filter`, which passes it to
		// `#condition` and from there to `#stage`. `{ $limit: 5 }` ends up as `limit(5)`.
		return this.#list(getList(array).map(stage => this.filter(stage)));
	}

	projection(members: Members): string {
		if (!members.length) return this.#write.object([], 0);
		// The id comes with what else is included.
		const includesOthers = members.some(([key, { text }]) => key !== '_id' && getProjectionKind(text) === 'include');
		// Groups the fields by builder, in the order in which each first occurs. `{ a: 1, b: 1,
		// _id: 0 }` collects `include` with a and b, then `excludeId` without arguments, and
		// becomes `fields(include("a", "b"), excludeId())`.
		const parts = new Map<string, string[]>();
		for (const [key, value] of members) {
			const kind = getProjectionKind(value.text);
			// When `_id` is the sole inclusion it is not skipped, since the projection would
			// otherwise be empty.
			if (key === '_id' && kind === 'include' && includesOthers) continue;
			if (key === '_id' && kind === 'exclude') parts.set('excludeId', []);
			else if (kind) parts.set(kind, [...(parts.get(kind) ?? []), this.#write.string(key)]);
			else parts.set(`computed ${key}`, [this.#write.string(key), this.#plain(value)]);
		}
		// A computed field is stored under `computed` plus its own name, so that several of them
		// don't overwrite each other. The first word is the name of the builder, even if the field
		// name contains spaces.
		const codes = [...parts].map(([kind, args]) => this.#builder('Projections', kind.split(' ')[0], args));
		return codes.length === 1 ? codes[0] : this.#builder('Projections', 'fields', codes);
	}

	sort(members: Sort): string {
		if (!members.length) return this.#write.object([], 0);
		const codes = members.map(([key, value]) => {
			// A direction may come as a number or as a node; both are compared as text.
			const text = typeof value === 'number' ? String(value) : value.text;
			// Recognizes `{$meta:'textScore'}` written without spaces, with or without quotes
			// around the key. The back references make the closing quotes match the opening ones.
			const isScore = /^\{(["']?)\$meta\1:(["'])textScore\2\}$/.test(text);
			const direction =
				(isScore ? 'metaTextScore' : sortDirections.get(text)) ??
				fail("$sort key ordering must be specified using a number or {$meta: 'textScore'}");
			return this.#builder('Sorts', direction, [this.#write.string(key)]);
		});
		// `orderBy` joins several directions in the order of the source, which is their order of
		// precedence.
		return codes.length === 1 ? codes[0] : this.#builder('Sorts', 'orderBy', codes);
	}

	#plain(node: RuleNode): string {
		return this.#generator.generate(node);
	}

	/** A document that holds one key, for what has no builder. */
	#document(key: string, value: RuleNode): string {
		return this.#write.object([[key, this.#plain(value)]], 0);
	}

	#call(name: string, args: readonly string[]): string {
		// A call that is too long gets one argument per line, indented by four spaces, and the
		// closing parenthesis on its own line. Nested calls have been laid out by then, so their
		// lines are just shifted. Without arguments there is nothing to break.
		if (fitsOnLine([name, ...args]) || !args.length) return `${name}(${args.join(', ')})`;
		return `${name}(${args.map(argument => `\n    ${indentBy('    ', argument)}`).join(',')}\n)`;
	}

	#builder(group: string, name: string, args: readonly string[]): string {
		// The import is static and names the single method, which is why the code can call it
		// without its class.
		this.#need(`static veltodb.${group}.${name}`);
		return this.#call(name, args);
	}

	#make(name: string, args: readonly string[]): string {
		this.#need(`veltodb.${name}`);
		return this.#call(`new ${name}`, args);
	}

	#list(elements: readonly string[]): string {
		this.#need('java.util.Arrays');
		return this.#call('Arrays.asList', elements);
	}

	/**
	 * Joins conditions that must hold together. None gives an empty document, which matches
	 * everything, and one stands by itself; `and` appears from two onwards.
	 */
	#all(conditions: readonly string[]): string {
		if (!conditions.length) return this.#write.object([], 0);
		return conditions.length === 1 ? conditions[0] : this.#builder('Filters', 'and', conditions);
	}

	#condition(key: string, value: RuleNode): string {
		if (!key.startsWith('$')) return this.#onField(key, value);
		// If the operand isn't an array, the key drops through the checks below and ends as a
		// plain document.
		if (logicalOperators.includes(key) && isArray(value)) {
			const filters = getList(value).map(filter => this.filter(filter));
			return this.#builder('Filters', key.slice(1), [this.#list(filters)]);
		}
		if (key === '$expr') return this.#builder('Filters', 'expr', [this.#plain(value)]);
		// Another type of operand isn't rejected; it goes on to the last line and becomes a
		// document.
		if (key === '$where') {
			if (['_function', '_string'].includes(getType(value)))
				return this.#builder('Filters', 'where', [this.#plain(value)]);
		}
		// These names have a meaning just inside a field or a group, so `{ $gt: 5 }` at the top is
		// an error and not an unknown stage to be copied.
		if (isFieldOperator(key) || accumulators.has(key.slice(1))) fail(`${key} cannot be top-level`);
		// `#stage` returns undefined for what it can't express, and the key is then written as a
		// document with one member.
		return this.#stage(key, value) ?? this.#document(key, value);
	}

	#onField(field: string, value: RuleNode): string {
		// Covers plain values, as in `{ a: 1 }`, and also operator documents that lack a builder,
		// which are passed whole as the value.
		if (!hasBuilders(value)) return this.#builder('Filters', 'eq', [this.#write.string(field), this.#plain(value)]);
		const members = getKeyValueList(value);
		// The options are taken out of the list and handed to each operator, because they may
		// stand before or after `$regex`, the one that reads them. `{ a: { $gt: 1, $lt: 5 } }`
		// becomes `and(gt("a", 1), lt("a", 5))`.
		const options = members.find(([key]) => key === '$options')?.[1];
		return this.#all(
			members
				.filter(([key]) => key !== '$options')
				.map(([key, value]) => this.#fieldOperator(field, key, value, options)),
		);
	}

	#fieldOperator(field: string, key: string, value: RuleNode, options?: RuleNode): string {
		const name = key.slice(1);
		// The builder is named like the operator without its `$`, and takes the field first.
		const onField = (...args: string[]) => this.#builder('Filters', name, [this.#write.string(field), ...args]);
		switch (name) {
			case 'not': {
				const inner = isPattern(value) ? this.#regex(field, value) : undefined;
				// Called for its error alone: what is neither a pattern nor a non-empty document
				// can't be negated.
				if (!inner) getMembers(key, value);
				// The negation wraps a complete condition, field included: `{ a: { $not: { $gt: 5
				// } } }` becomes `not(gt("a", 5))`. Several operators are joined by `and` inside
				// it.
				return this.#builder('Filters', 'not', [inner ?? this.#onField(field, value)]);
			}
			case 'exists':
				// Numbers are reduced to a boolean: 0 gives false and 1 gives true.
				return onField(this.#write.boolean(Boolean(evaluate(value))));
			case 'elemMatch': {
				// Conditions on the element itself, as in `{ $gt: 1 }`, have no field that a
				// builder could name, so they are written as a document. Otherwise the operand is
				// a filter on the fields of the element.
				const isOnElement = isObject(value) && getKeyValueList(value).every(([key]) => isFieldOperator(key));
				return onField(isOnElement ? this.#plain(value) : this.filter(value));
			}
			case 'mod': {
				const parts = isArray(value) ? getList(value) : [];
				if (parts.length !== 2) fail('$mod requires an array of 2-elements');
				return onField(...parts.map(part => this.#plain(part)));
			}
			case 'regex':
				return this.#regex(field, value, options);
			case 'geoWithin':
				return this.#geoWithin(field, value);
			case 'geoIntersects': {
				const [[geometryKey, geometry]] = getMembers(key, value);
				if (geometryKey !== '$geometry') fail(`unrecognized option ${geometryKey} to $geoIntersects`);
				return onField(this.#geometry(geometry));
			}
			case 'near':
			case 'nearSphere': {
				// Relies on `hasBuilders`, which let through exactly the three keys. In
				// alphabetical order they are geometry, maximum and minimum, the order of the
				// arguments below.
				const [geometry, maximum, minimum] = getKeyValueList(value).sort(([a], [b]) => (a < b ? -1 : 1));
				return onField(this.#geometry(geometry[1]), this.#plain(maximum[1]), this.#plain(minimum[1]));
			}
		}
		// The operators that take their value unchanged arrive here.
		return onField(this.#plain(value));
	}

	/** The options beside a pattern take the place of its own flags. */
	#regex(field: string, value: RuleNode, options?: RuleNode): string {
		// Evaluation may give a string, a RegExp with `source` and `flags`, or an object with
		// `pattern` and `options`; the next lines accept any of these shapes.
		const pattern = evaluate(value) as string | { source?: string; flags?: string; pattern?: string; options?: string };
		const parts = typeof pattern === 'string' ? { source: pattern } : pattern;
		// The flags g, u, y and d belong to JavaScript and are not options of a query, so `/x/gi`
		// keeps just `i`. Options given separately are taken unchanged.
		const flags = options ? String(evaluate(options)) : (parts.flags ?? parts.options ?? '').replace(/[guyd]/g, '');
		// With no flags left the third argument is dropped, and the builder with two arguments is
		// called.
		const texts = [field, String(parts.source ?? parts.pattern), ...(flags ? [flags] : [])];
		return this.#builder(
			'Filters',
			'regex',
			texts.map(text => this.#write.string(text)),
		);
	}

	#stage(key: string, value: RuleNode): string | undefined {
		const name = key.slice(1);
		const stage = (...args: string[]) => this.#builder('Stages', name, args);
		// A function and not a value, since it throws for anything but a non-empty document, and
		// stages such as `$limit` take a number.
		const members = () => getMembers(key, value);
		// For stages with a single, mandatory key. Any other key raises an error, after which the
		// first member must be the wanted one.
		const onlyMember = (wanted: string) => {
			for (const [key] of members()) if (key !== wanted) fail(`Unrecognized option to $${name}: ${key}`);
			return stage(this.#plain(members()[0][1]));
		};
		switch (name) {
			// A filter and not a stage. It is handled here because its operand has the same form
			// as some stages: a required key and optional ones.
			case 'text':
				return this.#withOptions('Filters', name, value, ['$search'], 'TextSearchOptions', {
					$language: 'language',
					$caseSensitive: 'caseSensitive',
					$diacriticSensitive: 'diacriticSensitive',
				});
			case 'match':
				return stage(this.filter(value));
			case 'skip':
			case 'limit':
			case 'out':
			case 'sortByCount':
			case 'count':
				// An operand that is a document has no matching builder, so the stage is written
				// as a document too.
				return isObject(value) ? undefined : stage(this.#plain(value));
			case 'sort':
				// Rejects an empty sort, which `sort` by itself would write as an empty document.
				members();
				return stage(this.sort(readSort(value) ?? []));
			case 'project':
				return stage(this.projection(members()));
			case 'sample':
				return onlyMember('size');
			case 'replaceRoot':
				return onlyMember('newRoot');
			case 'group': {
				// A null `_id` is present as a node and passes; just a missing key is an error.
				const id = new Map(members()).get('_id') ?? fail('Required option missing from group');
				const fields = this.#accumulators(members().filter(([key]) => key !== '_id'));
				// If one accumulator is unknown, `fields` is undefined, and so the entire stage
				// falls back to a document.
				return fields && stage(this.#plain(id), ...fields);
			}
			case 'facet':
				// Each facet has a pipeline of its own, which goes through the same builders
				// again.
				return stage(
					...members().map(([key, stages]) =>
						this.#make('Facet', [
							this.#write.string(key),
							isArray(stages) ? this.pipeline(stages) : this.#plain(stages),
						]),
					),
				);
			case 'addFields':
				return stage(
					...members().map(([key, value]) => this.#make('Field', [this.#write.string(key), this.#plain(value)])),
				);
			case 'unwind':
				// The short form is a path as a string; the long form is a document with the path
				// and options.
				if (getType(value) === '_string') return stage(this.#plain(value));
				return this.#withOptions('Stages', name, value, ['path'], 'UnwindOptions', {
					includeArrayIndex: 'includeArrayIndex',
					preserveNullAndEmptyArrays: 'preserveNullAndEmptyArrays',
				});
			case 'lookup':
				return this.#withOptions('Stages', name, value, ['from', 'localField', 'foreignField', 'as'], 'LookupOptions');
			case 'graphLookup': {
				const required = ['from', 'startWith', 'connectFromField', 'connectToField', 'as'];
				return this.#withOptions('Stages', name, value, required, 'GraphLookupOptions', {
					maxDepth: 'maxDepth',
					depthField: 'depthField',
					restrictSearchWithMatch: 'restrictSearchWithMatch',
				});
			}
			case 'bucket':
				// Maps the options to the methods that set them. The names differ for `default`,
				// which is a reserved word in Java.
				return this.#withOptions('Stages', name, value, ['groupBy', 'boundaries'], 'BucketOptions', {
					default: 'defaultBucket',
					output: 'output',
				});
			case 'bucketAuto':
				return this.#withOptions('Stages', name, value, ['groupBy', 'buckets'], 'BucketAutoOptions', {
					granularity: 'granularity',
					output: 'output',
				});
		}
	}

	/** Nothing when one of them has no builder. */
	#accumulators(members: Members): string[] | undefined {
		const parts = members.map(([field, value]) => {
			// An operand that isn't a document gets an empty name, which is no accumulator. Extra
			// keys land in `others` and also make the field unknown.
			const [[key, operand] = ['', value], ...others] = isObject(value) ? getKeyValueList(value) : [];
			return { field, name: key.slice(1), operand, isKnown: !others.length && accumulators.has(key.slice(1)) };
		});
		// Checked for the whole group before anything is written, so that no import is registered
		// for builders that end up unused here.
		if (!parts.every(({ isKnown }) => isKnown)) return;
		return parts.map(({ field, name, operand }) =>
			this.#builder('Accumulators', name, [this.#write.string(field), this.#plain(operand)]),
		);
	}

	/** A builder with arguments for what is required, and an object with a method for each option. */
	#withOptions(
		group: string,
		name: string,
		value: RuleNode,
		required: readonly string[],
		optionsClass: string,
		optional: Readonly<Record<string, string>> = {},
	): string | undefined {
		const members = new Map(getMembers(`$${name}`, value));
		const options = [...members].filter(([key]) => !required.includes(key));
		// `Object.hasOwn` keeps inherited names such as `constructor` from counting as options.
		for (const [key] of options) if (!Object.hasOwn(optional, key)) fail(`Unrecognized option to $${name}: ${key}`);
		// The arguments follow the order of `required`, which is that of the builder's parameters,
		// whatever the order in the source.
		const args = required.map(key => this.#plain(members.get(key) ?? fail(`Missing option '${key}' in $${name}`)));
		if (!options.length) return this.#builder(group, name, args);
		const calls: string[] = [];
		for (const [key, value] of options) {
			const code = this.#option(key, value);
			// One option that can't be written gives up the builder; the caller then writes the
			// whole stage as a document.
			if (code === undefined) return;
			calls.push(`.${optional[key]}(${code})`);
		}
		// The options form a chain on a new object, in the order of the source: `unwind("$a", new
		// UnwindOptions().includeArrayIndex("i"))`.
		return this.#builder(group, name, [...args, this.#make(optionsClass, []) + calls.join('')]);
	}

	#option(key: string, value: RuleNode): string | undefined {
		if (key === 'restrictSearchWithMatch') return this.filter(value);
		// The accumulators become several arguments of one method call, hence the comma. Undefined
		// passes through when one is unknown.
		if (key === 'output') return this.#accumulators(getMembers('output', value))?.join(', ');
		if (key !== 'granularity') return this.#plain(value);
		this.#need('veltodb.BucketGranularity');
		return `BucketGranularity.fromString(${this.#plain(value)})`;
	}

	#geoWithin(field: string, value: RuleNode): string {
		const members = isObject(value) ? getKeyValueList(value) : [];
		// An operand that isn't a document counts as having no members and fails here too.
		if (members.length !== 1) fail('$geoWithin takes an object with only 1 field');
		const [[key, shape]] = members;
		const within = (name: string, ...args: string[]) =>
			this.#builder('Filters', name, [this.#write.string(field), ...args]);
		switch (key) {
			case '$geometry':
				return within('geoWithin', this.#geometry(shape));
			case '$box':
				// The corners are flattened into separate numbers: `[[0, 0], [5, 6]]` gives 0, 0,
				// 5, 6 after the field.
				return within(
					'geoWithinBox',
					...this.#elements('$box', shape, 2).flatMap(corner => this.#numbers(key, corner)),
				);
			case '$polygon':
				return within('geoWithinPolygon', this.#plain(shape));
			case '$center':
			case '$centerSphere': {
				const [center, radius, ...others] = getElements(key, shape);
				if (!radius || others.length) fail(`${key} takes array of length 2`);
				// Builds the name from the key: `$centerSphere` gives `geoWithinCenterSphere`.
				return within(
					`geoWithin${key[1].toUpperCase()}${key.slice(2)}`,
					...this.#numbers(key, center),
					this.#plain(radius),
				);
			}
		}
		return fail(`unrecognized option ${key} to $geoWithin`);
	}

	#numbers(name: string, point: RuleNode): string[] {
		return this.#elements(name, point, 2).map(number => this.#plain(number));
	}

	#elements(name: string, array: RuleNode, minimum: number): RuleNode[] {
		const elements = getElements('$geometry', array);
		if (elements.length < minimum) fail(`${name} must have at least ${minimum} elements (has ${elements.length})`);
		return elements;
	}

	/**
	 * Converts a GeoJSON object to the driver's geometry classes. It validates first, so the
	 * writers below can rely on a non-empty array, and it calls itself for the members of a
	 * collection.
	 */
	#geometry(node: RuleNode): string {
		const members = new Map(getMembers('$geometry', node));
		for (const key of members.keys()) {
			if (key === 'crs')
				throw new ShellTranspilersUnimplementedError('Coordinate reference systems not currently supported');
			if (!['type', 'coordinates', 'geometries'].includes(key)) fail(`Unrecognized option to $geometry: ${key}`);
		}
		const type = members.get('type');
		// A collection keeps its parts under `geometries`, other types under `coordinates`; from
		// here on both are treated as the shape.
		const shape = members.get('coordinates') ?? members.get('geometries');
		if (!type || !shape) return fail('Missing option to $geometry');
		if (!isArray(shape) || !getList(shape).length) fail('Invalid coordinates option for $geometry');

		const position = (point: RuleNode) => {
			const numbers = isArray(point) ? getList(point) : [];
			if (numbers.length !== 2) fail('Position must be 2 coordinates');
			return this.#make(
				'Position',
				numbers.map(number => this.#plain(number)),
			);
		};
		// Takes the limits first and returns a function of the line, so that the result can be
		// passed straight to `map`.
		const positions =
			(minimum: number, name = '$geometry inner array') =>
			(line: RuleNode) =>
				this.#list(this.#elements(name, line, minimum).map(position));
		// A ring needs four positions because it ends where it began: a triangle has three corners
		// and the first one again. The rings are separate arguments, the outer one first and then
		// the holes.
		const polygon = (rings: RuleNode) =>
			this.#make('PolygonCoordinates', this.#elements('Polygon', rings, 1).map(positions(4)));
		const name = String(evaluate(type));
		// Case is ignored in the type, while the error at the end shows the name as it was
		// written.
		switch (name.toLowerCase()) {
			case 'point': {
				return this.#make('Point', [position(shape)]);
			}
			case 'multipoint':
				return this.#make('MultiPoint', [positions(1, 'MultiPoint')(shape)]);
			case 'linestring':
				return this.#make('LineString', [positions(2, 'LineString')(shape)]);
			case 'multilinestring':
				return this.#make('MultiLineString', [this.#list(getList(shape).map(positions(2)))]);
			case 'polygon':
				return this.#make('Polygon', [polygon(shape)]);
			case 'multipolygon':
				// One nesting level deeper than a polygon: each element is itself a list of rings.
				return this.#make('MultiPolygon', [this.#list(getList(shape).map(polygon))]);
			case 'geometrycollection': {
				// Nested geometries pass the same checks as the outer one, and may be collections
				// again.
				const geometries = getList(shape).map(geometry =>
					isObject(geometry) ? this.#geometry(geometry) : fail('$GeometryCollection requires objects'),
				);
				return this.#make('GeometryCollection', [this.#list(geometries)]);
			}
		}
		return fail(`Unrecognized GeoJSON type "${name}"`);
	}
}
