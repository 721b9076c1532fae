import childProcess, { type SpawnOptions } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { syncBuiltinESMExports } from 'node:module';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openExternal, showItemInFolder } from './system';

/** Writes a command line as Node does on Windows. */
const quote = (text: string) => (/[\s"]/.test(text) ? `"${text.replaceAll('"', '\\"')}"` : text);

test.each([
	['darwin', () => openExternal('https://outside.example/'), 'open https://outside.example/'],
	// The only form in which the Explorer understands a path with a blank; for any other it shows "Documents".
	['win32', () => showItemInFolder('C:\\OneDrive - Firm\\a.json'), 'explorer /select,"C:\\OneDrive - Firm\\a.json"'],
] as const)('what is outside of the program opens on %s', async (platform, open, expected) => {
	const lines: string[] = [];
	vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
	vi.spyOn(childProcess, 'spawn').mockImplementation(((program: string, args: string[], options: SpawnOptions) => {
		lines.push([program, ...args.map(options.windowsVerbatimArguments ? String : quote)].join(' '));
		const child = Object.assign(new EventEmitter(), { unref() {} });
		setImmediate(() => child.emit('exit', 0));
		return child;
	}) as unknown as typeof childProcess.spawn);
	syncBuiltinESMExports();
	onTestFinished(() => {
		vi.restoreAllMocks();
		syncBuiltinESMExports();
	});
	await open();
	expect(lines).toEqual([expected]);
});
