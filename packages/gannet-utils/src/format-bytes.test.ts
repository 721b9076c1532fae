/*
 * Checks that units step by 1000, not 1024, and that zero has no decimals.
 */
import { expect, test } from 'vitest';
import { formatBytes } from './format-bytes';

test.each([
	[0, '0 B'],
	[512, '512.00 B'],
	[1000, '1.00 kB'],
	[1536, '1.54 kB'],
	[17_650_000_000, '17.65 GB'],
])('%d bytes are %s', (bytes, text) => {
	expect(formatBytes(bytes)).toBe(text);
});
