/*
 * Tests, on real files in a fresh temporary folder, how a file that the user has chosen is
 * replaced. The helper `replace` takes a `Replacement` through all its steps, while some tests
 * leave out `finish` to see that the old text survives. Others go through `chosenFiles` or the
 * file backend. What depends on modes, links, owners or pipes is skipped on Windows, and the test
 * of owners runs only as root.
 */
import { execFileSync } from 'node:child_process';
import {
	chmod,
	type FileHandle,
	lchown,
	link,
	lstat,
	mkdtemp,
	open,
	readdir,
	readFile,
	rm,
	stat,
	symlink,
	writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { chosenFiles, createFileBackend, Replacement } from '.';

let folder: string;
let path: string;
beforeEach(async () => {
	folder = await mkdtemp(join(tmpdir(), 'gannet-chosen-'));
	path = join(folder, 'file');
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * The order counts: `begin` comes before `file` is written, and closing without `finish` gives the
 * new text up.
 */
async function replace(text: string) {
	const replacement = await Replacement.open(path);
	await replacement.begin();
	await replacement.file.writeFile(text);
	await replacement.finish();
	await replacement.close();
}

test('a file keeps what it holds until the new one is whole', async () => {
	// Longer than 'new', so a remainder of the old text would show if the file were overwritten
	// without being cut.
	await writeFile(path, 'older and longer', { mode: 0o640 });
	const failed = await Replacement.open(path);
	await failed.begin();
	await failed.file.writeFile('half');
	// No `finish` before this: the old text must stay, and no temporary file may be left in the
	// folder.
	await failed.close();
	expect([await readFile(path, 'utf8'), await readdir(folder)]).toEqual(['older and longer', ['file']]);
	await replace('new');
	expect([await readFile(path, 'utf8'), await readdir(folder)]).toEqual(['new', ['file']]);
	if (process.platform !== 'win32') expect((await stat(path)).mode & 0o777).toBe(0o640);
});

test.runIf(process.platform !== 'win32')(
	'a file is said to be saved when its name is on the disk, or where that can never be known',
	async () => {
		// Opened only to reach the prototype that file handles share, since Node exports no class
		// to spy on.
		const opened = await open(folder);
		await opened.close();
		const synced: string[] = [];
		// Refuses folders, as some network drives do.
		const sync = vi.spyOn(Object.getPrototypeOf(opened), 'sync').mockImplementation(async function (this: FileHandle) {
			// Files sync without complaint; only a folder gets as far as the listing and the
			// error.
			if (!(await this.stat()).isDirectory()) return;
			// Notes which names `folder` holds at that moment. Finding 'file' shows that the new
			// file had its final name before the folder was synced.
			synced.push(...(await readdir(folder)));
			throw new Error('EINVAL');
		});
		onTestFinished(() => sync.mockRestore());
		await replace('exported');
		expect(synced).toEqual(['file']);
		await createFileBackend(folder).write('Things', 'a.json', '{}');
		// The listing is of `folder`, whichever folder is synced, so one more sync adds both
		// 'Things' and 'file'.
		expect(synced).toEqual(['file', 'Things', 'file']);
		expect(await readFile(path, 'utf8')).toBe('exported');
	},
);

test.runIf(process.platform !== 'win32')('a file that others know by another name is written itself', async () => {
	const target = join(folder, 'target');
	await writeFile(target, 'older and longer');
	await symlink(target, path);
	await replace('by its link');
	expect([await readFile(target, 'utf8'), (await lstat(path)).isSymbolicLink()]).toEqual(['by its link', true]);
	// Begins but writes nothing: `begin` alone must not empty the target.
	const failed = await Replacement.open(path);
	await failed.begin();
	await failed.close();
	expect([await readFile(target, 'utf8'), await readdir(folder)]).toEqual(['by its link', ['file', 'target']]);
	await rm(path);
	// A hard link: both names share one file. Renaming a new file to `path` would part them and
	// leave the old text in `target`.
	await link(target, path);
	await replace('twice');
	expect(await readFile(target, 'utf8')).toBe('twice');
});

test.runIf(process.platform !== 'win32')('nobody else reads a private file, even if it was there before', async () => {
	await writeFile(path, 'older', { mode: 0o644 });
	await chosenFiles.writePrivate(path, 'secret');
	expect([await chosenFiles.read(path), (await stat(path)).mode & 0o777]).toEqual(['secret', 0o600]);
	await chosenFiles.writePrivate(join(folder, 'new'), 'secret');
	expect((await stat(join(folder, 'new'))).mode & 0o777).toBe(0o600);

	// One with another name is written itself. If it can't be made private, it gets nothing and doesn't stay open.
	await writeFile(path, 'public');
	// The second name forces writing in place, where the mode of the existing file has to be
	// changed.
	await link(path, join(folder, 'other name'));
	const opened = await open(path);
	await opened.close();
	let refused: FileHandle | undefined;
	const chmod = vi.spyOn(Object.getPrototypeOf(opened), 'chmod').mockImplementation(async function (this: FileHandle) {
		// Keeps the handle whose `chmod` failed; its `fd` is -1 once it is closed.
		refused = this;
		throw new Error('EPERM');
	});
	onTestFinished(() => chmod.mockRestore());
	await expect(chosenFiles.writePrivate(path, 'secret')).rejects.toThrow('EPERM');
	expect([await readFile(path, 'utf8'), refused?.fd]).toEqual(['public', -1]);
});

test.runIf(process.getuid?.() === 0)(
	'where everybody may write, nothing is written to what a stranger left',
	async () => {
		const [own, stranger] = [0, 65_534];
		const target = join(folder, 'target');
		await writeFile(target, 'mine');
		await symlink(target, path);
		// The sticky bit with write access for everybody, as on a shared temporary folder.
		await chmod(folder, 0o1777);
		// Changes the owner of the link itself, not of the file it leads to.
		await lchown(path, stranger, stranger);
		await expect(replace('exported')).rejects.toThrow('belongs to somebody else');
		await expect(chosenFiles.writePrivate(path, 'exported')).rejects.toThrow('belongs to somebody else');

		await lchown(path, own, own);
		await lchown(target, stranger, stranger); // a link of the user's own to a file of the stranger
		// The message names the target, so the owner is checked behind the link as well.
		await expect(replace('exported')).rejects.toThrow(target);
		expect(await readFile(target, 'utf8')).toBe('mine');

		await chmod(folder, 0o777); // such as a network drive, where owners differ
		await replace('exported');
		expect(await readFile(target, 'utf8')).toBe('exported');
	},
);

test.runIf(process.platform !== 'win32')('a pipe is written while somebody reads it', async () => {
	execFileSync('mkfifo', [path]);
	// Opening a pipe for writing without waiting gives ENXIO when nobody reads, so this fails
	// instead of hanging.
	await expect(replace('unheard')).rejects.toThrow('ENXIO');
	// Not awaited yet: it can only end after a writer has come and gone.
	const text = readFile(path, 'utf8');
	// The reader opens the pipe at an unknown moment, so writing is tried again until it succeeds.
	await expect
		.poll(() =>
			replace('heard').then(
				() => true,
				() => false,
			),
		)
		.toBe(true);
	expect(await text).toBe('heard');
});
