/*
 * Checks that log lines in JSON and in text come out as the same kind of entry, and that other
 * lines are refused.
 */
import { expect, test } from 'vitest';
import { parseAnyLogEntry } from './log-entry';

test('lines of JSON have names for everything', () => {
	const line =
		'{"t":{"$date":"2027-01-01T00:00:00Z"},"s":"W","c":"CONTROL","id":5,"ctx":"main","msg":"no","attr":{"a":1}}';
	expect(parseAnyLogEntry(line)).toEqual({
		id: 5,
		timestamp: '2027-01-01T00:00:00Z',
		severity: 'W',
		component: 'CONTROL',
		context: 'main',
		message: 'no',
		attr: { a: 1 },
	});
	expect(parseAnyLogEntry('{"msg":"no"}').timestamp).toBeUndefined();
	// A bare number is valid JSON, so it gives an entry whose fields are all undefined.
	expect(parseAnyLogEntry('5').message).toBeUndefined();
});

test.each([
	[
		' 2019-03-01 I  CONTROL  [initandlisten] ** WARNING: [x] y ',
		['2019-03-01', 'I', 'CONTROL'],
		'initandlisten',
		'** WARNING: [x] y',
	],
	['2019-03-01 [main]   a  b', ['2019-03-01', '', ''], 'main', 'a  b'],
	['[main] a', ['', '', ''], 'main', 'a'],
	['a[b]c', ['a', '', ''], 'b', 'c'],
])('"%s" is read as text', (line, [timestamp, severity, component], context, message) =>
	expect(parseAnyLogEntry(line)).toEqual({ timestamp, severity, component, context, message }),
);

// `null` parses as JSON but is then tried as text, where it has no brackets; `a []` fails because
// an empty pair can't be the context.
test.each(['no context', 'null', 'a []', `${'a'.repeat(1e5)}`, `${'a ['.repeat(1e4)}`])('%.20s is refused', line =>
	expect(() => parseAnyLogEntry(line)).toThrow(`Could not parse line ${JSON.stringify(line)}`),
);
