/*
 * Checks version comparison with short versions, pre-releases and unreadable ones, which pass
 * unless the caller says otherwise.
 */
import { expect, test } from 'vitest';
import { isVersionAtLeast, isVersionWithin } from './is-version-at-least';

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

test.each([
	['6.0.10', true],
	['7.0.0', false],
	['7.0.0-rc1', false],
	['7.0.2-rc1', true],
	['unknown', true],
])('a server of version %s lies in a range: %s', (version, expected) => {
	// 7.0.0-rc1 must fit neither part: it doesn't count as below 7.0.0, and it comes before 7.0.2.
	expect(isVersionWithin(version, '>=6.0.10 <7.0.0 || >=7.0.2')).toBe(expected);
	// A bare version is a lower bound, so 7.0.0 passes too.
	expect(isVersionWithin(version, '6.0.10')).toBe(true);
});
