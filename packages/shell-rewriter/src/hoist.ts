import { type NodePath, types as t } from '@babel/core';

/**
 * Moves the statements of a script into a function that gives the value of the last expression that ran. What the script
 * declares at its top, and every `var` and function outside of functions, becomes a variable that lasts. Gives that function.
 */
export function hoist(program: NodePath<t.Program>): t.ArrowFunctionExpression {
	const { node, scope } = program;
	const completion = scope.generateUidIdentifier('cr');
	const variables = new Set<string>();
	/** Made by the transforms before this one: they must not replace variables of earlier scripts. */
	const temporaries = new Set<string>();
	const functions: t.Statement[] = [];
	const hidden = findHiddenFunctions(program);

	const complete = (value: t.Expression) =>
		t.expressionStatement(t.assignmentExpression('=', t.cloneNode(completion), withoutName(value)));
	const assign = (name: string, value: t.Expression) => t.assignmentExpression('=', t.identifier(name), value);

	/** The assignments that are left of a declaration whose variables are declared elsewhere. */
	function declare({ declarations }: t.VariableDeclaration): t.Expression[] {
		return declarations.flatMap(({ id, init }) => {
			const { name, loc } = id as t.Identifier;
			(loc ? variables : temporaries).add(name);
			return init ? [assign(name, init)] : [];
		});
	}

	/** What stands in the place of a statement outside of functions. */
	function move(statement: t.Statement, isTop: boolean): t.Statement[] {
		switch (statement.type) {
			case 'VariableDeclaration':
				if (!isTop && statement.kind !== 'var') return [statement];
				return declare(statement).map(assignment => t.expressionStatement(assignment));
			case 'FunctionDeclaration': {
				const id = statement.id as t.Identifier;
				if ((!id.loc && isHelper(statement)) || hidden.has(statement)) return [statement];
				variables.add(id.name);
				const name = t.identifier(id.name);
				if (!isTop) {
					// The function stays in its block, whose variables it may use.
					const outside = t.memberExpression(t.identifier('globalThis'), t.cloneNode(name));
					return [statement, complete(t.assignmentExpression('=', outside, name))];
				}
				const { params, body, generator, async, loc } = statement;
				const value = t.functionExpression(null, params, body, generator, async);
				functions.push(t.expressionStatement(assign(id.name, Object.assign(value, { loc }))));
				return [complete(name)];
			}
			case 'ClassDeclaration': {
				if (!isTop) return [statement];
				const { name } = statement.id as t.Identifier;
				variables.add(name);
				const value = t.classExpression(statement.id, statement.superClass, statement.body);
				Object.assign(value, { loc: statement.loc });
				return [t.expressionStatement(assign(name, value)), complete(t.identifier(name))];
			}
			case 'ExpressionStatement':
				return [complete(statement.expression)];
			default:
				moveInside(statement);
				return [statement];
		}
	}

	const moveAll = (statements: t.Statement[]) => statements.flatMap(statement => move(statement, false));

	/** What is left in the head of a loop such as `for (var i = 0; …)` or `for (var item of list)`. */
	function moveHead(head: t.VariableDeclaration, key: string): t.Node | null | undefined {
		const assignments = declare(head);
		if (key !== 'init') return head.declarations[0]?.id;
		return assignments.length ? t.sequenceExpression(assignments) : null;
	}

	/** Moves the statements that stand within another one, such as those of a block, a loop or a `try`. */
	function moveInside(node: t.Node): void {
		const fields = node as unknown as Record<string, t.Node | t.Node[] | null | undefined>;
		for (const key of t.VISITOR_KEYS[node.type] ?? []) {
			const child = fields[key];
			if (Array.isArray(child)) {
				if (t.isSwitchStatement(node)) for (const item of child) moveInside(item);
				else if (t.isBlockStatement(node) || t.isSwitchCase(node)) fields[key] = moveAll(child as t.Statement[]);
			} else if (t.isVariableDeclaration(child, { kind: 'var' }) && t.isFor(node) && key !== 'body') {
				fields[key] = moveHead(child, key);
			} else if (t.isCatchClause(child)) {
				moveInside(child);
			} else if (t.isStatement(child)) {
				const [first, ...more] = move(child, false);
				fields[key] = first && !more.length ? first : t.blockStatement(first ? [first, ...more] : []);
			}
		}
	}

	const directives = node.directives.map(({ value }) =>
		complete(t.stringLiteral(String(value.extra?.expressionValue ?? value.value))),
	);
	const statements = node.body.flatMap(statement => move(statement, true));
	const declareAll = (names: Set<string>) =>
		names.size
			? [
					t.variableDeclaration(
						'var',
						[...names].map(name => t.variableDeclarator(t.identifier(name))),
					),
				]
			: [];
	const body = t.blockStatement([
		...declareAll(temporaries),
		t.variableDeclaration('let', [t.variableDeclarator(completion)]),
		...functions,
		...directives,
		...statements,
		t.returnStatement(t.cloneNode(completion)),
	]);
	const script = t.arrowFunctionExpression([], body);
	node.body = [...declareAll(variables), t.expressionStatement(t.callExpression(script, []))];
	return script;
}

/** Functions in blocks aren't seen outside when their names mean something else around the block, save for a caught error. */
function findHiddenFunctions(program: NodePath<t.Program>): ReadonlySet<t.Node> {
	const hidden = new Set<t.Node>();
	program.traverse({
		Function(path) {
			path.skip();
			if (!path.isFunctionDeclaration()) return;
			for (let { parent } = path.parentPath.scope; parent && parent !== program.scope; { parent } = parent) {
				const binding = parent.getOwnBinding(path.node.id?.name ?? '');
				if (binding && !binding.path.isCatchClause()) hidden.add(path.node);
			}
		},
	});
	return hidden;
}

/** Functions that the transforms before this one have added. They call nothing that would have to be waited for. */
export const isHelper = (node: t.Node) => '_compact' in node;

/** A function would take its name from the variable that it is assigned to. */
export const withoutName = (value: t.Expression): t.Expression =>
	(t.isFunction(value) || t.isClass(value)) && !('id' in value && value.id)
		? t.sequenceExpression([t.numericLiteral(0), value])
		: value;
