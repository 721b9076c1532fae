/*
 * Tests what a failed write tells about its effect: that it may have been done, that a part of it
 * may have been, or nothing when neither is possible. The deployment is made to lose answers,
 * return errors or hold answers back, and the error's message, its effect and the writeUnsure
 * event have to agree. Most tests share one service; those that end a window or a server make
 * their own.
 */
import type { DataService, Operations } from '@gannet/data-service-types';
import type { FailedWrite } from '@gannet/driver';
import { type Deployment, type Disturbance, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { createTestWindow } from './test-window';

let deployment: Deployment;
let dataService: DataService;
const { connectTo, close } = createTestWindow();

beforeAll(async () => {
	deployment = await startDeployment();
	dataService = await connectTo(deployment.connectionString);
});
beforeEach(async () => {
	// The drop may fail, as when there is nothing to drop, and that is fine.
	await deployment.run('shop', { drop: 'orders' }).catch(() => {});
	// The last price can't be multiplied. An updateMany with $mul may thus have changed 1 to 2 and
	// 2 to 4 before it fails.
	await deployment.run('shop', { insert: 'orders', documents: [{ price: 1 }, { price: 2 }, { price: 'free' }] });
});
afterAll(async () => {
	await dataService.disconnect();
	close();
	await deployment.close();
});

const ns = 'shop.orders';
/**
 * The command arrives, but its answer is lost. It happens twice because the driver sends a
 * retryable write a second time, which would otherwise succeed.
 */
const lost: Disturbance = { close: 'after', times: 2 };
const refuse = (code: number): Disturbance => ({ error: { code, errmsg: 'no' } });
/**
 * The same error can mean different things: after an interruption, deleteMany, $merge and
 * dropDatabase may be partly done, but insertOne and $out are not. The other two codes come before
 * any work.
 */
const [unauthorized, interrupted, notPrimary] = [13, 11_601, 10_107].map(refuse);
const unsure = 'The server may have done it all the same.';
const part = 'A part of it may have been done before.';

/** Holds up an answer of the server until it is released. */
function createDelay() {
	// The executor of a promise runs at once, so release is already the real one when it is
	// returned.
	let release = () => {};
	const delay = new Promise<void>(resolve => {
		release = resolve;
	});
	return { delay, release };
}

test.each<[string, (service: Operations) => Promise<unknown>, Disturbance | undefined, string | undefined]>([
	['insert', service => service.insertOne(ns, {}), lost, unsure],
	['insert', service => service.insertOne(ns, {}), interrupted, undefined],
	['update', service => service.updateMany(ns, {}, { $mul: { price: 2 } }), undefined, part],
	['update', service => service.updateMany(ns, {}, { $mul: { price: 2 } }), lost, unsure],
	['update', service => service.updateMany(ns, {}, { $foo: { price: 2 } }), undefined, undefined],
	['delete', service => service.deleteMany(ns, {}), interrupted, part],
	['delete', service => service.deleteMany(ns, {}), unauthorized, undefined],
	['aggregate', service => service.aggregate(ns, [{ $merge: 'copy' }]), interrupted, part],
	['aggregate', service => service.aggregate(ns, [{ $merge: 'copy' }]), notPrimary, undefined],
	['aggregate', service => service.aggregate(ns, [{ $out: 'copy' }]), interrupted, undefined],
	['aggregate', service => service.aggregate(ns, [{ $out: 'copy' }]), lost, unsure],
	['aggregate', service => service.aggregate(ns, []), lost, undefined],
	['dropDatabase', service => service.dropDatabase('shop'), interrupted, part],
	['drop', service => service.dropCollection(ns), lost, unsure],
	['collMod', service => service.updateCollection(ns, { validationLevel: 'moderate' }), lost, unsure],
])('a failed write says what may have been done: %s', async (command, write, disturbance, sentence) => {
	let refreshes = 0;
	const countRefresh = () => void refreshes++;
	dataService.on('writeUnsure', countRefresh);
	onTestFinished(() => void dataService.removeListener('writeUnsure', countRefresh));
	// A write that isn't retried uses up only one of two disturbances, so the rest has to be ended
	// before the next test. Without a disturbance, the server itself refuses the write.
	if (disturbance) onTestFinished(deployment.disturb(command, disturbance));
	// Both handlers belong to the same then, so the failure raised for an unexpected success isn't
	// caught as if it were the write's error.
	const error: FailedWrite = await write(dataService).then(
		() => expect.unreachable(),
		error => error,
	);
	// With neither sentence at the end, find gives undefined, as the table expects. For a lost
	// drop it gives the first one, the effect is "unsure", and the window is told once to refresh.
	expect([unsure, part].find(known => error.message.endsWith(`. ${known}`))).toBe(sentence);
	expect(error.effect).toBe(sentence && { [unsure]: 'unsure', [part]: 'part' }[sentence]);
	expect(refreshes).toBe(sentence ? 1 : 0);
});

test('when the window’s host ends, only the writes that it was at may have been done', async () => {
	const window = createTestWindow();
	const service = await window.connectTo(deployment.connectionString);
	let refreshes = 0;
	service.on('writeUnsure', () => void refreshes++);
	const arrived = deployment.record();
	const { delay, release } = createDelay();
	// The insert isn't held up: it is done before the window closes and must stay so.
	for (const command of ['delete', 'aggregate', 'find']) onTestFinished(deployment.disturb(command, { delay }));
	const tell = (call: Promise<unknown>) =>
		call.then(
			() => 'done',
			({ effect, message }: FailedWrite) => [effect, message.endsWith(unsure)],
		);
	const insertion = service.insertOne(ns, {});
	await insertion;
	const calls = [service.deleteMany(ns, {}), service.aggregate(ns, [{ $out: 'copy' }]), service.find(ns, {})];
	// The insert is recorded too, so the count has to exceed the three calls. Closing earlier
	// could catch a write that hasn't been sent.
	await expect.poll(() => arrived.length).toBeGreaterThan(calls.length);
	window.close();
	// The last delete is only called after the window has closed. Like the find, it can't have
	// changed anything, so it fails without an effect.
	const outcomes = await Promise.all([insertion, ...calls, service.deleteMany(ns, {})].map(tell));
	release();
	expect(outcomes).toEqual(['done', ['unsure', true], ['unsure', true], [undefined, false], [undefined, false]]);
	// One for the held delete and one for the $out.
	expect(refreshes).toBe(2);
});

// With w=0 a driver doesn't wait for the outcome of a write, so a refusal would go unnoticed. The
// service has to report it regardless.
test.each(['w=0', 'w=0&journal=true'])('a refused write fails also with %s in the connection string', async option => {
	const service = await connectTo(`${deployment.connectionString}&${option}`);
	onTestFinished(() => service.disconnect());
	expect(await service.insertOne(ns, { _id: 1 })).toMatchObject({ acknowledged: true });
	// The first three documents have generated ids, so _id 1 was free until the insert above. Now
	// each of these is a duplicate or tries to change an _id.
	const writes = await Promise.allSettled([
		service.insertOne(ns, { _id: 1 }),
		service.insertMany(ns, [{ _id: 1 }]),
		service.updateOne(ns, { _id: 1 }, { $set: { _id: 2 } }),
		service.bulkWrite(ns, [{ insertOne: { document: { _id: 1 } } }]),
	]);
	expect(writes.map(({ status }) => status)).toEqual(writes.map(() => 'rejected'));
	expect(await service.deleteMany(ns, { _id: 1 }, { hint: '_id_' })).toEqual({ acknowledged: true, deletedCount: 1 });
});

test('a write that was never sent can’t have been done', async () => {
	// Has a deployment of its own, because it is closed halfway through.
	const silent = await startDeployment();
	const service = await connectTo(`${silent.connectionString}&serverSelectionTimeoutMS=50&maxPoolSize=1`);
	onTestFinished(() => service.disconnect());
	const { delay, release } = createDelay();
	silent.disturb('find', { delay });
	const reading = service.find(ns, {}); // keeps the only connection
	// The delete waits for the connection that the find occupies, and its 100 ms run out before it
	// is sent. A timeout alone therefore doesn't make a write unsure.
	const error = await service.bulkWrite(ns, [{ deleteMany: { filter: {} } }], { timeoutMS: 100 }).catch(error => error);
	release();
	expect(error).toMatchObject({ name: 'VeltoOperationTimeoutError' });
	expect(error).not.toHaveProperty('effect');
	await reading;
	await silent.close();
	// The read comes first, so that it is the one to find the server gone. The delete then has
	// nowhere to be sent.
	await expect(service.find(ns, {})).rejects.toThrow();
	await expect(service.deleteMany(ns, {})).rejects.toSatisfy(error => !('effect' in error));
});
