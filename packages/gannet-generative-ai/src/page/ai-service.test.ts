/*
 * Checks what `SkyloftAiService` sends and which answers it lets through, with a stub in place of
 * the network. `start` fixes the raw body of the response and returns `ask` to send a request
 * along with `getBody` to read what the last one carried. Malformed content, oversized requests
 * and switched-off features should each end in a rejection.
 */
import { createNoopLogger } from '@gannet/gannet-logging';
import { expect, test, vi } from 'vitest';
import { SkyloftAiService } from './ai-service';
import type { Consent } from './consent';

/**
 * With all of these on, requests go out; the last test turns one off.
 */
const allowed = { networkTraffic: true, enableGenAIFeatures: true, enableGenAIFeaturesSkyloftOrg: true };

function start(answer: string, preferences: object = allowed) {
	// Builds a new response for each call, because a body can be read only once.
	const authenticatedFetch = vi.fn(async (_url: string, _request?: RequestInit) => new Response(answer));
	const cloud = { adminApiEndpoint: (path?: string) => `https://cloud.example/${path}`, authenticatedFetch };
	// A copy, since `savePreferences` writes into it and `allowed` is shared by the tests.
	const values = { ...preferences };
	const service = new SkyloftAiService(
		{} as Consent,
		cloud,
		{ getPreferences: () => values, savePreferences: async (saved: object) => Object.assign(values, saved) } as never,
		createNoopLogger(),
	);
	// `given` is spread last, so a test overrides just the fields it cares about. The default ID
	// contains characters that must be escaped in a URL.
	const ask = (given: object = {}, kind: 'query' | 'aggregation' = 'query') =>
		service.generate(kind, {
			userInput: 'all',
			collectionName: 'orders',
			databaseName: 'shop',
			schema: {},
			requestId: 'a+b/c',
			signal: new AbortController().signal,
			...given,
		});
	const getBody = () => String(authenticatedFetch.mock.lastCall?.[1]?.body);
	return { ask, getBody, authenticatedFetch };
}

// The third value is part of the expected error; undefined means that the content comes back
// unchanged. An empty object is refused for a query but accepted for an aggregation.
test.each([
	['query', { query: { filter: '{}' } }, undefined],
	['query', { aggregation: { pipeline: '[]' } }, undefined],
	['query', {}, 'got none'],
	['query', { query: { hint: '{}' } }, 'expected filter, project'],
	['query', { query: { limit: 5 } }, 'expected field limit to be a string, got 5'],
	['query', { other: 1 }, 'expected query and aggregation'],
	['query', null, 'expected content to be an object'],
	['aggregation', {}, undefined],
	['aggregation', { query: {} }, 'Unexpected keys in response: expected aggregation'],
	['aggregation', { aggregation: { pipeline: 1 } }, 'to be a string, got 1'],
] as const)('an answer about the %s %j is checked', async (kind, content, message) => {
	const answer = start(JSON.stringify({ content })).ask({}, kind);
	if (message) await expect(answer).rejects.toThrow(message);
	else expect(await answer).toEqual(content);
});

test('what is too long goes out with one document, or not at all', async () => {
	const { ask, getBody, authenticatedFetch } = start('{"content":{"query":{}}}');
	// Two of these make 6,000,000 characters, which is too long, while one alone still goes out.
	const long = { text: 'a'.repeat(3_000_000) };
	await ask({ sampleDocuments: [long, long] });
	expect(JSON.parse(getBody()).sampleDocuments).toHaveLength(1);
	expect(authenticatedFetch.mock.lastCall?.[0]).toMatch(/\?request_id=a%2Bb%2Fc$/);
	await ask({ sampleDocuments: [{ n: 1 }] });
	// Documents travel as extended JSON, which keeps the number type: 1 becomes `{ $numberInt: '1'
	// }`.
	expect(JSON.parse(getBody()).sampleDocuments).toEqual([{ n: { $numberInt: '1' } }]);
	await expect(ask({ userInput: 'a'.repeat(5_120_000) })).rejects.toThrow('your request is too large');
	// The oversized prompt was refused before any fetch, so the count stays at the two earlier
	// requests.
	expect(authenticatedFetch).toHaveBeenCalledTimes(2);
});

test('nothing is asked while the features are off, and no answer but JSON is one', async () => {
	const { ask, authenticatedFetch } = start('', { ...allowed, enableGenAIFeatures: false });
	await expect(ask()).rejects.toThrow('not currently enabled');
	expect(authenticatedFetch).not.toHaveBeenCalled();
	// The stub answers with status 200, yet a body that isn't JSON must be reported as a 500.
	await expect(start('<html>').ask()).rejects.toMatchObject({ statusCode: 500, errorCode: 'INTERNAL_SERVER_ERROR' });
});
