import { EventEmitter } from 'node:events';
import { existsSync, statSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname } from 'node:path';
import { json } from 'node:stream/consumers';
import type { CallbackParams, OIDCPlugin } from '@gannet/veltodb-oidc-plugin/host';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createForwardingPlugin } from './client';
import { type StateShareServer, startStateShareServer } from './server';
import { sign } from './signed-messages';

const token = { accessToken: 'a', refreshToken: 'b', expiresInSeconds: 0 };
const callback = vi.fn<(params: CallbackParams) => Promise<typeof token>>();
let server: StateShareServer;

beforeEach(async () => {
	callback.mockReset().mockResolvedValue(token);
	const veltoClientOptions = { authMechanismProperties: { OIDC_HUMAN_CALLBACK: callback } };
	const plugin: OIDCPlugin = { veltoClientOptions, logger: new EventEmitter(), serialize: vi.fn(), destroy: vi.fn() };
	server = await startStateShareServer(plugin, 'VeltoDB Gannet 2');
});
afterEach(() => server.close());

const ask = (params: CallbackParams) =>
	createForwardingPlugin(server.handle).veltoClientOptions.authMechanismProperties.OIDC_HUMAN_CALLBACK(params);

test('what one process asks for, the other answers', async () => {
	expect(await ask({ version: 1, username: 'ann' })).toEqual(token);
	expect(callback.mock.lastCall?.[0]).toEqual({ version: 1, username: 'ann', timeoutContext: expect.any(AbortSignal) });
	callback.mockRejectedValueOnce(new Error('access denied'));
	await expect(ask({ version: 1 })).rejects.toThrow('access denied');

	const [, path] = JSON.parse(server.handle);
	expect(path).toMatch(new RegExp(`/VeltoDBGannet2_${process.pid}_ipc_\\d+_\\d+\\.sock$`));
	expect(statSync(path).mode & 0o777).toBe(0o600);
	await server.close();
	expect(existsSync(path)).toBe(false);
});

test.skipIf(process.platform === 'win32')('a runtime folder that is gone keeps nobody from asking', async () => {
	vi.stubEnv('XDG_RUNTIME_DIR', '/run/user/nobody');
	onTestFinished(() => void vi.unstubAllEnvs());
	const other = await startStateShareServer({} as OIDCPlugin);
	expect(dirname(JSON.parse(other.handle)[1])).toBe(tmpdir());
	await other.close();
});

test('an abort ends its own call and no other', async () => {
	callback.mockImplementation(
		({ timeoutContext }) =>
			new Promise((_, reject) => timeoutContext?.addEventListener('abort', () => reject(new Error('aborted')))),
	);
	const [first, second] = [new AbortController(), new AbortController()];
	const calls = [first, second].map(({ signal }) => ask({ version: 1, timeoutContext: signal }));
	await vi.waitFor(() => expect(callback).toHaveBeenCalledTimes(2));
	first.abort();
	await expect(calls[0]).rejects.toThrow('aborted');
	expect(callback.mock.calls.filter(([{ timeoutContext }]) => timeoutContext?.aborted)).toHaveLength(1);
	await server.close();
	await expect(calls[1]).rejects.toThrow();
	await vi.waitFor(() => expect(callback.mock.lastCall?.[0].timeoutContext?.aborted).toBe(true));
	await expect(ask({ version: 1, timeoutContext: first.signal })).rejects.toThrow('aborted');
});

test.each([
	['a changed byte', (body: string) => sign(body.replace('1', '2'), key()), 'Signature mismatch'],
	['another key', (body: string) => sign(body, Buffer.alloc(16)), 'Signature mismatch'],
	['no signature', () => undefined, 'Missing signature'],
	['two signatures', (body: string) => [sign(body, key()), sign(body, key())], 'Multiple signatures'],
	['an unknown method', (body: string) => sign(body, key()), 'Unknown method "other"'],
])('a message with %s is refused', async (_, makeSignature, error) => {
	const body = JSON.stringify({ method: 'other', timeoutContextId: '1' });
	const signature = makeSignature(body);
	const headers = signature === undefined ? {} : { 'x-signature': signature };
	const [, socketPath] = JSON.parse(server.handle);
	const answer = await new Promise((resolve, reject) => {
		const outgoing = request({ socketPath, method: 'POST', headers }, response => resolve(json(response)));
		outgoing.once('error', reject).end(body);
	});
	expect(answer).toEqual({ status: 500, error });
	expect(callback).not.toHaveBeenCalled();
});

test.each(['secret', '["secret"]', '["secret", "a", "b"]', '{"secret":1}'])('%s is no handle', handle => {
	expect(() => createForwardingPlugin(handle)).toThrow(/^The handle of the other process is not valid$/);
});

const key = () => Buffer.from(JSON.parse(server.handle)[0], 'base64');
