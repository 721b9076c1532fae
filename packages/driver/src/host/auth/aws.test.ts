/*
 * Checks the AWS sign-in without a network. One test compares signatures for a fixed key, nonce
 * and time with known ones. The other runs the whole conversation against a fake connection, which
 * records each decoded payload in sent and answers with a nonce and host that the case chooses.
 */
import { Binary, type Document, deserialize, serialize } from '@gannet/bson';
import { expect, test } from 'vitest';
import { AWSProvider, signIdentityRequest } from './aws';
import { VeltoCredentials } from './credentials';

const nonce = new Uint8Array(64).fill(7);

// Signatures made by Amazon's own library.
test.each([
	['sts.amazonaws.com', undefined, 'us-east-1', '050a2ae8e4b1922ec52f80fc13ca9517de476d5fae2b4dc7c26b53de40d5db25'],
	[
		'sts.eu-west-1.amazonaws.com',
		'tok/en==',
		'eu-west-1',
		'5e998430876059cc9fca06dda40e976c01ac12aeb904d469e892f6eeb4bfcb1d',
	],
])('signs a request to %s', (host, Token, region, signature) => {
	const key = { AccessKeyId: 'AKID', SecretAccessKey: 'secret', Token };
	const { authorization, date } = signIdentityRequest(key, host, nonce, new Date('2026-03-04T05:06:07.890Z'));
	expect(date).toBe('20260304T050607Z');
	expect(authorization).toContain(`Credential=AKID/20260304/${region}/sts/aws4_request, `);
	expect(authorization).toMatch(new RegExp(`Signature=${signature}$`));
});

test('speaks only to a server that repeats its nonce, and never sends the secret', async () => {
	const sent: Document[] = [];
	const signIn = (answer: (nonce: Uint8Array) => Uint8Array, h = 'sts.amazonaws.com') =>
		new AWSProvider().auth({
			connection: {
				address: 'a:1',
				async command(_: string, command: Document) {
					sent.push(deserialize(command.payload.bytes));
					if (command.saslContinue) return { done: true };
					// At this point the last recorded payload is the opening one, so its r is the
					// client's nonce.
					const s = new Binary(answer(sent.at(-1)?.r.bytes));
					return { conversationId: 1, payload: new Binary(serialize({ s, h })) };
				},
			},
			credentials: new VeltoCredentials({ username: 'AKID', password: 'secret', mechanism: 'VELTODB-AWS' }),
			options: {} as never,
			reauthenticating: false,
		});
	// The 32 bytes of the client and 32 more make the 64 that the provider demands.
	const repeat = (client: Uint8Array) => Uint8Array.of(...client, ...new Uint8Array(32));
	await signIn(repeat);
	// Without a session token there is no t beside the signature and the date.
	expect(Object.keys(sent[1] as Document)).toEqual(['a', 'd']);
	expect(JSON.stringify(sent)).not.toContain('secret');
	// This nonce has the right length, so only its first half can make it fail.
	await expect(signIn(() => nonce)).rejects.toThrow('doesn’t continue ours');
	await expect(signIn(repeat, 'evil/..')).rejects.toThrow('impossible host');
});
