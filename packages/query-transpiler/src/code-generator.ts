import { BSONRegExp, Decimal128, Double, Int32, Long, ObjectId, Timestamp } from '@gannet/bson';
import {
	ShellTranspilersArgumentError,
	ShellTranspilersError,
	ShellTranspilersRuntimeError,
	ShellTranspilersUnimplementedError,
} from './errors';
import { evaluate, evaluateCall } from './evaluate';
import type { Writers } from './languages/language';
import { getExpression, getKeyValueList, getList, getOperands, refuse } from './syntax/literals';
import { RuleNode } from './syntax/tree';
import { type Call, checkArguments, getType, readCall, readSortPairs } from './types';
import { type Entry, symbols } from './vocabulary';

/** The expressions that operators make, as far as they have a meaning in a query. */
const operations = new Set([
	'ParenthesizedExpression',
	'UnaryPlusExpression',
	'UnaryMinusExpression',
	'BitNotExpression',
	'NotExpression',
	'MultiplicativeExpression',
	'AdditiveExpression',
	'BitShiftExpression',
	'RelationalExpression',
	'EqualityExpression',
	'BitAndExpression',
	'BitXOrExpression',
	'BitOrExpression',
	'LogicalAndExpression',
	'LogicalOrExpression',
]);

/** Walks through the tree of a query and has a language write what it meets. */
export class CodeGenerator {
	readonly #write: Writers;

	constructor(writers: Writers) {
		this.#write = writers;
	}

	/** `depth` is the number of documents and arrays around the expression. */
	generate(node: RuleNode, depth = 0): string {
		switch (node.kind) {
			case 'ObjectLiteralExpression':
				return this.#write.object(
					getKeyValueList(node).map(([key, value]) => [key, this.generate(value, depth + 1)] as const),
					depth,
				);
			case 'ArrayLiteralExpression':
				return this.#write.array(
					getList(node).map(element =>
						element.kind === 'Elision' ? this.#write.null : this.generate(element, depth + 1),
					),
					depth,
				);
			case 'LiteralExpression':
			case 'IdentifierExpression':
				return this.#writeValue(known(() => evaluate(node)));
			case 'NewExpression': {
				const operand = node.child('SingleExpression');
				return operand.kind === 'IdentifierExpression' ? this.#call(operand) : this.generate(operand, depth);
			}
			case 'FuncCallExpression':
				return this.#call(node);
			case 'FuncDefExpression':
				if (this.#write.functionSource) return this.#write.functionSource(node.source);
				throw new ShellTranspilersUnimplementedError(
					'Support for exporting functions to languages other than javascript is not yet available.',
				);
		}
		return operations.has(node.kind) ? this.#operation(node, depth) : refuse(node);
	}

	/** A sort may also be given as a list of pairs. */
	generateSort(node: RuleNode): string {
		const pairs = readSortPairs(node);
		if (!pairs) return this.generate(node);
		return this.#write.object(
			pairs.map(([field, direction]) => [field, this.generate(direction, 1)] as const),
			0,
		);
	}

	/** What can be reckoned now is: the languages differ in how they divide and where numbers end. */
	#operation(node: RuleNode, depth: number): string {
		const value = evaluateIfKnown(node);
		if (value !== undefined) return this.#writeValue(value);
		if (node.kind === 'ParenthesizedExpression')
			return this.#write.parentheses(this.generate(getExpression(node.child('ExpressionSequence')), depth));
		const operator = node.children.find(child => !(child instanceof RuleNode))?.text as string;
		const [left, right] = getOperands(node).map(operand => this.generate(operand, depth));
		return right === undefined ? this.#write.unary(operator, left) : this.#write.binary(left, operator, right);
	}

	#call(node: RuleNode): string {
		const call = readCall(node);
		const { entry, receiver, args, isNew } = call;
		if (entry === symbols.Binary || entry === symbols.BinData)
			throw new ShellTranspilersUnimplementedError(`${entry.id} type not supported`);
		if (entry === symbols.Code) return this.#code(call);
		checkArguments(call);

		const isText = entry === symbols.Date && !isNew;
		if (isText && args.length) return this.#write.string((known(() => evaluateCall(node)) as Date).toUTCString());
		if (isText) return this.#write.dateText();
		if (isPresent(entry, args)) return this.#write.date();
		if (entry === symbols.Date.attr?.now || (receiver && readsTime(entry, receiver))) return this.#write.now();
		if (entry === symbols.ObjectId && !args.length) return this.#write.objectId();
		if (!entry.isContainer) return this.#writeValue(known(() => evaluateCall(node)));
		return this.#construct(entry.id, args);
	}

	#code({ args }: Call): string {
		const [code, scope] = args;
		const fail = (message: string) => {
			throw new ShellTranspilersArgumentError(message);
		};
		if (args.length > 2) fail('Argument count mismatch: Code requires one or two arguments');
		if (code && getType(code) !== '_string')
			fail('Argument type mismatch: Code requires first argument to be a string');
		if (scope && getType(scope) !== '_object') fail("Code expects argument 'scope' to be object");
		return this.#construct('Code', args);
	}

	#construct(name: string, args: readonly RuleNode[]): string {
		return this.#write.construct(
			name,
			args.map(argument => this.generate(argument)),
		);
	}

	#writeValue(value: unknown): string {
		const write = this.#write;
		if (value === null || value === undefined) return write.null;
		if (typeof value === 'string') return write.string(value);
		if (typeof value === 'boolean') return write.boolean(value);
		if (typeof value === 'number')
			return Number.isSafeInteger(value) && !Object.is(value, -0) ? write.integer(String(value)) : write.double(value);
		if (value instanceof Int32) return write.integer(String(value));
		if (value instanceof Long) return write.long(String(value));
		if (value instanceof Double) return write.double(value.value);
		if (value instanceof Decimal128) return write.decimal128(String(value));
		if (value instanceof ObjectId) return write.objectId(String(value));
		if (value instanceof Date) return write.date(value);
		if (value instanceof RegExp) {
			const flags = value.flags.replace(/[^ims]/g, '');
			return write.regExp?.(value.source, flags) ?? this.#writeValue(new BSONRegExp(value.source, flags));
		}
		if (value instanceof Timestamp)
			return write.construct('Timestamp', [write.integer(String(value.t)), write.integer(String(value.i))]);
		const { pattern, options } = value as BSONRegExp;
		return write.construct('BSONRegExp', [write.string(pattern), ...(options ? [write.string(options)] : [])]);
	}
}

/** Reports that a value can't be made as a failure of the transpilers. */
function known<Value>(evaluate: () => Value): Value {
	try {
		return evaluate();
	} catch (error) {
		if (error instanceof ShellTranspilersError) throw error;
		throw new ShellTranspilersRuntimeError((error as Error).message);
	}
}

function evaluateIfKnown(node: RuleNode): unknown {
	try {
		const value = evaluate(node);
		return typeof value === 'object' && !(value instanceof Long) ? undefined : value;
	} catch {
		return undefined; // what is wrong with it shows when its operands are written
	}
}

const isPresent = (entry: Entry, args: readonly RuleNode[]) =>
	!args.length && (entry === symbols.Date || entry === symbols.ISODate);

/** Whether this is the method that gives the time of a date, and the date is the present. */
function readsTime(entry: Entry, date: RuleNode): boolean {
	if (entry.type !== '_numeric') return false;
	if (date.kind === 'ParenthesizedExpression') return readsTime(entry, getExpression(date.child('ExpressionSequence')));
	if (date.kind === 'NewExpression') return readsTime(entry, date.child('SingleExpression'));
	const call = readCall(date);
	return isPresent(call.entry, call.args);
}
