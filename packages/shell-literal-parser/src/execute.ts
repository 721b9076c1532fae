import { Decimal128, Long, readTypedInteger } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import type { AnyNode, CallExpression, Literal, NewExpression, ObjectExpression, Program } from 'acorn';
import isEqual from 'lodash/isEqual';
import { type Callable, EXACT_NUMBER_FUNCTIONS, GLOBALS, getClass, getScopeFunction } from './names';

// biome-ignore lint/suspicious/noExplicitAny: operators take whatever stands beside them
type Operand = any;

export const unaryOperators: Record<string, (operand: Operand) => unknown> = {
	'-': operand => (operand instanceof Long ? operand.negate() : -operand),
	'+': operand => +operand,
	'!': operand => !operand,
	'~': operand => ~operand,
};

export const binaryOperators: Record<string, (left: Operand, right: Operand) => unknown> = {
	// biome-ignore lint/suspicious/noDoubleEquals: the operator as the text has it
	'==': (left, right) => left == right,
	// biome-ignore lint/suspicious/noDoubleEquals: the operator as the text has it
	'!=': (left, right) => left != right,
	'===': (left, right) => left === right,
	'!==': (left, right) => left !== right,
	'<': (left, right) => left < right,
	'<=': (left, right) => left <= right,
	'>': (left, right) => left > right,
	'>=': (left, right) => left >= right,
	'<<': (left, right) => left << right,
	'>>': (left, right) => left >> right,
	'>>>': (left, right) => left >>> right,
	'+': (left, right) => left + right,
	'-': (left, right) => left - right,
	'*': (left, right) => left * right,
	'/': (left, right) => left / right,
	'%': (left, right) => left % right,
	'|': (left, right) => left | right,
	'^': (left, right) => left ^ right,
	'&': (left, right) => left & right,
	in: (left, right) => left in right,
	instanceof: (left, right) => left instanceof right,
};

/** Operators reckon with plain numbers and Longs: one that is written with too many digits is rounded for them. */
export const toOperand = (value: unknown, text: string): unknown =>
	value instanceof Decimal128 && /^[-(\s]*\d/.test(text) ? Number(value) : value;

/** The names of fields that hold a sort order, in which the first field counts most. */
export const SORT_ORDERS = ['$sort', 'sortBy'];

/**
 * The value of a program that `checkTree` accepted; `source` is the text that it was read from. `isSort` tells that it
 * is a sort order.
 */
export function executeAST({ body }: Program, source: string, isSort = false): unknown {
	const [statement] = body;
	if (body.length !== 1 || statement.type !== 'ExpressionStatement') throw new Error('Invalid AST Found');
	return isSort ? evaluateSort(statement.expression) : evaluate(statement.expression);

	function evaluate(node: AnyNode | null): unknown {
		switch (node?.type) {
			case 'Literal':
				// The language reads 1e400 as infinity, which has a name of its own.
				if (node.value === Number.POSITIVE_INFINITY)
					throw Object.assign(new SyntaxError(`${node.raw} is too large a number`), { pos: node.start });
				return isInteger(node) ? readTypedInteger(node.raw) : node.value;
			case 'Identifier':
				if (!Object.hasOwn(GLOBALS, node.name)) throw new Error(`${node.name} is not a valid Identifier`);
				return GLOBALS[node.name];
			case 'ArrayExpression':
				return node.elements.map(evaluate);
			case 'UnaryExpression': {
				if (!node.prefix) throw new Error('Malformed UnaryExpression');
				const { operator, argument } = node;
				if (operator === '-' && isInteger(argument)) return readTypedInteger(`-${argument.raw}`);
				const operand = evaluateOperand(argument);
				if (!Object.hasOwn(unaryOperators, operator))
					throw new Error(`Invalid UnaryExpression Provided: '${operator}'`);
				return unaryOperators[operator](operand);
			}
			case 'BinaryExpression': {
				const left = evaluateOperand(node.left);
				const right = evaluateOperand(node.right);
				if (!Object.hasOwn(binaryOperators, node.operator))
					throw new Error(`Invalid BinaryExpression Provided: '${node.operator}'`);
				return binaryOperators[node.operator](left, right);
			}
			case 'CallExpression':
			case 'NewExpression':
				return call(node);
			case 'ObjectExpression':
				return makeDocument(readFields(node));
			case 'FunctionExpression':
			case 'ArrowFunctionExpression':
				return source.slice(node.start, node.end);
			default:
				throw new Error();
		}
	}

	function evaluateOperand(node: AnyNode) {
		return toOperand(evaluate(node), source.slice(node.start, node.end));
	}

	function call({ type, callee, arguments: args }: CallExpression | NewExpression): unknown {
		if (callee.type === 'Identifier') {
			const values = args.map(EXACT_NUMBER_FUNCTIONS.includes(callee.name) ? evaluateExactly : evaluate);
			return getScopeFunction(callee.name, type === 'NewExpression')(...values);
		}
		if (callee.type !== 'MemberExpression') throw new Error('Should not evaluate invalid expressions');
		const { object, property, computed } = callee;
		const receiver = object.type === 'Identifier' ? getClass(object.name) : evaluate(object);
		if (computed || property.type !== 'Identifier')
			throw new Error('Expected CallExpression property to be an identifier');
		return (receiver as Record<string, Callable>)[property.name](...args.map(evaluate));
	}

	/** Gives a number that has too many digits for one as its text. */
	function evaluateExactly(node: AnyNode): unknown {
		const text = source.slice(node.start, node.end);
		const isNumber = /^-?(0|[1-9]\d*)(\.\d+)?$/.test(text);
		return isNumber && text.replace(/\D/g, '').length > 15 ? text : evaluate(node);
	}

	function readFields({ properties }: ObjectExpression): Map<string, unknown> {
		const fields = new Map<string, unknown>();
		for (const property of properties) {
			if (property.type !== 'Property') throw new Error();
			const { key, value } = property;
			const name = key.type === 'Identifier' ? key.name : String(evaluate(key));
			// The last one alone would count: a filter would find more, and an update change less than what is written.
			if (fields.has(name))
				throw Object.assign(new SyntaxError(`There is another field "${name}" before this one`), { pos: key.start });
			fields.set(name, SORT_ORDERS.includes(name) ? evaluateSort(value) : evaluate(value));
		}
		return fields;
	}

	/** A record puts names that look like numbers first. Where that changes the order a sort is a Map. */
	function evaluateSort(node: AnyNode): unknown {
		if (node.type !== 'ObjectExpression') return evaluate(node);
		const fields = readFields(node);
		const document = makeDocument(fields);
		return isEqual([...fields.keys()], Object.keys(document)) ? document : fields;
	}
}

function makeDocument(fields: Map<string, unknown>): Record<string, unknown> {
	const document: Record<string, unknown> = {};
	for (const [name, value] of fields) setField(document, name, value);
	return document;
}

const isInteger = (node: AnyNode): node is Literal & { raw: string } =>
	node.type === 'Literal' && /^[1-9]\d*$/.test(node.raw ?? '');
