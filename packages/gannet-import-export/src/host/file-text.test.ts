/*
 * A named pipe that stays open but falls silent plays the drive: the first piece arrives, the next
 * read stays pending, and the abort has to end the wait.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, open, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { FileText } from './file-text';

test.runIf(process.platform !== 'win32')(
	'who stops reading waits for no drive that has stopped answering',
	async () => {
		const folder = await mkdtemp(join(tmpdir(), 'gannet-text-'));
		const path = join(folder, 'silent');
		execFileSync('mkfifo', [path]);
		// Opened for writing alone, the pipe would wait for a reader. While this handle is open,
		// the reader sees no end of the file.
		const writer = await open(path, 'r+');
		onTestFinished(async () => {
			await writer.close();
			await rm(folder, { recursive: true });
		});
		await writer.write('first');
		const controller = new AbortController();
		const texts = new FileText(path, controller.signal)[Symbol.asyncIterator]();
		expect(await texts.next()).toEqual({ done: false, value: 'first' });
		const next = texts.next();
		controller.abort();
		await expect(next).rejects.toThrow('abort');
	},
);
