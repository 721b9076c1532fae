/*
 * Feeds a data service with broken replies and checks that what it returns still has the right
 * types. For each command the real reply is fetched, one field at a time is replaced by nonsense,
 * and the service is asked for everything that could depend on it. An operation may fail, but must
 * not pass the nonsense on.
 */
import { inspect } from 'node:util';
import type { Document } from '@gannet/bson';
import type { DataService } from '@gannet/data-service-types';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { expect, test } from 'vitest';
import { createTestWindow } from './test-window';

const nonsense = [null, -1, 'nonsense', [null], { a: { b: 1 } }];

/** The reply with one of its fields, or of those inside of them, replaced. */
function* breakFields(reply: Document, value: unknown): Generator<Document> {
	// With null, { a: 1, b: [{ c: 2 }, { c: 3 }] } gives { a: null, b: … }, { a: 1, b: null } and
	// { a: 1, b: [{ c: null }] }. Only the first element of an array is broken, and the others are
	// left out. Object() lets an element that is null pass as one without fields.
	for (const [name, field] of Object.entries(reply)) {
		yield { ...reply, [name]: value };
		if (Array.isArray(field) && field.length) {
			for (const broken of breakFields(Object(field[0]), value)) yield { ...reply, [name]: [broken] };
		} else if (field?.constructor === Object) {
			for (const broken of breakFields(field, value)) yield { ...reply, [name]: broken };
		}
	}
}

const commands: [name: string, command: Document][] = [
	['buildInfo', { buildInfo: 1 }],
	['hostInfo', { hostInfo: 1 }],
	['connectionStatus', { connectionStatus: 1, showPrivileges: true }],
	['getParameter', { getParameter: 1, featureCompatibilityVersion: 1 }],
	['listDatabases', { listDatabases: 1 }],
	['listCollections', { listCollections: 1 }],
	['dbStats', { dbStats: 1 }],
];

/** What the window builds on, whatever the server has made of it. */
async function look(dataService: DataService) {
	const [instance, databases, collections, statistics] = await Promise.allSettled([
		dataService.instance(),
		dataService.listDatabases(),
		dataService.listCollections('shop'),
		dataService.databaseStats('shop'),
	]);
	// A failed call contributes nothing to the checks, since an error is an acceptable outcome.
	const getValue = <T>(result: PromiseSettledResult<T>) => (result.status === 'fulfilled' ? [result.value] : []);
	const listed = [...getValue(databases).flat(), ...getValue(collections).flat()];
	const counts = [...getValue(databases).flat(), ...getValue(statistics)].map(({ name, ...counts }) => counts);
	// The sum tells on both fields at once: if either is a string, so is the sum.
	return {
		versions: getValue(instance).map(({ build }) => typeof build.version),
		names: listed.map(({ name }) => typeof name === 'string' && name !== ''),
		numbers: counts.map(({ storage_size, index_count }) => typeof (storage_size + index_count)),
	};
}

async function tryAll(deployment: Deployment, value: unknown) {
	const dataService = await createTestWindow().connectTo({ connectionString: deployment.connectionString });
	for (const [name, command] of commands) {
		const reply = await deployment.run(name === 'listCollections' ? 'shop' : 'admin', command);
		for (const answer of breakFields(reply, value)) {
			// The answer is repeated, as one look may send the same command more than once.
			const end = deployment.disturb(name, { times: 99, answer });
			const { versions, names, numbers } = await look(dataService);
			// The expected list is as long as what was returned, so calls that failed don't count
			// against it.
			expect([...versions, ...names, ...numbers], `${name} with ${inspect(answer)}`).toEqual([
				...versions.map(() => 'string'),
				...names.map(() => true),
				...numbers.map(() => 'number'),
			]);
			end();
		}
	}
	await dataService.disconnect();
}

test('whatever a server answers, the window gets names and numbers, or an error', async () => {
	await Promise.all(
		nonsense.map(async value => {
			// The values are tried at the same time, and a disturbance affects a whole deployment,
			// so each value needs its own.
			const deployment = await startDeployment();
			await deployment.run('shop', { insert: 'orders', documents: [{ a: 1 }] });
			await tryAll(deployment, value);
			await deployment.close();
		}),
	);
}, 60_000);
