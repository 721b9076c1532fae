/*
 * Runs a deployment and talks to it over plain TCP or TLS sockets, covering message formats,
 * topologies, the roles of members and the ways of signing in. A test calls `start`, which leaves
 * the deployment in a shared variable, and then `open`, which connects to one member and returns
 * functions that send a command and resolve to the reply's document. Commands on one connection
 * must be awaited one after another, because `exchange` compares each reply with the latest
 * request's id.
 */
import { createHash, createHmac, pbkdf2Sync } from 'node:crypto';
import { on } from 'node:events';
import { connect, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import { deflateSync, inflateSync } from 'node:zlib';
import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { afterEach, describe, expect, test } from 'vitest';
import { type Deployment, type DeploymentOptions, startDeployment } from './index';

let deployment: Deployment;
const start = async (options?: DeploymentOptions) => {
	deployment = await startDeployment(options);
	return deployment;
};
// Closes only the deployment that was started last, so a test should call `start` once.
afterEach(() => deployment.close());

/** Speaks the protocol by hand, so that no fault of the driver can hide one of the deployment. */
async function open({ servers, authority }: Deployment, member = 0, certificate = {}) {
	const [host, port] = (servers[member]?.address ?? '').split(':');
	// The connection goes to an address, but the certificate is checked against the name
	// 'localhost'. `certificate` can add the client's own.
	const socket: Socket = authority
		? connectSecurely({ host, port: Number(port), ca: authority, servername: 'localhost', ...certificate })
		: connect(Number(port), host);
	// Under TLS 'connect' would come too early, before the handshake is done.
	await new Promise((resolve, reject) =>
		socket.once(authority ? 'secureConnect' : 'connect', resolve).once('error', reject),
	);
	let id = 0;

	/** `bodyOf` finds the document of the reply. */
	async function exchange(opCode: number, fields: Buffer, bodyOf: (reply: Buffer) => Buffer): Promise<Document> {
		// Four little-endian integers, the first being the length of the whole message with these
		// 16 bytes: 30 bytes of fields give 46.
		const header = Buffer.alloc(16);
		for (const [index, value] of [16 + fields.length, ++id, 0, opCode].entries()) header.writeInt32LE(value, index * 4);
		socket.write(Buffer.concat([header, fields]));
		let reply = Buffer.alloc(0);
		// Ends when the socket closes, which leads to the error below instead of waiting forever.
		// Returning from the loop takes its listeners off the socket, so the next exchange starts
		// with fresh ones.
		for await (const [chunk] of on(socket, 'data', { close: ['close'] })) {
			reply = Buffer.concat([reply, chunk]);
			// A reply can arrive cut at any place. Its first 4 bytes tell the full length, and
			// they must be there before they can be read.
			if (reply.length < 4 || reply.length < reply.readInt32LE(0)) continue;
			expect(reply.readInt32LE(8)).toBe(id);
			return deserialize(bodyOf(reply));
		}
		throw new Error('The connection was closed');
	}

	// Without a `$db` the command runs in 'admin', also the inserts of some tests below.
	const encode = (command: Document) =>
		Buffer.concat([Buffer.alloc(5), serialize({ ...command, $db: command.$db ?? 'admin' })]);
	return {
		socket,
		// The reply's document starts after the 16 bytes of the header and 5 more, as many as
		// `encode` puts first: 21.
		send: (command: Document, ...sections: Buffer[]) =>
			exchange(2013, Buffer.concat([encode(command), ...sections]), reply => reply.subarray(21)),
		// Here 9 bytes precede the compressed part, so it starts at 16 + 9 = 25; once inflated, it
		// has the same 5 bytes in front as an uncompressed message.
		sendCompressed: (command: Document) =>
			exchange(
				2012,
				Buffer.concat([Buffer.from([0xdd, 7, 0, 0, 0, 0, 0, 0, 2]), deflateSync(encode(command))]),
				reply => inflateSync(reply.subarray(25)).subarray(5),
			),
		query: (command: Document) =>
			exchange(
				2004,
				Buffer.concat([Buffer.alloc(4), Buffer.from('admin.$cmd\0'), Buffer.alloc(8), serialize(command)]),
				reply => reply.subarray(36),
			),
	};
}

test('greets in both forms of message and takes documents beside the command', async () => {
	const { query, send, sendCompressed, socket } = await open(await start());
	// 21 belongs to 7.0 in the table of versions, so another default version needs another number
	// here.
	expect(await query({ ismaster: 1 })).toMatchObject({ ok: 1, ismaster: true, setName: 'rs0', maxWireVersion: 21 });

	const documents = Buffer.concat([{ _id: 1 }, { _id: 2 }].map(document => serialize(document)));
	const section = Buffer.concat([Buffer.from([1, 0, 0, 0, 0]), Buffer.from('documents\0'), documents]);
	// The length leaves out only the byte before it. That byte, the 4 of the length and the 10 of
	// the name make 15, so n bytes of documents give 14 + n.
	section.writeInt32LE(section.length - 1, 1);
	expect(await send({ insert: 'things', $db: 'test' }, section)).toMatchObject({ ok: 1, n: 2 });
	expect(await send({ find: 'things', $db: 'test' })).toMatchObject({
		cursor: { firstBatch: [{ _id: 1 }, { _id: 2 }], id: 0, ns: 'test.things' },
	});
	expect(await sendCompressed({ count: 'things', $db: 'test' })).toMatchObject({ ok: 1, n: 2 });
	// A refused command still gets an ordinary reply, so `send` resolves and the test looks at
	// `ok` and `code`.
	expect(await send({ nonsense: 1 })).toMatchObject({ ok: 0, code: 59, codeName: 'CommandNotFound' });

	// Announces a message of 3 bytes, shorter than its own header; the server is expected to hang
	// up.
	socket.write(Buffer.from([3, 0, 0, 0, 0]));
	await new Promise(resolve => socket.once('close', resolve));
});

test.each(['standalone', 'replicaSet', 'router'] as const)('poses as %s', async topology => {
	const { connectionString } = await start({ topology, version: '5.0.3' });
	const { send } = await open(deployment);
	const { setName, msg, isWritablePrimary, maxWireVersion } = await send({ hello: 1 });
	// Absent fields turn up as undefined here, so the comparison also shows that a standalone has
	// neither `setName` nor `msg`.
	expect({ setName, msg, isWritablePrimary, maxWireVersion }).toEqual({
		setName: topology === 'replicaSet' ? 'rs0' : undefined,
		msg: topology === 'router' ? 'isdbgrid' : undefined,
		isWritablePrimary: true,
		maxWireVersion: 13,
	});
	expect(connectionString).toMatch(/^veltodb:\/\/127\.0\.0\.1:\d+\//);
});

test('every router takes writes, and has counters of its own', async () => {
	await start({ topology: 'router', members: 2 });
	const { send } = await open(deployment, 1);
	expect(await send({ insert: 'c', documents: [{}] })).toMatchObject({ ok: 1 });
	// The insert went through the second router, while `deployment.run` asks another one, hence 1
	// and 0.
	const counters = [await send({ serverStatus: 1, $db: 'admin' }), await deployment.run('admin', { serverStatus: 1 })];
	expect(counters.map(({ opcounters }) => opcounters.insert)).toEqual([1, 0]);
});

test('a secondary refuses writes, and reads that want the primary', async () => {
	await start({ members: 2 });
	// Written through the deployment, since the connection below leads to the secondary, which
	// refuses inserts.
	await deployment.run('test', { insert: 'c', documents: [{ _id: 1 }] });
	const { send } = await open(deployment, 1);
	expect(await send({ hello: 1 })).toMatchObject({ isWritablePrimary: false, secondary: true, hosts: { length: 2 } });
	expect(await send({ insert: 'c', documents: [{}] })).toMatchObject({ code: 10107 });
	expect(await send({ find: 'c', $db: 'test' })).toMatchObject({ code: 13435 });
	expect(await send({ find: 'c', $db: 'test', $readPreference: { mode: 'nearest' } })).toMatchObject({
		cursor: { firstBatch: [{ _id: 1 }] },
	});
	// `$out` writes, yet a secondary is expected to accept it when the read preference allows one.
	const copying = { aggregate: 'c', pipeline: [{ $out: 'd' }], cursor: {}, $readPreference: { mode: 'secondary' } };
	expect(await send({ ...copying, $db: 'test' })).toMatchObject({ ok: 1 });
	// The same connection goes on: the member's new role must show without connecting again.
	deployment.elect(1);
	expect(await send({ insert: 'c', documents: [{}] })).toMatchObject({ ok: 1 });
});

test('speaks TLS under an authority of its own', async () => {
	// `open` trusts just the deployment's own authority, so a certificate from elsewhere would
	// fail the handshake.
	const { send } = await open(await start({ tls: true }));
	expect(await send({ ping: 1 })).toMatchObject({ ok: 1 });
});

describe('signing in', () => {
	const payload = (text: string) => new Binary(Buffer.from(text));
	const read = (reply: Document) => Buffer.from((reply.payload as Binary).bytes).toString();

	// Each row holds the mechanism, its hash, the length of the digest and the secret to derive
	// keys from. For SHA-1 the secret is an MD5 digest over name and password, for SHA-256 the
	// password itself. Commas and equals signs are in the credentials because SCRAM uses them as
	// separators.
	test.each([
		['SCRAM-SHA-256', 'sha256', 32, 'se=cret,'],
		['SCRAM-SHA-1', 'sha1', 20, createHash('md5').update('an,na:velto:se=cret,').digest('hex')],
	])('with %s', async (mechanism, hash, size, secret) => {
		const { send } = await open(await start({ users: [{ name: 'an,na', password: 'se=cret,' }] }));
		expect(await send({ listDatabases: 1 })).toMatchObject({ code: 13, codeName: 'Unauthorized' });

		const hmac = (key: Buffer, text: string) => createHmac(hash, key).update(text).digest();
		const signIn = async (secret: string) => {
			// The comma of 'an,na' has to be written as `=2C`, or it would end the name.
			const first = 'n=an=2Cna,r=abc';
			const challenge = await send({
				saslStart: 1,
				mechanism,
				payload: payload(`n,,${first}`),
				options: { skipEmptyExchange: true },
			});
			const [, nonce, salt, iterations] = /^r=(.*),s=(.*),i=(\d+)$/.exec(read(challenge)) as unknown as string[];
			const salted = pbkdf2Sync(secret, Buffer.from(salt as string, 'base64'), Number(iterations), size, hash);
			const clientKey = hmac(salted, 'Client Key');
			// Both sides sign this text, so it must repeat the first message, the challenge and
			// the last message without its proof, byte for byte.
			const signed = `${first},${read(challenge)},c=biws,r=${nonce}`;
			const signature = hmac(createHash(hash).update(clientKey).digest(), signed);
			// XOR hides the client key; the server computes the same signature, takes it off again
			// and checks the hash of what remains.
			const proof = Buffer.from(clientKey.map((byte, index) => byte ^ (signature[index] as number))).toString('base64');
			const answer = await send({
				saslContinue: 1,
				conversationId: 1,
				payload: payload(`c=biws,r=${nonce},p=${proof}`),
			});
			// Only a server that holds keys derived from the secret can produce this, so the test
			// compares it with the last reply.
			return { answer, serverSignature: `v=${hmac(hmac(salted, 'Server Key'), signed).toString('base64')}` };
		};
		// A failed attempt comes first, to show that the connection can still sign in afterwards.
		expect((await signIn('wrong')).answer).toMatchObject({ ok: 0, code: 18, codeName: 'AuthenticationFailed' });
		const { answer, serverSignature } = await signIn(secret);
		expect(answer).toMatchObject({ ok: 1, done: true });
		expect(read(answer)).toBe(serverSignature);
		expect(await send({ listDatabases: 1 })).toMatchObject({ ok: 1 });
	});

	test('with a certificate, or a token', async () => {
		const identityProvider = {
			issuer: 'https://login.example.com',
			clientId: 'gannet',
			userOf: (token: string) => (token === 'good' ? 'cy' : undefined),
		};
		const users = [
			{ name: 'CN=di', db: '$external' },
			{ name: 'cy', db: '$external' },
		];
		await start({ tls: true, users, identityProvider });
		const { send } = await open(deployment, 0, deployment.issueCertificate('di'));
		// The greeting itself carries the sign-in, so `listDatabases` works without a separate
		// `authenticate`.
		const greeting = await send({
			hello: 1,
			speculativeAuthenticate: { authenticate: 1, mechanism: 'VELTODB-X509', db: '$external' },
		});
		expect(greeting.speculativeAuthenticate).toEqual({ dbname: '$external', user: 'CN=di' });
		expect(await send({ listDatabases: 1 })).toMatchObject({ ok: 1 });

		// Has no certificate of its own, which is why X509 is refused on it below.
		const other = await open(deployment);
		const token = (content: Document) => ({
			mechanism: 'VELTODB-OIDC',
			payload: new Binary(serialize(content)),
			$db: '$external',
		});
		// Naming only the user yields the provider's details, with which a client could fetch a
		// token.
		const first = await other.send({ saslStart: 1, ...token({ n: 'cy' }) });
		expect(deserialize((first.payload as Binary).bytes)).toEqual({
			issuer: identityProvider.issuer,
			clientId: 'gannet',
		});
		expect(await other.send({ saslStart: 1, ...token({ jwt: 'bad' }) })).toMatchObject({ code: 18 });
		expect(await other.send({ authenticate: 1, mechanism: 'VELTODB-X509', $db: '$external' })).toMatchObject({
			code: 18,
		});
		// Takes up the conversation again with a good token; the two refusals in between must not
		// spoil it.
		expect(await other.send({ saslContinue: 1, conversationId: 1, ...token({ jwt: 'good' }) })).toMatchObject({
			done: true,
		});
		expect(await other.send({ listDatabases: 1 })).toMatchObject({ ok: 1 });
	});

	test('with PLAIN, and with the rights that the user has', async () => {
		const privileges = [{ resource: { db: 'shop', collection: 'orders' }, actions: ['find'] }];
		const { send } = await open(await start({ users: [{ name: 'bo', db: '$external', password: 'b', privileges }] }));
		// `deployment.run` isn't bound by the rights of 'bo', so it can fill both databases.
		await deployment.run('shop', { insert: 'orders', documents: [{ _id: 1 }] });
		await deployment.run('other', { insert: 'things', documents: [{ _id: 1 }] });
		const login = { saslStart: 1, mechanism: 'PLAIN', $db: '$external' };
		// Name and password each follow a zero byte.
		expect(await send({ ...login, payload: payload('\0bo\0x') })).toMatchObject({ code: 18 });
		expect(await send({ ...login, payload: payload('\0bo\0b') })).toMatchObject({ done: true });

		expect(await send({ find: 'orders', $db: 'shop' })).toMatchObject({ ok: 1 });
		expect(await send({ insert: 'orders', documents: [{}], $db: 'shop' })).toMatchObject({
			code: 13,
			errmsg: expect.stringMatching(/^not authorized on shop to execute command/),
		});
		expect(await send({ listCollections: 1, $db: 'shop' })).toMatchObject({ code: 13 });
		// Arrays must match in length, so this also proves that 'other', which exists, stays
		// hidden.
		expect(await send({ listDatabases: 1, nameOnly: true })).toMatchObject({ databases: [{ name: 'shop' }] });
		expect(await send({ connectionStatus: 1, showPrivileges: true })).toMatchObject({
			authInfo: { authenticatedUsers: [{ user: 'bo', db: '$external' }], authenticatedUserPrivileges: privileges },
		});
	});
});
