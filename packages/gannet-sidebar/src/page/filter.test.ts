/*
 * Checks that a search text works both as a regular expression and as plain text, and that an
 * invalid one finds everything.
 */
import { expect, test } from 'vitest';
import { makeFilterPattern } from './filter';

test.each([
	['prod (1)', ['Prod (1)', 'prod 1']],
	['prod', ['Prod', 'Prod (1)', 'prod 1']],
	['^prod$|staging', ['Prod', 'Staging']],
	['prod (', ['Prod', 'Prod (1)', 'prod 1', 'Staging']],
])('%s finds %j', (text, found) => {
	const pattern = makeFilterPattern(text);
	expect(['Prod', 'Prod (1)', 'prod 1', 'Staging'].filter(name => pattern?.test(name) ?? true)).toEqual(found);
});
