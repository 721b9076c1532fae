/*
 * Finds out what a node of the syntax tree refers to, what type its value has and whether the
 * arguments of a call fit, without evaluating anything. `readCall`, `readAttribute` and `getType`
 * call one another down a chain such as `new Date().getTime()`, until they reach a symbol or a
 * literal. What the vocabulary lacks is thrown as an error, which `findCall` turns into
 * `undefined`. Reading a call doesn't check its arguments; `checkArguments` does that as a
 * separate step. `readSort` stands apart and brings the several notations of a sort into one list
 * of pairs.
 */
import {
	ShellTranspilersArgumentError,
	ShellTranspilersAttributeError,
	ShellTranspilersReferenceError,
	ShellTranspilersTypeError,
} from './errors';
import { getArguments, getExpression, getKeyValueList, getList, getOperands, readString } from './syntax/literals';
import type { RuleNode } from './syntax/tree';
import { attributes, type Entry, numericTypes, symbols } from './vocabulary';

export function lookUpSymbol({ text }: RuleNode): Entry {
	// `hasOwn` keeps names that each object inherits, such as `constructor`, from passing as
	// symbols.
	if (!Object.hasOwn(symbols, text)) throw new ShellTranspilersReferenceError(`Symbol '${text}' is undefined`);
	return symbols[text];
}

export interface Call {
	readonly entry: Entry;
	/** What a method is called on. */
	readonly receiver?: RuleNode;
	readonly args: readonly RuleNode[];
	/** Made with `new`: a date is a text otherwise. */
	readonly isNew: boolean;
}

/** Reads a call, or the name alone that follows `new`. */
export function readCall(node: RuleNode): Call {
	// In `new ObjectId` without parentheses the identifier itself is the call, with no arguments.
	const isBare = node.kind === 'IdentifierExpression';
	const callee = isBare ? node : node.child('SingleExpression');
	const args = isBare ? [] : getArguments(node);
	if (callee.kind === 'IdentifierExpression') return { entry: lookUpSymbol(callee), args, isNew: followsNew(node) };
	if (callee.kind !== 'GetAttributeExpression')
		throw new ShellTranspilersTypeError(`${callee.kindName} is not callable`);
	const { entry, receiver } = readAttribute(callee);
	// Never new, even though `followsNew` holds for the outer call in `new Date().getTime()`:
	// there `new` belongs to `Date()`.
	return { entry, receiver, args, isNew: false };
}

/** Nothing for a function that the vocabulary lacks. */
export function findCall(node: RuleNode): Call | undefined {
	// Every error counts as not found, also that of a callee which can't be called.
	try {
		return readCall(node);
	} catch {
		return undefined;
	}
}

/** `new` belongs to the first call after it, though it holds all that follows. */
function followsNew(node: RuleNode): boolean {
	const { parent } = node;
	if (parent?.baseKind !== 'SingleExpression') return false;
	// Climbs only while the node is the first child. In `new Date().getTime()` it goes from
	// `Date()` over the attribute access and the outer call up to `new`; an argument stops at
	// once, because its parent is no expression.
	return parent.kind === 'NewExpression' || (parent.children[0] === node && followsNew(parent));
}

/** With the `new` before it. */
export const getSource = (node: RuleNode): string => (followsNew(node) ? `new ${node.source}` : node.source);

function readAttribute(access: RuleNode): { entry: Entry; receiver?: RuleNode } {
	const receiver = access.child('SingleExpression');
	const { text: name } = access.child('IdentifierName');
	const isSymbol = receiver.kind === 'IdentifierExpression';
	const type = isSymbol ? '' : getType(receiver);
	// A symbol brings its own attributes, as in `ObjectId.createFromTime`; any other value has
	// those of its type. Where there are none, the empty default leads to the error below.
	const { id, attr = {} } = isSymbol ? lookUpSymbol(receiver) : { id: type, attr: attributes[type] };
	if (!Object.hasOwn(attr, name)) throw new ShellTranspilersAttributeError(`'${name}' not an attribute of ${id}`);
	// Without a receiver the entry's `value` takes just the arguments; for a method the receiver
	// comes first.
	return { entry: attr[name], receiver: isSymbol ? undefined : receiver };
}

const literalTypes: Record<string, string> = {
	NullLiteral: '_null',
	UndefinedLiteral: '_undefined',
	BooleanLiteral: '_bool',
	StringLiteral: '_string',
	RegularExpressionLiteral: '_regex',
	IntegerLiteral: '_long',
	DecimalLiteral: '_decimal',
	HexIntegerLiteral: '_hex',
	OctalIntegerLiteral: '_octal',
};

/** The type of the value that an expression stands for. */
export function getType(node: RuleNode): string {
	switch (node.kind) {
		case 'LiteralExpression': {
			const literal = node.child('Literal');
			// Numbers sit one level deeper than other literals.
			const { kind } = literal.kind === 'NumericLiteralWrapper' ? literal.child('NumericLiteral') : literal;
			return literalTypes[kind];
		}
		case 'ObjectLiteralExpression':
			return '_object';
		case 'ArrayLiteralExpression':
			return '_array';
		case 'FuncDefExpression':
			return '_function';
		case 'IdentifierExpression': {
			// A callable name that isn't called has its `id` as type: `NumberInt` alone gives
			// `NumberInt`, but `new NumberInt` gives `Int32`. `NaN` has no `args` and gives
			// `_decimal`.
			const { args, id, type } = lookUpSymbol(node);
			return args && !followsNew(node) ? id : type;
		}
		case 'FuncCallExpression': {
			const { entry, isNew } = readCall(node);
			// `Date()` without `new` gives a text. Comparing the entry itself leaves `ISODate()` a
			// date.
			return entry === symbols.Date && !isNew ? '_string' : entry.type;
		}
		case 'GetAttributeExpression':
			return readAttribute(node).entry.id;
		case 'RelationalExpression':
		case 'EqualityExpression':
		case 'NotExpression':
			return '_boolean';
		case 'ParenthesizedExpression':
			return getType(node.child('ExpressionSequence').child('SingleExpression'));
	}
	// Other operators take the type of their first operand, so `2 * 3` is `_long` like its `2`.
	const [first] = getOperands(node);
	return first ? getType(first) : '_undefined';
}

function accepts(slot: readonly (string | null)[], type: string): boolean {
	const isNumeric = numericTypes.includes(type);
	// Numeric types stand in for each other: the `_long` of `5` fits a slot with `_numeric`, and a
	// `Double` fits one with `Long`.
	return slot.some(accepted => accepted === type || (isNumeric && isNumericType(accepted)));
}

const isNumericType = (type: string | null) => type !== null && numericTypes.includes(type);

export function checkArguments({ entry, args }: Call): void {
	// An entry with `wrongArguments` alone uses it for wrong counts as well; `wrongCount` alone
	// leaves type errors with the usual message.
	const { id, args: slots, wrongArguments, wrongCount = wrongArguments } = entry;
	if (!slots) throw new ShellTranspilersTypeError(`${id} is not callable`);
	const fail = (message: string) => {
		throw new ShellTranspilersArgumentError(message);
	};
	// Only the number is compared, so optional slots have to come last. `DBRef` has three slots
	// and requires two.
	const required = slots.filter(slot => !slot.includes(null)).length;
	if (args.length > slots.length)
		fail(wrongCount ?? `Argument count mismatch: '${id}' expects ${slots.length} args and got ${args.length}`);
	if (!args.length && required) fail(wrongCount ?? `Argument count mismatch: '${id}' requires least one argument`);
	if (args.length < required) fail(wrongCount ?? `Argument count mismatch: too few arguments passed to '${id}'`);
	for (const [index, argument] of args.entries()) {
		// Skipped before `getType`, which would throw for an unknown symbol inside the argument.
		if (slots[index].includes('_any')) continue;
		const type = getType(argument);
		if (accepts(slots[index], type)) continue;
		const expected = slots[index].map(accepted => accepted ?? '[optional]').join(', ');
		const problem = `'${id}' expects types ${expected} but got type ${type} for argument at index ${index}`;
		fail(wrongArguments ?? `Argument type mismatch: ${problem}`);
	}
}

const directions = new Map([
	['asc', 1],
	['desc', -1],
]);

/**
 * The fields and directions of a sort, which may be given as a list of pairs, or as a map of them. Words for directions are
 * ours alone.
 */
export function readSort(node: RuleNode): [field: string, direction: RuleNode | number][] | undefined {
	// Only the words in `directions` become numbers: `'desc'` gives -1, while a written `-1` stays
	// a node for the caller.
	const readDirection = (direction: RuleNode) =>
		directions.get(getType(direction) === '_string' ? readString(direction.text) : '') ?? direction;
	if (node.kind === 'ObjectLiteralExpression')
		return getKeyValueList(node).map(([field, direction]) => [field, readDirection(direction)]);
	if (node.kind === 'ParenthesizedExpression') return readSort(getExpression(node.child('ExpressionSequence')));
	// The pattern expects `text` without blanks, so `new Map([` has to read `newMap([`.
	if (/^(new)?Map\(\[/.test(node.text)) {
		const call = node.kind === 'NewExpression' ? node.child('SingleExpression') : node;
		return readSort(getArguments(call)[0]);
	}
	// `undefined` tells the caller that this is no sort that can be read here.
	if (node.kind !== 'ArrayLiteralExpression') return;
	// An element that is no list becomes an empty pair, whose length then fails the test below:
	// `[['a', 1], 'b']` is given up as a whole, while an empty list passes and gives no fields.
	const parts = getList(node).map(pair => (pair.kind === 'ArrayLiteralExpression' ? getList(pair) : []));
	if (!parts.every(pair => pair.length === 2 && pair[0].kind === 'LiteralExpression')) return;
	// As in a document, the last direction of a field counts.
	return [...new Map(parts.map(([field, direction]) => [readString(field.text), readDirection(direction)]))];
}
