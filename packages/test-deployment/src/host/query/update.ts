/*
 * Compiles an update specification into a function from a document to its changed version. A list
 * is handed to the transforms, an object without `$` names replaces the document, and another
 * object becomes steps, one for each pair of operator and path. The paths are checked against each
 * other at compile time. On a call the steps run in order on one shared copy: `visit` walks the
 * path down to the container of the last name, and a `Change` bound to the operator's argument
 * alters that container.
 */
import { type Document, Int32, Long, Timestamp } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../errors';
import { compare, isEqual } from './compare';
import { compileTransforms } from './document-stages';
import type { QueryContext } from './expressions';
import { compileFilter, isOperators, type Predicate } from './filter';
import { add, multiply, toNumber, toWhole } from './numbers';
import { isIndex } from './paths';
import { withField } from './projection';
import { sortList } from './sort';
import { fieldOf, isDocument, isNumeric, type Numeric, typeName } from './values';

/** Gives the changed document; the given one stays as it is. */
export type Update = (document: Document, isInsert?: boolean) => Document;

interface UpdateContext extends QueryContext {
	arrayFilters?: Document[];
	/** The filter that found the document, to which `$` in a path refers. */
	matches: Predicate;
	/**
	 * One moment for the whole update, so that several fields set by `$currentDate` agree.
	 */
	now: Date;
}

/**
 * The name is a string for lists too, where it holds an index such as '2'.
 */
type Container = Document | unknown[];
/** Changes the field `name` of `container`. */
type Change = (container: Container, name: string) => void;

export function compileUpdate(update: unknown, context: UpdateContext): Update {
	if (Array.isArray(update)) {
		const transform = compileTransforms(update, context);
		return document => transform(document, context.variables);
	}
	if (!isDocument(update))
		throw new CommandError('FailedToParse', 'Update argument must be either an object or an array');
	// One `$` name is enough to take the operator way, where `compileOperator` then refuses a
	// plain name beside it. An empty object has none, so it replaces the document and leaves just
	// its `_id`.
	if (!Object.keys(update).some(name => name.startsWith('$')))
		return document => ('_id' in document ? { _id: document._id, ...update } : update);

	const steps = Object.entries(update).flatMap(([operator, fields]) => compileOperator(operator, fields, context));
	// The paths of all operators are checked together, because two operators on one path would
	// make the result depend on their order.
	checkConflicts(steps.flatMap(({ paths }) => paths));
	return (document, isInsert = false) => {
		const result = copy(document) as Document;
		// Steps see the changes of earlier steps in `result`, but `$` is looked up in the
		// untouched `document`, which is the state that the filter matched.
		for (const { onlyInsert, apply } of steps) if (isInsert || !onlyInsert) apply(result, document);
		return result;
	};
}

interface Step {
	/** The fields that it changes. */
	paths: string[];
	onlyInsert?: boolean;
	/** Changes `result`, which began as a copy of `document`. */
	apply(result: Document, document: Document): void;
}

/** Containers are copied, values never change. */
function copy(value: unknown): unknown {
	if (Array.isArray(value)) return value.map(copy);
	// Dates, BSON numbers and other class instances are shared between the original and the copy,
	// so a change has to put a new value in place and not alter the old one.
	if (!isDocument(value)) return value;
	const result: Document = {};
	for (const [name, field] of Object.entries(value)) setField(result, name, copy(field));
	return result;
}

function checkConflicts(paths: string[]) {
	// Sorting puts a path before those that lie inside it, so looking at the later ones is enough.
	// They needn't be neighbours: 'a', 'a-b', 'a.b' is the sorted order, and 'a' conflicts with
	// the last. The added dot keeps 'a.b' and 'a.bc' apart.
	const sorted = paths.toSorted();
	for (const [index, path] of sorted.entries()) {
		const next = sorted.slice(index + 1).find(other => other === path || other.startsWith(`${path}.`));
		if (next !== undefined)
			throw new CommandError(
				'ConflictingUpdateOperators',
				`Updating the path '${next}' would create a conflict at '${path}'`,
			);
	}
}

function compileArrayFilters({ arrayFilters = [], ...context }: UpdateContext): Map<string, Predicate> {
	return new Map(
		arrayFilters.map(filter => {
			// The filter keeps its identifier as the first name of its paths: `{ 'e.qty': 1 }` is
			// filed under 'e', and `visit` tests it against `{ e: element }`. When two filters
			// have the same identifier, the later one stays.
			const identifier = nameIn(filter);
			return [identifier, compileFilter(filter, context)] as const;
		}),
	);
}

function nameIn(filter: Document): string {
	const [name = '', value] = Object.entries(filter)[0] ?? [];
	// For a filter such as `{ $or: [{ 'e.qty': 1 }, …] }` the identifier is taken from the first
	// condition in the list.
	return name.startsWith('$') && Array.isArray(value) ? nameIn(value[0]) : (name.split('.')[0] as string);
}

/** Replaces the first `$` by the place of the element that made the document match. */
function withPosition(path: string, document: Document, matches: Predicate): string[] {
	const names = path.split('.');
	const place = names.indexOf('$');
	if (place < 0) return names;
	const listPath = names.slice(0, place);
	const list = listPath.reduce<unknown>((value, name) => getField(value as Container, name), document);
	// Each element is tried alone: for 'items.$.qty' the document is matched with `items` holding
	// just that element, and the first that still matches gives the index. If it is the third one,
	// the path becomes 'items.2.qty'. Where there is no list, -1 leads to the same error as no
	// match.
	const index = Array.isArray(list)
		? list.findIndex(element => matches(withField(document, listPath.join('.'), [element])))
		: -1;
	if (index < 0)
		throw new CommandError('BadValue', 'The positional operator did not find the match needed from the query.');
	return names.with(place, String(index));
}

function getField(container: Container, name: string): unknown {
	if (Array.isArray(container)) return isIndex(name) ? container[Number(name)] : undefined;
	// A value that is no container gives undefined, so callers can look further along a path
	// without checking first.
	return isDocument(container) ? fieldOf(container, name) : undefined;
}

function putField(container: Container, name: string, value: unknown) {
	if (!Array.isArray(container)) return setField(container, name, value);
	const index = Number(name);
	if (index > container.length + 1_500_000)
		throw new CommandError('CannotCreateIndex', `can't backfill more than 1500000 elements`);
	// Gaps are filled with null: writing index 5 of a list of 2 pushes three nulls first. The
	// limit above has to come before this loop, or a huge index would fill memory. For lists
	// `name` must be an index, which `visit` sees to.
	while (container.length < index) container.push(null);
	container[index] = value;
}

function removeField(container: Container, name: string) {
	// An element becomes null instead of being cut out, so that those after it keep their indexes.
	if (!Array.isArray(container)) delete container[name];
	else if (Number(name) < container.length) container[Number(name)] = null;
}

/**
 * Recurses along the path and calls `change` on the container that holds the last name. When
 * `creates` is false, a path that is missing or blocked by a plain value ends quietly; when it is
 * true, missing documents are made and a blocked path is an error.
 */
function visit(
	container: Container,
	[name = '', ...rest]: string[],
	creates: boolean,
	change: Change,
	elementFilters: Map<string, Predicate>,
) {
	const identifier = /^\$\[(.*)\]$/.exec(name)?.[1];
	if (identifier !== undefined) {
		// `$[]` has an empty identifier and takes all elements; `$[e]` takes those that pass the
		// filter filed under 'e'.
		const filter = identifier ? elementFilters.get(identifier) : () => true;
		if (!filter) throw new CommandError('BadValue', `No array filter found for identifier '${identifier}'`);
		if (!Array.isArray(container))
			throw new CommandError('BadValue', `Cannot apply array updates to non-array element`);
		// The placeholder is replaced by a real index and the same list visited again, so
		// '$[e].qty' goes on as '2.qty' for the element at 2.
		for (const index of container.keys())
			if (filter({ [identifier]: container[index] }))
				visit(container, [String(index), ...rest], creates, change, elementFilters);
		return;
	}
	if (Array.isArray(container) && !isIndex(name)) {
		if (!creates) return;
		throw new CommandError('PathNotViable', `Cannot create field '${name}' in element of type array`);
	}
	if (!rest.length) return change(container, name);
	let next = getField(container, name);
	if (next === undefined) {
		if (!creates) return;
		// What is made is a document even if the next name looks like an index: setting 'a.0'
		// where `a` is missing gives `{ a: { '0': … } }`.
		next = {};
		putField(container, name, next);
	}
	if (isDocument(next) || Array.isArray(next)) return visit(next, rest, creates, change, elementFilters);
	// Reached with a plain value or null in the way, which can't hold the next name.
	if (creates)
		throw new CommandError('PathNotViable', `Cannot create field '${rest[0]}' in element {${name}: ${next}}`);
}

const fail = (message: string, code: 'BadValue' | 'TypeMismatch' = 'BadValue'): never => {
	throw new CommandError(code, message);
};

/**
 * Works in two stages: the argument is bound when the update is compiled, and the resulting change
 * runs for each place that the path leads to.
 */
type Operator = (argument: unknown, context: UpdateContext) => Change;

/** Replaces a value by what `calculate` makes of it; nothing changes when that is the same value. */
const replacing =
	(calculate: (current: unknown, argument: unknown, context: UpdateContext) => unknown): Operator =>
	(argument, context) =>
	(container, name) => {
		const current = getField(container, name);
		const next = calculate(current, argument, context);
		// A calculation that gives undefined for a missing field therefore doesn't create it, as
		// with `$pop` and `$pull`.
		if (next !== current) putField(container, name, next);
	};

/** For operators on arrays. What is missing counts as an empty one when `creates` is set. */
const onList = (
	operator: string,
	creates: boolean,
	calculate: (list: unknown[], argument: unknown, context: UpdateContext) => unknown[],
) =>
	replacing((current, argument, context) => {
		if (current === undefined && !creates) return undefined;
		// Just a missing field may stand for an empty list; null is refused like other values that
		// are no list.
		if (current !== undefined && !Array.isArray(current))
			fail(`The field must be an array for ${operator} but is of type ${typeName(current)}`);
		return calculate((current as unknown[]) ?? [], argument, context);
	});

const calculating = (operator: string, calculate: (a: Numeric, b: Numeric) => Numeric) =>
	replacing((current, argument) => {
		if (!isNumeric(argument)) return fail(`Cannot ${operator} with non-numeric argument`, 'TypeMismatch');
		// `$inc` by 5 makes a missing field 5, while `$mul` by 5 multiplies it with zero.
		if (current === undefined) return operator === '$inc' ? argument : calculate(argument, new Int32(0));
		if (isNumeric(current)) return calculate(current, argument);
		return fail(`Cannot apply ${operator} to a value of non-numeric type ${typeName(current)}`, 'TypeMismatch');
	});

/**
 * A list without `$each` is a single element: pushing `[1, 2]` adds one list, not two numbers.
 */
const eachOf = (argument: unknown) =>
	isDocument(argument) && Array.isArray(argument.$each) ? argument.$each : [argument];

function push(list: unknown[], argument: unknown): unknown[] {
	const { $position, $slice, $sort } = isDocument(argument) && '$each' in argument ? argument : {};
	const items = [...list];
	// Inserting, sorting and slicing must follow in this order. From [5, 1] with `$each` [3],
	// `$sort` 1 and `$slice` -2 come [5, 1, 3], then [1, 3, 5], then [3, 5]. A negative
	// `$position` counts from the end, as `splice` does.
	items.splice($position === undefined ? items.length : toNumber($position), 0, ...eachOf(argument));
	const result = $sort === undefined ? items : sortList(items, $sort);
	if ($slice === undefined) return result;
	const size = toNumber($slice);
	return size < 0 ? result.slice(size) : result.slice(0, size);
}

/** A condition for the elements: operators or a whole value, or for documents a filter of their fields. */
function elementPredicate(condition: unknown, context: QueryContext): (element: unknown) => boolean {
	// `{ qty: 3 }` is a filter on the fields of an element, so elements that are no documents
	// don't match. `{ $gt: 3 }` or a bare 3 is tested on the element itself, wrapped as the field
	// `element`.
	if (isDocument(condition) && !isOperators(condition)) {
		const matches = compileFilter(condition, context);
		return element => isDocument(element) && matches(element);
	}
	const matches = compileFilter({ element: condition }, context);
	return element => matches({ element });
}

function currentDate(argument: unknown, now: Date): unknown {
	const isTimestamp = isDocument(argument) && argument.$type === 'timestamp';
	return isTimestamp ? new Timestamp({ t: Math.floor(now.getTime() / 1000), i: 1 }) : now;
}

function changeBits(current: unknown, argument: unknown): unknown {
	const [[operation, operand] = []] = Object.entries(argument as Document);
	const operations: Record<string, (a: bigint, b: bigint) => bigint> = {
		and: (a, b) => a & b,
		or: (a, b) => a | b,
		xor: (a, b) => a ^ b,
	};
	const combine = operations[operation ?? ''];
	if (!combine || !isNumeric(operand)) return fail("The $bit modifier only supports 'and', 'or', and 'xor'");
	const number = current === undefined ? new Int32(0) : current;
	if (!(number instanceof Int32 || number instanceof Long))
		return fail('Cannot apply $bit to a value of non-integral type');
	const result = combine(toWhole(number) as bigint, toWhole(operand) as bigint);
	// The result stays an Int32 when both sides are, and is a Long otherwise. For example, 12 xor
	// 10 gives 6. A missing field was taken as zero above.
	return number instanceof Int32 && operand instanceof Int32
		? new Int32(Number(BigInt.asIntN(32, result)))
		: new Long(result);
}

/**
 * The sign turns the comparison round: with -1, an argument of 4 against 7 compares as negative,
 * becomes positive and replaces it. On a tie the current value stays.
 */
const extreme = (sign: 1 | -1) =>
	replacing((current, argument, { collation }) =>
		current === undefined || compare(argument, current, collation) * sign > 0 ? argument : current,
	);

const set = replacing((_, argument) => argument);
const unset: Operator = () => removeField;

/** `creates` tells whether the documents that are missing on the way to the field are made. */
const operators: Record<string, { creates: boolean; onlyInsert?: boolean; compile: Operator }> = {
	$set: { creates: true, compile: set },
	$setOnInsert: { creates: true, onlyInsert: true, compile: set },
	$unset: { creates: false, compile: unset },
	$inc: { creates: true, compile: calculating('$inc', add) },
	$mul: { creates: true, compile: calculating('$mul', multiply) },
	$min: { creates: true, compile: extreme(-1) },
	$max: { creates: true, compile: extreme(1) },
	$bit: { creates: true, compile: replacing(changeBits) },
	$currentDate: { creates: true, compile: replacing((_, argument, { now }) => currentDate(argument, now)) },
	$push: { creates: true, compile: onList('$push', true, push) },
	$addToSet: {
		creates: true,
		compile: onList('$addToSet', true, (list, argument, { collation }) => {
			// New values are compared with `result`, so repeats within `$each` go in once: [1]
			// with [2, 2] becomes [1, 2]. Duplicates that the list had before remain.
			const result = [...list];
			for (const value of eachOf(argument))
				if (!result.some(item => isEqual(item, value, collation))) result.push(value);
			return result;
		}),
	},
	$pop: {
		creates: false,
		compile: onList('$pop', false, (list, argument) =>
			toNumber(argument as Numeric) < 0 ? list.slice(1) : list.slice(0, -1),
		),
	},
	$pull: {
		creates: false,
		compile: onList('$pull', false, (list, argument, context) => {
			const matches = elementPredicate(argument, context);
			return list.filter(element => !matches(element));
		}),
	},
	$pullAll: {
		creates: false,
		compile: onList('$pullAll', false, (list, argument) =>
			list.filter(element => !(argument as unknown[]).some(value => isEqual(element, value))),
		),
	},
};

function compileOperator(operator: string, fields: unknown, context: UpdateContext): Step[] {
	if (operator !== '$rename' && !Object.hasOwn(operators, operator))
		throw new CommandError(
			'FailedToParse',
			`Unknown modifier: ${operator}. Expected a valid update modifier or pipeline-style update specified as an array`,
		);
	if (!isDocument(fields))
		throw new CommandError(
			'FailedToParse',
			`Modifiers operate on fields but we found type ${typeName(fields)} instead.`,
		);
	const elementFilters = compileArrayFilters(context);
	return Object.entries(fields).map(([path, argument]) => {
		if (path.split('.').includes(''))
			throw new CommandError(56, `The update path '${path}' contains an empty field name, which is not allowed.`);
		if (operator === '$rename') return rename(path, argument);
		const { creates, onlyInsert, compile } = operators[operator] as (typeof operators)[string];
		// This just binds the argument. A wrong one, such as text for `$inc`, raises its error
		// when a document is updated.
		const change = compile(argument, context);
		return {
			paths: [path],
			onlyInsert,
			apply: (result, document) =>
				visit(result, withPosition(path, document, context.matches), creates, change, elementFilters),
		};
	});
}

function rename(from: string, to: unknown): Step {
	if (typeof to !== 'string') return fail(`The 'to' field for $rename must be a string: ${from}`);
	return {
		paths: [from, to],
		apply(result) {
			let value: unknown;
			const take: Change = (container, name) => {
				value = getField(container, name);
				removeField(container, name);
			};
			// The value is taken out before it is put in place. With `creates` false, a missing
			// source leaves `value` undefined and the target isn't touched.
			visit(result, from.split('.'), false, take, new Map());
			if (value !== undefined)
				visit(result, to.split('.'), true, (container, name) => putField(container, name, value), new Map());
		},
	};
}
