import { open, readFile } from 'node:fs/promises';
import type { ChosenFiles } from '../chosen-files';

export const chosenFiles: ChosenFiles = {
	read: path => readFile(path, 'utf8'),
	async writePrivate(path, text) {
		const file = await open(path, 'w', 0o600);
		try {
			if ((await file.stat()).isFile()) await file.chmod(0o600);
			await file.writeFile(text);
		} finally {
			await file.close();
		}
	},
};
