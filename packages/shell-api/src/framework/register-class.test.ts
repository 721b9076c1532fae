import { InterruptFlag, VeltoshInterruptedError } from '@gannet/shell-errors';
import { beforeEach, expect, test } from 'vitest';
import { toShellResult } from '..';
import { getShellApiType, syntheticPromise } from './markers';
import { registerClass, signatures } from './register-class';
import { ShellApiClass } from './shell-classes';
import type { ShellState } from './shell-state';

let events: unknown[];
let state: ShellState;

beforeEach(() => {
	events = [];
	state = {
		interrupted: new InterruptFlag(),
		apiCallDepth: 0,
		emitApiCall: (event: object) => events.push([event, state.apiCallDepth]),
		transformError: (error: Error) => Object.assign(error, { wasTransformed: true }),
	} as unknown as ShellState;
});

abstract class Layer extends ShellApiClass {
	later: Promise<unknown> = Promise.resolve('late');

	inner(value: unknown): unknown {
		if (value instanceof Error) throw value;
		return value;
	}
}

class Base extends Layer {
	async wait(): Promise<unknown> {
		return this.later;
	}

	_hidden(): void {}
}
registerClass(Base, {
	name: 'TestBase',
	isAbstract: true,
	methods: { wait: { returnsPromise: true, returnType: 'this' }, inner: { deprecated: true } },
});

class Derived extends Base {
	outer(value: unknown): unknown {
		return this.inner(value);
	}
}
registerClass(Derived, { name: 'TestDerived', base: Base, methods: { outer: { apiVersions: [] } } });

const event = (method: string, className: string, deprecated = false, isAsync = false) => ({
	method,
	class: className,
	deprecated,
	isAsync,
});

test('calls are announced with their depth, under the class that declares them', async () => {
	const derived = new Derived(state);
	expect(derived.outer(5)).toBe(5);
	expect(await derived.wait()).toBe('late');
	expect(events).toEqual([
		[event('outer', 'TestDerived'), 0],
		[event('inner', 'TestBase', true), 1],
		[event('wait', 'TestBase', false, true), 0],
	]);
	expect(state.apiCallDepth).toBe(0);
	expect(syntheticPromise in derived.wait()).toBe(true);
});

test('a failure is transformed on its way out, that of the receiver is not', async () => {
	const derived = new Derived(state);
	expect(() => derived.outer(new Error('no'))).toThrow(expect.objectContaining({ wasTransformed: true }));
	derived.later = Promise.reject(new Error('no'));
	await expect(derived.wait()).rejects.toMatchObject({ wasTransformed: true });
	expect(state.apiCallDepth).toBe(0);
	expect(() => derived.outer.call({} as Derived, 5)).toThrow('[COMMON-90001] getShellInstanceState can only be called');
	await expect(derived.wait.call(undefined as unknown as Derived)).rejects.toThrow('getShellInstanceState');
});

test('an interruption ends the calls that wait, in their order, and refuses others', async () => {
	const derived = new Derived(state);
	let answer = (_: unknown) => {};
	derived.later = new Promise(resolve => {
		answer = resolve;
	});
	const ends: string[] = [];
	const waiting = ['first', 'second'].map(name => derived.wait().catch(error => ends.push(`${name} ${error.name}`)));
	expect(state.apiCallDepth).toBe(2);
	await state.interrupted.set();
	await Promise.all(waiting);
	answer('too late');
	expect(ends).toEqual(['first VeltoshInterruptedError', 'second VeltoshInterruptedError']);
	expect(state.apiCallDepth).toBe(0);
	events = [];
	expect(() => derived.outer(5)).toThrow(VeltoshInterruptedError);
	expect(events).toHaveLength(1);
	state.interrupted.reset();
	expect(derived.outer(5)).toBe(5);
});

test('the list of signatures has inherited methods too, but no abstract classes', () => {
	expect(signatures.TestBase).toBeUndefined();
	const { attributes } = signatures.TestDerived;
	expect(Object.keys(attributes)).toEqual(['outer', 'wait', 'inner']);
	expect(attributes.outer).toMatchObject({
		serverVersions: ['0.0.0', '999.999.999'],
		apiVersions: [0, 0],
		returnType: { type: 'unknown' },
	});
	expect(attributes.wait).toMatchObject({ inherited: true, returnType: 'TestDerived', returnsPromise: true });
});

test('what a value is doesn’t show in it', async () => {
	const derived = new Derived(state);
	expect(getShellApiType(derived)).toBe('TestDerived');
	expect(Object.keys(derived)).toEqual(['later']);
	const { help } = derived as unknown as { help(): unknown };
	const shown = { type: 'Help', printable: { attr: [] } };
	expect(await toShellResult(help)).toMatchObject(shown);
	expect(await toShellResult(help())).toMatchObject(shown);
	expect(await toShellResult(Promise.resolve(Promise.resolve(5)))).toEqual({ type: null, rawValue: 5, printable: 5 });
});
