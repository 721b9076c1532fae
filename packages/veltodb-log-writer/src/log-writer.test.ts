/*
 * Checks the text that the log writer hands to its target, using a target that collects lines in
 * an array and a clock that stands still. The tests follow a record from the call to its printed
 * line, then the ways in which unusual attributes are made printable, and at last the records that
 * are refused and leave no line at all.
 */
import { ObjectId } from '@gannet/bson';
import { expect, test, vi } from 'vitest';
import { type LogRecord, VeltoLogWriter, veltoLogId } from '.';

function openWriter() {
	const lines: string[] = [];
	const target = {
		write(line: string, done?: () => void) {
			// An empty text is what flush sends to hear back from the target; it is no record.
			if (line) lines.push(line);
			done?.();
		},
		end: (done?: () => void) => done?.(),
	};
	return { lines, writer: new VeltoLogWriter('', null, target, () => new Date('2024-05-06T07:08:09.010Z')) };
}

test('writes each record as one line, its fields in their order', () => {
	const { lines, writer } = openWriter();
	const log = writer.bindComponent('GANNET-X');
	log.info(veltoLogId(1), 'ctx', 'msg', { id: new ObjectId('0123456789abcdef01234567'), n: 1.5 });
	// The line feed must come out escaped, or one record would take two lines. The level 2 gives
	// D2, and leaving it out gives D1.
	log.debug(veltoLogId(2), 'ctx', 'line\nfeed', undefined, 2);
	log.debug(veltoLogId(2), 'ctx', 'msg');
	// A time given with the record wins over the clock.
	log.write({ s: 'F', c: 'OTHER', id: veltoLogId(3), ctx: 'ctx', msg: 'msg', t: new Date(0) });
	const start = '{"t":{"$date":"2024-05-06T07:08:09.010Z"}';
	expect(lines).toEqual([
		`${start},"s":"I","c":"GANNET-X","id":1,"ctx":"ctx","msg":"msg","attr":{"id":{"$oid":"0123456789abcdef01234567"},"n":1.5}}\n`,
		`${start},"s":"D2","c":"GANNET-X","id":2,"ctx":"ctx","msg":"line\\nfeed"}\n`,
		`${start},"s":"D1","c":"GANNET-X","id":2,"ctx":"ctx","msg":"msg"}\n`,
		'{"t":{"$date":"1970-01-01T00:00:00Z"},"s":"F","c":"OTHER","id":3,"ctx":"ctx","msg":"msg"}\n',
	]);
});

const cycle: Record<string, unknown> = { big: 1n, list: [{ name: 'x' }] };
// Neither a structured clone nor plain JSON gets rid of a cycle, so only the description is left.
cycle.self = cycle;
const failure = Object.assign(new TypeError('No'), { code: 7, extra: true });

// Attributes that are falsy, such as 0 or an empty text, are left out. For the copy, plain JSON
// turns the invalid date into null and drops the undefined member.
test.each([
	['nothing', 0, undefined],
	['an empty text', '', undefined],
	['an error', failure, { stack: failure.stack, name: 'TypeError', message: 'No', code: 7, extra: true }],
	['a cycle', cycle, { _inspected: '{"big":"1","list":[{"name":"x"}],"self":"[Circular]"}' }],
	[
		'a value that only survives as a copy',
		{ at: 1, toJSON: undefined, date: new Date(Number.NaN) },
		{ at: 1, date: null },
	],
])('writes %s as attributes', (_name, attributes, expected) => {
	const { lines, writer } = openWriter();
	writer.warn('C', veltoLogId(1), 'ctx', 'msg', attributes);
	const { attr } = JSON.parse(lines[0] as string);
	expect(attr).toEqual(expected);
	// toEqual overlooks undefined members and the order of keys, so both are compared here.
	expect(Object.keys(attr ?? {})).toEqual(Object.keys(expected ?? {}));
});

test('refuses a record without one of its fields', () => {
	const { lines, writer } = openWriter();
	const onError = vi.fn();
	writer.on('error', onError);
	const record = { s: 'I', c: 'C', id: veltoLogId(1), ctx: 'ctx', msg: 'msg' };
	const names = { s: 'a severity', c: 'a component', id: 'an id', ctx: 'a context', msg: 'a message' };
	for (const [field, name] of Object.entries(names)) {
		const done = vi.fn();
		expect(writer.write({ ...record, [field]: undefined } as LogRecord, done)).toBe(false);
		expect(done).toHaveBeenCalledWith(new TypeError(`Cannot log messages without ${name} field`));
	}
	writer.end();
	// The record is complete; only the end of the log makes it refused.
	expect(writer.write(record)).toBe(false);
	expect(onError).toHaveBeenLastCalledWith(expect.objectContaining({ code: 'ERR_STREAM_WRITE_AFTER_END' }));
	// Five for the missing fields and one for the write after the end.
	expect(onError).toHaveBeenCalledTimes(6);
	expect(lines).toEqual([]);
});
