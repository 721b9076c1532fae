/*
 * Plays a SOCKS proxy that hangs up after the last request, and compares that request byte for
 * byte for each scheme. The agent's error must not show the password, which the address holds
 * percent-encoded.
 */
import { once } from 'node:events';
import type { ClientRequest } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { SocksAgent } from './socks-agent';

const local = '\x7f\0\0\x01';

test.each([
	['socks4', `\x04\x01\0P${local}ann\0`],
	['socks4a', '\x04\x01\0P\0\0\0\x01ann\0localhost\0'],
	['socks5', `\x05\x01\0\x01${local}\0P`],
	['socks5h', '\x05\x01\0\x03\x09localhost\0P'],
])('%s:// chooses the protocol and who resolves names', async (scheme, request) => {
	const received: string[] = [];
	const server = createServer(async socket => {
		const read = async () => received.push(String(await once(socket, 'data')));
		await read();
		if (received[0]?.startsWith('\x05')) {
			// A SOCKS5 client holds its request back until the proxy has chosen login by user name
			// and password (2) and then accepted it (0). SOCKS4 sends everything in its first
			// message, so that has been read already.
			socket.write('\x05\x02');
			await read();
			socket.write('\x01\0');
			await read();
		}
		socket.end();
	});
	await once(server.listen(0, '127.0.0.1'), 'listening');
	const agent = new SocksAgent(`${scheme}://ann:s%2Fcret@127.0.0.1:${(server.address() as AddressInfo).port}`, {});
	const options = { host: 'localhost', port: 80, secureEndpoint: false } as const;
	const error = await agent.connect({} as ClientRequest, options).catch(error => error);
	expect(error).toBeInstanceOf(Error);
	expect(inspect(error)).not.toContain('s/cret');
	expect(received.at(-1)).toBe(request);
	server.close();
});
