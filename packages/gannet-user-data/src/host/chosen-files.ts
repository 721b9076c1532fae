/*
 * Reads chosen files as UTF-8 and replaces them privately.
 */
import { readFile } from 'node:fs/promises';
import type { ChosenFiles } from '../chosen-files';
import { Replacement } from './replacement';

export const chosenFiles: ChosenFiles = {
	read: path => readFile(path, 'utf8'),
	async writePrivate(path, text) {
		const replacement = await Replacement.open(path, { isPrivate: true });
		try {
			await replacement.begin();
			await replacement.file.writeFile(text);
			await replacement.finish();
		} finally {
			// Runs after a failure too, when it gives up the unfinished text.
			await replacement.close();
		}
	},
};
