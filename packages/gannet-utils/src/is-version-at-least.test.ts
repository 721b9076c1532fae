import { expect, test } from 'vitest';
import { isVersionAtLeast } from './is-version-at-least';

test.each([
	['5.0.0', '5.0.0', true],
	['4.9', '5.0.0', false],
	['5.0', '5.0.0', true],
	['5', '4.4.0', true],
	['8.1.0-rc.0', '8.1.0', false],
	['8.1.0-rc.0', '8.1.0-alpha0', true],
	['unknown', '5.0.0', true],
])('a server of version %s knows what came with %s: %s', (version, least, expected) => {
	expect(isVersionAtLeast(version, least)).toBe(expected);
});

test('a caller may refuse servers whose version makes no sense', () => {
	expect(isVersionAtLeast('unknown', '5.0.0', false)).toBe(false);
});
