import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** The id that the operating system gave this machine when it was installed; empty when it has none. */
export async function getMachineId(): Promise<string> {
	switch (process.platform) {
		case 'win32': {
			const key = 'HKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Cryptography';
			const { stdout } = await run('reg', ['query', key, '/v', 'MachineGuid', '/reg:64'], { windowsHide: true });
			return /REG_SZ\s+(\S+)/.exec(stdout)?.[1] ?? '';
		}
		case 'darwin': {
			const { stdout } = await run('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']);
			return /"IOPlatformUUID" = "([^"]+)"/.exec(stdout)?.[1] ?? '';
		}
		default: {
			const id = await readFile('/etc/machine-id', 'utf8').catch(() => readFile('/var/lib/dbus/machine-id', 'utf8'));
			return id.trim();
		}
	}
}
