import { randomBytes } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import type { CallbackParams, OIDCPlugin } from '@gannet/veltodb-oidc-plugin/host';
import type { StateShareAnswer, StateShareCall } from './server';
import { prepareMessage, readSignedMessage } from './signed-messages';

/** A plugin that lets the one of another process sign in, whose server has given the handle. */
export function createForwardingPlugin(handle: string): OIDCPlugin {
	const [encodedKey, socketPath] = JSON.parse(handle) as [string, string];
	const key = Buffer.from(encodedKey, 'base64');

	async function call(content: StateShareCall): Promise<StateShareAnswer> {
		const { body, headers } = prepareMessage(content, key);
		const outgoing = request({ socketPath, method: 'POST', headers }).end(body);
		const [response] = (await once(outgoing, 'response')) as [IncomingMessage];
		const answer = await readSignedMessage<StateShareAnswer>(response, key);
		if (answer.status !== 200) throw new Error(answer.error);
		return answer;
	}

	async function forward({ timeoutContext, ...callbackParams }: CallbackParams) {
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
