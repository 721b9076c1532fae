import { ShellTranspilersUnimplementedError } from './errors';
import { readValue } from './evaluate';
import { getExpression, getOperands } from './syntax/literals';
import { RuleNode } from './syntax/tree';
import { type Call, findCall, getSource, readCall } from './types';
import { symbols } from './vocabulary';

/** A number that the code reckons when it runs: the present in milliseconds × factor + offset, divided. All are whole. */
export interface PresentNumber {
	readonly factor: number;
	readonly offset: number;
	readonly divisor: number;
}

const now: PresentNumber = { factor: 1, offset: 0, divisor: 1 };

/** Whatever these names give without arguments is different each time. */
const momentary = new Set(['Date', 'ISODate', 'ObjectId', 'ObjectID', 'UUID', 'now', 'random']);

export function dependsOnMoment(node: RuleNode): boolean {
	if (node.kind === 'FuncDefExpression') return false; // it is sent as its text
	const isBare = node.kind === 'IdentifierExpression' && node.parent?.kind === 'NewExpression';
	const isCall = node.kind === 'FuncCallExpression' && node.child('Arguments').text === '()';
	const callee = isCall ? node.child('SingleExpression') : node;
	if ((isBare || isCall) && momentary.has(callee.text.replace(/^.*\./, ''))) return true;
	return node.children.some(child => child instanceof RuleNode && dependsOnMoment(child));
}

const isDate = ({ entry, isNew }: Call) => (entry === symbols.Date && isNew) || entry === symbols.ISODate;

export const refusePresent = (node: RuleNode): never => {
	throw new ShellTranspilersUnimplementedError(
		`${getSource(node)} is only known when the code runs. Of the present time, only sums, differences, multiples and fractions can be exported.`,
	);
};

/** The number that an expression gives which holds the present. A date is its time in milliseconds. */
export function readPresentNumber(node: RuleNode): PresentNumber {
	if (!dependsOnMoment(node)) {
		const value = readValue(node);
		const number = typeof value === 'string' ? Number.NaN : Number(value);
		return Number.isFinite(number) ? simplify(0, number, 1, node) : refusePresent(node);
	}
	const operator = node.children.find(child => !(child instanceof RuleNode))?.text;
	switch (node.kind) {
		case 'ParenthesizedExpression':
			return readPresentNumber(getExpression(node.child('ExpressionSequence')));
		case 'UnaryPlusExpression':
			return readPresentNumber(getOperands(node)[0]);
		case 'UnaryMinusExpression': {
			const { factor, offset, divisor } = readPresentNumber(getOperands(node)[0]);
			return { factor: -factor, offset: -offset, divisor };
		}
		case 'AdditiveExpression': {
			const operands = getOperands(node);
			if (operator === '+' && operands.some(isDateValue)) return refusePresent(node); // it gives a text
			const [left, right] = operands.map(readPresentNumber);
			const sign = operator === '+' ? 1 : -1;
			return simplify(
				left.factor * right.divisor + sign * right.factor * left.divisor,
				left.offset * right.divisor + sign * right.offset * left.divisor,
				left.divisor * right.divisor,
				node,
			);
		}
		case 'MultiplicativeExpression': {
			const [left, right] = getOperands(node).map(readPresentNumber);
			const [changing, fixed] = operator === '*' && !left.factor ? [right, left] : [left, right];
			if (fixed.factor || operator === '%') return refusePresent(node);
			const [times, by] = operator === '*' ? [fixed.offset, fixed.divisor] : [fixed.divisor, fixed.offset];
			return simplify(changing.factor * times, changing.offset * times, changing.divisor * by, node);
		}
		case 'NewExpression':
			return readPresentNumber(node.child('SingleExpression')); // all that follows
		case 'IdentifierExpression':
		case 'FuncCallExpression':
			return readCallNumber(node);
	}
	return refusePresent(node);
}

function readCallNumber(node: RuleNode): PresentNumber {
	const call = findCall(node) ?? refusePresent(node);
	const { entry, receiver, args } = call;
	if (receiver && entry.type === '_numeric') return readPresentNumber(receiver);
	if (entry === symbols.Date.attr?.now || (isDate(call) && !args.length)) return now;
	return isDate(call) && args.length === 1 ? readPresentNumber(args[0]) : refusePresent(node);
}

/** Whether an expression gives a date, which "+" joins as a text. */
function isDateValue(node: RuleNode): boolean {
	if (node.kind === 'ParenthesizedExpression') return isDateValue(getExpression(node.child('ExpressionSequence')));
	if (node.kind === 'NewExpression') return isDateValue(node.child('SingleExpression'));
	return ['FuncCallExpression', 'IdentifierExpression'].includes(node.kind) && isDate(readCall(node));
}

const getDivisor = (a: number, b: number): number => (b ? getDivisor(b, a % b) : Math.abs(a));

/** What the present is multiplied by has to stay within 64 bits, for some languages go on with what is left of it. */
const maxFactor = 1e6;

/** Makes the parts whole numbers, as small as can be. */
function simplify(factor: number, offset: number, divisor: number, node: RuleNode): PresentNumber {
	const parts = [factor, offset, divisor];
	for (let scale = 1; scale <= 1e9 && divisor; scale *= 10) {
		const whole = parts.map(part => Math.round(part * scale));
		if (!whole.every((part, index) => Number.isSafeInteger(part) && part / scale === parts[index])) continue;
		const common = getDivisor(getDivisor(whole[0], whole[1]), whole[2]) * Math.sign(divisor);
		const [smallFactor, smallOffset, smallDivisor] = whole.map(part => part / common + 0); // no -0
		if (Math.abs(smallFactor) > maxFactor) break;
		return { factor: smallFactor, offset: smallOffset, divisor: smallDivisor };
	}
	return refusePresent(node);
}
