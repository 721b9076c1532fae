/*
 * Decides whether a parsed text may be evaluated, by walking its tree and accepting only what is
 * listed. `isAllowed` judges a node by its type and hands calls and object fields to helpers,
 * which come back to it for nested values. One refusal anywhere makes the whole result false.
 */
import type { AnyNode, CallExpression, NewExpression, Program, Property, SpreadElement } from 'acorn';
import { GLOBAL_FUNCTIONS, GLOBALS, isMethodWhitelisted } from './names';
import type { ParseOptions } from './parse-options';

/** Whether the program is one expression that holds nothing but literals and allowed names and calls. */
export function checkTree({ body }: Program, { allowMethods }: ParseOptions): boolean {
	// An empty program has no statement: the length is tested first, so `statement.type` isn't
	// read from undefined.
	const [statement] = body;
	return body.length === 1 && statement.type === 'ExpressionStatement' && isAllowed(statement.expression);

	function isAllowed(node: AnyNode | null): boolean {
		switch (node?.type) {
			case 'Literal':
				return true;
			case 'Identifier':
				return Object.hasOwn(GLOBALS, node.name);
			case 'ArrayExpression':
				// A hole, as in `[1, , 2]`, is null in the tree and ends in the default case, so
				// it is refused; `[]` passes.
				return node.elements.every(isAllowed);
			case 'UnaryExpression':
				return isAllowed(node.argument);
			case 'BinaryExpression':
				return isAllowed(node.left) && isAllowed(node.right);
			case 'CallExpression':
			case 'NewExpression':
				return isAllowedCall(node);
			case 'ObjectExpression':
				return node.properties.every(isAllowedProperty);
			default:
				return false;
		}
	}

	function isAllowedCall({ callee, arguments: args }: CallExpression | NewExpression): boolean {
		if (callee.type === 'Identifier') return GLOBAL_FUNCTIONS.includes(callee.name) && args.every(isAllowed);
		if (!allowMethods || callee.type !== 'MemberExpression' || callee.computed) return false;
		const { object, property } = callee;
		if (property.type !== 'Identifier') return false;
		if (object.type === 'Identifier') return isMethodWhitelisted(object.name, property.name) && args.every(isAllowed);
		// The receiver may be one call of a plain name, as in `a().b()`; a longer chain such as
		// `a().b().c()` is refused.
		return (
			(object.type === 'CallExpression' || object.type === 'NewExpression') &&
			object.callee.type === 'Identifier' &&
			isMethodWhitelisted(object.callee.name, property.name) &&
			object.arguments.every(isAllowed) &&
			args.every(isAllowed)
		);
	}

	function isAllowedProperty(property: Property | SpreadElement): boolean {
		if (property.type !== 'Property' || property.kind !== 'init' || property.computed || property.method) return false;
		// Functions are only ever text for the server: what they do doesn't matter here.
		const isFunction =
			property.value.type === 'FunctionExpression' || property.value.type === 'ArrowFunctionExpression';
		// A function passes only as a field's value: in `[() => 1]` it reaches `isAllowed` and is
		// refused.
		return isFunction || isAllowed(property.value);
	}
}
