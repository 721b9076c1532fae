/*
 * Checks which inputs leave the history and which stay, with or without redaction.
 */
import { expect, test } from 'vitest';
import { changeHistory } from '.';

test.each([
	['db.auth("ann", "pw")', undefined],
	['x = connect("veltodb://a:b@c")', undefined],
	['new Velto()', undefined],
	['db.getVelto()', 'db.getVelto()'],
	['db.AUTH()', 'db.AUTH()'],
	['db.authors.find({ mail: "ann@example.com" })', 'db.authors.find({ mail: "<email>" })'],
])('%s', (input, kept) => {
	// This older entry holds an address that redaction would change, so it shows that only the
	// newest one is touched.
	const older = 'ann@example.com';
	const history = [input, older];
	changeHistory(history, 'redact-sensitive-data');
	expect(history).toEqual(kept === undefined ? [older] : [kept, older]);
	const plain = [input];
	changeHistory(plain, 'keep-sensitive-data');
	expect(plain).toEqual(kept === undefined ? [] : [input]);
});
