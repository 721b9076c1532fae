/*
 * Checks how namespace texts are split and classified, how a list of them is sorted, and when a
 * database name has to be quoted in a "use" command.
 */
import { getUseCommand, Namespace } from '@gannet/veltodb-ns';
import { expect, test } from 'vitest';

// Each row lists only the fields that matter for it. An oplog may contain a "$" and still be
// normal, while another collection may not.
test.each([
	['test.users', { database: 'test', collection: 'users', dotIndex: 4, normal: true, specialish: false }],
	['test', { database: 'test', collection: '', dotIndex: -1, validCollectionName: false }],
	['a.b.c', { database: 'a', collection: 'b.c' }],
	['test.system.views', { system: true, special: true }],
	['local.oplog.$main', { oplog: true, special: true, normal: true, validCollectionName: true }],
	['admin.users', { special: false, specialish: true }],
	['config.chunks', { special: true }],
	['db.$cmd.sys.inprog', { command: true, special: true }],
	['db.foo$bar', { command: false, normal: false, validCollectionName: false }],
	[`${'x'.repeat(128)}.a`, { validDatabaseName: true }],
	[`${'x'.repeat(129)}.a`, { validDatabaseName: false }],
	['a b.c', { validDatabaseName: false }],
])('%s', (ns, expected) => {
	expect(new Namespace(ns)).toMatchObject(expected);
});

test('sorts by name and leaves the server’s own to the end', () => {
	// "local.x" stays before "admin.z" because the server's own keep the order they came in.
	expect(Namespace.sort(['local.x', 'b.y', 'admin.z', 'a.w'])).toEqual(['a.w', 'b.y', 'local.x', 'admin.z']);
});

// A hyphen may stand inside a bare name but not begin it, hence the quotes around "-1".
test.each([
	['shop', 'use shop'],
	['my-café_2', 'use my-café_2'],
	["(db['dropDatabase']())", `use("(db['dropDatabase']())")`],
	['a;b', 'use("a;b")'],
	['= "x"', 'use("= \\"x\\"")'],
	['-1', 'use("-1")'],
])('"%s" is used by %s', (database, command) => expect(getUseCommand(database)).toBe(command));
