/*
 * Tests the sealing of texts against a real gnome-keyring-daemon on a private D-Bus session, both
 * started once for all tests. The storage finds that bus through DBUS_SESSION_BUS_ADDRESS, which
 * is set before the first test and put back after the last. Tests lock or unlock the keyring by
 * restarting the daemon on the same home folder, so its contents outlast each restart. The order
 * matters: the last test kills bus and keyring for good.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { openSafeStorage } from './safe-storage';

const home = mkdtempSync(join(tmpdir(), 'gannet-keyring-'));
const oldAddress = process.env.DBUS_SESSION_BUS_ADDRESS;
const started: ChildProcess[] = [];

function start(program: string, args: string[]) {
	// These folders go to the children alone, so the keyring writes its files there and not in the
	// user's home.
	const env = { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home };
	const child = spawn(program, args, { env, stdio: ['pipe', 'pipe', 'ignore'] });
	started.push(child);
	return child;
}

/**
 * Waits for the first request to the keyring, so that the key is there, if it can be had, before a
 * test seals anything.
 */
async function open(appName: string) {
	const storage = openSafeStorage(appName);
	await storage.asked;
	return storage;
}

/**
 * Gives the first chunk of output, trimmed; for the bus that is its address. A program that can't
 * be started rejects the promise.
 */
const firstOutput = (child: ChildProcess) =>
	new Promise<string>((resolve, reject) => {
		child.once('error', reject).stdout?.once('data', text => resolve(String(text).trim()));
	});

function setAddress(address: string | undefined) {
	// Assigning undefined to an environment variable would store the text "undefined", so it has
	// to be deleted.
	if (address === undefined) delete process.env.DBUS_SESSION_BUS_ADDRESS;
	else process.env.DBUS_SESSION_BUS_ADDRESS = address;
}

/** The usual settings would start a keyring of their own whenever ours is missing for a moment. */
const busSettings = join(home, 'bus.conf');
const busWithoutServices = `<busconfig>
	<type>session</type>
	<listen>unix:tmpdir=/tmp</listen>
	<policy context="default"><allow send_destination="*"/><allow receive_type="*"/><allow own="*"/></policy>
</busconfig>`;

let keyring: ChildProcess;

async function startKeyring(...options: string[]) {
	// Waits for the old daemon's end, so that two never compete for the same name on the bus. The
	// previous one must still be running, as an exit that has already happened isn't reported
	// again.
	if (keyring) await new Promise(resolve => keyring.once('exit', resolve).kill());
	keyring = start('gnome-keyring-daemon', ['--foreground', '--components=secrets', ...options]);
	// With --unlock the daemon reads the password from its input until that ends. Without the
	// option the keyring stays locked.
	keyring.stdin?.end('password');
}

beforeAll(async () => {
	writeFileSync(busSettings, busWithoutServices);
	setAddress(await firstOutput(start('dbus-daemon', ['--config-file', busSettings, '--nofork', '--print-address'])));
	await startKeyring('--unlock');
	// The daemon needs a moment to appear on the bus, so a new storage is opened at each attempt
	// until one gets a key.
	await vi.waitFor(async () => expect((await open('Probe')).isEncryptionAvailable()).toBe(true), 9000);
});

afterAll(() => {
	for (const child of started) child.kill();
	setAddress(oldAddress);
	rmSync(home, { recursive: true, force: true });
});

test('texts are sealed with a key that the keyring keeps, the same for copies that start together', async () => {
	// Neither finds a key at first, so both go on to the lock in getKey: one writes a key, and the
	// other must read that one instead of writing its own.
	const [first, second] = await Promise.all([open('Gannet Test'), open('Gannet Test')]);
	expect(first).toMatchObject({ backend: 'secret-service' });
	const sealed = first.encryptString('pässword');
	expect(Buffer.from(sealed).includes('ssword')).toBe(false);
	// Each call draws a new random iv, so equal texts give different bytes.
	expect(first.encryptString('pässword')).not.toEqual(sealed);
	expect(second.decryptString(sealed)).toBe('pässword');
	expect((await open('Gannet Test')).decryptString(sealed)).toBe('pässword');

	// The last byte belongs to the tag, which follows iv and content. One flipped bit there is
	// enough for the decryption to fail.
	sealed[sealed.length - 1] = (sealed.at(-1) as number) ^ 1;
	expect(() => first.decryptString(sealed)).toThrow();
	// Three bytes can't hold an iv of 12 and a tag of 16; the tag is cut to three bytes and
	// refused.
	expect(() => first.decryptString(new Uint8Array(3))).toThrow();
	const other = await open('Other');
	expect(() => other.decryptString(first.encryptString('a'))).toThrow();
});

test('on a Mac the first key is kept for users with long names, too', async () => {
	vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
	vi.stubEnv('XDG_RUNTIME_DIR', undefined);
	vi.stubEnv('HOME', join(home, 'a'.repeat(30)));
	const listen = vi.spyOn(Server.prototype, 'listen');
	onTestFinished(() => {
		vi.restoreAllMocks();
		vi.unstubAllEnvs();
	});
	// The name must be one that has no key yet: with a saved key, getKey returns before it takes
	// the lock, and no socket would be listened on.
	expect((await open('Program With A Name')).backend).toBe('keychain');
	const [path] = listen.mock.calls[0] as unknown as [string];
	expect(path.length).toBeLessThan(104); // the longest path of a socket there
});

test('a keyring that is locked for a while keeps its key', async () => {
	const sealed = (await open('Gannet Test')).encryptString('kept');
	await startKeyring();
	// The probe that getKey writes fails on a locked keyring, so no new key replaces the old one.
	await vi.waitFor(async () => expect((await open('Gannet Test')).backend).toBe('none'), 9000);
	await startKeyring('--unlock');
	await vi.waitFor(async () => expect((await open('Gannet Test')).decryptString(sealed)).toBe('kept'), 9000);
});

test('a storage that found the keyring locked can ask again', async () => {
	const sealed = (await open('Gannet Test')).encryptString('kept');
	await startKeyring();
	let storage = await open('Gannet Test');
	// The variable keeps the storage of the last attempt, one that asked in vain and has no key.
	await vi.waitFor(async () => {
		storage = await open('Gannet Test');
		expect(storage.isEncryptionAvailable()).toBe(false);
	}, 9000);
	await startKeyring('--unlock');
	// Asks through the same object each time. A failed attempt clears the pending promise, so the
	// next call really asks anew.
	await vi.waitFor(async () => expect(await storage.unlock()).toBe(true), 9000);
	expect(storage.decryptString(sealed)).toBe('kept');
});

test('without a keyring nothing is sealed', async () => {
	// This ends the bus as well, so any test placed after this one would find no keyring.
	for (const child of started) child.kill();
	await vi.waitFor(async () => expect((await open('Gannet Test')).backend).toBe('none'));
	const storage = await open('Gannet Test');
	expect(storage.isEncryptionAvailable()).toBe(false);
	expect(() => storage.encryptString('secret')).toThrow('no keyring');
});
