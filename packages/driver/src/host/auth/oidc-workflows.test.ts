/*
 * Runs the OIDC callback workflows against a fake server that accepts one token at a time and
 * records the decoded payloads. The callback numbers its tokens, so a token's text tells which
 * call made it. Tests change `accepted` to bring about a refusal, then check how often the
 * callback ran and what it was told.
 */
import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { expect, test, vi } from 'vitest';
import { VeltoServerError } from '../../errors';
import { VeltoCredentials } from './credentials';
import {
	AutomatedCallbackWorkflow,
	HumanCallbackWorkflow,
	type OIDCCallbackParams,
	TokenCache,
} from './oidc-workflows';

const idpInfo = { issuer: 'https://idp.example', clientId: 'gannet' };

/** A server that accepts one token. */
function makeServer() {
	const server = {
		accepted: 'token 1',
		received: [] as Document[],
		// Each call makes a new object, which matters because a workflow remembers the shown token
		// by connection. What the server accepts and has received is common to them.
		connect: (address = 'localhost:27017') => ({
			address,
			async command(_database: string, command: Document): Promise<Document> {
				const payload = deserialize(command.payload.bytes);
				server.received.push(payload);
				// A payload without a token is the opening question of a person's sign-in.
				if (payload.jwt === undefined) return { conversationId: 7, payload: new Binary(serialize(idpInfo)) };
				if (payload.jwt === server.accepted) return { done: true };
				// The workflows try again only after an error that `isRefusal` recognizes, so the
				// code matters here.
				throw new VeltoServerError({ code: 18, errmsg: 'bad token' });
			},
		}),
	};
	return server;
}

const credentials = (mechanismProperties = {}) =>
	new VeltoCredentials({ username: 'me', mechanism: 'VELTODB-OIDC', mechanismProperties });

const makeCallback = () => {
	let count = 0;
	return vi.fn(async (_params: OIDCCallbackParams) => ({
		accessToken: `token ${++count}`,
		refreshToken: `id ${count}`,
	}));
};

test('one sign-in serves all connections, and a refused token is told to the callback', async () => {
	const server = makeServer();
	const callback = makeCallback();
	const workflow = new HumanCallbackWorkflow(new TokenCache(), callback);
	const [first, second] = [server.connect(), server.connect()];
	expect(await workflow.speculativeAuth(first, credentials())).toEqual({});
	// Both connections find the cache empty, and the second waits for the request of the first.
	await Promise.all([workflow.execute(first, credentials()), workflow.execute(second, credentials())]);
	expect(callback).toHaveBeenCalledTimes(1);
	expect(callback.mock.lastCall?.[0]).toMatchObject({ version: 1, idpInfo, username: 'me' });
	const { speculativeAuthenticate } = await workflow.speculativeAuth(first, credentials());
	expect(speculativeAuthenticate).toMatchObject({ mechanism: 'VELTODB-OIDC', db: '$external' });

	server.accepted = 'token 2';
	// Both have shown "token 1". The first drops it and asks for another; the second has nothing
	// left to drop and shares that request.
	await Promise.all([workflow.reauthenticate(first, credentials()), workflow.reauthenticate(second, credentials())]);
	expect(callback).toHaveBeenCalledTimes(2);
	expect(callback.mock.lastCall?.[0]).toMatchObject({ refreshToken: 'id 1' });
	expect(server.received.at(-1)).toEqual({ jwt: 'token 2' });
});

test('a token that the callback has kept from an earlier run may be out of date', async () => {
	const server = makeServer();
	const callback = makeCallback();
	// "token 1" is refused, and the second try passes "id 1" to the callback and gets "token 2".
	server.accepted = 'token 2';
	await new HumanCallbackWorkflow(new TokenCache(), callback).execute(server.connect(), credentials());
	expect(callback.mock.lastCall?.[0]).toMatchObject({ refreshToken: 'id 1' });

	server.accepted = 'none';
	// This clears the recorded calls but not the counter, so tokens 3 and 4 come next. Both are
	// refused, and the second refusal reaches the caller.
	callback.mockClear();
	const signIn = new HumanCallbackWorkflow(new TokenCache(), callback).execute(server.connect(), credentials());
	await expect(signIn).rejects.toThrow('bad token');
	expect(callback).toHaveBeenCalledTimes(2);
});

test('a person’s token goes only to hosts that may have it', async () => {
	const server = makeServer();
	const callback = makeCallback();
	const workflow = new HumanCallbackWorkflow(new TokenCache(), callback);
	const signIn = (address: string, properties = {}) =>
		workflow.execute(server.connect(address), credentials(properties));
	await expect(signIn('db.evil.example:27017')).rejects.toThrow('may not be sent to db.evil.example');
	// The pattern keeps its dot, so a name that merely ends in the same letters doesn't match.
	await expect(signIn('notskyloft.example:27017')).rejects.toThrow('may not be sent');
	expect(server.received).toEqual([]);
	await signIn('a.b.skyloft.example:27017');
	await signIn('[::1]:27017');
	await signIn('db.corp.example:27017', { ALLOWED_HOSTS: ['*.corp.example'] });
	// An empty list isn't replaced by the defaults. The host is checked before the cached token is
	// used.
	await expect(signIn('localhost:27017', { ALLOWED_HOSTS: [] })).rejects.toThrow('may not be sent');
});

test('a program signs in without being asked anything', async () => {
	const server = makeServer();
	const callback = makeCallback();
	const workflow = new AutomatedCallbackWorkflow(new TokenCache(), callback);
	// This host isn't among the defaults for people, and a program's workflow doesn't check it.
	await workflow.execute(server.connect('any.example:1'), credentials({ TOKEN_RESOURCE: 'api://db' }));
	expect(callback.mock.lastCall?.[0]).toMatchObject({ tokenAudience: 'api://db', username: 'me' });
	expect(server.received).toEqual([{ jwt: 'token 1' }]);
});
