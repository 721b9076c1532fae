/*
 * Checks against real files in temporary folders that lookups get past unusable ids without adding
 * needless users, and that an update keeps fields the validator doesn't know.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { UserStorage } from './user-storage';

test('ids that lead nowhere cost neither the start nor the user that there is', async () => {
	const folder = await mkdtemp(join(tmpdir(), 'gannet-users-'));
	onTestFinished(() => rm(folder, { recursive: true }));
	const users = new UserStorage(folder);
	// The first id has no file, the second can't name a record and `undefined` is skipped, so a
	// new user is made.
	const user = await users.getOrCreate('missing', '../outside', undefined);
	await writeFile(join(folder, 'Users', 'damaged.json'), '{"id": ');
	// The broken JSON is passed over and the next id is found. The damaged file stays where it is.
	expect(await users.getOrCreate('damaged', user.id)).toEqual(user);
	expect((await readdir(join(folder, 'Users'))).sort()).toEqual([`${user.id}.json`, 'damaged.json'].sort());
});

test('what a newer version of the program has stored of a user outlives the next use', async () => {
	const folder = await mkdtemp(join(tmpdir(), 'gannet-users-'));
	onTestFinished(() => rm(folder, { recursive: true }));
	const users = new UserStorage(folder);
	const user = await users.createUser();
	const file = join(folder, 'Users', `${user.id}.json`);
	await writeFile(file, JSON.stringify({ ...user, group: 'a' }));
	await users.updateUser(user.id, { lastUsed: new Date(5) });
	expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject({ group: 'a', lastUsed: new Date(5).toJSON() });
});
