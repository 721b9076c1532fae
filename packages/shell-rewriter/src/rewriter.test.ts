/*
 * Rewrites short scripts with an AsyncWriter, runs them in `node:vm` contexts, and compares their
 * values, error messages and side effects with tables of expectations. The shell made for a test
 * offers marked promises and cursors in place of a database, so a script that reads like plain
 * synchronous code must still get the settled values. The runtime support has to run in a context
 * before the first rewritten script does. Scripts run in one shell share its globals, and the
 * arrays `closed` and `log` carry what happened inside back to the assertions.
 */
import { createContext, runInContext } from 'node:vm';
import { describe, expect, test } from 'vitest';
import { AsyncWriter } from './index';

/**
 * These come from the registry of `Symbol.for`, which contexts share, so the runtime finds the
 * same symbols inside. The keys have to match its own letter by letter: a promise without the
 * right mark would not be waited for.
 */
const synthetic = Symbol.for('@@veltosh.syntheticPromise');
const syntheticIterable = Symbol.for('@@veltosh.syntheticAsyncIterable');
const uncatchable = Symbol.for('@@veltosh.uncatchable');
const interruptions = Symbol.for('@@veltosh.interruptions');

/** Runs scripts one after the other in one shell, whose `later` answers like a call of the database. */
function createShell() {
	// One writer serves both the scripts and the texts that `eval` meets while they run.
	const writer = new AsyncWriter();
	const closed: string[] = [];
	// The promise is built with the context's own `Promise`, because the runtime extends that
	// prototype and scripts test `instanceof Promise` against it. `setImmediate` settles it in a
	// later turn, so code that doesn't wait can't find the value by luck. Errors made out here
	// reject; one that a script makes belongs to another realm, fails this `instanceof`, and would
	// resolve as a value.
	const later = <T>(value: T) =>
		Object.defineProperty(
			new (runInContext('Promise', context) as PromiseConstructor)<T>((resolve, reject) =>
				setImmediate(() => (value instanceof Error ? reject(value) : resolve(value))),
			),
			synthetic,
			{ value: true },
		);
	const cursor = (name: string, length: number) => ({
		[syntheticIterable]: true,
		// The `finally` block runs when the items are used up, or when `return()` is called after
		// a first item. If `return()` comes before any `next()`, the body never starts and nothing
		// is recorded.
		async *[Symbol.asyncIterator]() {
			// Set after the last item has been taken, it tells a loop that ran out (" read") from
			// one that stopped early (" left").
			let isDone = false;
			try {
				for (let i = 0; i < length; i++) yield i;
				isDone = true;
			} finally {
				closed.push(`${name}${isDone ? ' read' : ' left'}`);
			}
		},
	});
	// The object becomes the global one of the scripts: its properties are their variables, and
	// what they declare with `var` can be read from it. `process` is there because the runtime
	// takes its checks for promises and proxies from `node:util` through it.
	const context = createContext({
		closed,
		cursor,
		later,
		db: { later, one: { later, count: 1 } },
		fail: (message: string) => later(new Error(message)),
		// The mark makes the runtime's `caught` throw the error again instead of handing it to the
		// script's `catch`.
		interrupt: () => later(Object.assign(new Error('interrupted'), { [uncatchable]: true })),
		log: [] as unknown[],
		process,
		// The runtime calls this for text that is to be evaluated, unless the text is mere JSON.
		[Symbol.for('@@veltosh.rewrite')]: (code: string) => writer.process(code),
	});
	// This comes before any script: it installs the functions that rewritten code calls, and fixes
	// the standard globals that the shell needs itself.
	runInContext(writer.runtimeSupportCode(), context);
	return {
		context,
		run: async (...scripts: string[]) => {
			let value: unknown;
			// Waiting here lets a script finish before the next one is processed and run, so that
			// the next finds what it has declared.
			for (const script of scripts) value = await runInContext(writer.process(script), context);
			// The round trip through JSON turns objects of the context into plain ones of this
			// realm, and `undefined` within a list into `null`. A function has no JSON, so it is
			// reported as "a function"; a bare `undefined` would end up the same and is therefore
			// returned first.
			return value === undefined ? undefined : JSON.parse(JSON.stringify(value) ?? '"a function"');
		},
	};
}
/**
 * A call gets a fresh shell, so rows of the tables can't disturb one another; just the scripts
 * passed together share variables.
 */
const run = (...scripts: string[]) => createShell().run(...scripts);

describe('the value of a script', () => {
	// Declarations leave the value alone: `1; var [a] = [2]` gives 1. A loop gives that of its
	// last round, here 2 * 2 = 4. `JSON = JSON || {}` passes because it assigns the value that is
	// already there, and a `Map` declared inside a function is an ordinary variable.
	test.each<[string, unknown]>([
		['', undefined],
		['x = 5', 5],
		['var x = 5', undefined],
		['1; var [a] = [2]', 1],
		['var { a, ...rest } = { a: 1, b: 2 }; rest', { b: 2 }],
		['"abc"', 'abc'],
		['if (true) { 1; 2 }', 2],
		['for (let i = 0; i < 3; i++) i * 2', 4],
		['try { null.x } catch ({ name }) { name } finally { var y = 1 }', 'TypeError'],
		['function f() {}', 'a function'],
		['class A { static a = 1 }; A.a', 1],
		['[(() => {}).name, (() => () => later(1))().name]', ['', '']],
		['(function () { let Map = 5; Map = 6; return Map })()', 6],
		['if (typeof BigInt === "undefined") BigInt = 5; var JSON = JSON || {}; JSON.stringify(1)', '1'],
		['switch (2) { case 1: 1; case 2: 2; break; default: 3 }', 2],
		['await Promise.resolve(7)', 7],
		['for (var k in { a: 1 }); for (var v of [3]); k + v', 'a3'],
		['var t = 0; for (var i = 0, j = 2; i < j; i++) t += j; t', 4],
	])('%s', async (script, value) => expect(await run(script)).toEqual(value));
});

test('declarations last, may be made again, and keep to their names', async () => {
	// `a` becomes 1, then 1 + 1 = 2 from its own earlier value; `b` goes from 1 to 2, and the
	// second `C` adds them to 4. Declared again like this in unchanged scripts, `let` would be a
	// syntax error.
	expect(
		await run('let a = 1', 'let a = a + 1; const b = 1', 'const b = 2; class C {}', 'class C { x = a + b }; new C().x'),
	).toBe(4);
	expect(await run('f(); function f() { return 1 }', 'f()')).toBe(1);
	// A function declared in a block can be called from a later script, and still sees the
	// variables of that block.
	expect(await run('if (true) { let a = 2; function g() { return a } }', 'g()')).toBe(2);
	expect(
		await run('var fs = []; for (const i of [1, 2]) { function h() { return i }; fs.push(h) } fs.map(f => f())'),
	).toEqual([1, 2]);
	// The helpers of patterns aren't the user's variables.
	expect(await run('var _x = 5, x = [1]', 'var [a] = x', '_x')).toBe(5);
	expect(await run('function f() { return 1 }', 'f.name')).toBe('f');
});

describe('waiting', () => {
	// Several rows count calls. `find` stops at 2 and `every` goes through 4 and 5, so `seen` is
	// [1, 2, 4, 5]: items must not be visited twice when a list method changes over to waiting. A
	// `map` that the user has written is left alone, hence 5 + 1 = 6. Promises of the script's own
	// async functions carry no mark and stay promises.
	test.each<[string, unknown]>([
		['later({ a: 1 }).a + db.one.later(2)', 3],
		['function f(a, b = later(1)) { return a + b } f(later(1))', 2],
		['const f = () => db.later([1]); f()[0]', 1],
		['[1, 2].map(x => x * 2)', [2, 4]],
		['[3, 1, 2].sort((a, b) => a - b)', [1, 2, 3]],
		['[1, 2, 3].map(x => x > 1 ? later(x * 2) : x)', [1, 4, 6]],
		['[1, 2, 3].filter(x => later(x > 1)).concat([1, 2].flatMap(x => later([x, x])))', [2, 3, 1, 1, 2, 2]],
		[
			'const seen = []; const see = x => later(seen.push(x) > 1); [[1, 2, 3].find(see), [4, 5].every(see), seen]',
			[2, true, [1, 2, 4, 5]],
		],
		[
			'[[1, 2].reduce((sum, x) => sum + later(x)), [1, 2].reduceRight((text, x) => later(text + x), ""), [3, 4].findLast(x => later(x < 4))]',
			[3, '21', 3],
		],
		['const order = []; [1, 2].forEach(x => { later(1); order.push(x) }); order', [1, 2]],
		['const list = { map: f => f(this.x ?? 5) }; list.map(x => later(x)) + [1]?.map(x => later(x))[0]', 6],
		['({ get a() { return later(5) } }).a', 5],
		['({ m() { return super.toString() } }).m()', '[object Object]'],
		['const { a: { b }, c = later(2) } = later({ a: { b: 1 } }); b + c', 3],
		['function f(n) { return n ? n + f(n - 1) : later(0) } f(4)', 10],
		['db.none?.later(1).x', undefined],
		['db.one?.later({ a: null })?.a?.b.c(1)', undefined],
		['db.one.count?.toFixed?.(1) + later({ a: { b: 2 } })?.a["b"]', '1.02'],
		['var o = { a: 1 }; delete o?.a; o', {}],
		['var t = typeof never; t + typeof later(1)', 'undefinednumber'],
		// biome-ignore lint/suspicious/noTemplateCurlyInString: a script's
		['`${later(1)}${later(2)}`', '12'],
		['class A { constructor(x) { this.x = x } get y() { return later(this.x) } } new A(3).y', 3],
		['function A() { this.x = later(3) } new A().x', 3],
		['function* g() { yield 1; yield* [2, 3] } [...g()]', [1, 2, 3]],
		['async function* g() { yield later(1) } const s = []; for await (const x of g()) s.push(x); s', [1]],
		['async function f() { return later(1) } [f() instanceof Promise, await f()]', [true, 1]],
		['class B extends Array { constructor() { super(); this.push(arguments.length) } } new B(1, 2)[0]', 2],
		['const fs = []; for (let i = 0; i < 2; i++) { later(1); fs.push(() => i) } fs.map(f => f())', [0, 1]],
		[
			'let n = 0; a: for (const x of [1, 2]) { for (const y of cursor("c", 3)) { if (y) continue a; n += later(x) } } n',
			3,
		],
		['function f() { try { return 5 } finally { later(1) } } f()', 5],
		['function f() { try { return fail("no") } catch (e) { return e.message } } f()', 'no'],
		['function f() { "use strict"; return this === undefined } f()', true],
	])('%s', async (script, value) => expect(await run(script)).toEqual(value));

	// `later(false)` shows that the text was rewritten: a promise that isn't waited for counts as
	// true, and the first row would give 5 instead of 0. A direct `eval` sees the variables around
	// it, while forms such as `(0, eval)` know just the global scope, so `typeof k` is "undefined"
	// there.
	test.each<[string, unknown]>([
		['eval("function f(x) { return later(false) ? x : 0 }"); f(5)', 0],
		['function g(x) { eval("var y = later(x) + 1"); return y } [g(1), typeof y]', [2, 'undefined']],
		['let a = 1; { let b = 2; eval("later(a) + later(b)") }', 3],
		['eval(later("later(1) + 1"))', 2],
		['eval("({ \\"a\\": [1] })").a.concat(eval(5), eval())', [1, 5, null]],
		[
			'function h(k) { return [(0, eval)("typeof k"), eval?.("later(2)"), [eval][0]("later(3)"), globalThis.eval("later(4)")] } h(1)',
			['undefined', 2, 3, 4],
		],
		['new Function("a", "b = 1", "return later(a) ? b : 0")(false)', 0],
		['new globalThis.Function("return later(false) ? 1 : 0")()', 0],
		[
			'[Function("return this")() === globalThis, Function()() === undefined, Function instanceof Function]',
			[true, true, true],
		],
		['String(new Function("a", "return later(a)"))', 'function anonymous(a\n) {\nreturn later(a)\n}'],
	])('reaches what is text until it runs: %s', async (script, value) => expect(await run(script)).toEqual(value));

	// `JSON.stringify` makes a string literal of the text, with its line break escaped. The
	// declarations have to outlast the `eval` call, so that the second script gets 3 * 2 = 6.
	test('reaches what a text has declared in an earlier script', async () => {
		const file = 'function twice(x) { return later(x) * 2 }\nvar three = 3, four';
		expect(await run(`eval(${JSON.stringify(file)})`, 'twice(three)')).toBe(6);
	});

	test("is the callers' matter when a function returns what it has to wait for", async () => {
		const { context, run } = createShell();
		await run('var waits = () => later(1), answers = () => 1, plain = () => Promise.resolve(1)');
		// Called from outside, a function that has to wait gives the marked promise itself, at
		// once. One with nothing to wait for gives its plain value, and a promise that the user
		// made stays unmarked.
		expect((context.waits as () => Record<symbol, unknown>)()[synthetic]).toBe(true);
		expect((context.answers as () => number)()).toBe(1);
		expect(await run('[plain() instanceof Promise]')).toEqual([true]);
	});
});

// The third column is compared in full and in order. In the nested loops the inner cursor is read
// to its end twice before the outer one is, and 2 * 2 pairs are collected.
test.each<[string, unknown, string[]]>([
	['var s = 0; for (const x of cursor("a", 4)) s += x; s', 6, ['a read']],
	['for (const x of cursor("a", 4)) if (x === 2) break; x = 1', 1, ['a left']],
	['function f() { for (const x of cursor("a", 4)) if (x) return later(x) } f()', 1, ['a left']],
	['try { for (const x of cursor("a", 4)) throw new Error("x" + x) } catch (e) { e.message }', 'x0', ['a left']],
	[
		'var s = []; for (const x of later(cursor("a", 2))) for (y of cursor("b", 2)) s.push([x, y]); s.length',
		4,
		['b read', 'b read', 'a read'],
	],
	['var o = {}; for (o.x of cursor("a", 3)) continue; o.x', 2, ['a read']],
])('a loop over a cursor closes it once: %s', async (script, value, closed) => {
	// The shell is kept in a variable because `closed` is read from its context after the run.
	const shell = createShell();
	expect(await shell.run(script)).toEqual(value);
	expect(shell.context.closed).toEqual(closed);
});

// The first three rows expect an empty log: after an interruption neither `catch` nor `finally`
// may run, even if it comes from within a `catch`. The last two show that ordinary errors still
// reach `finally`, and that "b" takes the place of "a".
test.each([
	['try { interrupt() } catch { log.push("caught") } finally { log.push("finally") }', 'interrupted', []],
	['try { try { interrupt() } finally { log.push("inner") } } catch (e) { log.push("outer") }', 'interrupted', []],
	['try { fail("a") } catch (e) { interrupt() } finally { log.push("finally") }', 'interrupted', []],
	['try { fail("a") } catch (e) { fail("b") } finally { log.push("finally") }', 'b', ['finally']],
	['try { fail("a") } finally { log.push("finally") }', 'a', ['finally']],
])('an interruption is neither caught nor followed by anything: %s', async (script, message, log) => {
	const shell = createShell();
	await expect(shell.run(script)).rejects.toThrow(message);
	expect(shell.context.log).toEqual(log);
});

// Expressions longer than 25 characters are quoted with their first 14 and last 6, as in
// `db.later("a lo ... ened")`. Callbacks are quoted by their own text, which is not shortened. In
// places such as "(1:15)" lines count from 1 and columns from 0. The last row expects the
// assignment to have no effect, as the global is no longer writable.
test.each([
	['db.one.count()', 'db.one.count is not a function'],
	['db.getCollection("orders").findOne()', 'db.getCollection is not a function'],
	['db.one.count(1)(2)', 'db.one.count is not a function'],
	['(db.one.count)(1)', 'db.one.count is not a function'],
	['db.one.count?.(1)', 'db.one.count is not a function'],
	['db["o" + "ne"]["count"](db)', 'db["o" + "ne"]["count"] is not a function'],
	['new db.one.count()', 'db.one.count is not a constructor'],
	['for (const x of db.one.count);', 'db.one.count is not iterable'],
	['db.one.map(x => x)', 'db.one.map is not a function'],
	['db?.one.count.map(x => x)', 'db?.one.count.map is not a function'],
	['[1].map(x => fail("no"))', 'no'],
	[
		'[2, 1].sort((a, b) => later(a - b))',
		'[ASYNC-10012] Result of expression "(a, b) => later(a - b)" cannot be used in this context',
	],
	['never', 'never is not defined'],
	['null.x', "Cannot read properties of null (reading 'x')"],
	[
		'[function* () { yield db.later("a long text that is shortened").length }].map(g => [...g()])',
		'[ASYNC-10012] Result of expression "db.later("a lo ... ened")" cannot be used in this context. An "async function*" could wait for it',
	],
	[
		'new (class { constructor() { for (const x of cursor("a", 1)); } })',
		'[ASYNC-10013] Result of expression "cursor("a", 1)" cannot be iterated in this context. A method could wait for it',
	],
	...[
		['new (class { x = later(1) })', 'later(1)', '. A method could wait for it'],
		['({ set x(value) { later(value) } }).x = 5', 'later(value)', '. A method could wait for it'],
		['JSON.stringify({ a: 1 }, (key, value) => later(value))', '(key, value) => later(value)'],
		['JSON.parse("[1]", (key, value) => later(value))', '(key, value) => later(value)'],
		['JSON.stringify({ toJSON() { return later(1) } })', 'later(1)'],
		['for (const x of { [Symbol.iterator]: () => ({ next: () => later({}) }) });', 'next()'],
		['new Set({ [Symbol.iterator]: () => ({ next: () => ({ done: later(false) }) }) })', 'next()'],
		['[...(function* () { for (x of { [Symbol.iterator]: () => ({ next: () => later({}) }) }); })()]', 'next()'],
		['new Float64Array(3).filter(x => later(x))', 'x => later(x)'],
		['JSON.stringify({ get a() { return later(1) } })', 'toJSON()'],
		['Object.values({ get a() { return later(1) } }).join()', 'toString()'],
	].map(([script, excerpt, advice = '']) => [
		script,
		`[ASYNC-10012] Result of expression "${excerpt}" cannot be used in this context${advice}`,
	]),
	['[...5]', '5 is not iterable'],
	['(db?.none)()', 'db.none is not a function'],
	['(db.none?.none)()', 'db.none?.none is not a function'],
	['a b', 'Missing semicolon. (1:1)'],
	['eval("a b")', 'Missing semicolon. (1:1)'],
	...['later(1)', '(later(1))'].map(value => [
		`function f() { await ${value} }`,
		"'await' is only allowed within async functions and at the top levels of modules. (1:15)",
	]),
	['Function("}, () => {")', 'Single function literal required'],
	['var Map = 5', '"Map" can\'t be replaced: the shell needs it itself'],
	['function Promise() {}', '"Promise" can\'t be replaced: the shell needs it itself'],
	['globalThis.Promise = 5; Promise()', "Promise constructor cannot be invoked without 'new'"],
])('%s fails with a message in terms of the script', async (script, message) => {
	// A script that wrongly succeeds gives its value here, and the test then fails for want of the
	// message.
	const error = await run(script).catch(error => error);
	expect(error.message.split('\n')[0]).toBe(message);
});

test('what a script itself waits for does not go on after an interruption', async () => {
	const { context, run } = createShell();
	const script = 'try { for (const x of [1, 2, 3]) { log.push(x); await next() } } catch { log.push("caught") }';
	// The count changes while the script waits for an ordinary promise. The runtime's `goOn` then
	// finds another count than at the start and throws, so neither 2 nor "caught" gets into the
	// log.
	context.next = () => {
		Object.assign(context, { [interruptions]: 1 });
		return Promise.resolve();
	};
	await expect(run(script)).rejects.toThrow('interrupted');
	expect(context.log).toEqual([1]);
	// The count still stands at 1, but it rose before this script began, so this one isn't
	// stopped.
	expect(await run('await 5')).toBe(5);
});

test("the methods of newer engines' iterators refuse functions that ask the database", async () => {
	// Without `process` in this context the runtime can't ask `node:util`, and takes any object
	// with the mark for a promise.
	const context = createContext({ later: () => Object.defineProperty(Promise.resolve(1), synthetic, { value: true }) });
	// A class declaration makes no property of the global object, where the runtime looks for
	// `Iterator`, hence the assignment. It has to come before the support code, which looks up the
	// methods once, when it runs.
	runInContext('class Iterator { forEach(f) { f(1) } }; this.Iterator = Iterator; var items = new Iterator()', context);
	const writer = new AsyncWriter();
	runInContext(writer.runtimeSupportCode(), context);
	const run = (script: string) => runInContext(writer.process(script), context);
	// The callback doesn't ask the database, so the script gives its value directly and nothing is
	// awaited here.
	expect(run('var sum = 0; items.forEach(x => { sum += x }); sum')).toBe(1);
	expect(() => run('items.forEach(x => later())')).toThrow('[ASYNC-10012]');
});

test("a script that can't be read fails with its place, and without that of the parser", () => {
	// The lookahead, with the `s` flag spanning lines, fails if " at " follows anywhere, as it
	// would in the parser's stack frames.
	expect(() => new AsyncWriter().process('1\na b')).toThrow(
		expect.objectContaining({ stack: expect.stringMatching(/^SyntaxError: Missing semicolon\. \(2:1\)(?!.* at )/s) }),
	);
});

test('functions show the text that was typed', async () => {
	const text = 'function () { return this.a   > 5 }';
	// The three spaces before `>` show that the typed text itself comes back, not a fresh print of
	// the code.
	expect(await run(`String(${text})`)).toBe(text);
	expect(await run('String(x => () => later(x))')).toBe('x => () => later(x)');
	// The runtime's `toString` leaves the text of classes as the engine gives it, so just its
	// beginning is compared.
	expect(await run('class A { m() { return later(1) } }; String(A).startsWith("class A")')).toBe(true);
});
