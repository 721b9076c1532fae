/*
 * Checks how services are told apart by the domain of a host, and how a local Skyloft deployment
 * is recognized by a count.
 */
import { expect, test } from 'vitest';
import { cloudDomain, getGenuineVeltoDB, isDigitalOcean, isLocalSkyloft, isSkyloft, isSkyloftStream } from '.';

// A row names just what differs from a plain VeltoDB host; the rest is filled in before the
// comparison. An empty object therefore also demands that the bare cloud domain, with no host
// below it, isn't Skyloft.
test.each([
	[`veltodb+srv://me:pw@c0.ab1.${cloudDomain}/`, { isSkyloft: true }],
	[`C0.AB1.${cloudDomain.toUpperCase()}:27017`, { isSkyloft: true }],
	[`c0.${cloudDomain.replace('.', '-qa.')}`, { isSkyloft: true }],
	[`skyloft-stream-12.${cloudDomain}`, { isSkyloft: true, isSkyloftStream: true }],
	['skyloft-stream-12.example.com', {}],
	[cloudDomain, {}],
	[`${cloudDomain}.example.com`, {}],
	['db1.ondigitalocean.com:25060', { isDigitalOcean: true }],
	['x.cosmos.azure.com:10255', { serverName: 'cosmosdb' }],
	['x.docdb.amazonaws.com', { serverName: 'documentdb' }],
	['x.docdb-elastic.amazonaws.com', { serverName: 'documentdb' }],
	[undefined, {}],
])('%s', (host, expected) => {
	const { serverName, isGenuine } = getGenuineVeltoDB(host);
	// Holds for each row, so `isGenuine` needs no column of its own.
	expect(isGenuine).toBe(serverName === 'veltodb');
	expect({
		isSkyloft: isSkyloft(host),
		isSkyloftStream: isSkyloftStream(host),
		isDigitalOcean: isDigitalOcean(host),
		serverName,
	}).toEqual({ isSkyloft: false, isSkyloftStream: false, isDigitalOcean: false, serverName: 'veltodb', ...expected });
});

test('a local development deployment is known by its note, and a refused look at it is a no', async () => {
	expect(await isLocalSkyloft(async () => 1)).toBe(true);
	expect(await isLocalSkyloft(async () => 0)).toBe(false);
	expect(await isLocalSkyloft(() => Promise.reject(new Error('not authorized')))).toBe(false);
});
