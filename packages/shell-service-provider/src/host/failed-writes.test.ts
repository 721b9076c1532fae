/*
 * Checks the effect that a failed command carries on its error: unsure where a write may have been
 * done, and none where nothing can have been stored. One deployment and one provider serve all
 * tests, so each disturbance is undone before the next test. The server closes the connection
 * after the command, which leaves the client without an answer.
 */
import { EventEmitter } from 'node:events';
import type { FailedWrite } from '@gannet/driver';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { DriverServiceProvider } from './driver-service-provider';

let deployment: Deployment;
let provider: DriverServiceProvider;

beforeAll(async () => {
	deployment = await startDeployment();
	const { connectionString } = deployment;
	provider = await DriverServiceProvider.connect({
		connectionString,
		options: {},
		messageBus: new EventEmitter(),
	});
	// Gives the updates and the $merge a document to work on.
	await provider.insertOne('shop', 'orders', {});
});
afterAll(async () => {
	await provider.close(true);
	await deployment.close();
});

/**
 * As a constant tuple it can be spread into the two leading parameters of the provider's methods.
 */
const orders = ['shop', 'orders'] as const;
async function bulkInsert(provider: DriverServiceProvider) {
	const bulk = await provider.initializeBulkOp(...orders, true);
	bulk.insert({});
	return bulk.execute();
}

// Rows without a third value expect no effect at all: they only read, so a lost answer leaves
// nothing in doubt.
test.each<[string, (provider: DriverServiceProvider) => Promise<unknown>, effect?: string]>([
	['update', provider => provider.updateMany(...orders, {}, { $inc: { a: 1 } }), 'unsure'],
	['insert', bulkInsert, 'unsure'],
	['aggregate', provider => provider.aggregate(...orders, [{ $merge: 'copy' }]).toArray(), 'unsure'],
	['aggregate', provider => provider.aggregate(...orders, []).toArray()],
	['killOp', provider => provider.runCommandWithCheck('admin', { killOp: 1, op: 5 }), 'unsure'],
	['dbStats', provider => provider.runCommandWithCheck('shop', { dbStats: 1 })],
])('an error says beside its message what may have been done: %s', async (command, run, effect) => {
	// Nine times, so that a repeated attempt fails as well. The call returns its own undoing,
	// which runs when the test ends.
	onTestFinished(deployment.disturb(command, { close: 'after', times: 9 }));
	// The error is turned into the value. Success fails the test, as the second handler doesn't
	// catch what the first one throws.
	const error: FailedWrite = await run(provider).then(
		() => expect.unreachable(),
		error => error,
	);
	expect(error.message).toMatch(/ was closed$/);
	expect(error.effect).toBe(effect);
});

test('a transaction has done nothing before its commit, which may be lost', async () => {
	const session = provider.startSession();
	const fail = async (command: string, run: () => Promise<unknown>) => {
		const restore = deployment.disturb(command, { close: 'after', times: 9 });
		// A missing effect becomes the word none, which sets it apart from a success, where the
		// reply itself would come back.
		const failure = await run().catch((error: FailedWrite) => error.effect ?? 'none');
		// Undone at once, so that the commands after it in the same test get their answers.
		restore();
		return failure;
	};
	const update = () => provider.updateMany(...orders, {}, { $inc: { a: 1 } }, { session });
	session.startTransaction();
	expect(await fail('update', update)).toBe('none');
	await session.abortTransaction();
	session.startTransaction();
	const insert = { insert: 'orders', documents: [{}] };
	expect(await fail('insert', () => provider.runCommandWithCheck('shop', insert, { session }))).toBe('none');
	await session.abortTransaction();
	session.startTransaction();
	// This update goes through undisturbed, so that the transaction has something to commit and
	// only the commit is lost.
	await update();
	expect(await fail('commitTransaction', () => session.commitTransaction())).toBe('unsure');
	await session.endSession();
});
