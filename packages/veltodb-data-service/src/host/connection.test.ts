/*
 * Runs data services against real test deployments, through a test window that joins page and
 * host. The tests follow a connection from connect to disconnect, including refused logins,
 * cancelled connects, browser sign-in and SSH tunnels, and check that no sockets are left behind.
 * Each test gets a fresh deployment and collects the log lines written meanwhile, which are
 * searched for the password at the end.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, mkdtempSync, openSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ConnectionOptions } from '@gannet/connection-info';
import { VeltoServerError } from '@gannet/driver';
import { forwardLogLines } from '@gannet/gannet-logging';
import { setApplicationFacts } from '@gannet/gannet-utils';
import { type Deployment, startDeployment, startIdentityProvider, startSSHServer } from '@gannet/test-deployment/host';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createTestWindow } from './test-window';

let deployment: Deployment;
let options: ConnectionOptions;
let logged: { msg: string; attr?: Record<string, unknown> }[];

beforeEach(async () => {
	deployment = await startDeployment({ users: [{ name: 'anna', password: 'sesame' }] });
	options = { connectionString: deployment.connectionString.replace('//', '//anna:sesame@') };
	logged = [];
	// Lines arrive as JSON text and are parsed, so that tests can look at messages and attributes.
	forwardLogLines(line => logged.push(JSON.parse(line)));
});
afterEach(async () => {
	forwardLogLines(() => {});
	// Makes each test also a check that the password stays out of the log.
	expect(JSON.stringify(logged)).not.toContain('sesame');
	await deployment.close();
});

/**
 * Polls, because a server may notice the end of a socket later than the client.
 */
const expectNoConnections = () =>
	vi.waitFor(() => expect(deployment.servers.flatMap(({ sockets }) => [...sockets])).toEqual([]));

test('what is known of the deployment is there without waiting, and goes with the connection', async () => {
	const { connectTo } = createTestWindow();
	const dataService = await connectTo(options);
	expect(dataService.isConnected()).toBe(true);
	expect(dataService.isWritable()).toBe(true);
	expect(dataService.getCurrentTopologyType()).toBe('ReplicaSetWithPrimary');
	expect(dataService.getConnectionString().username).toBe('anna');

	const events: unknown[] = [];
	dataService.on('topologyDescriptionChanged', ({ newDescription }) => {
		// Compares with the state inside the listener: the topology must be updated before the
		// event is passed on. With that in order, false means that no server can be written to.
		events.push(newDescription === dataService.getLastSeenTopology() && dataService.isWritable());
	});
	dataService.on('serverHeartbeatFailed', ({ failure }) => events.push(failure.name));
	deployment.refuseConnections();
	// The call is there to run into the refused connections; its own outcome doesn't matter.
	await dataService.top().catch(() => {});
	await vi.waitFor(() => expect(events).toEqual(expect.arrayContaining([false, 'VeltoNetworkError'])));
	deployment.refuseConnections(false);

	// Disconnecting forgets listeners, so this also shows that 'close' is emitted before that.
	dataService.on('close', () => events.push('close'));
	await dataService.disconnect();
	expect(events).toContain('close');
	expect(dataService.isConnected()).toBe(false);
	expect(dataService.isWritable()).toBe(false);
	await expect(dataService.top()).rejects.toThrow('Client not yet initialized [CRUD]');
	await expectNoConnections();
	expect(logged.map(({ msg }) => msg)).toEqual(
		expect.arrayContaining([
			'Connecting Started',
			'Topology description changed',
			'Connecting Succeeded',
			'Fully closed',
		]),
	);
});

test('a refused login arrives as the driver’s error', async () => {
	const { connectTo } = createTestWindow();
	const failure = connectTo(options.connectionString.replace('sesame', 'sesamy'));
	// The class is checked as well as the fields, because the error is made in the host and has to
	// be rebuilt in the page.
	await expect(failure).rejects.toThrow(VeltoServerError);
	await expect(failure).rejects.toMatchObject({ name: 'VeltoServerError', code: 18, codeName: 'AuthenticationFailed' });
	await expectNoConnections();
});

test('nothing stays connected when the first command fails, or when the connect is cancelled', async () => {
	const { connectTo, dataServices } = createTestWindow();
	deployment.disturb('ping', { error: { code: 13, errmsg: 'no pings' } });
	await expect(connectTo(options)).rejects.toThrow('no pings');
	await expectNoConnections();

	for (const cancel of [
		(controller: AbortController) => controller.abort(),
		() => dataServices.disconnect(), // what the end of the window does
	]) {
		const commands = deployment.record();
		// A delay that never ends holds the connect at its first command.
		const stopDelay = deployment.disturb('ping', { delay: new Promise(() => {}) });
		const controller = new AbortController();
		const connecting = connectTo(options, controller.signal);
		// Cancels only when the ping has reached the server, so that there is an open connection
		// to clean up.
		await vi.waitFor(() => expect(commands.map(({ name }) => name)).toContain('ping'));
		cancel(controller);
		await expect(connecting).rejects.toMatchObject({ name: 'AbortError' });
		await expectNoConnections();
		// Lifts the delay before the next round sets its own.
		stopDelay();
	}
});

test.each(['tlsCAFile', 'tlsCertificateKeyFile'])('a cancelled connect doesn’t wait for its %s', async name => {
	const folder = mkdtempSync(join(tmpdir(), 'gannet-silent-'));
	const silent = join(folder, 'silent');
	// Opening a named pipe for reading blocks until somebody opens it for writing, so reading this
	// file hangs.
	execFileSync('mkfifo', [silent]);
	onTestFinished(() => {
		// Opening with 'r+' supplies the missing writer, and closing it again ends the read.
		closeSync(openSync(silent, 'r+')); // lets go whoever still waits
		rmSync(folder, { recursive: true });
	});
	const controller = new AbortController();
	const connectionString = `veltodb://127.0.0.1/?tls=true&${name}=${encodeURIComponent(silent)}`;
	const connecting = createTestWindow().connectTo({ connectionString }, controller.signal);
	await vi.waitFor(() => expect(logged.some(({ msg }) => msg === 'Connecting Started')).toBe(true));
	controller.abort();
	await expect(connecting).rejects.toMatchObject({ name: 'AbortError' });
});

test('the end of the window closes what is connected', async () => {
	const { connectTo, dataServices } = createTestWindow();
	const [first, second] = await Promise.all([connectTo(options), connectTo(options)]);
	// Ids are given in the order of the calls, even when the connects run side by side.
	expect([first.id, second.id]).toEqual([0, 1]);
	await dataServices.disconnect();
	await expectNoConnections();
});

test('the host asks the page when the user has to sign in', async () => {
	const { connectTo, dataServices } = createTestWindow();
	const asked: string[] = [];
	const notifyDeviceFlow = ({ userCode }: { userCode: string }) => void asked.push(userCode);
	const dataService = await connectTo({ ...options, oidc: { notifyDeviceFlow } });
	// These are the options as the host sees them; calling a function in them must reach the one
	// in the page.
	const { oidc } = dataServices.get(dataService.id).getConnectionOptions();
	oidc?.notifyDeviceFlow?.({ verificationUrl: 'https://login.example', userCode: '1234' });

	dataService.addReauthenticationHandler(async () => void asked.push('first'));
	await dataServices.get(dataService.id).requestReauthentication();
	// Added to the first handler, not in its place: the first runs again before this one declines,
	// which is why 'first' is expected twice.
	dataService.addReauthenticationHandler(() => Promise.reject(new Error('declined')));
	await expect(dataServices.get(dataService.id).requestReauthentication()).rejects.toThrow('declined');
	expect(asked).toEqual(['1234', 'first', 'first']);
	await dataService.disconnect();
});

test('a sign-in in the browser lasts for the next connection, too', async () => {
	const provider = await startIdentityProvider();
	const { issuer, clientId, userOf, requests } = provider;
	const users = [{ name: 'ann', db: '$external' }];
	const signInDeployment = await startDeployment({ users, identityProvider: { issuer, clientId, userOf } });
	const { connectTo, dataServices } = createTestWindow();
	// A Node process that fetches the address it is given plays the part of the browser.
	const browser = { command: `"${process.execPath}" -e "fetch(process.argv[1])"` };
	const oidc = { redirectURI: 'http://localhost:0/redirect', openBrowser: browser };
	const connectionString = `${signInDeployment.connectionString}&authMechanism=VELTODB-OIDC`;
	const first = await connectTo({ connectionString, oidc });
	const secrets = await first.getUpdatedSecrets();
	await first.disconnect();
	const second = await connectTo({ connectionString, oidc: { ...oidc, ...secrets.oidc } });
	// One visit to the sign-in page for two connections: the second one used the secrets of the
	// first.
	expect(requests.filter(request => request === 'authorize')).toHaveLength(1);

	// The server wants to see a new token.
	const changed = vi.fn();
	second.on('connectionInfoSecretsChanged', changed);
	const reauthenticate = { error: { code: 391, errmsg: 'sign in again' } };
	signInDeployment.disturb('top', reauthenticate);
	await second.top();
	await vi.waitFor(() => expect(changed).toHaveBeenCalled());
	// The new token came from the refresh token, without the browser.
	expect(requests.at(-1)).toBe('refresh_token');

	const failed = vi.fn();
	second.on('oidcAuthFailed', failed);
	second.addReauthenticationHandler(() => Promise.reject(new Error('declined')));
	// With the refresh token refused, a new token takes another sign-in in the browser.
	provider.answer = (request, fields) => (request === 'refresh_token' ? { error: 'invalid_grant' } : fields);
	signInDeployment.disturb('top', reauthenticate);
	await second.top(); // its first sign-in
	signInDeployment.disturb('top', reauthenticate);
	// This time the handler is asked before the browser opens, and its refusal becomes the error
	// of the command.
	await expect(second.top()).rejects.toThrow('declined');
	await vi.waitFor(() => expect(failed).toHaveBeenCalledExactlyOnceWith('declined'));
	// The second visit belongs to the `top` that succeeded; the declined one added none.
	expect(requests.filter(request => request === 'authorize')).toHaveLength(2);

	provider.user = undefined;
	await expect(connectTo({ connectionString, oidc })).rejects.toThrow('access_denied: Nobody is there');
	// Looks only at lines from here on, because the earlier sign-ins may have logged the same
	// messages.
	const past = logged.length;
	const news = () => logged.slice(past).map(({ msg }) => msg);
	const cancel = new AbortController();
	// The command `true` ends at once without visiting the address, so the sign-in waits until it
	// is cancelled.
	const absent = { ...oidc, openBrowser: { command: 'true' } };
	const connecting = connectTo({ connectionString, oidc: absent }, cancel.signal);
	await vi.waitFor(() => expect(news()).toContain('Successfully opened browser'));
	cancel.abort();
	await expect(connecting).rejects.toMatchObject({ name: 'AbortError' });
	// The local server that waits for the redirect must not outlive the cancelled connect.
	await vi.waitFor(() => expect(news()).toContain('Local server closed'));

	const written = JSON.stringify(logged);
	for (const secret of provider.secrets) expect(written).not.toContain(secret);
	await dataServices.disconnect();
	await signInDeployment.close();
	await provider.close();
});

test('options that can’t be met are refused, not ignored', async () => {
	const { connectTo } = createTestWindow();
	const autoEncryption = { keyVaultNamespace: 'a.b', kmsProviders: { local: { key: 'sesame' }, aws: { key: '' } } };
	await expect(connectTo({ ...options, fleOptions: { storeCredentials: true, autoEncryption } })).rejects.toThrow(
		'encryption',
	);
	// The log names the provider but not its key. That key is the same word as the password, so
	// afterEach would find it.
	expect(logged.find(({ msg }) => msg === 'Connecting Started')?.attr?.csfle).toMatchObject({
		kmsProviders: ['local'],
	});
});

test('an SSH tunnel lives as long as the connection', async () => {
	const storagePath = mkdtempSync(join(tmpdir(), 'data-service-'));
	setApplicationFacts({ storagePath });
	const { connectTo, dataServices } = createTestWindow();
	const { port, username, identityKeyFile, identityKeyPassphrase, ...sshServer } = await startSSHServer();
	const sshTunnel = { host: '127.0.0.1', port, username, identityKeyFile, identityKeyPassphrase };

	const dataService = await connectTo({ ...options, sshTunnel });
	expect((await dataService.instance()).genuineVeltoDB.isGenuine).toBe(true);
	// The commands so far share one SSH connection.
	expect(sshServer.connectionCount()).toBe(1);
	const others = await dataServices.get(dataService.id).getVeltoClientConnectionOptions();
	// structuredClone throws on functions, so this shows that the options consist of plain data.
	expect(structuredClone(others)?.options).toMatchObject({ proxyHost: '127.0.0.1', oidc: {} });
	await dataService.disconnect();
	await expectNoConnections();
	await vi.waitFor(() => expect(sshServer.connectionCount()).toBe(0));

	// The tunnel reaches the SSH server but finds nothing listening behind it, and the short
	// timeout brings the error soon. The tunnel's own errors must be added to the message.
	const connectionString = 'veltodb://127.0.0.1:1/?serverSelectionTimeoutMS=300';
	await expect(connectTo({ connectionString, sshTunnel })).rejects.toThrow(
		/\[SSH Tunnel errors: \(SSH\) Channel open failure: Connection refused]$/,
	);
	await vi.waitFor(() => expect(sshServer.connectionCount()).toBe(0));
	expect(logged.map(({ msg }) => msg)).toContain('Error forwarding outbound SSH connection, potentially retrying');

	// Accepts a connection but never answers, so the SSH handshake hangs until it is cancelled.
	const silent = createServer();
	// Starts to wait before the server listens, so that the connection can't be missed.
	const connected = once(silent.listen(0, '127.0.0.1'), 'connection');
	await once(silent, 'listening');
	const controller = new AbortController();
	const host = { host: '127.0.0.1', port: (silent.address() as AddressInfo).port, username };
	const connecting = connectTo({ ...options, sshTunnel: host }, controller.signal);
	const [socket] = await connected;
	controller.abort();
	await expect(connecting).rejects.toMatchObject({ name: 'AbortError' });
	// A paused socket with unread data wouldn't get as far as 'close', so it has to be resumed.
	await once(socket.resume(), 'close');

	silent.close();
	const impatient = `${options.connectionString}&serverSelectionTimeoutMS=300`;
	const left = await connectTo({ connectionString: impatient, sshTunnel });
	// Closing the server breaks the tunnel under a live connection, and the next command has to
	// open a new one.
	await sshServer.close();
	await expect(left.find('shop.orders', {})).rejects.toThrow(/\[SSH Tunnel errors: ENOENT/); // its key has gone, too
	await left.disconnect();
	// Resets the facts, which the tests in this file share.
	setApplicationFacts({});
	rmSync(storagePath, { recursive: true });
});
