/*
 * Runs process channels against real child processes, since the outcome depends on how the system
 * treats a process that has died or a folder that doesn't exist.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createProcessChannel, startProcess } from './process-channel';

test('a message to a process that has just died is lost without an error', async () => {
	const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], {
		stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
	});
	const channel = createProcessChannel(child);
	const closed = vi.fn();
	channel.onClosed(closed);
	child.kill('SIGKILL');
	// Nothing else gets its turn here, so nobody has heard of the end yet.
	while (!readFileSync(`/proc/${child.pid}/stat`, 'utf8').includes(') Z '));
	// The child is dead, but the loop above has blocked the event loop, so no disconnect has been
	// handled yet. Were `connected` already false, `send` would skip the message and the test
	// would prove nothing.
	expect(child.connected).toBe(true);
	channel.send('lost');
	await vi.waitFor(() => expect(closed).toHaveBeenCalled());
});

test('a process starts also where the folder of this one is gone', async () => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-test-'));
	const script = join(folder, 'script.mjs');
	writeFileSync(script, 'process.send({ message: process.cwd() })');
	// This folder is never made, so `startProcess` has to fall back to the home folder.
	const cwd = vi.spyOn(process, 'cwd').mockReturnValue(join(folder, 'gone'));
	const child = startProcess(script);
	cwd.mockRestore();
	const message = await new Promise(resolve => createProcessChannel(child).onMessage(resolve));
	expect(message).toBe(homedir());
	rmSync(folder, { recursive: true });
});
