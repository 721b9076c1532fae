/*
 * Turns expressions into closures that are compiled once and then run for each document with the
 * variables of the moment. Compilation dispatches on the shape of the source: paths, lists,
 * records, operators, and constants for the rest. Names of variables are checked while compiling
 * and their values are read while running, so an operator that binds a variable has to announce it
 * in the context and supply it again at evaluation. A missing value travels as undefined, which
 * records leave out and lists turn into null.
 */
import { type Document, Double } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../errors';
import { isKnownTo } from '../versions';
import { accumulate, accumulators } from './accumulators';
import type { Collation } from './collation';
import { arithmetic } from './operators/arithmetic';
import { conversion } from './operators/conversion';
import { dates } from './operators/dates';
import { lists } from './operators/lists';
import { asList, type Operator } from './operators/operator';
import { text } from './operators/text';
import { fieldOf, isDocument, isNullish, isTruthy, typeName } from './values';

/** What `$$name` reads: system variables, those of `let`, and those of the operators around the expression. */
export type Variables = Readonly<Record<string, unknown>>;

/** What a query brings beside its texts. */
export interface QueryContext {
	collation?: Collation;
	/**
	 * Compiling a path asks only whether the name exists here; the value comes from the variables
	 * handed over at evaluation.
	 */
	variables: Variables;
	/** The index to use, by its name or its key. */
	hint?: unknown;
	/** The server's, which may be too old for an operator. */
	version?: string;
}

export type Expression = (root: Document, variables: Variables) => unknown;
type Form = (argument: unknown, context: QueryContext) => Expression;

export function compileExpression(source: unknown, context: QueryContext): Expression {
	if (typeof source === 'string' && source.startsWith('$')) return compilePath(source, context);
	if (Array.isArray(source)) {
		const elements = source.map(element => compileExpression(element, context));
		// A missing element becomes null so that the others keep their places: `['$a', '$b']` on
		// `{b: 1}` gives `[null, 1]`.
		return (root, variables) => elements.map(element => element(root, variables) ?? null);
	}
	if (!isDocument(source)) return () => source;
	const names = Object.keys(source);
	// One name with a dollar sign makes the whole object an operator, which then may have no other
	// field. An empty object has none and compiles to an empty record.
	const operator = names.find(name => name.startsWith('$'));
	if (operator === undefined) return compileRecord(source, context);
	if (names.length > 1)
		throw new CommandError(
			15983,
			`An object representing an expression must have exactly one field: ${names.join(', ')}`,
		);
	return compileOperator(operator, source[operator], context);
}

function compileRecord(source: Document, context: QueryContext): Expression {
	const fields = Object.entries(source).map(([name, value]) => {
		if (name.includes('.')) throw new CommandError(16412, `FieldPath field names may not contain '.': ${name}`);
		return [name, compileExpression(value, context)] as const;
	});
	return (root, variables) => {
		const result: Document = {};
		for (const [name, expression] of fields) {
			const value = expression(root, variables);
			// Leaving out undefined is what makes `$$REMOVE`, or a path that finds nothing, drop
			// the field instead of storing null.
			if (value !== undefined) setField(result, name, value);
		}
		return result;
	};
}

/** `$a.b` reads the document, `$$name.a.b` a variable. */
function compilePath(source: string, context: QueryContext): Expression {
	if (!source.startsWith('$$')) {
		const path = source.slice(1).split('.');
		if (path.includes('')) throw new CommandError(15998, `FieldPath field names may not be empty strings: ${source}`);
		return root => follow(root, path);
	}
	const [name = '', ...path] = source.slice(2).split('.');
	if (name === 'ROOT' || name === 'CURRENT') {
		// Whether `$$ROOT` was bound from outside is settled while compiling. If it was, the
		// evaluation must supply `variables.ROOT`; `$$CURRENT` reads the given document either
		// way.
		const isBound = name === 'ROOT' && Object.hasOwn(context.variables, 'ROOT');
		return (root, variables) => follow(isBound ? variables.ROOT : root, path);
	}
	if (name === 'REMOVE') return () => undefined;
	// Fails while compiling, even if the expression would never be evaluated.
	if (!Object.hasOwn(context.variables, name)) throw new CommandError(17276, `Use of undefined variable: ${name}`);
	return (_, variables) => follow(variables[name], path);
}

/** Arrays on the way give the list of what their documents hold; numeric steps have no meaning here. */
function follow(value: unknown, path: string[], step = 0): unknown {
	if (step === path.length) return value;
	if (isDocument(value)) return follow(fieldOf(value, path[step] as string), path, step + 1);
	if (!Array.isArray(value)) return undefined;
	// The step stays the same for the elements, because a list uses up no name of the path. `$a.b`
	// on `{a: [{b: 1}, 5, {b: 3}]}` gives `[1, 3]`: the 5 has no fields and drops out, so
	// positions are not kept. A list within a list gives a list of its own.
	return value
		.map(element => (isDocument(element) || Array.isArray(element) ? follow(element, path, step) : undefined))
		.filter(found => found !== undefined);
}

const operators: Record<string, Operator> = { ...arithmetic, ...conversion, ...dates, ...lists, ...text };

function compileOperator(name: string, argument: unknown, context: QueryContext): Expression {
	// An operator newer than the server gets the same error as one that does not exist, and this
	// comes before any table is consulted.
	if (!isKnownTo(context.version, name))
		throw new CommandError('InvalidPipelineOperator', `Unrecognized expression '${name}'`);
	// These take their argument uncompiled, so they must be found before the generic path below
	// compiles it.
	if (Object.hasOwn(forms, name)) return (forms[name] as Form)(argument, context);
	if (Object.hasOwn(operators, name)) {
		const operator = operators[name] as Operator;
		if (operator.kind === 'named') return compileNamed(name, operator, argument, context);
		// A lone argument counts as a list of one. A list is always read as the list of arguments:
		// `[1, 2]` passes two numbers, while one argument that is itself a list has to be written
		// `[[1, 2]]`.
		const values = (Array.isArray(argument) ? argument : [argument]).map(value => compileExpression(value, context));
		if (values.length < operator.least || values.length > operator.most) refuseCount(name, operator, values.length);
		return (root, variables) =>
			operator.apply(
				values.map(value => value(root, variables)),
				context.collation,
			);
	}
	// Reached only by names that neither table above holds, so an operator listed there wins over
	// an accumulator of the same name.
	if (Object.hasOwn(accumulators, name)) return compileListAccumulator(name, argument, context);
	throw new CommandError('InvalidPipelineOperator', `Unrecognized expression '${name}'`);
}

function refuseCount(name: string, { least, most }: Operator & { kind: 'positional' }, found: number): never {
	const expected = least === most ? `exactly ${least}` : `at least ${least} arguments, and at most ${most}`;
	throw new CommandError(16020, `Expression ${name} takes ${expected} arguments. ${found} were passed in.`);
}

function compileNamed(
	name: string,
	{ required, optional, apply }: Operator & { kind: 'named' },
	argument: unknown,
	context: QueryContext,
): Expression {
	// `{$getField: 'a'}` is short for the field of the current document.
	const source =
		name === '$getField' && !(isDocument(argument) && 'field' in argument)
			? { field: argument, input: '$$CURRENT' }
			: argument;
	if (!isDocument(source))
		throw new CommandError('FailedToParse', `${name} requires an object as an argument, found: ${typeName(source)}`);
	const unknown = Object.keys(source).find(key => !required.includes(key) && !optional.includes(key));
	if (unknown) throw new CommandError('FailedToParse', `${name} found an unknown argument: ${unknown}`);
	// Presence of the key is what counts; an argument given as null passes here and is left to the
	// operator.
	const missing = required.find(key => !(key in source));
	if (missing) throw new CommandError('FailedToParse', `${name} requires '${missing}' to be specified`);
	// The sort order is handed over as the very object that was given. Compiling it would build a
	// new record, and the order of names that `decode` remembers belongs to the original object
	// only.
	const isLiteral = (key: string) => name === '$sortArray' && key === 'sortBy';
	const values = Object.entries(source).map(
		([key, value]) => [key, isLiteral(key) ? () => value : compileExpression(value, context)] as const,
	);
	// All arguments are evaluated before the operator runs, unlike those of the forms below, which
	// may skip some.
	return (root, variables) => apply(Object.fromEntries(values.map(([key, value]) => [key, value(root, variables)])));
}

/** `$sum`, `$max` and their like also work on the elements of a list, or on several values. */
function compileListAccumulator(name: string, argument: unknown, context: QueryContext): Expression {
	// Only a record with `input` carries settings beside its values. Otherwise the whole argument
	// is the input: `{$sum: ['$a', '$b']}` adds up the two values, and `{$sum: '$a'}` the elements
	// of a list or a single value.
	const needsRecord = isDocument(argument) && 'input' in argument;
	const { input, ...settings } = needsRecord ? argument : { input: argument };
	const values = compileExpression(input, context);
	return (root, variables) => {
		const list = values(root, variables);
		// For the other accumulators a null or missing input goes on as a list with that one
		// element.
		if (isNullish(list) && (needsRecord || name === '$first' || name === '$last')) return null;
		return accumulate(name, Array.isArray(list) ? list : [list], settings, context.collation);
	};
}

/** A record argument with the given fields, each compiled. */
function compileFields<Name extends string>(
	operator: string,
	argument: unknown,
	names: Name[],
	context: QueryContext,
): Record<Name, Expression> {
	// An argument that is no document at all is reported as lacking the first of the names.
	const missing = names.find(name => !isDocument(argument) || !(name in argument));
	if (missing) throw new CommandError('FailedToParse', `Missing '${missing}' parameter to ${operator}`);
	const fields = names.map(name => [name, compileExpression((argument as Document)[name], context)]);
	return Object.fromEntries(fields) as Record<Name, Expression>;
}

/**
 * Announces names for compilation only, with undefined as a placeholder. The context is copied, so
 * expressions outside the body cannot see them.
 */
const withVariables = (context: QueryContext, ...names: string[]): QueryContext => ({
	...context,
	variables: { ...context.variables, ...Object.fromEntries(names.map(name => [name, undefined])) },
});

function checkVariable(name: unknown): string {
	// The first character must be a lower-case letter or lie outside ASCII, which keeps user
	// variables from hiding `ROOT`, `CURRENT` or `REMOVE`.
	if (typeof name === 'string' && /^[a-z\u0080-\uffff][\w\u0080-\uffff]*$/.test(name)) return name;
	throw new CommandError('FailedToParse', `'${name}' starts with an invalid character for a user variable name`);
}

/** Operators that decide themselves which of their arguments are evaluated, and with which variables. */
const forms: Record<string, Form> = {
	// The argument is never compiled, so the text `'$a'` stays text instead of becoming a path.
	$literal: argument => () => argument,
	$const: argument => () => argument,
	$expr: compileExpression,
	// Each evaluation draws a new number, so two documents do not share one.
	$rand: () => () => new Double(Math.random()),

	$and(argument, context) {
		const values = [argument].flat().map(value => compileExpression(value, context));
		// Stops at the first operand that is not truthy, so later ones are not evaluated. With no
		// operands the result is true, and that of `$or` is false.
		return (root, variables) => values.every(value => isTruthy(value(root, variables)));
	},
	$or(argument, context) {
		const values = [argument].flat().map(value => compileExpression(value, context));
		return (root, variables) => values.some(value => isTruthy(value(root, variables)));
	},
	$cond(argument, context) {
		// The record form yields its parts in the order of the names asked for, so both spellings
		// can be taken apart by position.
		const parts = Array.isArray(argument)
			? argument.map(value => compileExpression(value, context))
			: Object.values(compileFields('$cond', argument, ['if', 'then', 'else'], context));
		const [test, chosen, otherwise] = parts;
		if (!test || !chosen || !otherwise || parts.length > 3)
			throw new CommandError(16020, `Expression $cond takes exactly 3 arguments. ${parts.length} were passed in.`);
		// Only the chosen side is evaluated; an error that the other one would raise never occurs.
		return (root, variables) => (isTruthy(test(root, variables)) ? chosen : otherwise)(root, variables);
	},
	$ifNull(argument, context) {
		const values = [argument].flat().map(value => compileExpression(value, context));
		if (values.length < 2)
			throw new CommandError(1257300, `$ifNull needs at least two arguments, had: ${values.length}`);
		return (root, variables) => {
			let value: unknown;
			// The last value is returned even if it is null or missing, since no further
			// expression can replace it.
			for (const expression of values) {
				value = expression(root, variables);
				if (!isNullish(value)) break;
			}
			return value;
		};
	},
	$switch(argument, context) {
		const { branches, default: fallback } = isDocument(argument) ? argument : {};
		if (!Array.isArray(branches) || !branches.length)
			throw new CommandError(40068, '$switch requires at least one branch');
		const cases = branches.map(branch => compileFields('$switch', branch, ['case', 'then'], context));
		const otherwise = fallback === undefined ? undefined : compileExpression(fallback, context);
		return (root, variables) => {
			// Branches are tried in their order and the first truthy case wins; later cases are
			// not evaluated. Having no default is an error only for a document that matches no
			// branch.
			const chosen = cases.find(({ case: test }) => isTruthy(test(root, variables)))?.then ?? otherwise;
			if (chosen) return chosen(root, variables);
			throw new CommandError(
				40066,
				'$switch could not find a matching branch for an input, and no default was specified.',
			);
		};
	},
	$let(argument, context) {
		const { vars, in: body } = isDocument(argument) ? argument : {};
		if (!isDocument(vars)) throw new CommandError(16876, "Missing 'vars' parameter to $let");
		// Values are compiled and evaluated with the outer variables, so one cannot refer to
		// another of the same `$let`; only the body sees them all.
		const values = Object.entries(vars).map(
			([name, value]) => [checkVariable(name), compileExpression(value, context)] as const,
		);
		const expression = compileExpression(body, withVariables(context, ...Object.keys(vars)));
		return (root, variables) =>
			expression(root, {
				...variables,
				...Object.fromEntries(values.map(([name, value]) => [name, value(root, variables)])),
			});
	},
	$map(argument, context) {
		const name = checkVariable((argument as Document).as ?? 'this');
		// The input is compiled without the element's variable, the body with it; a single call
		// for both would let the input name an element that does not exist yet.
		const { input } = compileFields('$map', argument, ['input'], context);
		const { in: body } = compileFields('$map', argument, ['in'], withVariables(context, name));
		return (root, variables) => {
			const list = input(root, variables);
			if (isNullish(list)) return null;
			// A missing result becomes null, so the new list is as long as the input.
			return asList(list, '$map').map(item => body(root, { ...variables, [name]: item }) ?? null);
		};
	},
	$filter(argument, context) {
		const name = checkVariable((argument as Document).as ?? 'this');
		const { input } = compileFields('$filter', argument, ['input'], context);
		const { cond } = compileFields('$filter', argument, ['cond'], withVariables(context, name));
		// An absent limit compiles to a constant undefined, which below means that there is no
		// limit.
		const limit = compileExpression((argument as Document).limit, context);
		return (root, variables) => {
			const list = input(root, variables);
			if (isNullish(list)) return null;
			const most = limit(root, variables);
			// Every element is tested before the limit cuts the list, so a failing condition
			// raises its error even beyond the limit.
			const found = asList(list, '$filter').filter(item => isTruthy(cond(root, { ...variables, [name]: item })));
			return isNullish(most) ? found : found.slice(0, Number(most));
		};
	},
	$reduce(argument, context) {
		const { input, initialValue } = compileFields('$reduce', argument, ['input', 'initialValue'], context);
		const { in: body } = compileFields('$reduce', argument, ['in'], withVariables(context, 'value', 'this'));
		return (root, variables) => {
			const list = input(root, variables);
			if (isNullish(list)) return null;
			// Both names are bound anew for each element. Summing `[1, 2, 3]` from 0 passes 0, 1
			// and 3 as `$$value` and ends with 6; an empty list gives the initial value.
			return asList(list, '$reduce').reduce(
				(value, item) => body(root, { ...variables, value, this: item }),
				initialValue(root, variables),
			);
		};
	},
	$unsetField(argument, context) {
		// The field is set to `$$REMOVE`, which evaluates to undefined. Going through the
		// operator's own entry applies its checks of version and arguments as well.
		return compileOperator('$setField', { ...(argument as Document), value: '$$REMOVE' }, context);
	},
	// Throws while compiling, so the query fails even if there are no documents.
	$meta: argument => {
		throw new CommandError(40218, `query requires ${argument} metadata, but it is not available`);
	},
};
