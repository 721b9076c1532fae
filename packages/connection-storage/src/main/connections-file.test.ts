/*
 * Writes connections files and reads them back, then feeds the reader content made by hand:
 * damaged, sealed elsewhere or carrying fields it must not accept. The cases share two fixtures,
 * records with a password and the same records without it, so a round trip can be compared as a
 * whole.
 */
import { readFile } from 'node:fs/promises';
import { EJSON } from '@gannet/bson';
import type { ConnectionInfo } from '@gannet/connection-info';
import { expect, test } from 'vitest';
import { readConnectionsFile, writeConnectionsFile } from './connections-file';

/**
 * `isFromFile` is set from the start because the reader puts it on whatever it returns; without
 * it, the round trips wouldn't compare equal.
 */
const infos: ConnectionInfo[] = ['a', 'b'].map(id => ({
	id,
	lastUsed: new Date(1),
	isFromFile: true,
	connectionOptions: { connectionString: `veltodb://u:SECRET@${id}/` },
}));
/**
 * Only the password goes; the user name isn't treated as a secret and stays in the string.
 */
const withoutSecrets = infos.map(info => ({
	...info,
	connectionOptions: { connectionString: `veltodb://u@${info.id}/` },
}));

test('connections travel with their secrets, without them, or with sealed ones', async () => {
	const plain = await writeConnectionsFile(infos, {});
	expect(plain).not.toContain('isFromFile');
	// Numbers and dates are written with their types, so the version appears as `{ $numberInt: '1'
	// }` and not as a bare 1.
	expect(JSON.parse(plain)).toMatchObject({
		type: 'Gannet Connections',
		version: { $numberInt: '1' },
		connections: [{ lastUsed: { $date: { $numberLong: '1' } } }, {}],
	});
	expect(await readConnectionsFile(plain, {})).toEqual(infos);
	// Some editors put a byte order mark in front of the text, which JSON parsing refuses unless
	// it is removed first.
	expect(await readConnectionsFile(`\ufeff${plain}`, { filterConnectionIds: ['b'] })).toEqual([infos[1]]);

	const bare = await writeConnectionsFile(infos, { removeSecrets: true });
	expect(bare).not.toContain('SECRET');
	expect(await readConnectionsFile(bare, {})).toEqual(withoutSecrets);

	// The umlaut shows that characters beyond ASCII count: "password", which differs in that one
	// letter, must fail below.
	const sealed = await writeConnectionsFile(infos, { passphrase: 'pässword' });
	expect(sealed).not.toContain('SECRET');
	expect(await readConnectionsFile(sealed, { passphrase: 'pässword' })).toEqual(infos);
	await expect(readConnectionsFile(sealed, {})).rejects.toMatchObject({
		message: 'Input file contains encrypted secrets but no passphrase was provided',
		passphraseRequired: true,
	});
	await expect(readConnectionsFile(sealed, { passphrase: 'password' })).rejects.toThrow(
		'Could not parse connections list: Cannot decrypt due to corrupt data or wrong passphrase',
	);
	await expect(writeConnectionsFile(infos, { removeSecrets: true, passphrase: 'x' })).rejects.toThrow('Cannot both');
});

test('sealing many connections keeps nobody from reading a file', async () => {
	let isDone = false;
	const many = Array.from({ length: 30 }, () => infos[0]);
	const sealing = writeConnectionsFile(many, { passphrase: 'p' }).then(() => {
		isDone = true;
	});
	// If sealing held up the event loop or took all the threads that read files, this read would
	// end after it, and `isDone` would already be true.
	await readFile(import.meta.filename);
	expect(isDone).toBe(false);
	await sealing;
});

test('a wrong passphrase is told by the first secrets, and a stop ends the reading', async () => {
	const sealed = JSON.parse(await writeConnectionsFile(infos, { passphrase: 'p' }));
	// The second entry gets a format version that can't be read. With passphrase "q", the error
	// must still be about the passphrase, which shows that the first sealed entry is tried before
	// the others.
	sealed.connections[1].connectionSecrets = 'AAI=';
	const content = JSON.stringify(sealed);
	await expect(readConnectionsFile(content, { passphrase: 'q' })).rejects.toThrow('wrong passphrase');
	// The passphrase is right here, so the refusal comes from the signal.
	await expect(readConnectionsFile(content, { passphrase: 'p' }, AbortSignal.abort())).rejects.toThrow('aborted');
});

test('a file that was sealed elsewhere opens', async () => {
	const connectionSecrets =
		'AAEAAQIDBAUGBwgJCgsMDQ4PEBESExQVFhcYGRobHB0eH0k0CVMHNDp2Plleza6xZcUdqEXTBqHdeew65+XquI8tiy2oaJNwP70Vq5Elh+9oOco=';
	// A fixed sealed text pins the format. If writer and reader changed together, the round trips
	// above would still pass, but existing files would no longer open. The version is a plain
	// number here, which the reader takes as well.
	const file = { type: 'Gannet Connections', version: 1, connections: [{ ...withoutSecrets[0], connectionSecrets }] };
	expect(await readConnectionsFile(EJSON.stringify(file), { passphrase: 'p' })).toEqual([infos[0]]);
});

// The pattern of the second row ends with `$`, so the message can't go on to quote the content and
// its password. The last row gets as far as the sealed data because a passphrase is given to every
// row.
test.each([
	['{', /^Could not parse connections list: /],
	['veltodb://u:SECRET@a/', /^Could not parse connections list: Unexpected token 'v'$/],
	['[]', 'Input is in unrecognized format (expected Gannet import file)'],
	['{"type": "Gannet Connections", "version": 2}', 'Input is in unrecognized format (expected version 1, got 2)'],
	['{"type": "Gannet Connections", "version": 1}', /^Could not parse connections list: /],
	[
		'{"type": "Gannet Connections", "version": 1, "connections": [{"connectionSecrets": "AAI="}]}',
		'Could not parse connections list: Unknown encrypted data version: 0x2',
	],
])('%s is refused', async (content, message) => {
	await expect(readConnectionsFile(content, { passphrase: 'x' })).rejects.toThrow(message);
});

test('a file can bring no command to run at sign-in, and not pass for the user’s own', async () => {
	const oidc = { openBrowser: { command: 'calculator' }, redirectURI: 'r' };
	// The file claims `isFromFile: false`, and the reader must override that.
	const info = { ...infos[0], isFromFile: false, connectionOptions: { ...infos[0].connectionOptions, oidc } };
	const file = { type: 'Gannet Connections', version: 1, connections: [info] };
	const [read] = await readConnectionsFile(EJSON.stringify(file), {});
	expect(read).toMatchObject({ isFromFile: true, connectionOptions: { oidc: { redirectURI: 'r' } } });
	expect(read.connectionOptions.oidc).not.toHaveProperty('openBrowser');
});
