/*
 * Turns the syntax tree of a query into code by handing each piece to the writers of one language.
 * Documents, arrays and the arguments of container calls are walked through recursively, so that
 * their parts keep the form they have in the query. Other expressions are reckoned to a value
 * first, which is then written according to its class. What depends on the time at which the code
 * runs can't be reckoned, so it's reduced to a factor, an offset and a divisor applied to the
 * present.
 */
import { Binary, BSONRegExp, Decimal128, Double, Int32, Long, ObjectId, Timestamp, UUID } from '@gannet/bson';
import { SORT_ORDERS } from '@gannet/shell-literal-parser';
import { ShellTranspilersArgumentError, ShellTranspilersUnimplementedError } from './errors';
import { readValue } from './evaluate';
import type { Writers } from './languages/language';
import { add } from './languages/layout';
import { dependsOnMoment, type PresentNumber, readPresentNumber, refusePresent } from './present';
import { getExpression, getKeyValueList, getList, refuse } from './syntax/literals';
import type { RuleNode } from './syntax/tree';
import { type Call, checkArguments, findCall, getType, readSort } from './types';
import { symbols } from './vocabulary';

/** What is written as its value. */
const evaluated = new Set([
	'LiteralExpression',
	'FuncDefExpression',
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

/** Names that look like numbers come first, as in what the query bar sends. */
const inOrderOfRecord = <Value>(members: [string, Value][]) => Object.entries(Object.fromEntries(members));

/** Walks through the tree of a query and has a language write what it meets. */
export class CodeGenerator {
	readonly #write: Writers;

	constructor(writers: Writers) {
		this.#write = writers;
	}

	/** `depth` is the number of documents and arrays around the expression. The fields of a sort order stay as they stand. */
	generate(node: RuleNode, depth = 0, isSortOrder = false): string {
		switch (node.kind) {
			case 'ObjectLiteralExpression': {
				// Outside a sort order the members pass through a record: b, 2 becomes 2, b, and a
				// repeated key keeps its first place but takes its last value. In a sort order the
				// sequence carries meaning, so it isn't touched.
				const members = getKeyValueList(node);
				return this.#write.object(
					(isSortOrder ? members : inOrderOfRecord(members)).map(
						([key, value]) => [key, this.generate(value, depth + 1, SORT_ORDERS.includes(key))] as const,
					),
					depth,
				);
			}
			case 'ArrayLiteralExpression':
				return this.#write.array(
					getList(node).map(element =>
						element.kind === 'Elision' ? this.#write.null : this.generate(element, depth + 1),
					),
					depth,
				);
			case 'ParenthesizedExpression':
				// Parentheses add no level and don't end a sort order, so both arguments are
				// passed on.
				return this.generate(getExpression(node.child('ExpressionSequence')), depth, isSortOrder);
			case 'NewExpression':
				return this.generate(node.child('SingleExpression'), depth); // all that follows
			case 'IdentifierExpression':
			case 'FuncCallExpression':
				return this.#call(node);
		}
		return evaluated.has(node.kind) ? this.#evaluated(node) : refuse(node);
	}

	/** The sort order or the index hint of a query. */
	generateSort(node: RuleNode, depth: number): string {
		const members = readSort(node);
		if (!members) return this.generate(node, depth);
		// `readSort` may give a direction as a plain number, which has no node to generate from.
		const write = (direction: RuleNode | number) =>
			typeof direction === 'number' ? this.#writeValue(direction) : this.generate(direction, depth + 1);
		return this.#write.object(
			members.map(([field, direction]) => [field, write(direction)] as const),
			depth,
		);
	}

	/** What can be reckoned now is: the languages differ in how they divide and where numbers end. */
	#evaluated(node: RuleNode): string {
		return dependsOnMoment(node) ? this.#presentNumber(readPresentNumber(node)) : this.#writeValue(readValue(node));
	}

	/**
	 * Writes (now * factor + offset) / divisor and leaves out the steps that change nothing.
	 * Factor 2 with offset 0 and divisor 1 gives only the product, and factor -1 only a minus
	 * sign.
	 */
	#presentNumber({ factor, offset, divisor }: PresentNumber): string {
		// These are called apart from their object, so a language can't rely on `this` in them.
		const { integer, divide, now } = this.#write;
		let code = now();
		if (factor !== 1) code = factor === -1 ? `-${code}` : `${code} * ${integer(String(factor))}`;
		if (offset) code = add(code, offset, integer);
		// Without the parentheses the division would take in the offset alone. A bare product
		// needs none.
		return divisor === 1 ? code : divide(offset ? `(${code})` : code, integer(String(divisor)));
	}

	#call(node: RuleNode): string {
		const call = findCall(node);
		// A name counts as a call only after `new`, as in `new Date`. The rest goes to
		// `readValue`, which finds a value or fails.
		if (!call || (node.kind === 'IdentifierExpression' && node.parent?.kind !== 'NewExpression'))
			return this.#evaluated(node);
		const { entry, args, isNew } = call;
		if (entry === symbols.Code) return this.#code(call);
		// Without arguments the id is made when the code runs, so it must not be evaluated here.
		if (entry === symbols.ObjectId && !args.length) return this.#write.objectId();
		if (entry.isContainer) {
			// The arguments are generated and not evaluated, so the check that `evaluate` would
			// make has to be made here.
			checkArguments(call);
			return this.#construct(entry.id, args);
		}
		// Without `new` the result is text: of the given date in UTC, or of the moment when the
		// code runs.
		if (entry === symbols.Date && !isNew)
			return args.length ? this.#write.string((readValue(node) as Date).toUTCString()) : this.#write.dateText();
		if (entry.type !== 'Date' || !dependsOnMoment(node)) return this.#evaluated(node);
		const { factor, offset, divisor } = readPresentNumber(node);
		// A date can be written as the present moved by an offset, such as -2592000000
		// milliseconds for 30 days ago, but not as a multiple or a fraction of it.
		if (factor !== 1 || divisor !== 1) return refusePresent(node);
		return offset ? this.#write.dateFromNow(offset) : this.#write.date();
	}

	#code({ args }: Call): string {
		const [code, scope] = args;
		// Throws, so each check below is reached only if those before it passed.
		const fail = (message: string) => {
			throw new ShellTranspilersArgumentError(message);
		};
		if (args.length > 2) fail('Argument count mismatch: Code requires one or two arguments');
		if (code && getType(code) !== '_string')
			fail('Argument type mismatch: Code requires first argument to be a string');
		if (scope && getType(scope) !== '_object') fail("Code expects argument 'scope' to be object");
		return this.#construct('Code', args);
	}

	/**
	 * The arguments start again at depth 0, however deep the call itself stands.
	 */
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
		// Negative zero goes to `double` because String(-0) is "0" and would lose the sign. Whole
		// numbers beyond 9007199254740991 go there too, as they may already be rounded.
		if (typeof value === 'number')
			return Number.isSafeInteger(value) && !Object.is(value, -0) ? write.integer(String(value)) : write.double(value);
		if (value instanceof Int32) return write.integer(String(value));
		if (value instanceof Long) return write.long(String(value));
		if (value instanceof Double) return write.double(value.value);
		if (value instanceof Decimal128) return write.decimal128(String(value));
		if (value instanceof ObjectId) return write.objectId(String(value));
		if (value instanceof UUID) return write.construct('UUID', [write.string(String(value))]);
		if (value instanceof Binary) return write.binary(value.toBase64(), String(value.subtype));
		if (value instanceof Date) return write.date(value);
		if (value instanceof RegExp) {
			// Only the flags i, m and s are kept, so /x/gi is written with "i".
			const flags = value.flags.replace(/[^ims]/g, '');
			// A language without a writer for patterns, or whose writer gives nothing, gets a
			// BSONRegExp, which the branch below writes.
			return write.regExp?.(value.source, flags) ?? this.#writeValue(new BSONRegExp(value.source, flags));
		}
		if (value instanceof Timestamp)
			return write.construct('Timestamp', [write.integer(String(value.t)), write.integer(String(value.i))]);
		if (value instanceof BSONRegExp) {
			const { pattern, options } = value;
			return write.construct('BSONRegExp', [write.string(pattern), ...(options ? [write.string(options)] : [])]);
		}
		// Reached by arrays and plain objects that come out of a reckoned expression, since
		// literal ones are written by `generate`.
		throw new ShellTranspilersUnimplementedError('Documents and lists can only be exported as they are written.');
	}
}
