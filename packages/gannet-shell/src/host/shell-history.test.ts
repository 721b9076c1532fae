/*
 * Takes the shell history through its life on a backend that keeps files in a map: empty, filled,
 * over each limit, and unreadable. The steps build on each other, as each finds the file that the
 * one before has left.
 */
import type { FileBackend } from '@gannet/gannet-user-data';
import { expect, test } from 'vitest';
import { createShellHistory } from './shell-history';

test('inputs of all shells are kept, newest first, no more than a thousand and a megabyte', async () => {
	const files = new Map<string, string>();
	const backend = {
		async read(_folder: string, file: string) {
			const text = files.get(file);
			// With this code the error stands for a file that doesn't exist yet, for which load
			// gives an empty list.
			if (text === undefined) throw Object.assign(new Error('no file'), { code: 'ENOENT' });
			return text;
		},
		write: async (_folder: string, file: string, text: string) => void files.set(file, text),
		async setAside(_folder: string, file: string) {
			files.set('aside', files.get(file) ?? '');
			return 'aside';
		},
	} as FileBackend;
	const history = createShellHistory(backend);
	expect(await history.load()).toEqual([]);
	await Promise.all([history.add('a'), history.add('b'), createShellHistory(backend).load()]);
	expect(await history.load()).toEqual(['b', 'a']);
	files.set('shell-history.json', JSON.stringify(Array.from({ length: 1000 }, (_, i) => `${i}`)));
	await history.add('new');
	const kept = await history.load();
	// 'new' and the inputs '0' to '999' make 1001, so '999', the oldest, is dropped.
	expect([kept.length, kept[0], kept.at(-1)]).toEqual([1000, 'new', '998']);
	// Larger than the whole limit, so it isn't kept, while the older inputs stay.
	await history.add('x'.repeat(1_100_000));
	expect((await history.load())[0]).toBe('new');
	for (const letter of ['a', 'b', 'c']) await history.add(letter.repeat(400_000));
	// c and b take 800,000 of the 1,000,000 bytes. a no longer fits, but the small 'new' behind it
	// does.
	expect((await history.load()).slice(0, 3).map(([letter]) => letter)).toEqual(['c', 'b', 'n']);
	files.set('shell-history.json', '{"not": "a list"}');
	expect(await history.load()).toEqual([]);
	await history.add('a');
	expect([await history.load(), files.get('aside')]).toEqual([['a'], '{"not": "a list"}']);
});
