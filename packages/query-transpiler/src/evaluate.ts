/*
 * Reckons the value of an expression from its syntax tree. `readValue` is the way in for code
 * generation: it tries `evaluate`, hands names that the transpilers don't know to the parser of
 * the query bar, and turns foreign errors into a ShellTranspilersRuntimeError. `evaluate` calls
 * itself for nested expressions, leaves calls to `evaluateCall` and literals to `readLiteral`, and
 * treats what remains as an operator with its operands. `isRunning` has to be passed down at each
 * step, since it decides whether the present may be read.
 */
import { readTypedInteger } from '@gannet/bson';
import { binaryOperators, parse, toOperand, unaryOperators } from '@gannet/shell-literal-parser';
import {
	ShellTranspilersAttributeError,
	ShellTranspilersError,
	ShellTranspilersReferenceError,
	ShellTranspilersRuntimeError,
	ShellTranspilersTypeError,
} from './errors';
import { getExpression, getKeyValueList, getList, getOperands, readNumber, readString } from './syntax/literals';
import { RuleNode } from './syntax/tree';
import { checkArguments, getSource, getType, readCall } from './types';
import { symbols } from './vocabulary';

/** The operators of the query bar, and two that only stand here. */
const operators: typeof binaryOperators = {
	...binaryOperators,
	'&&': (left, right) => left && right,
	'||': (left, right) => left || right,
};

/** These take numbers of many digits as they are written. */
const exact = new Set(['Decimal128', 'NumberDecimal', 'NumberLong', 'Long', 'Double']);

/**
 * The value of an expression; functions are their text, as the server wants them. Fails where the value is only known when
 * the code runs, unless this is when it runs: then the present counts.
 */
export function evaluate(node: RuleNode, isRunning = false): unknown {
	switch (node.kind) {
		case 'LiteralExpression':
			return readLiteral(node.child('Literal'));
		case 'ParenthesizedExpression':
			return evaluate(getExpression(node.child('ExpressionSequence')), isRunning);
		case 'ArrayLiteralExpression':
			return getList(node).map(element => (element.kind === 'Elision' ? undefined : evaluate(element, isRunning)));
		case 'ObjectLiteralExpression':
			return Object.fromEntries(getKeyValueList(node).map(([key, value]) => [key, evaluate(value, isRunning)]));
		case 'NewExpression':
			return evaluate(node.child('SingleExpression'), isRunning); // all that follows
		case 'FuncCallExpression':
			return evaluateCall(node, isRunning);
		case 'FuncDefExpression':
			// The function isn't run; its source text is its value.
			return node.source;
		case 'IdentifierExpression':
			// `new Date` without parentheses has a bare name here, which counts as a call without
			// arguments.
			if (node.parent?.kind === 'NewExpression') return evaluateCall(node, isRunning);
			if (getType(node) !== '_decimal') throw new ShellTranspilersTypeError(`${node.text} must be called`);
			return Number(node.text);
	}
	const operands = getOperands(node);
	// The operator is the first child that is a token and not a rule.
	const operator = node.children.find(child => !(child instanceof RuleNode))?.text ?? '';
	// The sign must be there when the type is chosen: -2147483648 fits in 32 bits, but 2147483648
	// doesn't.
	if (operator === '-' && operands.length === 1 && isInteger(operands[0].text))
		return readTypedInteger(`-${operands[0].text}`);
	// Both sides are evaluated before the operator is applied, also for && and ||, so a right side
	// that fails makes the whole expression fail.
	const values = operands.map(operand => toOperand(evaluate(operand, isRunning), operand.text));
	if (values.length === 2 && Object.hasOwn(operators, operator)) return operators[operator](values[0], values[1]);
	// In a prefix expression the operand comes second, after its token. In `x++` it comes first,
	// so that ends at the error below.
	const isPrefix = node.children[1] === operands[0];
	if (isPrefix && Object.hasOwn(unaryOperators, operator)) return unaryOperators[operator](values[0]);
	throw new Error(`${node.text} is only known when the code runs`);
}

/** The value of an expression that is known now. The query bar knows more functions, such as those of `Math`. */
export function readValue(node: RuleNode): unknown {
	try {
		return evaluate(node);
	} catch (error) {
		const isUnknownName =
			error instanceof ShellTranspilersReferenceError || error instanceof ShellTranspilersAttributeError;
		const value = isUnknownName ? parseAsQuery(getSource(node)) : '';
		if (value !== '') return value;
		// Errors of the transpilers keep their class and details; of others only the message is
		// kept.
		throw error instanceof ShellTranspilersError ? error : new ShellTranspilersRuntimeError((error as Error).message);
	}
}

/** "" for what the query bar refuses. */
function parseAsQuery(source: string): unknown {
	try {
		return parse(source, { mode: 'loose' });
	} catch {
		return '';
	}
}

function evaluateCall(node: RuleNode, isRunning = false): unknown {
	const call = readCall(node);
	const { entry, receiver, args, isNew } = call;
	// Must come before the arguments are used, so that `entry.value` doesn't get ones it can't
	// take.
	checkArguments(call);
	if (!isRunning && entry.isPresent && !args.length) throw new Error(`${node.text} is only known when the code runs`);
	// As in JavaScript, Date() without `new` is text and not a date.
	if (entry === symbols.Date && !isNew && !args.length) return Date();
	const read = (argument: RuleNode) =>
		(exact.has(entry.id) && readManyDigits(argument)) || evaluate(argument, isRunning);
	// The receiver of a method call goes first, before the arguments. An entry without a `value`
	// gives undefined.
	return entry.value?.(...(receiver ? [receiver] : []).map(read), ...args.map(read));
}

/**
 * A double holds 15 decimal digits reliably, so only longer numbers count. The sign and the point
 * aren't counted: 0.1234567890123456 has 17 digits.
 */
function readManyDigits({ text }: RuleNode): string | undefined {
	return /^-?[\d.]+$/.test(text) && text.replace(/\D/g, '').length > 15 ? text : undefined;
}

/**
 * Leaves out 0, 010, 0x10 and 1.5, which go to `readNumber` instead.
 */
const isInteger = (text: string) => /^[1-9]\d*$/.test(text);

function readLiteral({ kind, text }: RuleNode): unknown {
	switch (kind) {
		case 'NullLiteral':
			return null;
		case 'UndefinedLiteral':
			return undefined;
		case 'BooleanLiteral':
			return text === 'true';
		case 'StringLiteral':
			return readString(text);
		case 'RegularExpressionLiteral': {
			// The pattern may hold slashes but the flags can't, so the last slash is the end:
			// /a\/b/i gives a\/b and i.
			const end = text.lastIndexOf('/');
			return new RegExp(text.slice(1, end), text.slice(end + 1));
		}
		default:
			return isInteger(text) ? readTypedInteger(text) : readNumber(text);
	}
}
