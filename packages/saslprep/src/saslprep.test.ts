import { expect, test } from 'vitest';
import { saslprep } from './index';

test.each([
	// the examples of RFC 4013
	['I\u00adX', 'IX'],
	['user', 'user'],
	['USER', 'USER'],
	['\u00aa', 'a'],
	['\u2168', 'IX'],
	// and others
	['a\u00a0b', 'a b'],
	['\ufb01n', 'fin'],
	['\u0627\u0031\u0628', '\u0627\u0031\u0628'],
	['\u{1d400}', 'A'],
	['', ''],
])('prepares %j', (text, prepared) => expect(saslprep(text)).toBe(prepared));

test.each([
	['a control character', '\u0007', 'prohibited'],
	['a private character of the last plane', '\u{10fffd}', 'prohibited'],
	['half a surrogate pair', '\ud800', 'prohibited'],
	['a letter newer than Unicode 3.2', '\u0221', 'not assigned'],
	['right to left that ends with a digit', '\u0627\u0031', 'begin and end'],
	['Hebrew beside Latin', '\u05d0a\u05d0', 'both directions'],
])('refuses %s', (_, text, reason) => expect(() => saslprep(text)).toThrow(reason));
