import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { createProcessChannel } from './process-channel';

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
	expect(child.connected).toBe(true);
	channel.send('lost');
	await vi.waitFor(() => expect(closed).toHaveBeenCalled());
});
