/*
 * Checks the abbreviation at its edges: a missing value, rounding into the next unit, and numbers
 * beyond the last.
 */
import { expect, test } from 'vitest';
import { abbreviate, countUnits } from './abbreviate';

test.each([
	[undefined, 'N/A'],
	[999, '999'],
	[1000, '1k'],
	[1234, '1.2k'],
	[999_960, '1.0m'],
	[2.5e15, '2500.0t'],
])('%s is written as %s', (count, text) => {
	expect(abbreviate(count, countUnits)).toBe(text);
});
