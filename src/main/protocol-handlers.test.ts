/*
 * Checks that uninstalling on Windows deletes a registry key only if the command in it is Gannet's
 * own. A shell script called "reg", first on the PATH, notes its first argument and prints a
 * command, so the test itself needs a POSIX shell.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { modifyProtocolHandlers, protocolLaunchArgs } from './protocol-handlers';

test.each([
	['/opt/B\ufffd\ufffdcher/node', true],
	['/opt/Other/node', false],
])('on Windows the links that lead to %s are given back: %s', async (printed, isGivenBack) => {
	const { execPath, env } = process;
	const folder = mkdtempSync(join(tmpdir(), 'gannet-registry-'));
	vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
	vi.stubEnv('PATH', `${folder}:${env.PATH}`);
	// The "ü" becomes ".+" in the pattern that isOurs builds, and that matches the two replacement
	// characters in the first case.
	process.execPath = '/opt/Bücher/node';
	onTestFinished(() => {
		vi.restoreAllMocks();
		vi.unstubAllEnvs();
		process.execPath = execPath;
		rmSync(folder, { recursive: true });
	});
	const [, ...args] = protocolLaunchArgs();
	const command = [printed, ...args].map(argument => `"${argument}"`).join(' ');
	const log = join(folder, 'log');
	writeFileSync(join(folder, 'reg'), `#!/bin/sh\necho "$1" >> ${log}\necho '${command} "%1"'\n`);
	chmodSync(join(folder, 'reg'), 0o755);
	await modifyProtocolHandlers('uninstall', [{ name: 'VeltoDB', schemes: ['veltodb'] }]);
	expect(readFileSync(log, 'utf8').trim().split('\n')).toEqual(isGivenBack ? ['query', 'delete'] : ['query']);
});
