/*
 * Runs the SOCKS5 server on real local sockets and compares what it sends byte for byte. Most
 * tests write a raw conversation with converse, which resolves once the connection has closed, so
 * a server that failed to hang up would make them time out. One test uses an independent SOCKS
 * client against an echo server instead. Servers started by the helpers register their own end,
 * which runs after each test.
 */
import { once } from 'node:events';
import { connect, createServer, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { SocksClient } from 'socks';
import { afterEach, expect, test } from 'vitest';
import { createServer as createProxy, ipToBytes, NoAuthentication, Server, UserPasswordAuthentication } from './index';

const cleanUp: (() => unknown)[] = [];
afterEach(async () => {
	// Taking the entries out while reading them leaves the list empty for the next test.
	for (const end of cleanUp.splice(0)) await end();
});

async function start(server: Server): Promise<number> {
	// Port 0 lets the system choose a free one, which is read back after "listening".
	await once(server.listen(0, '127.0.0.1'), 'listening');
	cleanUp.push(() => server.close());
	return server.address().port;
}

/** Answers every connection with what it receives, in capitals. */
async function startEcho(host: string) {
	const sockets = new Set<Socket>();
	const listener = createServer(socket => {
		sockets.add(socket);
		socket.on('data', data => socket.write(data.toString().toUpperCase()));
	});
	await once(listener.listen(0, host), 'listening');
	cleanUp.push(() => {
		// Closing a listener doesn't end the connections it has accepted, so they are destroyed
		// first.
		for (const socket of sockets) socket.destroy();
		listener.close();
	});
	return (listener.address() as { port: number }).port;
}

/** Sends the bytes one by one and gives all that comes back until the server ends. */
async function converse(port: number, bytes: number[]): Promise<number[]> {
	const socket = connect(port, '127.0.0.1').setNoDelay();
	const answer: number[] = [];
	socket.on('data', data => answer.push(...data));
	// Listens before anything is written, because the server may hang up in the middle of the
	// bytes and the event would be missed.
	const closed = once(socket, 'close');
	for (const byte of bytes) {
		if (socket.writable) socket.write(Buffer.of(byte));
		// Gives the event loop a turn after each byte, so that the server has to cope with
		// messages that arrive in pieces.
		await new Promise(setImmediate);
	}
	await closed;
	return answer;
}

const password = UserPasswordAuthentication((name, secret) => name === 'ann' && secret === 'pässe');
/**
 * Version 1, then name and password, each after its length in bytes. The accepted password has
 * five letters but six bytes, so counting letters would cut it short.
 */
const login = (secret: string) => [1, 3, ...Buffer.from('ann'), Buffer.byteLength(secret), ...Buffer.from(secret)];
/**
 * The end of a reply that names no address: the reserved byte, type 1 for IPv4, four bytes of
 * address and two of port.
 */
const noAddress = [0, 1, 0, 0, 0, 0, 0, 0];
const request = (command: number) => [5, command, 0, 1, 10, 0, 0, 1, 1, 0];

// Each row has what the client sends and all that it gets back. An answer of 5, 2 chooses the
// password method, and 1, 0 or 1, 1 after it accepts or refuses the login. Where a message can't
// be read, as with an empty password or an unknown command, the connection ends without a further
// reply.
test.each([
	['another protocol', [4, 1, 0], []],
	['no method', [5, 0], []],
	['only methods that the server lacks', [5, 1, 0], [5, 255]],
	['a wrong password', [5, 2, 0, 2, ...login('passe')], [5, 2, 1, 1]],
	['an empty password', [5, 1, 2, 1, 1, 65, 0], [5, 2]],
	['a command that is not served', [5, 1, 2, ...login('pässe'), ...request(2)], [5, 2, 1, 0, 5, 7, ...noAddress]],
	['a command that does not exist', [5, 1, 2, ...login('pässe'), ...request(9)], [5, 2, 1, 0]],
	['an unknown kind of address', [5, 1, 2, ...login('pässe'), 5, 1, 0, 2], [5, 2, 1, 0]],
])('a client that comes with %s is sent away', async (_, bytes, answer) => {
	expect(await converse(await start(new Server().useAuth(password)), bytes)).toEqual(answer);
});

// The length before a name counts bytes: "db.ñ" has four characters but five bytes.
test.each([
	[[1, 10, 0, 0, 1], '10.0.0.1'],
	[[3, 5, ...Buffer.from('db.ñ')], 'db.ñ'],
	[[3, 0], ''],
	[[4, ...Array(15).fill(0), 1], '0000:0000:0000:0000:0000:0000:0000:0001'],
])('the address %j arrives as %j, and what follows it stays to be read', async (address, dstAddr) => {
	const server = new Server().useAuth(NoAuthentication());
	const received: unknown[] = [];
	server.on('connection', ({ dstAddr, dstPort }, accept, deny) => {
		received.push(dstAddr, dstPort);
		// With true, the listener gets the socket and speaks with the client itself.
		const client = accept(true);
		deny(); // too late
		client?.on('data', data => client.end(data));
	});
	// The client offers methods 2 and 0, of which the server has just 0. After the address come
	// the port, 105 * 256 + 137 = 27017, and one byte of payload, 33, which must come back behind
	// the reply.
	const answer = await converse(await start(server), [5, 2, 2, 0, 5, 1, 0, ...address, 105, 137, 33]);
	expect(answer).toEqual([5, 0, 5, 0, 0, 1, 0, 0, 0, 0, 0, 0, 33]);
	expect(received).toEqual([dstAddr, 27017]);
});

test('a denied request is told as such, and accepting it afterwards does nothing', async () => {
	const server = new Server().useAuth(NoAuthentication());
	server.on('connection', (_, accept, deny) => {
		deny();
		expect(accept()).toBe(undefined);
	});
	// After the choice of method, 5, 0, the reply has code 2 for a denied request.
	expect(await converse(await start(server), [5, 1, 0, ...request(1)])).toEqual([5, 0, 5, 2, ...noAddress]);
});

test.each([
	['127.0.0.1', undefined],
	['::1', undefined],
	['127.0.0.1', (_: unknown, accept: () => void) => accept()],
])('connects its clients with %s by itself, also when somebody else lets them (%s)', async (host, listener) => {
	const port = await start(createProxy({ auths: [password] }, listener));
	const { socket } = await SocksClient.createConnection({
		command: 'connect',
		destination: { host, port: await startEcho(host) },
		proxy: { host: '127.0.0.1', port, type: 5, userId: 'ann', password: 'pässe' },
	});
	socket.write('hello');
	expect(String(await once(socket, 'data'))).toBe('HELLO');
	socket.end();
	// Nothing may follow the echo, and the stream has to end for this to resolve.
	expect(await text(socket)).toBe('');
});

test('tells why a server can’t be reached', async () => {
	const port = await start(new Server().useAuth(NoAuthentication()));
	// Opened and closed again to learn a port on which nobody listens, so that connecting to it is
	// refused and gives code 5.
	const nobody = createServer();
	await once(nobody.listen(0, '127.0.0.1'), 'listening');
	const { port: freePort } = nobody.address() as { port: number };
	await new Promise(resolve => nobody.close(resolve));
	const address = [1, 127, 0, 0, 1, freePort >> 8, freePort & 255];
	expect(await converse(port, [5, 1, 0, 5, 1, 0, ...address])).toEqual([5, 0, 5, 5, ...noAddress]);
});

test('a client shows who it is, and errors on the way are told', async () => {
	const errors: string[] = [];
	const port = await start(new Server({ auths: [password], debug: text => errors.push(text) }));
	const signIn = async (secret: string) => {
		const socket = connect(port, '127.0.0.1');
		// The greeting is done by hand, as the handler's client part begins once the method is
		// agreed. The two bytes of the server's choice must be taken out first, or they would be
		// read as the answer to the login.
		socket.write(Buffer.of(5, 1, 2));
		await once(socket, 'readable');
		socket.read(2);
		const isAccepted = await UserPasswordAuthentication('ann', secret).client?.(socket);
		socket.destroy();
		return isAccepted;
	};
	expect(await signIn('pässe')).toBe(true);
	expect(await signIn('passe')).toBe(false);
	// A wrong password is an ordinary outcome and is not told as an error.
	expect(errors).toEqual([]);
	// The 3 stands where the login's version, 1, is expected.
	await converse(port, [5, 1, 2, 3]);
	expect(errors).toEqual(['Error: Unsupported auth request version: 3']);
	// Each of the 128 letters takes two bytes, which makes 256, one more than a length byte can
	// hold.
	expect(() => UserPasswordAuthentication('ann', 'ä'.repeat(128))).toThrow('Password too long (limited to 255 bytes)');
});

test('keeps to its limits', async () => {
	const server = new Server();
	// Made from a name and a password, the handler has a client part but no server part.
	expect(() => server.useAuth(UserPasswordAuthentication('ann', 'a'))).toThrow('Invalid authentication handler');
	for (let count = 0; count < 255; count++) server.useAuth(NoAuthentication());
	expect(() => server.useAuth(NoAuthentication())).toThrow('Too many authentication handlers (limited to 255).');
	server.maxConnections = 1;
	const port = await start(server);
	// Takes the single place, so the next connection is closed without a byte.
	const first = connect(port, '127.0.0.1');
	await once(first, 'connect');
	expect(await converse(port, [])).toEqual([]);
	first.destroy();
});

test('the bytes of an address', () => {
	expect(ipToBytes('10.0.0.1')).toEqual([10, 0, 0, 1]);
	// The zone after the percent sign is dropped. Five left-out groups make ten zero bytes, and
	// the high byte of group 1 is the eleventh; 203 is hexadecimal and gives 2 and 3.
	expect(ipToBytes('fe80::1:203%eth0')).toEqual([0xfe, 0x80, ...Array(11).fill(0), 1, 2, 3]);
	expect(() => ipToBytes('db.lan')).toThrow('Error parsing IP: db.lan');
});
