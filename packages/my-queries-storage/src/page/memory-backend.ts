import type { FileBackend } from '@gannet/gannet-user-data';

/** Keeps files in a map, by folder and name, for tests of what saves queries and pipelines. */
export function createMemoryBackend(files = new Map<string, string>()): FileBackend {
	return {
		list: async folder => [...files.keys()].flatMap(path => (path.startsWith(`${folder}/`) ? path.split('/')[1] : [])),
		async read(folder, file) {
			const text = files.get(`${folder}/${file}`);
			if (text === undefined) throw Object.assign(new Error('There is no such file'), { code: 'ENOENT' });
			return text;
		},
		async write(folder, file, text) {
			files.set(`${folder}/${file}`, text);
		},
		async remove(folder, file) {
			files.delete(`${folder}/${file}`);
		},
	};
}
