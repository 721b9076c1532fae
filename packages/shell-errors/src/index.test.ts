/*
 * Checks what the package's index exports: how errors carry their codes, how driver messages are
 * reworded, and how an interruption reaches waiting work. The flag tests run in a fixed order,
 * because one flag keeps its state from `set()` until `reset()`.
 */
import { expect, test } from 'vitest';
import {
	getScopeFromErrorCode,
	InterruptFlag,
	isShouldReportAsBugError,
	rephraseVeltoError,
	uncatchable,
	VeltoshCommandFailed,
	VeltoshInternalError,
	VeltoshInterruptedError,
	VeltoshInvalidInputError,
} from '.';

test('an error begins with its code, from which its scope is known', () => {
	const error = new VeltoshInvalidInputError('no', 'COMMON-10001', { a: 1 });
	expect(error).toMatchObject({
		name: 'VeltoshInvalidInputError',
		message: '[COMMON-10001] no',
		code: 'COMMON-10001',
		scope: 'COMMON',
		metadata: { a: 1 },
	});
	// Without a code or metadata those keys are absent, not undefined; `message` is an own
	// property too, but not enumerable.
	expect(Object.keys(new VeltoshInvalidInputError('no'))).toEqual(['name']);
	expect(new VeltoshCommandFailed('ping').message).toMatch(/^\[COMMON-10004\] Command ping returned ok: 0\./);
	expect([new VeltoshInternalError('no'), error, null].map(isShouldReportAsBugError)).toEqual([true, false, false]);
	expect([undefined, '', 'code'].map(getScopeFromErrorCode)).toEqual([undefined, undefined, undefined]);
	expect(uncatchable in new VeltoshInterruptedError()).toBe(true);
});

// The last row has the code that the rule looks for, but "Veltosh" has a small letter after
// "Velto", so the name doesn't fit.
test.each([
	['VeltoServerError', 'not master', 'not primary - consider using db.getVelto().setReadPref()'],
	['VeltoServerError', 'use db.runCommand', 'use db.runCommand'],
	['VeltoshRuntimeError', 'not master', 'not master'],
])('%s "%s" reads %s', (name, message, expected) => {
	const error = Object.assign(new Error(message), { name, code: 13435 });
	expect(rephraseVeltoError(error)).toBe(error);
	expect(error.message).toMatch(expected);
});

test('the flag fails what waits, and what comes later until it is reset', async () => {
	const flag = new InterruptFlag();
	flag.checkpoint();
	const { promise } = flag.asPromise();
	// Destroying one handle removes only its own listener: the promise taken before it must still
	// fail.
	flag.asPromise().destroy();
	await flag.set();
	await expect(promise).rejects.toThrow(VeltoshInterruptedError);
	await expect(flag.asPromise().promise).rejects.toThrow(VeltoshInterruptedError);
	expect(() => flag.checkpoint()).toThrow(VeltoshInterruptedError);
	flag.reset();
	flag.checkpoint();
});

test('what has to be cleaned up is, before the interruption is told', async () => {
	const flag = new InterruptFlag();
	const order: string[] = [];
	const never = () => new Promise<never>(() => {});
	const run = (onInterrupt: () => unknown) =>
		flag.withOverrideInterruptBehavior(never, onInterrupt).catch(error => order.push(error.name));

	// The clean-up finishes a tick late, so the order shows that the caller's error waits for it.
	const clean = run(async () => {
		await Promise.resolve();
		order.push('clean');
	});
	// A clean-up that fails still settles the wait, and its own error gives way to the
	// interruption.
	const failing = run(() => Promise.reject(new Error('no')));
	await flag.set();
	await Promise.all([clean, failing]);
	expect(order).toEqual(['clean', 'VeltoshInterruptedError', 'VeltoshInterruptedError']);
	// The flag is still set, so the checkpoint throws before the action or clean-up starts: only
	// the error's name is added.
	await run(() => order.push('never'));
	expect(order).toHaveLength(4);

	flag.reset();
	expect(await flag.withOverrideInterruptBehavior(async () => 5, never)).toBe(5);
	await expect(flag.withOverrideInterruptBehavior(() => Promise.reject(new Error('own')), never)).rejects.toThrow(
		'own',
	);
});
