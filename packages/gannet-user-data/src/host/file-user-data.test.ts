/*
 * Tests `FileUserData` together with the backend that keeps its files on the disk, and the helpers
 * around them: retries, waiting for writes, clearing leftovers and the semaphore. Each test gets
 * its own base folder, and `open` makes a store for the folder 'Things' below it. The messages of
 * log lines are gathered in `logged`, because many failures are only logged and otherwise show as
 * false or undefined. Tests also put files in the folder by hand to play damage, links and foreign
 * files.
 */
import { existsSync } from 'node:fs';
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, stat, symlink, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { connect, createChannelPair, remote, serve } from '@gannet/ferrule-ipc';
import { forwardLogLines } from '@gannet/gannet-logging';
import { createSemaphore, type FileBackend, FileUserData, fileBackendName, z } from '@gannet/gannet-user-data';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createFileBackend, finishWrites, removeUnfinishedFiles } from '.';
import { waitForReaders } from './wait-for-readers';

/**
 * The default makes what is read differ from what is stored: {name: 'a'} is read as {name: 'a',
 * size: 1}.
 */
const schema = z.object({ name: z.string(), size: z.number().default(1) });
let basePath: string;
let logged: string[];

beforeEach(async () => {
	basePath = await mkdtemp(join(tmpdir(), 'gannet-user-data-'));
	logged = [];
	forwardLogLines(line => logged.push(JSON.parse(line).msg));
});
afterEach(async () => {
	// Takes the place of the collector, so that later lines don't go to a finished test.
	forwardLogLines(() => {});
	await rm(basePath, { recursive: true });
});

const open = (backend: FileBackend = createFileBackend(basePath)) =>
	new FileUserData(schema, { subdir: 'Things', backend });

test('keeps a record as it was given and reads it as the validator gives it', async () => {
	const things = open();
	// The unknown field reaches the disk, but the validator strips it on reading.
	const record = { name: 'a', unknown: true };
	expect(await things.write('one', record)).toBe(true);
	const file = join(basePath, 'Things', 'one.json');
	expect(await readFile(file, 'utf8')).toBe(JSON.stringify(record, null, 2));
	if (process.platform !== 'win32') expect((await stat(file)).mode & 0o777).toBe(0o600);
	expect(await things.readOne('one')).toEqual({ name: 'a', size: 1 });
	// The record is checked before anything is attempted, so this rejects although errors are
	// ignored by default, and it isn't logged.
	await expect(things.write('one', { name: 1 } as never)).rejects.toThrow(z.ZodError);
	expect(await things.delete('one')).toBe(true);
	expect(await things.delete('one')).toBe(false);
	expect(await things.readOne('one')).toBeUndefined();
	await expect(things.readOne('one', { ignoreErrors: false })).rejects.toMatchObject({ code: 'ENOENT' });
	// One line for the second deletion and one for each of the two reads of the missing file.
	expect(logged).toEqual(['Error deleting file', 'Error reading file', 'Error reading file']);
});

test('reads all records and leaves out what is broken', async () => {
	const things = open();
	expect(await things.readAll()).toEqual({ data: [], errors: [] });
	for (const name of ['a', 'b']) await things.write(name, { name });
	// A folder with the name of a record: it is listed, but reading it fails.
	await mkdir(join(basePath, 'Things', 'folder.json'));
	await writeFile(join(basePath, 'Things', 'broken.json'), '{"name": ');
	// Begins with a byte order mark, which `JSON.parse` would refuse if it weren't removed first.
	await writeFile(join(basePath, 'Things', 'b.json'), '\ufeff{"name": "b"}');
	// None of these names counts as a record. If one did, its null character would add a parsing
	// error to the two expected below.
	for (const file of ['.DS_Store', '._a.json', 'notes.txt']) await writeFile(join(basePath, 'Things', file), '\0');
	const { data, errors: none } = await things.readAll();
	// Sorted, because the order of a folder's listing is not part of what is tested.
	expect(data.map(({ name }) => name).sort()).toEqual(['a', 'b']);
	expect(none).toEqual([]);
	expect(logged.sort()).toEqual(['Error parsing data', 'Error reading file']);
	const { errors } = await things.readAll({ ignoreErrors: false });
	// 'Error' comes from the folder and 'SyntaxError' from the text that is cut off.
	expect(errors.map(({ name }) => name).sort()).toEqual(['Error', 'SyntaxError']);
});

test.each(['../x', '..x', 'y/../../x'])('refuses the id %s, whose file would lie elsewhere', async id => {
	const things = open();
	const refusal = `Invalid file path: '${id}.json' is not a subpath of ${join(basePath, 'Things')}.`;
	// Rejects even though errors are ignored by default: a false would hide the caller's mistake.
	await expect(things.write(id, { name: 'a' })).rejects.toThrow(refusal);
	await expect(things.delete(id)).rejects.toThrow(refusal);
	await expect(things.readOne(id)).rejects.toThrow(refusal);
	// The folder is checked as well as the file name.
	await expect(createFileBackend(basePath).read('../Things', 'x.json')).rejects.toThrow(/^Invalid file path/);
});

test('an update begins a missing record, keeps fields of newer versions, and leaves a damaged record alone', async () => {
	const things = open();
	expect(await things.updateAttributes('new', { name: 'a' })).toEqual({ name: 'a', size: 1 });
	expect(await things.updateAttributes('new', { size: 2 })).toEqual({ name: 'a', size: 2 });
	await things.write('newer', { name: 'a', color: 'red' } as never);
	// The new fields are merged into the raw content, not into the validated record, which has
	// already lost `color`.
	await things.updateAttributes('newer', { size: 2 });
	const newer = JSON.parse(await readFile(join(basePath, 'Things', 'newer.json'), 'utf8'));
	expect(newer).toEqual({ name: 'a', color: 'red', size: 2 });
	const damaged = join(basePath, 'Things', 'old.json');
	await writeFile(damaged, '{"name": "a", "si');
	// Only ENOENT lets an update begin a new record; a syntax error is passed on before anything
	// is written.
	await expect(things.updateAttributes('old', { name: 'b' })).rejects.toThrow(SyntaxError);
	expect(await readFile(damaged, 'utf8')).toBe('{"name": "a", "si');
	expect(await things.findUnreadable()).toEqual({ count: 1, folder: join(basePath, 'Things') });
});

test('a damaged record that has to make room is kept beside the new one', async () => {
	const things = open();
	expect(await things.readOrSetAside('one')).toEqual({});
	await things.write('one', { name: 'a' });
	expect(await things.readOrSetAside('one')).toEqual({ record: { name: 'a', size: 1 } });
	// Whole JSON, but of the wrong type. The validator's error has no `code`, which is how a
	// damaged record is told from a file that can't be read.
	await writeFile(join(basePath, 'Things', 'one.json'), '{"name": 5}');
	const { damagedFile = '' } = await things.readOrSetAside('one');
	expect(await things.findUnreadable()).toMatchObject({ count: 1 }); // it stays if there is no room for the new one
	await things.write('one', { name: 'b' });
	expect(await readFile(damagedFile, 'utf8')).toBe('{"name": 5}');
	// The copy lies in the same folder, yet is not read as a record.
	expect(await things.readAll()).toEqual({ data: [{ name: 'b', size: 1 }], errors: [] });
	await mkdir(join(basePath, 'Things', 'folder.json'));
	// An error with a code other than ENOENT is passed on, and nothing is set aside.
	await expect(things.readOrSetAside('folder')).rejects.toThrow('EISDIR');
});

// Root may write despite the mode, so the test would prove nothing there.
test.skipIf(process.getuid?.() === 0)('a file that may not be written is not replaced either', async () => {
	const things = open();
	await things.write('one', { name: 'a' });
	// Renaming asks only for rights on the folder, so the backend has to heed the mode of the file
	// itself.
	await chmod(join(basePath, 'Things', 'one.json'), 0o400);
	expect(await things.write('one', { name: 'b' })).toBe(false);
	expect(await things.readOne('one')).toMatchObject({ name: 'a' });
});

test.runIf(existsSync('/dev/shm'))('a record that the user has put elsewhere is changed there', async () => {
	const things = open();
	const elsewhere = join('/dev/shm', basename(basePath)); // another disk, so that nothing above it can be renamed into it
	onTestFinished(() => rm(elsewhere, { force: true }));
	// Made by hand, since no write has created the folder yet.
	await mkdir(join(basePath, 'Things'));
	await writeFile(elsewhere, '{"name": "a"}');
	await symlink(elsewhere, join(basePath, 'Things', 'one.json'));
	expect(await things.write('one', { name: 'b' })).toBe(true);
	// Read by its real path: had the link been replaced by a file, the old name would still be
	// here.
	expect(JSON.parse(await readFile(elsewhere, 'utf8'))).toEqual({ name: 'b' });
});

test('a file is whole at every moment, so that a kill leaves the old or the new one', async () => {
	const things = open();
	// A million characters each, so that reads have a chance to fall into the middle of a write.
	const names = ['a', 'b'].map(letter => letter.repeat(1_000_000)) as [string, string];
	await things.write('big', { name: names[0] });
	let isWriting = true;
	const writeOften = async () => {
		for (let i = 0; i < 10; i++) await things.write('big', { name: names[i % 2] as string });
	};
	// Ends the loop below even if a write throws.
	const writing = writeOften().finally(() => {
		isWriting = false;
	});
	while (isWriting) {
		const { data, errors } = await things.readAll({ ignoreErrors: false });
		expect(errors).toEqual([]);
		// Exactly one record, with one of the two full names; a mixture or a part would give false
		// or an error.
		expect(data.map(({ name }) => names.includes(name))).toEqual([true]);
	}
	await writing;
	// No temporary file is left beside the folder.
	expect(await readdir(basePath)).toEqual(['Things']);
});

test('a page works on the files of its host', async () => {
	const { ends, close } = createChannelPair();
	serve(connect(ends[0]), fileBackendName, createFileBackend(basePath));
	const things = open(remote(connect(ends[1]), fileBackendName));
	// Works only if the code ENOENT survives the channel, since it tells a missing record from an
	// unreadable one.
	expect(await things.updateAttributes('new', { name: 'a' })).toEqual({ name: 'a', size: 1 });
	expect(await things.readAll()).toEqual({ data: [{ name: 'a', size: 1 }], errors: [] });
	// The code of an invalid path has to cross as well, or `delete` would give false.
	await expect(things.delete('../x')).rejects.toThrow(/^Invalid file path/);
	close();
});

test.each([
	['win32', 'EBUSY', 3],
	['win32', 'ENOSPC', 1],
	['linux', 'EACCES', 1],
])('on %s, a file that fails with %s is tried to be replaced %i times', async (platform, code, expected) => {
	vi.spyOn(process, 'platform', 'get').mockReturnValue(platform as NodeJS.Platform);
	onTestFinished(() => void vi.restoreAllMocks());
	let count = 0;
	// Fails twice and succeeds the third time. EBUSY on Windows is tried again, so the count
	// reaches 3; the other two cases stop at 1.
	const isReplaced = waitForReaders(async () => {
		if (++count < 3) throw Object.assign(new Error('The file is open'), { code });
	});
	// Where it isn't tried again, the error comes through with its code unchanged.
	await isReplaced.catch(error => expect(error.code).toBe(code));
	expect(count).toBe(expected);
});

test('a write that fails is told, logged and leaves nothing behind', async () => {
	const things = open();
	// A folder holds the name of the record, so the new file can't take its place.
	await mkdir(join(basePath, 'Things', 'taken.json'), { recursive: true });
	expect(await things.write('taken', { name: 'a' })).toBe(false);
	expect(logged).toEqual(['Error writing file']);
	await expect(things.write('taken', { name: 'a' }, { ignoreErrors: false })).rejects.toThrow('taken.json');
	expect(await readdir(basePath)).toEqual(['Things']);
});

test('a process can wait for what is being written', async () => {
	// Not awaited, and each store has its own backend: `finishWrites` has to know of the writes of
	// both.
	const writes = ['a', 'b'].map(name => open().write(name, { name }));
	await finishWrites();
	expect((await readdir(join(basePath, 'Things'))).sort()).toEqual(['a.json', 'b.json']);
	await Promise.all(writes);
});

test('what a killed program has left unfinished is removed, but nothing else', async () => {
	// Only the first has the full form of a temporary name; the second lacks the UUID, and the
	// third is a record.
	const names = ['.gannet-6f5b1c0e-5a53-4f3c-9d3b-3c5ac5e3c0de.tmp', '.gannet-notes.tmp', 'old.json'];
	// Has the right form but is new, so it may belong to a program that is still writing.
	const recent = '.gannet-00000000-5a53-4f3c-9d3b-3c5ac5e3c0de.tmp';
	for (const name of [...names, recent]) await writeFile(join(basePath, name), '{');
	// Sets their times back to 1970, so that age alone saves none of them.
	for (const name of names) await utimes(join(basePath, name), 0, 0);
	await removeUnfinishedFiles(basePath);
	expect((await readdir(basePath)).sort()).toEqual([recent, ...names.slice(1)].sort());
});

test('so many files are read at a time, and the others in their order', async () => {
	const limit = createSemaphore(3);
	let reading = 0;
	let most = 0;
	const read = async (index: number) => {
		most = Math.max(most, ++reading);
		// Gives way while still counted, so that other reads can overlap with this one.
		await new Promise(resolve => setImmediate(resolve));
		reading--;
		return index;
	};
	const order = [...Array(10).keys()];
	expect(await Promise.all(order.map(index => limit(() => read(index))))).toEqual(order);
	// Neither more than 3 at once nor fewer, so the reads do run side by side.
	expect(most).toBe(3);
});
