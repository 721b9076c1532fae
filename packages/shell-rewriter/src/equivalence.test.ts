import { createContext, runInContext, Script } from 'node:vm';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { AsyncWriter } from './index';

/** Scripts that need nothing of a database, over the variables a to c. All of them end, and few fail. */
const { script } = fc.letrec<{ value: string; statement: string; block: string; script: string }>(tie => {
	const name = fc.constantFrom('a', 'b', 'c');
	const join = (...parts: (string | fc.Arbitrary<string>)[]) =>
		fc.tuple(...parts.map(part => (typeof part === 'string' ? fc.constant(part) : part))).map(texts => texts.join(''));
	const value = tie('value');
	const block = tie('block');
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
		),
		block: fc.array(tie('statement'), { maxLength: 2 }).map(statements => `{ ${statements.join(' ')} }`),
		script: fc.array(tie('statement'), { minLength: 1, maxLength: 4 }).map(statements => statements.join('\n')),
	};
});

function isValid(code: string): boolean {
	try {
		return Boolean(new Script(code));
	} catch {
		return false;
	}
}

function evaluate(code: string): unknown {
	const show = (value: unknown) => JSON.stringify(value, (_, item) => item ?? String(item));
	try {
		return show(runInContext(code, createContext({ a: 0, b: 0, c: 0 })));
	} catch (error) {
		return (error as Error).message;
	}
}

test('scripts without a database do the same as ever, and synchronously', { timeout: 180_000 }, () => {
	const writer = new AsyncWriter();
	const state = ';\n[a, b, c]';
	const support = `${writer.runtimeSupportCode()};\n`;
	fc.assert(
		fc.property(script.map(code => code + state).filter(isValid), code => {
			expect(evaluate(support + writer.process(code))).toBe(evaluate(code));
		}),
		{ numRuns: 100 },
	);
});
