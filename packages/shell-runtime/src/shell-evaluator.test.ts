import { createContext, runInContext } from 'node:vm';
import type { ShellResult } from '@gannet/shell-api';
import type { CallSite } from '@gannet/shell-rewriter';
import { beforeEach, expect, test } from 'vitest';
import { interruptions } from './runtime';
import { describeStack } from './script-stack';
import { type EvaluationFunction, ShellEvaluator } from './shell-evaluator';

let calls: unknown[][];
let events: unknown[][];
let printed: unknown[];
let scripts: string[];
let evaluator: ShellEvaluator;
const context = createContext({});

const command = (name: string, flags: object = { isDirectShellCommand: true }) =>
	Object.assign((...args: unknown[]) => {
		calls.push([name, ...args]);
		return `${name} done`;
	}, flags);

beforeEach(() => {
	[calls, events, printed, scripts] = [[], [], [], []];
	const state = {
		shellApi: {
			use: command('use'),
			show: command('show'),
			it: command('it'),
			raw: command('raw', { isDirectShellCommand: true, acceptsRawInput: true }),
			print: command('print', {}),
		},
		messageBus: { emit: (...event: unknown[]) => events.push(event) },
		transformError: (error: Error) => Object.assign(error, { wasTransformed: true }),
		evaluationListener: {
			onPrint: (values: ShellResult[]) => void printed.push(...values.map(value => value.printable)),
		},
	};
	evaluator = new ShellEvaluator(state as never);
});

const evaluate: EvaluationFunction = code => {
	scripts.push(code);
	return runInContext(code, context, { displayErrors: false });
};
const run = async (input: string) => (await evaluator.customEval(evaluate, input, context, '')).printable;

test.each([
	['show dbs;', ['show', 'dbs']],
	['  use   admin ', ['use', 'admin']],
	['it', ['it']],
	['show dbs ;', ['show', 'dbs']],
	["use 'my; shop'", ['use', 'my; shop']],
	['raw  a  b;', ['raw', 'a  b;']],
])('"%s" is a command', async (input, call) => {
	expect(await run(input)).toBe(`${call[0]} done`);
	expect(calls).toEqual([call]);
	expect(scripts).toEqual([]);
});

test.each(['use (1)', 'print 1', 'constructor x', 'it = 3', 'it => it.x', 'it >>= 1', 'it, 1', 'it.x'])(
	'"%s" is a script',
	async input => {
		await run(input).catch(() => {});
		expect(calls).toEqual([]);
	},
);

test('a command ends with its line; what follows is evaluated after it', async () => {
	expect(await run('use shop\r\nshow dbs\n\n1 +\n1')).toBe(2);
	expect(calls).toEqual([
		['use', 'shop'],
		['show', 'dbs'],
	]);
	expect(printed).toEqual(['use done', 'show done']);
});

test('a command ends with its semicolon', async () => {
	expect(await run('use "shop"; 1 + 1; 3')).toBe(3);
	expect(await run('use shop;show dbs;\nvar quit = 3\nquit')).toBe(3);
	expect(calls).toEqual([
		['use', 'shop'],
		['use', 'shop'],
		['show', 'dbs'],
	]);
});

test('pasted text ends with the part in which it was interrupted', async () => {
	Object.assign(context, { interrupt: async () => Object.assign(context, { [interruptions]: 1 }) });
	await expect(run('interrupt()\nuse shop\nuse admin')).rejects.toThrow('interrupted');
	expect([calls, printed]).toEqual([[], []]);
});

test('a script ends before a command, unless that is a part of it', async () => {
	expect(await run('var a = 1\na + 1\nuse shop\n`\nshow dbs`.length\nit')).toBe('it done');
	expect(printed).toEqual([2, 'use done', 9]);
	calls.length = 0;
	await expect(run('f(\nuse shop')).rejects.toThrow('Unexpected token');
	expect(calls).toEqual([]);
});

test('inputs are announced without their secrets, and not at all when they may hold a password', async () => {
	await run('"veltodb://me:secret@shop.example/"');
	await run('var connect = 1');
	await expect(run('a b')).rejects.toThrow('Missing semicolon');
	expect(events).toEqual([['veltosh:evaluate-input', { input: expect.not.stringContaining('secret') }]]);
	expect(scripts[0]).toContain('VeltoshAsyncWriterError');
	expect(scripts[1]).not.toContain('class VeltoshAsyncWriterError');
});

test("an error's stack names the lines that were typed, and nothing of the program", async () => {
	Object.assign(runInContext('Error', context), {
		stackTraceLimit: 50,
		prepareStackTrace: (error: Error, calls: CallSite[]) => describeStack(error, calls, evaluator.findPlace),
	});
	const script =
		'use shop\n1;\nuse shop\nconst own = () => { throw new TypeError("no") }\n[later].map(\n\tf => f()\n)\nfunction later() {\n\town()\n}';
	const { stack } = (await run(script).catch(error => error)) as Error;
	expect(stack).toBe('TypeError: no\n    at own (line 4)\n    at later (line 9)\n    at line 6\n    at line 5');
	// Nobody called what goes on after waiting.
	const later = (await run('await 1\nfunction f() { null.x }\nf()').catch(error => error)) as Error;
	expect(later.stack).toMatch(/\n {4}at f \(line 2\)\n {4}at line 3$/);
});

test('scripts fail with errors made for users', async () => {
	await expect(run('null.x')).rejects.toMatchObject({ wasTransformed: true });
	expect(await run('')).toBeUndefined();
});
