import { createHmac } from 'node:crypto';
import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { getStoragePath } from '@gannet/gannet-utils';

/** What a file in the format of OpenSSH says about one host. */
interface KnownKey {
	type: string;
	/** In base64 */
	key: string;
	isRevoked: boolean;
	file: string;
}

/** How the files name a server. */
const nameOf = (host: string, port: number) => (port === 22 ? host : `[${host}]:${port}`).toLowerCase();

/** The keys that the server has shown to us or to the user's own SSH client. */
async function readKnownKeys(name: string): Promise<KnownKey[]> {
	const files = [
		join(homedir(), '.ssh', 'known_hosts'),
		'/etc/ssh/ssh_known_hosts',
		join(getStoragePath(), 'known_hosts'),
	];
	return (await Promise.all(files.map(file => readKeys(file, name)))).flat();
}

async function readKeys(file: string, name: string): Promise<KnownKey[]> {
	const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
		if (error.code === 'ENOENT') return '';
		throw error;
	});
	return text.split('\n').flatMap(line => {
		const [, marker, names, type, key] = /^\s*(?:(@\S+)\s+)?([^\s#@]\S*)\s+(\S+)\s+(\S+)/.exec(line) ?? [];
		if (!names || !type || !key || marker === '@cert-authority' || !hasName(names, name)) return [];
		return { type, key, isRevoked: marker === '@revoked', file };
	});
}

/** The list holds patterns divided by commas, or the hash of a single name. */
function hasName(list: string, name: string): boolean {
	const [, salt, hash] = /^\|1\|([^|]+)\|([^|]+)$/.exec(list) ?? [];
	if (salt) return createHmac('sha1', Buffer.from(salt, 'base64')).update(name).digest('base64') === hash;
	const patterns = list.toLowerCase().split(',');
	const fits = (pattern: string) => {
		const source = pattern
			.replace(/[.+^${}()|[\]\\]/g, '\\$&')
			.replaceAll('*', '.*')
			.replaceAll('?', '.');
		return new RegExp(`^${source}$`).test(name);
	};
	return patterns.some(fits) && !patterns.some(pattern => pattern.startsWith('!') && fits(pattern.slice(1)));
}

/** A server has keys of several types, and only those that are known can be checked. */
export async function getKnownKeyTypes(host: string, port: number): Promise<string[]> {
	return (await readKnownKeys(nameOf(host, port))).filter(({ isRevoked }) => !isRevoked).map(({ type }) => type);
}

/** Fails when the server is known by other keys. The first key of an unknown one is remembered. */
export async function checkHostKey(host: string, port: number, bytes: Buffer): Promise<void> {
	const name = nameOf(host, port);
	const key = bytes.toString('base64');
	const known = await readKnownKeys(name);
	const matching = known.filter(entry => entry.key === key);
	const revoked = matching.find(({ isRevoked }) => isRevoked);
	if (revoked) throw new Error(`The key of the SSH server ${name} is revoked in ${revoked.file}.`);
	if (matching.length) return;
	const other = known.find(({ isRevoked }) => !isRevoked);
	if (other) {
		throw new Error(
			`The SSH server ${name} has another key than before: somebody may be intercepting the connection. If its key was changed on purpose, remove the old one from ${other.file}.`,
		);
	}
	const type = bytes.toString('latin1', 4, 4 + bytes.readUInt32BE());
	await mkdir(getStoragePath(), { recursive: true });
	await appendFile(join(getStoragePath(), 'known_hosts'), `${name} ${type} ${key}\n`, { mode: 0o600 });
}
