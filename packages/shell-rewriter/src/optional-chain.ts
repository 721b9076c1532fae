import { types as t } from '@babel/core';

export type Chain = t.OptionalMemberExpression | t.OptionalCallExpression;

export const isOptionalChain = (node: t.Node): node is Chain =>
	t.isOptionalMemberExpression(node) || t.isOptionalCallExpression(node);

/**
 * Writes a chain such as `a?.b.c()` with conditions, so that each link can be waited for. What follows the chain within the
 * same short circuit is added by `finish`; `missing` is the value without it.
 */
export function expandOptionalChain(
	chain: Chain,
	createTemporary: () => t.Identifier,
	/** Lets the engine call a value in its messages what the user calls it. */
	withName: (value: t.Expression, original: t.Expression) => t.Expression,
	finish = (value: t.Expression) => value,
	missing: t.Expression = t.identifier('undefined'),
): t.Expression {
	const at = <Node extends t.Node>(node: Node, { loc }: t.Node) => Object.assign(node, { loc });
	/** Goes on with a value that is there; without one, the whole chain is undefined. */
	const unlessMissing = (value: t.Expression, goOn: (value: t.Expression) => t.Expression) => {
		const kept = createTemporary();
		const isMissing = t.binaryExpression('==', t.assignmentExpression('=', kept, value), t.nullLiteral());
		return t.conditionalExpression(isMissing, t.cloneNode(missing), goOn(withName(t.cloneNode(kept), value)));
	};

	function expand(node: t.Expression, goOn: (value: t.Expression) => t.Expression): t.Expression {
		if (t.isOptionalMemberExpression(node)) {
			const read = (object: t.Expression) =>
				goOn(at(t.memberExpression(object, node.property as t.Expression, node.computed), node));
			return expand(node.object, node.optional ? object => unlessMissing(object, read) : read);
		}
		if (!t.isOptionalCallExpression(node)) return goOn(node);

		const call = (callee: t.Expression) => goOn(at(t.callExpression(callee, node.arguments), node));
		if (!node.optional) return expand(node.callee, call);
		return expand(node.callee, callee => {
			if (!t.isMemberExpression(callee)) return unlessMissing(callee, call);
			// The function is called on the object that it was read from.
			const object = createTemporary();
			const isSuper = t.isSuper(callee.object);
			const from = isSuper ? callee.object : t.assignmentExpression('=', object, callee.object as t.Expression);
			const method = at(t.memberExpression(from, callee.property, callee.computed), callee);
			return unlessMissing(method, found => {
				const receiver = isSuper ? t.thisExpression() : t.cloneNode(object);
				const callMethod = t.memberExpression(found, t.identifier('call'));
				return goOn(at(t.callExpression(callMethod, [receiver, ...node.arguments]), node));
			});
		});
	}

	return expand(chain, finish);
}
