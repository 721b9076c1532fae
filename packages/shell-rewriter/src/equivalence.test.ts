/*
 * Checks that rewritten code gives the same as the script it was made from, for scripts drawn at
 * random from a small grammar and for a fixed list of hard cases. Both go through `expectSame`,
 * which runs the script as it stands and then its rewritten form twice: with a `later` that
 * returns its argument, and with one that returns a marked promise. `evaluate` gives each run a
 * context of its own and turns the outcome, be it a value, an error or a promise, into text that
 * can be compared.
 */
import { isPromise } from 'node:util/types';
import { createContext, runInContext, Script } from 'node:vm';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { AsyncWriter } from './index';

/** Scripts over the variables a to c, which get some of their values by `later`. All of them end, and few fail. */
const { script } = fc.letrec<{ value: string; statement: string; block: string; script: string }>(tie => {
	// With so few names, declarations, parameters and assignments often meet on the same one. The
	// context of `evaluate` starts all three at 0, so a script may read one that it has never
	// declared.
	const name = fc.constantFrom('a', 'b', 'c');
	// Draws each part by itself and strings the texts together: `'(', name, ' = ', value, ')'` may
	// give `(b = 2)`. Where `name` stands twice, the two may differ.
	const join = (...parts: (string | fc.Arbitrary<string>)[]) =>
		fc.tuple(...parts.map(part => (typeof part === 'string' ? fc.constant(part) : part))).map(texts => texts.join(''));
	const value = tie('value');
	const block = tie('block');
	// The first choice of each `oneof` is its way out, taken once the depth is used up. It has to
	// stay one that nests little: constants for values, a bare expression for statements.
	return {
		value: fc.oneof(
			{ maxDepth: 3, depthSize: 'small' },
			fc.constantFrom('1', '2', '"x"', 'a', 'b', 'c', 'undefined', 'null', '[1, 2]', '({ p: 1 })'),
			join('(', value, ' + ', value, ')'),
			join('(', value, ' || ', value, ')'),
			join('[', value, ', ...[', value, ']]'),
			join('(', name, ' = ', value, ')'),
			join('String(', value, ').length'),
			join('(x => x + ', value, ')(', value, ')'),
			join('(function ({ p = ', value, ' }, ...q) { ', block, ' return [p, q, this === undefined] })({}, ', value, ')'),
			join('[3, 1, 2].sort((x, y) => x - y).map(x => [x, ', value, '])'),
			join('(', value, ')?.p?.q'),
			join('typeof ', value),
			join('later(', value, ')'),
			// Parameters may be declared again, and functions have their names.
			join('(function (', name, ', ', name, ' = ', value, ') { ', block, ' return [a, b, c] })(', value, ')'),
			join('(function (', name, ') { ', block, ' function ', name, '() {} return [a, b, c] })(', value, ')'),
			join('[...new Set([1, 2])].filter(', name, ' => { ', block, ' return ', value, ' })'),
		),
		statement: fc.oneof(
			{ maxDepth: 3, depthSize: 'small' },
			join(value, ';'),
			join('var ', name, ' = ', value, ';'),
			join('if (', value, ') ', block, ' else ', block),
			join('for (let i = 0, n = 2; i < n; i++) { ', block, ' if (i) continue; }'),
			join('out: for (const x of [1, 2]) for (', name, ' of [3, 4]) { ', block, ' if (x > 1) break out; }'),
			join('for (var ', name, ' in { k: ', value, ' }) ', block),
			join('try { ', block, ' if (', value, ') throw ', value, '; } catch (e) { b = e } finally { c = ', value, '; }'),
			join('switch (', value, ') { case 1: ', block, ' break; default: ', block, ' }'),
			join('{ let [', name, ', d = 2] = [', value, ']; ', block, ' }'),
			join('new Set([1, 2]).forEach(', name, ' => { ', block, ' });'),
		),
		block: fc.array(tie('statement'), { maxLength: 2 }).map(statements => `{ ${statements.join(' ')} }`),
		script: fc.array(tie('statement'), { minLength: 1, maxLength: 4 }).map(statements => statements.join('\n')),
	};
});

/**
 * The grammar also gives scripts that no engine accepts, such as `function (a, a = 1)` or a `var`
 * within a block that has a `let` of that name. `process` would throw on them and fail the test.
 * They are only compiled here, not run.
 */
function isValid(code: string): boolean {
	try {
		return Boolean(new Script(code));
	} catch {
		return false;
	}
}

/** What the code gives, as text; a promise if that comes later. */
function evaluate(code: string, later: (value: unknown) => unknown): unknown {
	// Plain JSON drops undefined fields and writes null for undefined items. Here `[undefined,
	// null, NaN]` gives `["undefined","null",null]`, so the three can be told apart.
	const show = (value: unknown) => JSON.stringify(value, (_, item) => item ?? String(item));
	// Only the message counts, so the rewritten code has to fail in the same words as the script.
	const fail = (error: unknown) => (error as Error).message;
	try {
		const value = runInContext(code, createContext({ a: 0, b: 0, c: 0, later, process }));
		// The promise may come from the script's own context, whose `Promise` is another one than
		// here; `instanceof` would miss it. A rejected promise gives the same text as an error
		// thrown at once.
		return isPromise(value) ? value.then(show, fail) : show(value);
	} catch (error) {
		return fail(error);
	}
}

/**
 * `Symbol.for` gives the same symbol in all contexts, so code that runs within another one can
 * find the mark.
 */
const answerLater = (value: unknown) =>
	Object.defineProperty(Promise.resolve(value), Symbol.for('@@veltosh.syntheticPromise'), { value: true });

const writer = new AsyncWriter();
/**
 * Stands before each rewritten script, since each run starts in a new context. The semicolon keeps
 * a script that begins with a parenthesis from being read as a call of what stands before it.
 */
const support = `${writer.runtimeSupportCode()};\n`;

async function expectSame(code: string): Promise<void> {
	const expected = evaluate(code, value => value);
	// Outside of `evaluate`, so an error of the rewriter itself fails the test and is not taken
	// for an outcome of the script.
	const rewritten = support + writer.process(code);
	// What needn't wait doesn't.
	expect(evaluate(rewritten, value => value)).toBe(expected);
	// Here the outcome may be a promise. In the check before, without `await`, a promise would
	// fail, even one for the right text.
	expect(await evaluate(rewritten, answerLater)).toBe(expected);
}

// The list at the end makes the last values of the variables the result, whatever the statements
// gave. The filter draws again for what it refuses, so 150 valid scripts are run.
test('scripts do the same as ever, whether or not they have to wait', { timeout: 180_000 }, () =>
	fc.assert(fc.asyncProperty(script.map(code => `${code};\n[a, b, c]`).filter(isValid), expectSame), { numRuns: 150 }),
);

// Each case ends with an expression that shows what matters, and its code is the name of its test.
// In `[b, a] = [2, (b ||= later(3))]`, `b` starts at 0, so the right side is `[2, 3]`, and the
// swap after it gives `[2,3]` for `[a, b]`. Were `b` assigned before the second item is evaluated,
// `||=` would keep 2 and the result would be `[2,2]`.
test.each([
	// What is declared twice.
	'function f(a) { var a = a || {}; later(1); return a } f({ old: true })',
	'function f(a) { for (var a = a, n = 3; a < n; a++) later(1); return [a, n] } f(1)',
	'function f(a) { for (var a in { x: 1 }) later(1); for (var a of [a, a + 1]) later(1); return a } f(1)',
	'function f(a, b = () => a) { var a = 5; later(1); return [a, b()] } f(1)',
	'function f() { var arguments; later(1); return arguments.length } f(1, 2)',
	'function f() { var a; function a() {} later(1); return typeof a } f()',
	'function f() { later(1); return a(); async function a() {} function a() { return 2 } } f()',
	'function f(a) { if (later(true)) { function a() {} } return a } f(4)',
	'for (const a of [later(1)]) { function a() {} function b() {} } [a, typeof b]',
	'b = later(1); const before = b; try { throw 1 } catch (b) { { function b() {} } } [before, typeof b]',
	'function f(a) { switch (later(2)) { case 1: function a() {} case 2: function g() { return 5 } } return [a, g()] } f(4)',
	'switch (a) { case 1: function a() {} default: later(a); b = typeof a } [a, b]',
	'if (later(true)) { function f() { return 1 } } f = () => 2; globalThis.f()',
	// All values are there before any of them is assigned.
	'let low = 1, high = 2; const next = () => low; [low, high] = [5, later(next()) + 1]; [low, high]',
	'var low = 1; const next = () => low; var [low, high] = [5, later(next()) + 1]; [low, high]',
	'[b, a] = [2, (b ||= later(3))]; [b, a] = [a, b]; [a, b]',
	'const f = x => (later(x), [a, b] = [later(x), 5]); [f(1), a, b]',
	// What ends otherwise than it began to.
	'function f(n) { return f(n + 1) + 1 } let r; try { r = f(0) } catch (e) { r = e.name } r',
	'function f() { try { return later(5) } finally { return } } f()',
	'function f() { for (const x of [1, 2]) { try { return 5 } finally { if (later(x) > 1) break; continue } } } f()',
	// What is called on something.
	'const o = { v: 3, m() { return later(this.v) } }; [(o?.m)(), (o?.m)`x`, o?.["m"](), delete o?.v, delete o.none?.v, o]',
	'(() => { delete (1)?.p })()',
	'const p = new Proxy({ a: 1 }, { get(o, key) { if (key in o) return o[key]; throw key } }); [{ p }.p.a]',
	'function A(x) { this.x = x } function B(x) { A.call(this, later(x)) } new B(3)',
	// Functions that the language's methods call.
	'const s = new Set([1]), seen = []; s.forEach(x => { seen.push(later(x)); if (x < 4) s.add(x + 1) }); seen',
	'const seen = []; new Map([[1, 2]]).forEach(function (...args) { seen.push(later(this.x), args) }, { x: 9 }); seen',
	'[Array.from({ length: 3 }, (_, i) => later(i * 2)), Array.from(new Set([1, 2]), (...args) => later(args))]',
	'"a-1 b-2".replace(/(?<l>\\w)-(\\d)/g, (match, l, d, at, text, groups) => later(l + d + at + text + groups.l))',
	'const seen = []; "abc".replace(/./g, x => { seen.push(later(x)); return seen })',
	'"abab".replaceAll("a", (...args) => later(args)) + "abab".replace("b", () => "$&")',
	'function f() { return [].map.call(arguments, x => later(x * 2)).concat([].filter.apply("ab", [later])) } f(1, 2)',
	'const l = [1, 2, 3]; const seen = []; l.forEach(x => { l.push(later(9)); seen.push(x) }); [l, seen]',
	'const l = [1, 2, 3]; [l.filter((x, i) => { l[i] = 0; return later(x > 1) }), l]',
	'const l = [1, , 3], seen = []; l.find(x => { l.length = 1; seen.push(String(x)); return later(false) }); seen',
	'const keep = []; for (const each of ["forEach", "map"]) [1, 2][each](x => { keep.push(later(x)) }); keep',
	'class L extends Array {} [L.from([1, 2]).map(x => later(x)) instanceof L]',
	// Iterators of the script.
	'const reader = { n: 0, next() { return later({ value: this.n++ }) } }; reader.next().value + reader.next().value',
	'function* g() { yield yield 1 } function* h() { yield* g() } const i = h(); [i.next(), i.next(5), i.next()]',
	`const log = [], endless = { [Symbol.iterator]: () => ({ i: 0, next() { return { value: this.i++ } }, return() { log.push(this.i); return {} } }) };
		for (const x of endless) if (later(x) > 2) break;
		const [a, b] = endless; [log, a, b]`,
])('%s', expectSame);
