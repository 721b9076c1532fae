import { types as t } from '@babel/core';
import { isHelper } from './hoist';

export type FunctionNode = Extract<t.Function, { body: t.BlockStatement | t.Expression }>;

/** Nobody waits for what these methods do. */
export const isCalledByLanguage = ({ kind, key }: t.ClassMethod | t.ObjectMethod | t.ClassPrivateMethod) =>
	kind === 'constructor' || kind === 'set' || t.isIdentifier(key, { name: 'toJSON' });

export function getGivenNames(node: FunctionNode): string[] {
	const parameters = node.params.flatMap(parameter => Object.keys(t.getBindingIdentifiers(parameter)));
	return t.isArrowFunctionExpression(node) ? parameters : [...parameters, 'arguments'];
}

/**
 * In a block, a function can't be declared twice or have the name of a variable. As variables, functions can, and are there
 * from the start as before.
 */
export function functionsFirst(statements: t.Statement[], kind: 'var' | 'let', isConcerned = (_name: string) => true) {
	const functions = new Map<string, t.Statement>();
	const others = statements.filter(statement => {
		if (!t.isFunctionDeclaration(statement) || isHelper(statement)) return true;
		const { id, params, body, generator, async } = statement;
		if (!id || !isConcerned(id.name)) return true;
		const value = t.functionExpression(null, params, body, generator, async);
		functions.set(id.name, t.variableDeclaration(kind, [t.variableDeclarator(id, value)]));
		return false;
	});
	return [...functions.values(), ...others];
}
