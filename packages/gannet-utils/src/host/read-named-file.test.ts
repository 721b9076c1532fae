/*
 * Checks reading a named file against a real folder, with an ordinary file, a missing one, an
 * endless device and a silent pipe. It needs a system that has /dev/zero and mkfifo.
 */
import { execFileSync } from 'node:child_process';
import { closeSync, mkdtempSync, openSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readNamedFile } from '.';

test('a file that a connection names is read to its end, if that comes', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-file-'));
	const path = join(folder, 'key');
	writeFileSync(path, 'key');
	expect(String(await readNamedFile(path))).toBe('key');
	await expect(readNamedFile(join(folder, 'missing'))).rejects.toMatchObject({ code: 'ENOENT' });
	await expect(readNamedFile('/dev/zero')).rejects.toThrow('/dev/zero has more than 100 MB');

	const silent = join(folder, 'silent');
	execFileSync('mkfifo', [silent]);
	const attempt = new AbortController();
	const reading = readNamedFile(silent, attempt.signal);
	// Nobody writes into the pipe, so without the abort the reading would stay pending.
	attempt.abort(new Error('The attempt has ended'));
	await expect(reading).rejects.toThrow('The attempt has ended');
	onTestFinished(() => {
		// Opening for reading and writing gives the pipe a writer, which ends the blocked open.
		closeSync(openSync(silent, 'r+')); // lets the system's thread go
		rmSync(folder, { recursive: true });
	});
});
