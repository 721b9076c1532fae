import { ShellTranspilersSyntaxError, ShellTranspilersUnimplementedError } from '../errors';
import { resolveEscapes } from '../strings';
import type { RuleNode } from './tree';

export const refuse = (node: RuleNode): never => {
	throw new ShellTranspilersUnimplementedError(`'${node.kindName}' not yet implemented`);
};

export const getOperands = (node: RuleNode): RuleNode[] => node.childrenOf('SingleExpression');

export const getArguments = (call: RuleNode): RuleNode[] =>
	call.child('Arguments').childrenOf('ArgumentList').flatMap(getOperands);

/** The elements of an array. An empty slot is an `Elision`. */
export const getList = (array: RuleNode): RuleNode[] =>
	array
		.child('ArrayLiteral')
		.childrenOf('ElementList')
		.flatMap(({ children }) => children as RuleNode[])
		.filter(({ kind, baseKind }) => kind === 'Elision' || baseKind === 'SingleExpression');

/** The names and values of an object, in their order. Of two fields with one name only the last would be left. */
export function getKeyValueList(object: RuleNode): [key: string, value: RuleNode][] {
	const members = object
		.child('ObjectLiteral')
		.childrenOf('PropertyNameAndValueList')
		.flatMap(list => list.childrenOf('PropertyAssignment'))
		.map((property): [string, RuleNode] =>
			property.kind === 'PropertyAssignmentExpression'
				? [getKeyStr(property.child('PropertyName')), property.child('SingleExpression')]
				: refuse(property),
		);
	const names = new Set<string>();
	for (const [name] of members) {
		if (names.has(name)) throw new ShellTranspilersSyntaxError(`There is another field "${name}" before this one`);
		names.add(name);
	}
	return members;
}

function getKeyStr(name: RuleNode): string {
	const { text } = name;
	if (/^["']/.test(text)) return readString(text);
	return /^[.\d]/.test(text) ? String(readNumber(text)) : resolveEscapes(text);
}

export const readString = (literal: string): string => resolveEscapes(literal.slice(1, -1));

/** A leading zero makes a number octal. */
export const readNumber = (literal: string): number => Number(literal.replace(/^0(?=\d)/, '0o'));

/** The one expression of a sequence: what stands before a comma has no meaning in a query. */
export function getExpression(sequence: RuleNode): RuleNode {
	const [first, ...others] = getOperands(sequence);
	return others.length ? refuse(sequence) : first;
}
