import { types as t } from '@babel/core';
import { callingMethods } from './calling-methods';
import { type FunctionNode, functionsFirst, isCalledByLanguage } from './functions';
import { isHelper, withoutName } from './hoist';
import { type Rewriting, replaceChildren } from './rewriting';
import { sourceMarker } from './support-code';
import { eachItem, guardedFinally, loop, ordinaryBody, otherBody, support, supportNames } from './templates';

/** The function around the code that is being rewritten. */
interface Surroundings {
	/**
	 * Ordinary functions start synchronously and may go on asynchronously. Generators and constructors can't: they refuse
	 * what would have to be waited for.
	 */
	kind: 'ordinary' | 'asynchronous' | 'synchronous';
	/** For whoever asks the database in synchronous code: what could wait. */
	advice: string;
	/** Whether anything in it had to be rewritten. */
	isRewritten: boolean;
	/** Whether the user has made it wait for something. Nobody else ends that when the shell is interrupted. */
	awaits: boolean;
	returns: t.ReturnStatement[];
	/** How many `try` statements are around the code. */
	tries: number;
}

const useMethod = '. A method could wait for it';
const useAsyncGenerator = '. An "async function*" could wait for it';

/**
 * Makes code wait for answers of the database wherever a value is used, which the user writes as if it were there at once.
 * Functions that need no answer stay synchronous.
 *
 * Of `function next(id) { return last(id) + 1 }` it makes this, and adds what keeps the user's text for messages:
 *
 *     function next(id) {
 *         let state = 'sync', result;
 *         const run = async () => {
 *             try {
 *                 return void (result = (value = last(id), isSynthetic(value) ? await value : value) + 1);
 *                 result = undefined; // what a `finally` has stopped from being returned
 *             } catch (error) {
 *                 if (state !== 'sync') throw readable(error);
 *                 state = 'threw';
 *                 result = error;
 *             } finally {
 *                 if (state !== 'threw') state = 'returned';
 *             }
 *         };
 *         const promise = run();
 *         if (state === 'returned') return result;
 *         if (state === 'threw') throw readable(result);
 *         state = 'async';
 *         return later(promise.then(() => result), new.target && this);
 *     }
 */
export function addWaiting(script: FunctionNode, rewriting: Rewriting): void {
	const { scope, names, use, call, isOwnCall, unbound, sourceOf, excerptOf, named } = rewriting;

	function waitFor(value: t.Expression, around: Surroundings, isIterated = false): t.Expression {
		around.isRewritten = true;
		const excerpt = excerptOf(value);
		if (around.kind === 'synchronous') {
			const texts = [excerpt, around.advice].map(text => t.stringLiteral(text));
			return named(excerpt, call('REFUSE', value, ...texts, t.booleanLiteral(Boolean(isIterated))));
		}
		const kept = t.identifier(names.VALUE);
		const wait = t.conditionalExpression(call('IS_SYNTHETIC', kept), t.awaitExpression(kept), kept);
		return named(excerpt, t.assignmentExpression('=', kept, value), wait);
	}

	const visitChildren = (node: t.Node, around: Surroundings) =>
		replaceChildren(node, (child, key) => visit(child, around, node, key));

	function visit(node: t.Node, around: Surroundings, parent: t.Node, key: string): t.Node {
		if (t.isFunction(node)) return visitFunction(node as FunctionNode, around);
		switch (node.type) {
			case 'ClassProperty':
			case 'ClassPrivateProperty':
			case 'ClassAccessorProperty':
			case 'StaticBlock':
				return visitClassPart(node, around);
			case 'ReturnStatement':
				around.returns.push(node);
				break;
			case 'TryStatement':
				return visitTry(node, around);
			case 'LabeledStatement':
			case 'ForOfStatement': {
				const replaced = visitLoop(node, around);
				if (replaced) return replaced;
				break;
			}
			case 'AwaitExpression':
				around.isRewritten = true;
				around.awaits = true;
				visitChildren(node, around);
				return call('GO_ON', node, t.identifier(names.START));
		}
		visitChildren(node, around);
		if (isOwnCall(node)) return node;
		if (t.isCallExpression(node)) letMethodWait(node);
		if (!isUsedValue(node, parent, key) || (t.isReturnStatement(parent) && !mustSettle(around))) return node;
		const isIterated = t.isYieldExpression(parent) ? parent.delegate : t.isForOfStatement(parent);
		return waitFor(node, around, isIterated);
	}

	/**
	 * The language's method may get a function that asks the database. Of `list.map(f)` this makes
	 * `receiver(list, 'map').map(f)`, and of `list[key](f)` it makes `receiver(list, value = key)[value](f)`.
	 */
	function letMethodWait({ callee, arguments: args }: t.CallExpression): void {
		if (!t.isMemberExpression(callee) || t.isSuper(callee.object)) return;
		const source = sourceOf(callee) ?? '';
		if (callee.computed) {
			if (args.every(arg => t.isLiteral(arg))) return;
			const bracket = source.lastIndexOf('[');
			const key = t.assignmentExpression('=', t.identifier(names.VALUE), callee.property as t.Expression);
			callee.object = named(excerptOf(callee, source.slice(0, bracket)), call('RECEIVER', callee.object, key));
			callee.property = named(excerptOf(callee, source.slice(bracket + 1, -1)), t.identifier(names.VALUE));
			return;
		}
		const { name } = callee.property as t.Identifier;
		const place = callingMethods.get(name);
		if (place === undefined) return;
		const callback = args[place];
		if (t.isLiteral(callback) || !(callback || args.some(arg => t.isSpreadElement(arg)))) return;
		const excerpt = excerptOf(callee, source.slice(0, source.lastIndexOf(name)).replace(/\s*\??\.\s*$/, ''));
		callee.object = named(excerpt, call('RECEIVER', callee.object, t.stringLiteral(name)));
	}

	/** Whether a value that may have to be waited for is used here, and not a place written to or a method called. */
	function isUsedValue(node: t.Node, parent: t.Node, key: string): node is t.Expression {
		switch (node.type) {
			case 'Identifier':
				if (!unbound.has(node) || t.isUnaryExpression(parent, { operator: 'typeof' })) return false;
				break;
			case 'MemberExpression':
				if (t.isCallExpression(parent) && key === 'callee') return false;
				if (t.isTaggedTemplateExpression(parent) && key === 'tag') return false;
				break;
			case 'CallExpression':
			case 'NewExpression':
			case 'TaggedTemplateExpression':
			case 'YieldExpression':
				break;
			default:
				return false;
		}
		if (t.isAssignmentExpression(parent) || t.isForXStatement(parent)) return key !== 'left';
		if (t.isUpdateExpression(parent) || t.isAwaitExpression(parent)) return false;
		return !t.isUnaryExpression(parent, { operator: 'delete' });
	}

	/** An ordinary function hands on what it returns; its caller waits. Not so where the function has to see it fail. */
	const mustSettle = ({ kind, tries }: Surroundings) => kind !== 'ordinary' || tries > 0;

	/** What initialises a class can't wait. */
	function visitClassPart(
		node: t.ClassProperty | t.ClassPrivateProperty | t.ClassAccessorProperty | t.StaticBlock,
		around: Surroundings,
	) {
		const inside: Surroundings = { ...around, kind: 'synchronous', advice: useMethod, isRewritten: false };
		if (t.isStaticBlock(node)) visitChildren(node, inside);
		else {
			if ('computed' in node && node.computed) node.key = visit(node.key, around, node, 'key') as t.Expression;
			if (node.value) node.value = visit(node.value, inside, node, 'value') as t.Expression;
		}
		around.isRewritten ||= inside.isRewritten;
		return node;
	}

	function visitFunction(node: FunctionNode, around?: Surroundings): t.Node {
		if (isHelper(node)) return node;
		if ('computed' in node && node.computed && around) {
			node.key = visit(node.key as t.Node, around, node, 'key') as t.Expression;
		}
		const body = node.body as t.BlockStatement;
		const isSynchronous = node.generator || (t.isMethod(node) && isCalledByLanguage(node));
		const inside: Surroundings = {
			kind: node.async ? 'asynchronous' : isSynchronous ? 'synchronous' : 'ordinary',
			advice: node.generator ? useAsyncGenerator : t.isMethod(node, { kind: 'method' }) ? '' : useMethod,
			isRewritten: false,
			awaits: false,
			returns: [],
			tries: 0,
		};
		visitChildren(body, inside);
		if (inside.isRewritten) body.body = wrapBody(node, body.body, inside);
		const source = sourceOf(node) ?? 'function () { [unknown code] }';
		if (around) body.body.unshift(t.expressionStatement(t.stringLiteral(sourceMarker(source))));
		else {
			const properties = (Object.keys(supportNames) as (keyof typeof supportNames)[]).map(name =>
				t.objectProperty(t.identifier(supportNames[name]), t.identifier(names[name])),
			);
			body.body.unshift(...support({ NAMES: t.objectPattern(properties), ...use('VALUE') }));
		}
		return node;
	}

	function wrapBody(node: FunctionNode, statements: t.Statement[], surroundings: Surroundings) {
		const { kind, awaits, returns } = surroundings;
		statements = functionsFirst(statements, 'var');
		if (awaits) {
			const start = t.variableDeclarator(t.identifier(names.START), call('INTERRUPTIONS'));
			statements.unshift(t.variableDeclaration('const', [start]));
		}
		const BODY = t.blockStatement(statements);
		if (kind !== 'ordinary') return otherBody({ BODY, ...use('ERROR', 'READABLE') });
		for (const statement of returns) {
			const value = withoutName(statement.argument ?? t.identifier('undefined'));
			const keep = t.assignmentExpression('=', t.identifier(names.RESULT), value);
			statement.argument = t.unaryExpression('void', keep);
		}
		const canConstruct = t.isFunctionDeclaration(node) || t.isFunctionExpression(node);
		const target = t.metaProperty(t.identifier('new'), t.identifier('target'));
		const INSTANCE = canConstruct ? t.logicalExpression('&&', target, t.thisExpression()) : t.nullLiteral();
		return ordinaryBody({ BODY, INSTANCE, ...use('STATE', 'RESULT', 'RUN', 'PROMISE', 'ERROR', 'READABLE', 'LATER') });
	}

	function visitTry(node: t.TryStatement, around: Surroundings): t.Statement {
		around.tries++;
		visitChildren(node, around);
		around.tries--;
		const { block, handler, finalizer } = node;
		if (handler) {
			handler.param ??= t.identifier(names.ERROR);
			const error = handler.param as t.Identifier;
			const caught = t.assignmentExpression('=', t.cloneNode(error), call('CAUGHT', t.cloneNode(error)));
			handler.body.body.unshift(t.expressionStatement(caught));
		}
		if (!finalizer) return node;
		const BODY = handler ? t.tryStatement(block, handler) : block;
		const RUNS = scope.generateUidIdentifier('runs');
		return guardedFinally({ BODY, RUNS, FINALLY: finalizer, ...use('ERROR', 'UNCATCHABLE') });
	}

	/** Loops over the results of a query look like loops over a list. Others, also those that can't wait, stay as they are. */
	function visitLoop(statement: t.LabeledStatement | t.ForOfStatement, around: Surroundings): t.Statement | undefined {
		const labels: t.Identifier[] = [];
		let node: t.Statement = statement;
		for (; t.isLabeledStatement(node); node = node.body) labels.unshift(node.label);
		if (!t.isForOfStatement(node) || node.await || around.kind === 'synchronous') return undefined;

		const excerpt = excerptOf(node.right);
		const ITEMS = visit(node.right, around, node, 'right') as t.Expression;
		// What a loop returns has to be there before the loop closes its cursor.
		around.tries++;
		const left = visit(node.left, around, node, 'left') as t.VariableDeclaration | t.LVal;
		const body = visit(node.body, around, node, 'body') as t.Statement;
		around.tries--;
		around.isRewritten = true;

		const RECORD = scope.generateUidIdentifier('ii');
		const ITEM = scope.generateUidIdentifier('i');
		const take = t.isVariableDeclaration(left)
			? t.variableDeclaration(
					left.kind,
					left.declarations.map(({ id }) => t.variableDeclarator(id, ITEM)),
				)
			: t.expressionStatement(t.assignmentExpression('=', left as t.Identifier, ITEM));
		const items = named(excerpt, t.memberExpression(t.cloneNode(RECORD), t.identifier('items')));
		const FOR = labels.reduce<t.Statement>(
			(labeled, label) => t.labeledStatement(label, labeled),
			eachItem({ RECORD, ITEM, ITEMS: items, TAKE: take, BODY: body }),
		);
		return loop({ RECORD, ITEMS, FOR, ...use('LOOP') });
	}

	visitFunction(script);
}
