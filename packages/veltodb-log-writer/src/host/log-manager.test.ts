/*
 * Runs the log manager against real files in a temporary directory that each test gets fresh and
 * loses afterwards. Covered are the life of one log from its first line to its end, what happens
 * when a file can't be created or written, the check of the prefix, and which files a cleanup
 * leaves. Failures are watched through two shared mocks, one for warnings about a log being
 * written and one for errors while cleaning up.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { constants, gunzipSync } from 'node:zlib';
import { ObjectId } from '@gannet/bson';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { veltoLogId } from '..';
import { type LogManagerOptions, VeltoLogManager } from '.';
import { openLogFile } from './log-file';

let directory: string;
const onerror = vi.fn();
const onwarn = vi.fn();

beforeEach(async () => {
	// The mocks outlive a single test, so calls left from an earlier one would spoil the counts.
	vi.resetAllMocks();
	directory = await mkdtemp(join(tmpdir(), 'gannet-logs-'));
});
afterEach(() => rm(directory, { recursive: true }));

const open = (options: Partial<LogManagerOptions> = {}) =>
	new VeltoLogManager({ directory, retentionDays: 30, gzip: true, onerror, onwarn, ...options });

test('a log can be read while it is written, and is complete at the end', async () => {
	const writer = await open({ prefix: 'my_' }).createLogWriter();
	const path = writer.logFilePath as string;
	expect(path).toBe(join(directory, `my_${writer.logId}_log.gz`));
	expect((await stat(path)).mode & 0o777).toBe(0o600);
	const readLines = async (options = {}) => {
		const lines = gunzipSync(await readFile(path), options)
			.toString()
			.trim()
			.split('\n');
		return lines.map(line => JSON.parse(line).msg);
	};
	writer.info('C', veltoLogId(1), 'ctx', 'first');
	await writer.flush();
	// The gzip stream has no end yet, which gunzipSync would refuse without this finishFlush. The
	// wait is needed because flush tells that the compressor has taken the line, not that the file
	// holds it.
	await vi.waitFor(async () => expect(await readLines({ finishFlush: constants.Z_SYNC_FLUSH })).toEqual(['first']));
	for (let i = 0; i < 100; i++) writer.info('C', veltoLogId(1), 'ctx', `${i}`);
	const finished = new Promise<void>(resolve => writer.on('log-finish', resolve));
	writer.end();
	// The target is closed by now, so this line is dropped and must not show among the 101 lines
	// read below.
	writer.target.write('too late', () => {});
	await finished;
	expect(await readLines()).toEqual(['first', ...Array.from({ length: 100 }, (_, i) => `${i}`)]);
	expect(onwarn).not.toHaveBeenCalled();
});

test.each([true, false])('a full disk ends the log, not the program (gzip: %s)', async gzip => {
	// This Linux device can be opened like a file but fails each write with ENOSPC.
	const log = await openLogFile('/dev/full', gzip, onwarn);
	// Waiting for each callback shows that a writer is answered even when its line is lost; a
	// missing answer would hang here.
	for (let i = 0; i < 3; i++) await new Promise<void>(resolve => log.write('line\n', () => resolve()));
	await vi.waitFor(() => expect(onwarn).toHaveBeenCalledOnce());
	expect(onwarn.mock.calls[0]?.[0]).toMatchObject({ code: 'ENOSPC' });
	log.write('dropped');
	await new Promise<void>(resolve => log.end(resolve));
	expect(onwarn).toHaveBeenCalledOnce();
});

test('a log that cannot be created discards its lines', async () => {
	const manager = open({ directory: join(directory, 'missing') });
	const writer = await manager.createLogWriter();
	expect(writer.logFilePath).toBeNull();
	expect(onwarn.mock.calls).toEqual([
		[expect.objectContaining({ code: 'ENOENT' }), expect.stringContaining('missing')],
	]);
	writer.info('C', veltoLogId(1), 'ctx', 'msg');
	await writer.flush();
	// A directory that can't be opened counts as an empty one, so nothing is reported.
	await manager.cleanupOldLogFiles();
	expect(onerror).not.toHaveBeenCalled();
});

test('only word characters may stand in a prefix', () => {
	expect(open({ prefix: 'Abc_1' }).prefix).toBe('Abc_1');
	for (const prefix of ['a-b', 'a.b', '../a'])
		expect(() => open({ prefix })).toThrow('Prefix must only contain letters, numbers, and underscores');
});

const day = 86_400;
/**
 * The cleanup reads a file's age from the id in its name, so a made-up id is enough to make a file
 * old.
 */
const nameOf = (age: number) => ObjectId.createFromTime(Math.floor(Date.now() / 1000) - age).toHexString();

// The numbers are the ages in days of the files that stay, each 1000 bytes long. A limit of 2500
// bytes leaves two of them. With both limits, three pass the count, then two more go until 1000
// bytes remain, which is not over the limit. A count of 0 means no limit.
test.each<[string, Partial<LogManagerOptions>, number[]]>([
	['age', {}, [0, 1, 2, 3, 4, 5]],
	['count', { maxLogFileCount: 4 }, [0, 1, 2, 3]],
	['size', { retentionGB: 2500 / 1024 ** 3 }, [0, 1]],
	['count and size', { maxLogFileCount: 3, retentionGB: 1000 / 1024 ** 3 }, [0]],
	['no limit', { maxLogFileCount: 0, retentionGB: Number.POSITIVE_INFINITY }, [0, 1, 2, 3, 4, 5]],
])('keeps the newest files by %s', async (_name, limits, expected) => {
	// The files of 31 and 300 days are past the 30 days of retention and go in every row.
	const names = [0, 1, 2, 3, 4, 5, 31, 300].map(age => `${nameOf(age * day)}_log${age % 2 ? '' : '.gz'}`);
	// Ids in capitals have to be recognised too.
	names[2] = (names[2] as string).toUpperCase().replace('_LOG.GZ', '_log.gz');
	// Old ids, but not names of logs: one character too many, another ending, and something before
	// the id where no prefix is set.
	const others = [`${nameOf(300 * day)}a_log`, `${nameOf(300 * day)}_log.txt`, `x${nameOf(300 * day)}_log`];
	for (const name of [...names.toReversed(), ...others]) await writeFile(join(directory, name), 'x'.repeat(1000));
	await open(limits).cleanupOldLogFiles();
	expect((await readdir(directory)).sort()).toEqual([...expected.map(index => names[index]), ...others].sort());
	expect(onerror).not.toHaveBeenCalled();
});
