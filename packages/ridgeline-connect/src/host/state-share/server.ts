import { randomBytes, randomInt } from 'node:crypto';
import { once } from 'node:events';
import { accessSync, constants, rmSync } from 'node:fs';
import { chmod } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { resolve } from 'node:path';
import type { CallbackParams, CallbackResult, OIDCPlugin } from '@gannet/veltodb-oidc-plugin/host';
import { prepareMessage, readSignedMessage } from './signed-messages';

/** What another process can ask for. An abort names the call that it ends. */
export type StateShareCall =
	| { method: 'oidc:OIDC_HUMAN_CALLBACK'; timeoutContextId: string; callbackParams: CallbackParams }
	| { method: 'oidc:_abort'; timeoutContextId: string };

export interface StateShareAnswer {
	status: number;
	result?: CallbackResult;
	error?: string;
}

let serverCount = 0;

/** The system removes the user's own folder when they log out, which the program may outlive. */
function findSocketFolder(): string {
	const { XDG_RUNTIME_DIR: own = '' } = process.env;
	try {
		accessSync(own, constants.W_OK);
		return own;
	} catch {
		return tmpdir();
	}
}

/** A place that only this user can reach, on a socket file or a pipe of its own. */
function makeEndpoint(productName: string): string {
	const prefix = productName.replace(/[^A-Za-z0-9]/g, '');
	const name = `${prefix}_${process.pid}_ipc_${serverCount++}_${randomInt(10_000)}`;
	if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
	return resolve(findSocketFolder(), `${name}.sock`);
}

/** Lets other processes of the program sign in with a connection's plugin, so that the user does it only once. */
export interface StateShareServer {
	/** For the other process alone: who has it can ask for tokens. */
	handle: string;
	close(): Promise<void>;
}

export async function startStateShareServer(plugin: OIDCPlugin, productName = ''): Promise<StateShareServer> {
	const key = randomBytes(16);
	const endpoint = makeEndpoint(productName);
	const calls = new Map<string, AbortController>();

	async function run(call: StateShareCall, controller: AbortController): Promise<Omit<StateShareAnswer, 'status'>> {
		const { method, timeoutContextId } = call;
		if (method === 'oidc:_abort') {
			calls.get(timeoutContextId)?.abort();
			return {};
		}
		if (method !== 'oidc:OIDC_HUMAN_CALLBACK') throw new Error(`Unknown method ${JSON.stringify(method)}`);
		calls.set(timeoutContextId, controller);
		try {
			const { OIDC_HUMAN_CALLBACK } = plugin.veltoClientOptions.authMechanismProperties;
			const params = { ...call.callbackParams, timeoutContext: controller.signal };
			return { result: await OIDC_HUMAN_CALLBACK(params) };
		} finally {
			calls.delete(timeoutContextId);
		}
	}

	async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
		const controller = new AbortController();
		response.once('close', () => controller.abort()); // nobody waits for the answer any more
		const answer = await readSignedMessage<StateShareCall>(request, key)
			.then(call => run(call, controller))
			.then(
				(fields): StateShareAnswer => ({ status: 200, ...fields }),
				(error): StateShareAnswer => ({ status: 500, error: error?.message ?? String(error) }),
			);
		const { body, headers } = prepareMessage(answer, key);
		response.writeHead(answer.status, headers).end(body);
	}

	const server = createServer(serve);
	await once(server.listen(endpoint), 'listening');
	const removeFile = () => rmSync(endpoint, { force: true });
	if (process.platform !== 'win32') {
		await chmod(endpoint, 0o600);
		process.once('exit', removeFile);
	}
	return {
		handle: JSON.stringify([key.toString('base64'), endpoint]),
		async close() {
			process.off('exit', removeFile); // Node removes the file with the server
			server.closeAllConnections();
			await new Promise(resolve => server.close(resolve));
		},
	};
}
