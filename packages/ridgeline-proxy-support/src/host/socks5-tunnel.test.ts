/*
 * Drives a tunnel as a SOCKS5 client would, through HTTP, SOCKS and SSH servers on this machine to
 * a server that echoes in capitals. `open` makes the tunnel, records its log events and waits
 * until it listens; `connectTo` and `ask` then use it. The shared servers last for the whole run,
 * while folder and events are new for each test. After each test the tunnel is closed, its
 * connections have to vanish, and its log must not hold the secrets.
 */
import { execFileSync } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import os, { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { NoAuthentication, Server } from '@gannet/socks5-server/host';
import { type HttpProxy, type SSHServer, startHttpProxy, startSSHServer } from '@gannet/test-deployment/host';
import { SocksClient } from 'socks';
import ssh2 from 'ssh2';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ProxyOptions } from '../proxy-options';
import { createSocks5Tunnel, type Tunnel } from './index';

/**
 * Serves as the home folder and holds the storage folder, so no test sees the known hosts of
 * another or of the real user.
 */
let folder: string;
let sshServer: SSHServer;
let httpProxy: HttpProxy;
let socksProxy: Server;
/** Answers with what it receives, in capitals. */
let echo: { port: number; sockets: Set<Socket>; close(): void };
/**
 * Emptied before each test but not by `open`, so a test that opens several tunnels finds the
 * events of all of them here.
 */
let events: [name: string, payload?: Record<string, unknown>][];
/**
 * The tunnel opened last, and the only one that is closed after the test. A test that opens
 * another has to close the earlier one itself; closing twice does no harm.
 */
let tunnel: Tunnel;

beforeAll(async () => {
	sshServer = await startSSHServer();
	httpProxy = await startHttpProxy();
	socksProxy = new Server().useAuth(NoAuthentication()).listen(0, '127.0.0.1');
	await once(socksProxy, 'listening');
	const sockets = new Set<Socket>();
	const listener = createServer(socket => {
		// Tests break connections on purpose, and an "error" that nobody hears would end the
		// process. Closed sockets leave the set, so its size tells how many connections are still
		// open.
		sockets.add(socket.once('close', () => sockets.delete(socket)).on('error', () => {}));
		socket.on('data', data => socket.write(data.toString().toUpperCase()));
	});
	await once(listener.listen(0, '127.0.0.1'), 'listening');
	echo = { port: (listener.address() as AddressInfo).port, sockets, close: () => listener.close() };
});
afterAll(async () => {
	await sshServer.close();
	await httpProxy.close();
	await socksProxy.close();
	echo.close();
});

beforeEach(() => {
	folder = mkdtempSync(join(tmpdir(), 'tunnel-'));
	setApplicationFacts({ storagePath: join(folder, 'storage') });
	vi.stubEnv('HOME', folder);
	events = [];
});
afterEach(async () => {
	await tunnel.close();
	// The other ends learn of the closing a little later, hence the waiting here and below.
	await vi.waitFor(() => expect([...echo.sockets]).toEqual([]));
	await vi.waitFor(() => expect(sshServer.connectionCount() + httpProxy.connectionCount()).toBe(0));
	// The dot also finds "s@cret", the decoded form of the password that the SSH addresses below
	// hold as "s%40cret".
	expect(JSON.stringify(events)).not.toMatch(new RegExp(`s.cret|${sshServer.identityKeyPassphrase}`));
	vi.unstubAllEnvs();
	setApplicationFacts({});
	rmSync(folder, { recursive: true });
});

async function open(
	options: ProxyOptions,
	own: Parameters<typeof createSocks5Tunnel>[1] = 'generate-credentials',
): Promise<Tunnel> {
	// Assigned before it listens, so that the clean-up also reaches a tunnel whose `listen` fails.
	tunnel = createSocks5Tunnel(options, own, 'veltodb://') as Tunnel;
	const { emit } = tunnel.logger;
	// Replacing `emit` catches events of every name, which a listener for one name couldn't. It
	// has to happen before `listen`, which emits the first ones.
	tunnel.logger.emit = (name: string, ...rest) => {
		events.push([name, rest[0]]);
		return emit.call(tunnel.logger, name, ...rest);
	};
	await tunnel.listen();
	return tunnel;
}

const names = () => events.map(([name]) => name);

/**
 * The changes come last and win even when they are undefined: `{ identityKeyFile: undefined }`
 * takes the key away.
 */
const sshOptions = (changes: ProxyOptions['sshOptions'] = {}): ProxyOptions => {
	const { username, port, identityKeyFile, identityKeyPassphrase } = sshServer;
	return {
		proxy: `ssh://${username}@127.0.0.1:${port}`,
		sshOptions: { identityKeyFile, identityKeyPassphrase, ...changes },
	};
};

/** Goes through the tunnel as the driver does. */
async function connectTo(port: number, password = tunnel.config.proxyPassword): Promise<Socket> {
	// Must be read after `listen`, which puts the port that the system has chosen in the place of
	// 0.
	const { proxyHost: host, proxyPort, proxyUsername: userId } = tunnel.config;
	const { socket } = await SocksClient.createConnection({
		command: 'connect',
		destination: { host: 'localhost', port },
		proxy: { host, port: proxyPort, type: 5, userId, password },
	});
	return socket;
}

/**
 * Takes the first chunk as the whole answer, so texts have to be short and asked one at a time on
 * a socket.
 */
async function ask(socket: Socket, text: string): Promise<string> {
	socket.write(text);
	return String(await once(socket, 'data'));
}

/**
 * Names the proxy for localhost alone. The source is encoded because it becomes part of a URL.
 */
const script = (proxy: string) => {
	const source = `function FindProxyForURL(url, host) { return host === 'localhost' ? '${proxy}' : 'DIRECT' }`;
	return { proxy: `pac+data:,${encodeURIComponent(source)}` };
};

// The options are functions because this table is built before `beforeAll` has started the
// servers, when their ports aren't known yet. The name "nowhere.invalid" can't be resolved, so the
// last case works only if the proxy is left out.
test.each([
	['an HTTP proxy', () => ({ proxy: httpProxy.url })],
	['a SOCKS proxy', () => ({ proxy: `socks5h://127.0.0.1:${socksProxy.address().port}` })],
	['a script that chooses a SOCKS proxy', () => script(`SOCKS 127.0.0.1:${socksProxy.address().port}`)],
	[
		'the second proxy that a script names',
		() => script(`SOCKS 127.0.0.1:1; PROXY ${httpProxy.url.slice('http://'.length)}`),
	],
	[
		'the proxy of the environment',
		() => ({ useEnvironmentVariableProxies: true, env: { VELTODB_PROXY: httpProxy.url } }),
	],
	['an SSH server', sshOptions],
	['no proxy, for a host that is an exception', () => ({ proxy: 'http://nowhere.invalid', noProxyHosts: 'localhost' })],
])('reaches servers through %s', async (_, getOptions) => {
	await open(getOptions());
	// Both connections share one agent. Ending the first below must leave the second usable.
	const [first, second] = await Promise.all([connectTo(echo.port), connectTo(echo.port)]);
	expect(await ask(first, 'first')).toBe('FIRST');
	expect(await ask(second, 'second')).toBe('SECOND');
	first.destroy();
	await vi.waitFor(() => expect(echo.sockets.size).toBe(1));
	expect(await ask(second, 'more')).toBe('MORE');
});

test('a SOCKS5 proxy looks up the names of databases, also when it isn’t for all hosts', async () => {
	const asked: string[] = [];
	const proxy = new Server().useAuth(NoAuthentication()).listen(0, '127.0.0.1');
	await once(proxy, 'listening');
	proxy.on('connection', ({ dstAddr }, _, deny) => {
		asked.push(dstAddr);
		deny();
	});
	await open({ proxy: `socks5://127.0.0.1:${proxy.address().port}`, noProxyHosts: 'other.host' });
	await expect(connectTo(echo.port)).rejects.toThrow();
	expect(asked).toEqual(['localhost']);
	await proxy.close();
});

test('tells what it does, without a secret', async () => {
	await open(sshOptions());
	const socket = await connectTo(echo.port);
	socket.destroy();
	// Comes last, when the client's side has closed, so the list is complete from here on.
	await vi.waitFor(() => expect(names().at(-1)).toBe('socks5:forwarded-socket-closed'));
	const request = { srcAddr: '127.0.0.1', srcPort: expect.any(Number), dstAddr: 'localhost', dstPort: echo.port };
	// The log tells only whether each of these was given. The address has no password, hence
	// false.
	const keys = { password: false, privateKey: true, passphrase: true };
	// The port is still 0 in the first event, which is emitted before the server gets one. The SSH
	// connection is made while the tunnel starts, not at the first request.
	expect(events).toEqual([
		['socks5:start-listening', { proxyHost: '127.0.0.1', proxyPort: 0 }],
		['ssh:establishing-conection', { host: '127.0.0.1', port: sshServer.port, ...keys }],
		['ssh:established-connection', undefined],
		['socks5:agent-initialized', undefined],
		['socks5:authentication-complete', { success: true }],
		['socks5:got-forwarding-request', request],
		['socks5:accepted-forwarding-request', request],
		['socks5:forwarded-socket-closed', request],
	]);
});

test('is for those who know its password, if it has one', async () => {
	await open({ proxy: httpProxy.url });
	expect(tunnel.config).toMatchObject({ proxyUsername: /^[\w-]{43}$/, proxyPassword: /^[\w-]{43}$/ });
	await expect(connectTo(echo.port, 'guess')).rejects.toThrow('Authentication failed');
	expect(events.at(-1)).toEqual(['socks5:authentication-complete', { success: false }]);
	await tunnel.close();

	// Options given here replace the generated credentials, and without a user name the tunnel
	// asks for no login.
	await open({ proxy: httpProxy.url }, { proxyHost: '::1' });
	expect(tunnel.config).toEqual({ proxyHost: '::1', proxyPort: expect.any(Number) });
	expect(await ask(await connectTo(echo.port), 'anybody')).toBe('ANYBODY');
	expect(names()).toContain('socks5:skip-auth-setup');
});

test('a server that can’t be reached disturbs no other connection', async () => {
	const errors: string[] = [];
	for (const options of [sshOptions(), { proxy: httpProxy.url }]) {
		await open(options);
		tunnel.on('forwardingError', ({ message }) => errors.push(message));
		const socket = await connectTo(echo.port);
		// Nothing is expected to listen on port 1. The socket opened before has to survive the
		// failure, since over SSH both use the same connection.
		await expect(connectTo(1)).rejects.toThrow('Socks5 proxy rejected connection - Failure');
		expect(await ask(socket, 'still here')).toBe('STILL HERE');
		expect(names()).toContain('socks5:failed-forwarding-request');
		await tunnel.close();
	}
	expect(errors).toEqual(['(SSH) Channel open failure: Connection refused', expect.stringMatching(/^Proxy/)]);
	// Only a message with "Not connected" makes the agent forget its connection. Here the
	// connection stays, so the error isn't retryable and is passed on at once.
	expect(events.find(([name]) => name === 'ssh:failed-forward')?.[1]).toMatchObject({ retryableError: false });
});

test('a lost SSH connection ends what went through it, and is made anew', async () => {
	await open(sshOptions());
	const socket = await connectTo(echo.port);
	// Listens before the connection is cut, or the event could be missed.
	const closed = once(socket, 'close');
	sshServer.disconnect();
	await closed;
	// The agent forgets the lost connection just before it emits this event. Without the wait, the
	// next request could still be given the old one.
	await vi.waitFor(() => expect(names()).toContain('ssh:client-closed'));
	expect(await ask(await connectTo(echo.port), 'again')).toBe('AGAIN');
});

test('an SSH connection that has slept with the machine is made anew', async () => {
	await open(sshOptions());
	const socket = await connectTo(echo.port);
	const closed = once(socket, 'close');
	// 100 seconds are more than the 60 that the watch allows, so its next tick, within about a
	// second, ends the connection. The mocked time then stands still, so the watch of the new
	// connection sees no jump.
	const clock = vi.spyOn(os, 'uptime').mockReturnValue(os.uptime() + 100);
	onTestFinished(() => clock.mockRestore());
	await closed;
	expect(await ask(await connectTo(echo.port), 'awake')).toBe('AWAKE');
	expect(names().filter(name => name === 'ssh:established-connection')).toHaveLength(2);
});

test('an SSH server has to show the key that it has shown before', async () => {
	await open(sshOptions());
	await tunnel.close();
	const knownHosts = join(folder, 'storage', 'known_hosts');
	const remembered = readFileSync(knownHosts, 'utf8');
	// A string is looked for as it stands, so the brackets and dots are no pattern.
	expect(remembered).toMatch(`[127.0.0.1]:${sshServer.port} ssh-ed25519 `);
	await open(sshOptions());
	await tunnel.close();
	// A known key adds no second line.
	expect(readFileSync(knownHosts, 'utf8')).toBe(remembered);

	// The server is shared and keeps the new key, but later tests start with an empty folder and
	// so remember nothing else.
	sshServer.changeHostKey();
	await expect(open(sshOptions())).rejects.toThrow(`remove the old one from ${knownHosts}`);
	// The failure has to be told before the tunnel closes, because a closing tunnel keeps errors
	// to itself.
	expect(names().slice(-3)).toEqual(['ssh:failed-connection', 'socks5:forwarding-error', 'socks5:closing-tunnel']);

	// The user's own client may know the server, too, and may have hidden the name.
	rmSync(knownHosts);
	const usersFile = join(folder, '.ssh', 'known_hosts');
	mkdirSync(join(folder, '.ssh'));
	// The remembered line still has the old key, so the server's new one contradicts it. The lines
	// before it, a remark and a pattern with an exception, must not get in the way.
	writeFileSync(usersFile, `# old\n*.lan,!a.lan ssh-rsa AAAA\n${remembered}`);
	execFileSync('ssh-keygen', ['-q', '-H', '-f', usersFile], { stdio: 'ignore' });
	// Makes sure that the names are really hashed, or the next step would prove nothing about
	// hidden ones.
	expect(readFileSync(usersFile, 'utf8')).not.toContain('127.0.0.1');
	await expect(open(sshOptions())).rejects.toThrow(`remove the old one from ${usersFile}`);
});

test('fails at once and closes when the SSH server can’t be used', async () => {
	await expect(open(sshOptions({ identityKeyFile: join(folder, 'missing') }))).rejects.toMatchObject({
		code: 'ENOENT',
	});
	// The key file is read before the server is contacted, so a missing one fails without a
	// connection.
	expect(names()).not.toContain('ssh:establishing-conection');
	// With neither key nor password the agent has nothing to offer after its first question,
	// "none".
	await expect(open(sshOptions({ identityKeyFile: undefined }))).rejects.toThrow('authentication methods failed');
	expect(names().at(-1)).toBe('socks5:closing-tunnel');
});

/** An SSH server that asks as the test says: the decision gets each attempt, and lists what it still wants. */
async function startDemandingServer(decide: (attempt: ssh2.AuthContext) => true | ssh2.AuthenticationType[]) {
	const key = readFileSync(join(dirname(sshServer.identityKeyFile), 'host'));
	const server = new ssh2.Server({ hostKeys: [key] }, client =>
		client
			.on('error', () => {})
			.on('authentication', attempt => {
				const answer = decide(attempt);
				// A list that answers anything but "none" is sent as a partial success: the method
				// counted, but more is wanted.
				if (answer === true) attempt.accept();
				else attempt.reject(answer, attempt.method !== 'none');
			}),
	);
	await once(server.listen(0, '127.0.0.1'), 'listening');
	return { server, address: `127.0.0.1:${(server.address() as AddressInfo).port}` };
}

test('signs in to the SSH server with a password, however it asks for that', async () => {
	const { server, address } = await startDemandingServer(attempt => {
		// The server must get the decoded forms of "an%20n" and "s%40cret". An empty list leaves
		// the client no method to go on with.
		if (attempt.method === 'password') return attempt.password === 's@cret' && attempt.username === 'an n' ? true : [];
		return ['password'];
	});
	await open({ proxy: `ssh://an%20n:s%40cret@${address}` });
	await tunnel.close();
	server.close();

	const asking = await startDemandingServer(() => ['keyboard-interactive']);
	const answers: string[][] = [];
	// The decision function can't put a question to the user, so its listener gives way to one
	// that can. If both stayed, each attempt would be answered twice.
	asking.server.removeAllListeners('connection').on('connection', client =>
		client
			.on('error', () => {})
			.on('authentication', attempt => {
				// The key counts as the first half of the login, and the prompt for the password
				// follows as the second.
				if (attempt.method === 'publickey') return attempt.reject(['keyboard-interactive'], true);
				if (attempt.method !== 'keyboard-interactive') return attempt.reject(['publickey']);
				attempt.prompt([{ prompt: 'Password: ', echo: false }], given => {
					answers.push(given);
					attempt.accept();
				});
			}),
	);
	await open({ ...sshOptions(), proxy: `ssh://ann:s%40cret@${asking.address}` });
	await tunnel.close();
	expect(answers).toEqual([['s@cret']]);
	asking.server.close();
});

test('gives the password before the key if the server wants it so', async () => {
	const methods: string[] = [];
	const { server, address } = await startDemandingServer(({ method }) => {
		methods.push(method);
		// "none" is answered with password, password with publickey, and publickey is accepted.
		// The agent lists the key first but has to follow the server.
		return method === 'publickey' || (method === 'password' ? ['publickey'] : ['password']);
	});
	await open({ ...sshOptions(), proxy: `ssh://ann:s%40cret@${address}` });
	await tunnel.close();
	server.close();
	// Only the first three count, because a client may first ask whether a key would do and then
	// send it again with a signature.
	expect(methods.slice(0, 3)).toEqual(['none', 'password', 'publickey']);
});

test('an SSH server that has refused the login isn’t asked again', async () => {
	let isRight = true;
	let attempts = 0;
	const { server, address } = await startDemandingServer(({ method }) => {
		if (method !== 'password') return ['password'];
		attempts++;
		return isRight || [];
	});
	let client: ssh2.Connection | undefined;
	server.on('connection', connection => (client = connection));
	await open({ proxy: `ssh://ann:s%40cret@${address}` });
	isRight = false;
	client?.end();
	await vi.waitFor(() => expect(names()).toContain('ssh:client-closed'));
	for (const _ of [1, 2, 3]) await expect(connectTo(echo.port)).rejects.toThrow();
	// One is the login that succeeded, the other the refusal after the loss. The agent keeps that
	// refusal, so the second and third connection fail without reaching the server.
	expect(attempts).toBe(2);
	await tunnel.close();
	server.close();
});

test('reads private keys in the form that OpenSSL writes', async () => {
	const accepted: string[] = [];
	const { server, address } = await startDemandingServer(attempt => {
		if (attempt.method !== 'publickey') return ['publickey'];
		const { algo, data } = attempt.key;
		const key = ssh2.utils.parseKey(`${algo} ${data.toString('base64')}`) as ssh2.ParsedKey;
		// `verify` can also return an Error, which is truthy, so only true itself counts.
		if (attempt.signature && key.verify(attempt.blob as Buffer, attempt.signature, attempt.hashAlgo) !== true)
			return [];
		// The question without a signature comes first and isn't recorded, so each login adds one
		// entry.
		if (attempt.signature) accepted.push(key.type);
		return true;
	});
	const file = join(folder, 'key.pem');
	const use = async (content: string | Buffer, identityKeyPassphrase?: string) => {
		writeFileSync(file, content);
		await open({ proxy: `ssh://ann@${address}`, sshOptions: { identityKeyFile: file, identityKeyPassphrase } });
		await tunnel.close();
	};
	const encryption = { type: 'pkcs8', format: 'pem', cipher: 'aes-256-cbc', passphrase: 'phrase' } as const;
	for (const { privateKey } of [
		generateKeyPairSync('ed25519'),
		generateKeyPairSync('rsa', { modulusLength: 2048 }),
		generateKeyPairSync('ec', { namedCurve: 'P-256' }),
	]) {
		await use(privateKey.export(encryption), 'phrase');
		await use(privateKey.export({ type: 'pkcs8', format: 'pem' }));
	}
	const types = ['ssh-ed25519', 'ssh-rsa', 'ecdsa-sha2-nistp256'];
	// Each key is used twice, encrypted and then plain, which gives two entries of each type in a
	// row.
	expect(accepted).toEqual(types.flatMap(type => [type, type]));
	const encrypted = generateKeyPairSync('ed25519').privateKey.export(encryption);
	await expect(use(encrypted, 'wrong')).rejects.toThrow('can’t be decrypted with this passphrase');
	await expect(use('PuTTY-User-Key-File-3: ssh-ed25519\n')).rejects.toThrow('Export OpenSSH key');
	server.close();
});

test('tells what a proxy answers, and leaves one that never does', async () => {
	await open({ proxy: httpProxy.url.replace('ann', 'bob') });
	// Has to listen before the attempt, which emits the event while it fails.
	const refusal = once(tunnel, 'forwardingError');
	await expect(connectTo(echo.port)).rejects.toThrow();
	expect((await refusal)[0].message).toContain('407 Proxy Authentication Required');
	await tunnel.close();

	onTestFinished(httpProxy.hang());
	await open({ proxy: httpProxy.url });
	// The expectation is attached now but awaited after the closing: the proxy never answers, so
	// only closing the tunnel ends the attempt.
	const connecting = expect(connectTo(echo.port)).rejects.toThrow();
	// Closing has to wait until the request hangs at the proxy, or the test wouldn't show that a
	// pending one is broken off.
	await vi.waitFor(() => expect(httpProxy.connectionCount()).toBe(1));
	await tunnel.close();
	await connecting;
});
