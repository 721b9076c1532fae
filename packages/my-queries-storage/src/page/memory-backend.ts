/*
 * Implements the file backend on a map whose keys are `folder/name`. A test that passes its own
 * map can plant files and inspect them directly.
 */
import type { FileBackend } from '@gannet/gannet-user-data';

/** Keeps files in a map, by folder and name, for tests of what saves queries and pipelines. */
export function createMemoryBackend(files = new Map<string, string>()): FileBackend {
	// The slash in the prefix keeps a folder from matching another that merely begins with its
	// name.
	const list = async (folder: string) =>
		[...files.keys()].flatMap(path => (path.startsWith(`${folder}/`) ? path.split('/')[1] : []));
	return {
		list,
		readAll: async folder =>
			(await list(folder)).map(name => ({ name, content: files.get(`${folder}/${name}`) as string })),
		async read(folder, file) {
			const text = files.get(`${folder}/${file}`);
			// Carries the code that Node's file functions use for a file that doesn't exist.
			if (text === undefined) throw Object.assign(new Error('There is no such file'), { code: 'ENOENT' });
			return text;
		},
		async write(folder, file, text) {
			files.set(`${folder}/${file}`, text);
		},
		async remove(folder, file) {
			files.delete(`${folder}/${file}`);
		},
		async setAside(folder, file) {
			const aside = `aside/${file}`;
			files.set(aside, files.get(`${folder}/${file}`) ?? '');
			return aside;
		},
		locate: async folder => `/${folder}`,
	};
}
