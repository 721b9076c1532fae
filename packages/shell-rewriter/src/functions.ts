import { types as t } from '@babel/core';
import { isHelper } from './hoist';

export type FunctionNode = Extract<t.Function, { body: t.BlockStatement | t.Expression }>;

/** The rest in `const { _id, ...rest } = doc`, as the transform before this one writes it. */
export const isRest = ({ callee, loc }: t.CallExpression) =>
	!loc && t.isIdentifier(callee) && /^_objectWithoutProperties\d*$/.test(callee.name);

/** Nobody waits for what these methods do. */
export const isCalledByLanguage = ({ kind, key }: t.ClassMethod | t.ObjectMethod | t.ClassPrivateMethod) =>
	kind === 'constructor' || kind === 'set' || t.isIdentifier(key, { name: 'toJSON' });

export function getGivenNames(node: FunctionNode): string[] {
	const parameters = node.params.flatMap(parameter => Object.keys(t.getBindingIdentifiers(parameter)));
	return t.isArrowFunctionExpression(node) ? parameters : [...parameters, 'arguments'];
}

/** Takes the functions out of the statements. Of those with one name, the last stays. */
function takeFunctions(
	statements: t.Statement[],
	kind: 'var' | 'let',
	functions: Map<string, t.Statement>,
	isConcerned = (_name: string) => true,
) {
	return statements.filter(statement => {
		if (!t.isFunctionDeclaration(statement) || isHelper(statement)) return true;
		const { id, params, body, generator, async, loc } = statement;
		if (!id || !isConcerned(id.name)) return true;
		const value = Object.assign(t.functionExpression(null, params, body, generator, async), { loc });
		functions.set(id.name, t.variableDeclaration(kind, [t.variableDeclarator(id, value)]));
		return false;
	});
}

/**
 * In a block, a function can't be declared twice or have the name of a variable. As variables, functions can, and are there
 * from the start as before.
 */
export function functionsFirst(
	statements: t.Statement[],
	kind: 'var' | 'let',
	isConcerned?: (name: string) => boolean,
) {
	const functions = new Map<string, t.Statement>();
	const others = takeFunctions(statements, kind, functions, isConcerned);
	return [...functions.values(), ...others];
}

/** The same for the cases of a `switch`, which share their functions. Its value is taken before these are there. */
export function switchFunctionsFirst(
	node: t.SwitchStatement,
	value: t.Identifier,
	isConcerned: (name: string) => boolean,
): t.Statement {
	const functions = new Map<string, t.Statement>();
	for (const item of node.cases) item.consequent = takeFunctions(item.consequent, 'let', functions, isConcerned);
	if (!functions.size) return node;
	const kept = t.variableDeclaration('const', [t.variableDeclarator(value, node.discriminant)]);
	node.discriminant = t.cloneNode(value);
	return t.blockStatement([kept, t.blockStatement([...functions.values(), node])]);
}
