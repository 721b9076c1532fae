/*
 * Checks against a test deployment that change streams deliver events in order, resume from a
 * token and get over a single failure. The tests share one client and collection and run in order,
 * so each writes `_id`s of its own.
 */
import type { Document } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { VeltoClient } from './client';
import type { Collection } from './collection';

let deployment: Deployment;
let client: VeltoClient;
let collection: Collection;

beforeAll(async () => {
	deployment = await startDeployment();
	client = await new VeltoClient(deployment.connectionString).connect();
	collection = client.db('db').collection('c');
	// Written before any stream is opened, so no test expects an event for it.
	await collection.insertOne({ _id: 0 });
});
afterAll(async () => {
	await client.close();
	await deployment.close();
});

const summary = ({ operationType, documentKey }: Document) => `${operationType} ${documentKey._id}`;

test('tells of changes as they happen, and again from any point', async () => {
	const stream = collection.watch([], { maxAwaitTimeMS: 50 });
	// Opens the cursor on the server; without this, the inserts could happen before anything
	// watches.
	expect(await stream.tryNext()).toBe(null);
	await collection.insertMany([{ _id: 1 }, { _id: 2 }]);
	expect(summary(await stream.next())).toBe('insert 1');
	const { resumeToken } = stream;
	expect(await stream.hasNext()).toBe(true);
	// `hasNext` has fetched insert 2 but not handed it out, so the token must still stand behind
	// insert 1.
	expect(stream.resumeToken).toEqual(resumeToken);
	// The first `next` gives the insert already fetched, the second waits for the deletion below.
	const waiting = stream.next().then(() => stream.next());
	await collection.deleteOne({ _id: 1 });
	expect(summary(await waiting)).toBe('delete 1');
	await stream.close();
	expect(stream.closed).toBe(true);
	await expect(stream.next()).rejects.toThrow('The change stream is closed');

	const events: string[] = [];
	for await (const event of collection.watch([], { resumeAfter: resumeToken })) {
		events.push(summary(event));
		if (events.length === 2) break;
	}
	expect(events).toEqual(['insert 2', 'delete 1']);
});

test('can be gone on from as soon as the server watches', async () => {
	const stream = collection.watch([], { maxAwaitTimeMS: 50 });
	await stream.ready();
	const { resumeToken } = stream;
	await collection.insertOne({ _id: 5 });
	const later = collection.watch([], { resumeAfter: resumeToken });
	expect(summary(await later.next())).toBe('insert 5');
	// Fails the fetch that would bring `stream` the insert, so it has to resume from the token
	// that `ready` left.
	deployment.disturb('getMore', { close: 'before' });
	expect(summary(await stream.next())).toBe('insert 5');
	await Promise.all([stream.close(), later.close()]);
});

test('goes on where it was after one failure, but not after a second at once', async () => {
	const stream = client.db('db').watch([{ $match: { operationType: 'insert' } }], { maxAwaitTimeMS: 50 });
	expect(await stream.tryNext()).toBe(null);
	await collection.insertOne({ _id: 10 });
	deployment.disturb('getMore', { close: 'before' });
	// Recording begins after the first cursor was opened, so the `aggregate` found is the one that
	// resumes.
	const received = deployment.record();
	expect(summary(await stream.next())).toBe('insert 10');
	const [stage] = received.find(({ name }) => name === 'aggregate')?.command.pipeline ?? [];
	expect(stage.$changeStream).toHaveProperty('resumeAfter');

	deployment.disturb('getMore', { close: 'before' });
	// Now the reopening fails too. `listen` doesn't catch that, so the stream closes and the error
	// reaches the caller.
	deployment.disturb('aggregate', { times: 2, close: 'before' });
	await expect(stream.next()).rejects.toMatchObject({ name: 'VeltoNetworkError' });
	expect(stream.closed).toBe(true);
});
