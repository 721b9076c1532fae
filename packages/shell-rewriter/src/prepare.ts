import { types as t } from '@babel/core';
import { type FunctionNode, functionsFirst, getGivenNames, isRest, switchFunctionsFirst } from './functions';
import { isHelper } from './hoist';
import { type Chain, expandOptionalChain, isOptionalChain } from './optional-chain';
import { type Rewriting, replaceChildren } from './rewriting';

/** The function around the code that is being prepared. */
interface Surroundings {
	/** Whether that is the script itself. */
	isGlobal: boolean;
	/** What exists before the function's own code runs: its parameters, and the variables of a script. */
	given: ReadonlySet<string>;
	temporaries: t.Identifier[];
}

/**
 * Prepares a script for waiting: each part of an expression can be waited for by itself, statements mean the same inside of
 * another function, and what the language would do unseen is done by calls.
 */
export function prepare(script: FunctionNode, rewriting: Rewriting): void {
	const { scope, names, call, excerptOf, named, evaluators, replacements } = rewriting;

	const isDirectEval = (node: t.Node): node is t.CallExpression =>
		t.isCallExpression(node) && evaluators.has(node.callee) && t.isIdentifier(node.callee, { name: 'eval' });

	function visit(node: t.Node, around: Surroundings, parent: t.Node, key: string): t.Node {
		if (t.isFunction(node)) return visitFunction(node as FunctionNode, around);
		const expanded = expandChain(node, around);
		if (expanded) return visit(expanded, around, parent, key);
		replaceChildren(node, (child, key) => visit(child, around, node, key));
		const isGiven = (name: string) => around.given.has(name);
		switch (node.type) {
			case 'BlockStatement':
				// Otherwise the function would also become a variable of the inner function.
				node.body = functionsFirst(node.body, 'let', isGiven);
				return node;
			case 'SwitchStatement':
				return switchFunctionsFirst(node, scope.generateUidIdentifier('value'), isGiven);
			case 'VariableDeclaration':
				return keepGiven(node, around, parent);
			case 'AssignmentExpression': {
				if (!replacements.has(node)) return node;
				const name = t.stringLiteral((node.left as t.Identifier).name);
				return Object.assign(call('REPLACE_GLOBAL', name, node.right), { loc: node.right.loc });
			}
			case 'ObjectExpression':
				return tellSources(node, around);
			case 'Identifier':
			case 'MemberExpression': {
				const evaluator = evaluators.get(node);
				if (evaluator === 'eval' && !isDirectEval(parent)) return t.identifier(names.EVALUATE);
				return evaluator === 'Function' && key === 'callee' ? t.identifier(names.CREATE_FUNCTION) : node;
			}
			case 'CallExpression':
				if (isRest(node)) return call('COPIED', node, t.cloneNode(node.arguments[0] as t.Identifier));
				if (isDirectEval(node))
					node.arguments = [call('REWRITTEN', t.booleanLiteral(around.isGlobal), ...node.arguments)];
				return node;
			default:
				return node;
		}
	}

	function visitFunction(node: FunctionNode, around?: Surroundings): t.Node {
		if (isHelper(node)) return node;
		if ('computed' in node && node.computed && around) {
			node.key = visit(node.key as t.Node, around, node, 'key') as t.Expression;
		}
		if (!t.isBlockStatement(node.body)) node.body = t.blockStatement([t.returnStatement(node.body)]);
		const { body } = node;
		const inside: Surroundings = {
			isGlobal: !around,
			given: new Set(around ? getGivenNames(node) : Object.keys(scope.bindings)),
			temporaries: [],
		};
		replaceChildren(body, (child, key) => visit(child, inside, body, key));
		const declarators = inside.temporaries.map(id => t.variableDeclarator(id));
		if (declarators.length) body.body.unshift(t.variableDeclaration('let', declarators));
		return node;
	}

	function createTemporary({ temporaries }: Surroundings): t.Identifier {
		const temporary = scope.generateUidIdentifier('kept');
		temporaries.push(temporary);
		return t.cloneNode(temporary);
	}

	/** Tells a new record whose fields it has got: `{ ...doc }`. */
	function tellSources(node: t.ObjectExpression, around: Surroundings): t.Expression {
		const sources = node.properties
			.filter(property => t.isSpreadElement(property))
			.map(spread => {
				if (t.isIdentifier(spread.argument)) return t.cloneNode(spread.argument);
				const kept = createTemporary(around);
				spread.argument = t.assignmentExpression('=', kept, spread.argument);
				return t.cloneNode(kept);
			});
		return sources.length ? call('COPIED', node, ...sources) : node;
	}

	/** Writes `a?.b` with conditions, and what has to know of its end: `delete a?.b` and `(a?.b)()`. */
	function expandChain(node: t.Node, around: Surroundings): t.Expression | undefined {
		const keep = () => createTemporary(around);
		const withName = (value: t.Expression, original: t.Expression) => named(excerptOf(original), value);
		if (isOptionalChain(node)) return expandOptionalChain(node, keep, withName);
		if (t.isUnaryExpression(node, { operator: 'delete' }) && isOptionalChain(node.argument)) {
			const finish = (place: t.Expression) => t.unaryExpression('delete', place);
			return expandOptionalChain(node.argument, keep, withName, finish, t.booleanLiteral(true));
		}
		const expandCalled = (called: Chain, finish: (method: t.Expression) => t.Expression) => {
			const missing = t.callExpression(named(excerptOf(called), t.identifier('undefined')), []);
			return expandOptionalChain(called, keep, withName, finish, missing);
		};
		if (t.isCallExpression(node) && isOptionalChain(node.callee)) {
			return expandCalled(node.callee, callee => ({ ...node, callee }));
		}
		if (t.isTaggedTemplateExpression(node) && isOptionalChain(node.tag)) {
			return expandCalled(node.tag, tag => ({ ...node, tag }));
		}
		return undefined;
	}

	/**
	 * The statements move into an inner function, where a variable would hide the parameter of its name. What it begins with
	 * goes to the parameter.
	 */
	function keepGiven(node: t.VariableDeclaration, { given }: Surroundings, parent: t.Node): t.Node {
		if (node.kind !== 'var') return node;
		for (const declarator of node.declarations) {
			const { id, init } = declarator;
			if (!t.isIdentifier(id) || !given.has(id.name)) continue;
			if (t.isForXStatement(parent)) return id;
			if (init) declarator.init = t.assignmentExpression('=', id, init);
			declarator.id = scope.generateUidIdentifier(id.name);
		}
		return node;
	}

	visitFunction(script);
}
