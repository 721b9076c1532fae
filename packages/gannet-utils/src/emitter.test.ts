/*
 * Checks that listeners may change the subscriptions, and even emit again, while an emission is
 * running.
 */
import { expect, test } from 'vitest';
import { Emitter } from '.';

test('an emission reaches the listeners it began with, and a single-use one only once', () => {
	const emitter = new Emitter<{ event: [text: string] }>();
	const heard: string[] = [];
	const second = (text: string) => heard.push(`second ${text}`);
	const first = (text: string) => {
		heard.push(`first ${text}`);
		// The outer emission keeps its list of three. The nested one finds the single-use listener
		// and the re-added second, and uses the former up, so the outer one skips it.
		emitter.removeListener('event', first).removeListener('event', second).on('event', second);
		emitter.emit('event', 'nested');
	};
	emitter.on('event', first).once('event', text => heard.push(`once ${text}`));
	emitter.on('event', second).emit('event', 'outer');
	expect(heard).toEqual(['first outer', 'once nested', 'second nested', 'second outer']);
	expect(emitter.listeners('event')).toEqual([second]);
	expect(emitter.removeAllListeners('event').eventNames()).toEqual([]);
});
