import { randomBytes } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import { throwIfAborted } from '@gannet/gannet-utils';
import type { CallbackParams, OIDCPlugin } from '@gannet/veltodb-oidc-plugin/host';
import type { StateShareAnswer, StateShareCall } from './server';
import { prepareMessage, readSignedMessage } from './signed-messages';

function parseHandle(handle: string) {
	try {
		const [encodedKey, socketPath, ...more] = JSON.parse(handle);
		if (typeof socketPath === 'string' && !more.length) return { key: Buffer.from(encodedKey, 'base64'), socketPath };
	} catch {
		// The parser's message isn't told, as it would quote the key.
	}
	throw new Error('The handle of the other process is not valid');
}

/** A plugin that lets the one of another process sign in, whose server has given the handle. */
export function createForwardingPlugin(handle: string): OIDCPlugin {
	const { key, socketPath } = parseHandle(handle);

	async function call(content: StateShareCall): Promise<StateShareAnswer> {
		const { body, headers } = prepareMessage(content, key);
		const outgoing = request({ socketPath, method: 'POST', headers, agent: false }).end(body);
		outgoing.on('error', () => {}); // once it answers, the reader hears of an error
		const [response] = (await once(outgoing, 'response')) as [IncomingMessage];
		const answer = await readSignedMessage<StateShareAnswer>(response, key);
		const { statusCode, statusMessage } = response;
		if (statusCode !== 200 || answer.status !== 200) throw new Error(answer.error ?? `${statusCode} ${statusMessage}`);
		return answer;
	}

	async function forward({ timeoutContext, ...callbackParams }: CallbackParams) {
		throwIfAborted(timeoutContext);
		const timeoutContextId = randomBytes(16).toString('base64');
		const abort = () => void call({ method: 'oidc:_abort', timeoutContextId }).catch(() => {});
		timeoutContext?.addEventListener('abort', abort);
		try {
			const { result } = await call({ method: 'oidc:OIDC_HUMAN_CALLBACK', timeoutContextId, callbackParams });
			if (!result) throw new Error('The answer holds no token');
			return result;
		} finally {
			timeoutContext?.removeEventListener('abort', abort);
		}
	}

	return {
		veltoClientOptions: { authMechanismProperties: { OIDC_HUMAN_CALLBACK: forward } },
		logger: new EventEmitter(), // the other process tells what happens
		async serialize() {
			throw new Error('serialize() not supported in ridgeline-connect state-share clients');
		},
		async destroy() {},
	};
}
