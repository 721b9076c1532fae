import { randomUUID } from 'node:crypto';
import {
	access,
	constants,
	copyFile,
	mkdir,
	readdir,
	readFile,
	realpath,
	rename,
	rm,
	stat,
	unlink,
	writeFile,
} from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative } from 'node:path';
import { createSemaphore, type FileBackend, invalidPathCode } from '@gannet/gannet-user-data';
import { getStoragePath } from '@gannet/gannet-utils';
import { syncFolder } from './sync-folder';
import { waitForReaders } from './wait-for-readers';

export { chosenFiles } from './chosen-files';
export { Replacement } from './replacement';

const runningWrites = new Set<Promise<void>>();

/** Fulfils when what this process is writing is on the disk: it must not end before. */
export const finishWrites = (): Promise<unknown> => Promise.allSettled(runningWrites);

/** Whether a file is one of ours: systems leave others everywhere, such as .DS_Store. */
const isRecord = (file: string) => file.endsWith('.json') && !file.startsWith('.');

/** Replaces a file as a whole. One that may not be written stays: whoever has made it so wants to keep it. */
async function replaceFile(path: string, text: string) {
	await access(path, constants.W_OK).catch(error => {
		if (error.code !== 'ENOENT') throw error;
	});
	const folder = await realpath(dirname(path));
	// People keep their settings in a folder of their own and link to them: a link stays one.
	const target = await realpath(path).catch(() => join(folder, basename(path)));
	// Only records belong into our folder, so the unfinished file stands beside it. Around theirs, nothing may be writable.
	const place = dirname(target) === folder ? dirname(folder) : dirname(target);
	const unfinished = join(place, `.gannet-${randomUUID()}.tmp`);
	try {
		await writeFile(unfinished, text, { mode: 0o600, flush: true });
		await waitForReaders(() => rename(unfinished, target));
		await syncFolder(dirname(target));
	} catch (error) {
		await rm(unfinished, { force: true });
		throw error;
	}
}

/** The files below a directory of this machine; the user-data directory, unless another is given. */
export function createFileBackend(basePath = getStoragePath()): FileBackend {
	const locate = (folder: string, file: string) => joinInside(joinInside(basePath, folder), file);
	const limitReads = createSemaphore(100);

	const list: FileBackend['list'] = async folder => {
		const names = await readdir(joinInside(basePath, folder)).catch(error => {
			if (error.code === 'ENOENT') return [];
			throw error;
		});
		return names.filter(isRecord);
	};
	const read: FileBackend['read'] = async (folder, file) => readFile(locate(folder, file), 'utf8');
	const write: FileBackend['write'] = async (folder, file, text) => {
		const directory = joinInside(basePath, folder);
		await mkdir(directory, { recursive: true });
		await replaceFile(joinInside(directory, file), text);
	};
	return {
		list,
		read,
		async readAll(folder) {
			const readContent = (name: string) => limitReads(() => read(folder, name)).catch((error: Error) => error);
			const names = await list(folder);
			return Promise.all(names.map(async name => ({ name, content: await readContent(name) })));
		},
		remove: async (folder, file) => waitForReaders(() => unlink(locate(folder, file))),
		async setAside(folder, file) {
			const path = locate(folder, file);
			const aside = `${path}.${Date.now()}.damaged`;
			await copyFile(path, aside); // the file itself stays: on a full disk nothing may take its place
			return aside;
		},
		locate: async folder => joinInside(basePath, folder),
		write(...file) {
			const running = write(...file);
			runningWrites.add(running);
			return running.finally(() => runningWrites.delete(running));
		},
	};
}

const hour = 3_600_000;

/**
 * Removes the unfinished files of programs that were killed while they wrote. A recent one may belong to another copy of the
 * program, which is about to finish it.
 */
export async function removeUnfinishedFiles(basePath = getStoragePath()): Promise<void> {
	for (const name of await readdir(basePath)) {
		if (!/^\.gannet-[0-9a-f-]{36}\.tmp$/.test(name)) continue;
		const path = join(basePath, name);
		if (Date.now() - (await stat(path)).mtimeMs > hour) await unlink(path);
	}
}

function joinInside(directory: string, name: string) {
	const path = join(directory, name);
	const inner = relative(directory, path);
	if (!inner.startsWith('..') && !isAbsolute(inner)) return path;
	const error = new Error(`Invalid file path: '${name}' is not a subpath of ${directory}.`);
	throw Object.assign(error, { code: invalidPathCode });
}
