import { type NodePath, types as t } from '@babel/core';
import { standardGlobals } from './standard-globals';
import { type Name, nameHints } from './templates';

type Evaluator = 'eval' | 'Function';
const isEvaluator = (name: string): name is Evaluator => name === 'eval' || name === 'Function';

/** What a script uses of the global scope. */
function findGlobals(program: NodePath<t.Program>) {
	/** Names that the script doesn't declare: they may have been defined anywhere. */
	const unbound = new Set<t.Node>();
	/** Where the language's `eval` and `Function` stand, also as in `globalThis.eval(text)`. */
	const evaluators = new Map<t.Node, Evaluator>();
	/** Assignments to what the shell needs itself. */
	const replacements = new Set<t.Node>();
	program.traverse({
		ReferencedIdentifier({ node, scope }) {
			if (!scope.hasBinding(node.name)) unbound.add(node);
			else if (isEvaluator(node.name) && !scope.getBinding(node.name)) evaluators.set(node, node.name);
		},
		MemberExpression({ node, key, scope }) {
			const { object, property } = node;
			if (key !== 'callee' || node.computed || !t.isIdentifier(object) || !t.isIdentifier(property)) return;
			const isGlobal = /^global(This)?$/.test(object.name) && !scope.getBinding(object.name);
			if (isGlobal && isEvaluator(property.name)) evaluators.set(node, property.name);
		},
		AssignmentExpression({ node, scope }) {
			const { left, operator } = node;
			if (operator !== '=' || !t.isIdentifier(left) || !standardGlobals.has(left.name)) return;
			const binding = scope.getBinding(left.name);
			if (!binding || binding.scope === program.scope) replacements.add(node);
		},
	});
	return { unbound, evaluators, replacements };
}

/** What the steps that rewrite a script share: its text, its globals, and the names of what the new code calls. */
export function startRewriting(program: NodePath<t.Program>, code: string) {
	const names = { ...nameHints };
	for (const name of Object.keys(names) as Name[]) names[name] = program.scope.generateUid(names[name]);
	const ownCalls = new WeakSet<t.Node>();

	const sourceOf = ({ loc }: t.Node) => loc && code.slice(loc.start.index, loc.end.index);
	return {
		...findGlobals(program),
		scope: program.scope,
		names,
		use: (...used: Name[]) => Object.fromEntries(used.map(name => [name, t.identifier(names[name])])),
		call(name: Name, ...values: t.CallExpression['arguments']): t.CallExpression {
			const node = t.callExpression(t.identifier(names[name]), values);
			ownCalls.add(node);
			return node;
		},
		/** Whether the script itself has no such call. */
		isOwnCall: (node: t.Node) => ownCalls.has(node),
		sourceOf,
		excerptOf(node: t.Node, text = sourceOf(node) ?? '<unknown>') {
			return text.length > 25 ? `${text.slice(0, 14)} ... ${text.slice(-6)}` : text;
		},
		/** The engine quotes code in its messages. This puts the user's text where it can be found in them. */
		named: (excerpt: string, ...values: t.Expression[]) =>
			t.sequenceExpression([t.stringLiteral(`\ufeff${excerpt}\ufeff`), ...values]),
	};
}
export type Rewriting = ReturnType<typeof startRewriting>;

export function replaceChildren(node: t.Node, replace: (child: t.Node, key: string) => t.Node): void {
	const fields = node as unknown as Record<string, t.Node | (t.Node | null)[] | null | undefined>;
	for (const key of t.VISITOR_KEYS[node.type] ?? []) {
		const child = fields[key];
		if (Array.isArray(child)) fields[key] = child.map(item => item && replace(item, key));
		else if (child) fields[key] = replace(child, key);
	}
}
