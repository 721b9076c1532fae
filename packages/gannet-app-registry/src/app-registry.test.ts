/*
 * Checks that a registry takes its plugins and listeners down, that a plugin's helpers clean up in
 * order, and that a service locator throws when called on its own.
 */
import { expect, test } from 'vitest';
import { AppRegistry, createPluginHelpers, createServiceLocator } from '.';

test('a registry that deactivates ends its plugins in the order of activation and forgets everything', () => {
	const registry = new AppRegistry();
	const ended: string[] = [];
	for (const key of ['b', 'a']) registry.registerPlugin(key, { store: {}, deactivate: () => ended.push(key) });
	// Covers an activation without `deactivate`, and leaves a listener behind that `deactivate`
	// has to remove.
	registry.registerPlugin('no end of its own', { store: {} }).on('refresh-data', () => {});
	registry.deactivate();
	expect(ended).toEqual(['b', 'a']);
	expect([...registry.plugins.keys()]).toEqual([]);
	expect(registry.eventNames()).toEqual([]);
});

test('the helpers of a plugin abort first, then clean up in the order of adding', () => {
	const registry = new AppRegistry<{ event: [text: string] }>();
	const { on, addCleanup, cleanup, signal } = createPluginHelpers();
	const calls: string[] = [];
	const listener = (text: string) => calls.push(text);
	const remember = () => calls.push(`aborted: ${signal.aborted}, listeners: ${registry.listenerCount('event')}`);
	addCleanup(remember);
	on(registry, 'event', listener);
	on(registry, 'event', listener);
	addCleanup(remember);
	addCleanup(undefined);
	registry.emit('event', 'heard');
	cleanup();
	registry.emit('event', 'missed');
	// The listener was added twice, so one event is heard twice. `remember` was added twice but
	// runs once, at its first place: after the abort, before the two listeners go. Hence 2 and not
	// 0.
	expect(calls).toEqual(['heard', 'heard', 'aborted: true, listeners: 2']);
	expect(registry.listenerCount('event')).toBe(0);
});

test('a locator refuses to run outside of the location of services', () => {
	const locator = createServiceLocator(() => 1, 'countLocator');
	expect(locator).toThrow(/^Using service locator function "countLocator" outside of the service location lifecycle\./);
});
