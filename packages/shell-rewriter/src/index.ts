import { type NodePath, type ParseResult, types as t, transformSync, traverse } from '@babel/core';
import { type GeneratorOptions, generate } from '@babel/generator';
import destructuring from '@babel/plugin-transform-destructuring';
import parameters from '@babel/plugin-transform-parameters';
import { hoist } from './hoist';
import { prepare } from './prepare';
import { startRewriting } from './rewriting';
import { createPlaceFinder, type PlaceFinder } from './script-places';
import { runtimeSupportCode } from './support-code';
import { addWaiting } from './waiting';

export type { CallSite, PlaceFinder } from './script-places';
export { AsyncRewriterErrors } from './support-code';

/** Longer inputs are printed without line breaks and indentation. */
const maxReadableLength = 10_000;

/**
 * Rewrites what is typed into the shell, so that it waits by itself for the answers of the database, its declarations
 * last, and it has the value of the last expression that ran.
 */
export class AsyncWriter {
	process(code: string): string {
		return rewrite(code).code;
	}

	/** Finds the places in a script that calls within its rewritten code come from. It costs little until then. */
	createPlaceFinder(code: string): PlaceFinder {
		let find: PlaceFinder | undefined;
		return call => {
			find ??= createPlaceFinder(rewrite(code, { sourceMaps: true, sourceFileName: 'script' }));
			return find(call);
		};
	}

	/** Has to run once where rewritten code runs, before any of it. */
	runtimeSupportCode(): string {
		return runtimeSupportCode;
	}
}

function rewrite(code: string, options?: GeneratorOptions) {
	try {
		const ast = normalize(code);
		traverse.cache.clear();
		traverse(ast, {
			Program(program: NodePath<t.Program>) {
				const script = hoist(program);
				program.scope.crawl();
				const rewriting = startRewriting(program, code);
				prepare(script, rewriting);
				addWaiting(script, rewriting);
				program.stop();
			},
		});
		return generate(ast, { compact: code.length > maxReadableLength, comments: false, ...options });
	} catch (error) {
		const failure = error as Error;
		// What the parser calls a file without a name, and its advice for whoever has set it up.
		failure.message = failure.message.replace(/^unknown( file)?: /, '').replace(/\nConsider renaming .*/, '');
		// Where the parser was says nothing of the script.
		if (failure instanceof SyntaxError) failure.stack = String(failure);
		throw failure;
	}
}

/**
 * Hides a list from the transform of patterns. Of `[a, b] = [1, next() + 1]` that would make one assignment after the other,
 * and what is called on the right would already find the new `a`.
 */
function hideList(target: t.Node, value: t.Expression): t.Expression {
	if (!t.isArrayPattern(target) || !t.isArrayExpression(value)) return value;
	let hasEffects = false;
	t.traverseFast(value, node => {
		hasEffects ||= t.isCallExpression(node) || t.isAssignmentExpression(node);
	});
	return hasEffects ? t.sequenceExpression([t.numericLiteral(0), value]) : value;
}

/** Refuses `await (value)` where nothing can be waited for: the parser takes it for a call there. */
function refuseAwait(path: NodePath<t.Identifier>): void {
	if (path.node.name !== 'await') return;
	const { line, column } = path.node.loc?.start ?? {};
	const reason = "'await' is only allowed within async functions and at the top levels of modules.";
	throw path.buildCodeFrameError(`${reason} (${line}:${column})`, SyntaxError);
}

const prepareAssignments = () => ({
	visitor: {
		ReferencedIdentifier: refuseAwait,
		AssignmentExpression(path: NodePath<t.AssignmentExpression>) {
			const { node, parent } = path;
			node.right = hideList(node.left, node.right);
			// At the end of a sequence, as in `return log(x), [a, b] = x`, that transform would drop the value.
			if (t.isPattern(node.left) && t.isSequenceExpression(parent) && parent.expressions.at(-1) === node) {
				path.replaceWith(t.logicalExpression('??', t.nullLiteral(), node));
			}
		},
		VariableDeclaration({ node }: NodePath<t.VariableDeclaration>) {
			for (const declarator of node.declarations)
				if (declarator.init) declarator.init = hideList(declarator.id, declarator.init);
		},
	},
});

/** The script with plain names where it had patterns, and with the default values of parameters among the statements. */
function normalize(code: string): ParseResult {
	const result = transformSync(code, {
		ast: true,
		code: false,
		configFile: false,
		babelrc: false,
		browserslistConfigFile: false,
		sourceType: 'script',
		parserOpts: { allowAwaitOutsideFunction: true },
		plugins: [prepareAssignments, parameters, destructuring],
	});
	return result?.ast as ParseResult;
}
