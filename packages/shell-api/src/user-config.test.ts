/*
 * Tests the validator of the CLI settings with a table of keys, values and expected complaints,
 * and then with its own defaults. The keys come from all three settings classes, so the way from
 * one validator to the next is tested too.
 */
import { expect, test } from 'vitest';
import { CliUserConfig, CliUserConfigValidator } from '.';

// The third column is the complaint without the key, which is put in front before comparing; null
// stays null through `&&`.
test.each([
	['displayBatchSize', 0, 'must be a positive integer'],
	['displayBatchSize', 0.5, null],
	['maxTimeMS', 0, 'must be null or a positive integer'],
	['snippetIndexSourceURLs', 'https://a.b;;', null],
	['snippetIndexSourceURLs', 'https://a.b;c', 'must be a ;-separated list of valid URLs'],
	['updateURL', '  ', null],
	['updateURL', 'not a url', 'must be a valid URL or empty'],
	['logLocation', 'a/b', 'must be a valid absolute path or undefined'],
	['oidcTrustedEndpoints', ['a', 1], 'must be undefined or an array of hostnames'],
	['toString', 1, 'is not a known config option'],
])('%s can be %j: %s', async (key, value, fault) =>
	expect(await CliUserConfigValidator.validate(key, value)).toBe(fault && `${key} ${fault}`),
);

test('all defaults are valid', async () => {
	// Settings that default to undefined are own fields as well, so they are tested here too.
	for (const [key, value] of Object.entries(new CliUserConfig())) {
		expect(await CliUserConfigValidator.validate(key, value)).toBeNull();
	}
});
