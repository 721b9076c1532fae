/*
 * Runs `redact` over single texts, over connection strings with awkward passwords, and over nested
 * values. Many expected texts depend on the order of the rules, since each rule sees what the ones
 * before it have left.
 */
import { redact } from '@gannet/veltodb-redact';
import { expect, test } from 'vitest';

const key = (label: string) => `-----BEGIN ${label}-----\nMIIabc\ndef==\n-----END ${label}-----`;

test.each([
	['', ''],
	['BinData(4, "aGVsbG8=")', 'BinData(4, "<base64>")'],
	['-----BEGIN CERTIFICATE-----\\nabc\\n-----END CERTIFICATE-----', '<certificate>'],
	[
		`a ${key('RSA PRIVATE KEY')} b ${key('PRIVATE KEY')} c ${key('OPENSSH PRIVATE KEY')}`,
		'a <private key> b <private key> c <private key>',
	],
	[key('CERTIFICATE'), key('CERTIFICATE')],
	['/usr/local/bin and /home//x', '/usr/<user>/bin and /home/<user>/x'],
	['file:///Users/ann/notes.txt', 'file:///Users/<user>/notes.txt'],
	['C:\\Users\\ann\\AppData\\x.log', 'C:\\Users\\<user>\\AppData\\x.log'],
	['"Ann@Example.com", ann@localhost', '"<email>", ann@localhost'],
	["to 'ann@example.com'", "to <email>'"],
	['at 10.0.0.255, 1234.5.6.7', 'at <ip address>, 1<ip address>'],
	['see https://example.com/a?b=c now', 'see <url> now'],
	['http://10.0.0.1:80/x', 'http://<ip address>:80/x'],
	['veltodb://a.example:1,b.example:2/db?x=1', '<veltodb uri>'],
	['veltodb://ann:pw@10.0.0.1:27017/db', '<veltodb uri><ip address>:27017/db'],
	['#schema/db.users #schema/db.cars', '#schema/<namespace> #schema/db.cars'],
])('%s', (text, expected) => {
	expect(redact(text)).toBe(expected);
});

test('no password of a connection string survives', () => {
	for (const scheme of ['veltodb', 'veltodb+srv'])
		for (const password of [
			'sesame',
			'se$ame!',
			'ses*am@e',
			'se/sa/me',
			'(sesame)',
			"se'same",
			'ses%40me',
			's@m%41!same',
			'x,sesame;y',
			'1.2.3.4sesame',
			'ses/home/ame',
		])
			for (const host of ['db.example.com', 'localhost:27017', '10.1.2.3', '[::1]:27017']) {
				// Each password meets each host under both schemes, 88 texts in all. The words
				// around the string show that a match ends at the blank.
				const text = redact(`connect ${scheme}://ann:${password}@${host}/db?w=1 now`);
				expect(text).not.toMatch(/ann|same|se\$|ses|\(/);
				expect(text).toMatch(/^connect <veltodb uri>.* now$/);
			}
});

test('goes through records and lists and leaves other values alone', () => {
	const date = new Date(0);
	// `JSON.parse` makes `__proto__` a field of the object's own, where a literal would set the
	// prototype. The copy must keep it as a field.
	const value = JSON.parse('{"__proto__": ["10.0.0.1", 5], "b": {"c": null}}');
	value.date = date;
	const result = redact(value);
	expect(JSON.stringify(result)).toBe(
		'{"__proto__":["<ip address>",5],"b":{"c":null},"date":"1970-01-01T00:00:00.000Z"}',
	);
	// The very same `Date` comes back, not a copy, since it is no plain record.
	expect(result.date).toBe(date);
});
