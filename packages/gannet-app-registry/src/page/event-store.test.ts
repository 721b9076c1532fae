/*
 * Pins down the order in which actions and state changes reach their listeners, also when a
 * listener calls another action or throws.
 */
import { expect, test } from 'vitest';
import { createActions, StateStore } from './event-store';

test('an action that a listener calls comes after the present one has reached all', () => {
	const heard: string[] = [];
	const actions = createActions<{ first: [name: string]; second: [] }>(['first', 'second']);
	actions.first.listen(name => {
		heard.push(`one ${name}`);
		actions.second();
	});
	const stop = actions.first.listen(name => heard.push(`other ${name}`));
	actions.second.listen(() => heard.push('second'));
	actions.first('a');
	stop();
	actions.first('b');
	// `second` is called while `first` is still being delivered, so it waits until `other a` is
	// in.
	expect(heard).toEqual(['one a', 'other a', 'second', 'one b', 'second']);
});

test('an action goes on after a listener that failed', () => {
	const actions = createActions<{ run: [] }>(['run']);
	let calls = 0;
	actions.run.listen(() => {
		// The error reaches the caller, but delivery has to be open again afterwards, or the next
		// call would only queue and `calls` would stay 1.
		if (++calls === 1) throw new Error('broken');
	});
	expect(() => actions.run()).toThrow('broken');
	actions.run();
	expect(calls).toBe(2);
});

test('a store tells changes only', () => {
	const store = new StateStore({ a: 1, b: 2 });
	const heard: object[] = [];
	store.listen(state => heard.push(state));
	// Equal to the present value, so nobody hears of it; `heard` gets the second change alone.
	store.setState({ a: 1 });
	store.setState({ a: 2, b: 2 });
	expect(heard).toEqual([{ a: 2, b: 2 }]);
});
