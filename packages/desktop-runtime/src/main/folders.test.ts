/*
 * Checks the Windows branches of `findPlace` and `readFolder` against a temporary folder, with
 * only `process.platform` mocked.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findPlace, readFolder } from './folders';

test('on Windows the drives stand above their roots, and impossible names are told', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-drives-'));
	const before = process.cwd();
	vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
	onTestFinished(() => {
		vi.restoreAllMocks();
		process.chdir(before);
		rmSync(folder, { recursive: true });
	});
	// Elsewhere these are names like others.
	for (const drive of ['C:\\', 'D:\\']) mkdirSync(join(folder, drive));
	// Outside Windows `C:\` is a relative name, so the drives are found only from this working
	// directory.
	process.chdir(folder);
	expect((await readFolder('/')).parent).toBe('');
	const { items } = await readFolder('');
	expect(items.map(({ path }) => path)).toEqual(['C:\\', 'D:\\']);
	expect(await findPlace(folder, 'd:')).toMatchObject({ path: join(folder, 'd:\\') });
	// Only a single letter before a slash counts as a drive, so the colon in "cache:users.json"
	// remains and is refused.
	for (const name of ['cache:users.json', 'a?.csv', 'C:\\a:b', 'nul.users.json', 'C:\\a\\CON'])
		expect(await findPlace(folder, name)).toMatchObject({ kind: 'impossible' });
	// A reserved name must end at a dot or the end, so "null.json" passes.
	for (const name of ['users.json', 'null.json']) expect((await findPlace(folder, name)).kind).toBe('missing');
});
