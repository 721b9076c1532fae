import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

/** OpenSSH's own server, which forwards connections for whoever has the key. */
export interface SSHServer {
	port: number;
	username: string;
	/** The file with the user's private key, and what it is encrypted with. */
	identityKeyFile: string;
	identityKeyPassphrase: string;
	/** Shows another key from the next connection on. */
	changeHostKey(): void;
	/** Breaks all connections. */
	disconnect(): void;
	connectionCount(): number;
	close(): Promise<void>;
}

export async function startSSHServer(): Promise<SSHServer> {
	const folder = mkdtempSync(join(tmpdir(), 'sshd-'));
	const file = (name: string) => join(folder, name);
	const makeKey = (name: string, passphrase = '') => {
		rmSync(file(name), { force: true });
		execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', passphrase, '-f', file(name)]);
	};
	const identityKeyPassphrase = 'open sesame';
	makeKey('host');
	makeKey('user', identityKeyPassphrase);
	const settings = [
		`HostKey ${file('host')}`,
		`AuthorizedKeysFile ${file('user.pub')}`,
		'PasswordAuthentication no',
		'PermitRootLogin yes',
		'PidFile none',
		'StrictModes no',
		'UsePAM no',
	];
	writeFileSync(file('config'), settings.join('\n'));
	if (process.getuid?.() === 0) mkdirSync('/run/sshd', { recursive: true });

	// One process for each connection: that needs no fixed port, and none is left behind.
	const processes = new Set<ChildProcess>();
	const listener = createServer(socket => {
		const server = spawn('/usr/sbin/sshd', ['-i', '-e', '-f', file('config')], { stdio: ['pipe', 'pipe', 'ignore'] });
		processes.add(server);
		server.once('exit', () => {
			processes.delete(server);
			socket.destroy();
		});
		socket.on('error', () => {}).once('close', () => server.kill());
		server.stdin.on('error', () => {});
		socket.pipe(server.stdin);
		server.stdout.pipe(socket);
	});
	await once(listener.listen(0, '127.0.0.1'), 'listening');
	const disconnect = () => {
		for (const server of processes) server.kill();
	};
	return {
		port: (listener.address() as AddressInfo).port,
		username: userInfo().username,
		identityKeyFile: file('user'),
		identityKeyPassphrase,
		changeHostKey: () => makeKey('host'),
		disconnect,
		connectionCount: () => processes.size,
		async close() {
			disconnect();
			await new Promise(resolve => listener.close(resolve));
			rmSync(folder, { recursive: true });
		},
	};
}
