import { randomUUID } from 'node:crypto';
import { constants, rmSync, type Stats } from 'node:fs';
import { type FileHandle, lstat, open, realpath, rename, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { syncFolder } from './sync-folder';
import { waitForReaders } from './wait-for-readers';

/**
 * A file that the user has chosen to be written. Until that is done, it keeps what it holds: the new one grows beside it,
 * where that is possible.
 */
export class Replacement {
	#isBegun = false;
	/** Runs at the end of the process, too, which may come in the middle of the work. */
	readonly #removeUnfinished = () => this.unfinished && rmSync(this.unfinished, { force: true });

	private constructor(
		readonly path: string,
		readonly file: FileHandle,
		private readonly wasThere: boolean,
		/** Where the new file grows. */
		private readonly unfinished?: string,
	) {
		process.on('exit', this.#removeUnfinished);
	}

	/** A private file can be read by nobody but its owner, even if it was there before. */
	static async open(chosenPath: string, { isPrivate = false } = {}): Promise<Replacement> {
		const path = await realpath(chosenPath).catch(() => chosenPath); // a link stays one
		for (const place of [chosenPath, path]) await refuseTrap(place);
		const old = await lstat(path).catch(() => undefined);
		// Whoever may not write into a file may not replace it either.
		if (old?.isFile()) await (await open(path, constants.O_WRONLY)).close();
		// A pipe or a device would be replaced by a file, and the other names of a file would keep the old one.
		if (!old || (old.isFile() && old.nlink === 1)) {
			const unfinished = `${path}.${randomUUID().slice(0, 8)}.part`;
			const mode = isPrivate ? 0o600 : old && old.mode & 0o7777;
			const file = await open(unfinished, 'wx', mode).catch(() => undefined);
			if (file) {
				const replacement = new Replacement(path, file, !!old, unfinished);
				if (!old || (await takeOver(file, old, mode))) return replacement;
				await replacement.close();
			}
		}
		// Opening a pipe waits for somebody who reads it, maybe for ever. This fails when there is nobody.
		const pipe = old?.isFIFO() && (await open(path, constants.O_WRONLY | constants.O_NONBLOCK));
		const file = await open(path, constants.O_WRONLY | constants.O_CREAT);
		if (pipe) await pipe.close();
		try {
			if (isPrivate && (await file.stat()).isFile()) await file.chmod(0o600);
		} catch (error) {
			await file.close();
			throw error;
		}
		return new Replacement(path, file, !!old);
	}

	/** Whether there was a file before that still holds what it held, if this is the end. */
	get isUntouched(): boolean {
		return this.wasThere && (!this.#isBegun || this.unfinished !== undefined);
	}

	/** From here on there is something to write. */
	async begin(): Promise<void> {
		this.#isBegun = true;
		if (!this.unfinished && (await this.file.stat()).size > 0) await this.file.truncate();
	}

	/** Puts the new file into its place, if it was begun. */
	async finish(): Promise<void> {
		const { path, unfinished } = this;
		// A full disk may not be noticed before, and a user who hears that the file is there may pull out its stick.
		const isOnDisk = this.#isBegun && (await this.file.stat()).isFile();
		if (isOnDisk) await this.file.sync();
		await this.file.close();
		if (unfinished && this.#isBegun) await waitForReaders(() => rename(unfinished, path));
		if (isOnDisk) await syncFolder(dirname(path));
	}

	/** Leaves nothing behind of what wasn't finished. */
	async close(): Promise<void> {
		await this.file.close();
		this.#removeUnfinished();
		process.off('exit', this.#removeUnfinished);
	}
}

/**
 * Fails where a stranger may have put something in the user's way: in a folder such as /tmp, where everybody may write, a link
 * could lead to a file of the user, and a pipe or file hand over what is written.
 */
async function refuseTrap(path: string): Promise<void> {
	const there = await lstat(path).catch(() => undefined);
	if (!there) return;
	const folder = await stat(dirname(path));
	const isForAll = (folder.mode & 0o1002) === 0o1002;
	if (isForAll && ![process.getuid?.(), folder.uid].includes(there.uid))
		throw new Error(`${path} belongs to somebody else, and everybody may write into its folder. Choose another name.`);
}

/** Whether the new file can belong to the same people as the old one. */
async function takeOver(file: FileHandle, old: Stats, mode = old.mode & 0o7777): Promise<boolean> {
	const own = await file.stat();
	if (own.uid !== old.uid || own.gid !== old.gid) return false;
	if ((own.mode & 0o7777) === mode) return true;
	return file.chmod(mode).then(
		() => true,
		() => false,
	);
}
