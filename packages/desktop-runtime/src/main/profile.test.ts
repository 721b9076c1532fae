/*
 * Runs takeProfile on real temporary folders and checks which folder it returns and what it leaves
 * inside. Each test first lays out a state on disk: a lock link, broken JSON, or a plain file
 * where a folder is needed.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { takeProfile } from './profile';

function createStorage() {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-profile-'));
	onTestFinished(() => rmSync(folder, { recursive: true }));
	return folder;
}

test('a profile is left to whoever has it, here or on another machine', async () => {
	const folder = createStorage();
	mkdirSync(join(folder, '2'), { recursive: true });
	// The target needn't exist, since only its text is read: it doesn't begin with this host's
	// name and a hyphen, so profile 2 counts as in use.
	symlinkSync('another-machine-4711', join(folder, '2/SingletonLock'));
	expect(await takeProfile(folder)).toBe(join(folder, '1'));
	// The first call still has 1 and the link rules out 2.
	expect(await takeProfile(folder)).toBe(join(folder, '3'));
});

test('damaged preferences are replaced, since the browser would complain of them', async () => {
	const folder = createStorage();
	const file = join(folder, '1/Default/Preferences');
	mkdirSync(join(file, '..'), { recursive: true });
	writeFileSync(file, '{"profile":');
	await takeProfile(folder);
	expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ credentials_enable_service: false });
});

test('where the folder of the program is of no use, the windows open all the same', async () => {
	const file = join(createStorage(), 'file');
	// Nothing can be created below a plain file, so preparing profile 1 throws and a temporary
	// folder is returned.
	writeFileSync(file, 'not a folder');
	const profile = await takeProfile(file);
	onTestFinished(() => rmSync(profile, { recursive: true }));
	expect(profile.startsWith(join(tmpdir(), 'gannet-browser-'))).toBe(true);
});
