import { type Document, deserialize } from '@gannet/bson';
import pick from 'lodash/pick';
import type { OperationTable } from '../operation';
import { readListing } from '../read-listing';
import { runCommand } from '../run-command';

// Counters and the ids of operations are a server's own. So all of these go to the same one, wherever the user reads from:
// the next secondary or router would have other counters, and another operation under the id that is to be killed.
const toSameServer = { readPreference: 'primaryPreferred', staysAtServer: true } as const;

// Texts aren't checked: some servers answer with such as aren't valid UTF-8.
const options = { enableUtf8Validation: false, ...toSameServer };

// These are asked once a second. The log notes each time, but without the answers, which would soon fill the disk.
const describe = () => ({});

export const administration = {
	serverStatus: {
		logId: 1_001_000_061,
		describe,
		async run({ client }) {
			const status = await runCommand(client.db('admin'), { serverStatus: 1 }, options);
			return pick(status, ['host', 'localTime', 'opcounters', 'globalLock', 'network', 'connections', 'mem']);
		},
	},
	top: {
		logId: 1_001_000_062,
		describe,
		async run({ client }) {
			const ask = (command: Document) => runCommand(client.db('admin'), command, options);
			// The server is asked for its name, too: the counters don't say whose they are.
			const [{ totals }, { me: host }] = await Promise.all([ask({ top: 1 }), ask({ ismaster: 1 })]);
			return { totals, host };
		},
	},
	currentOp: {
		logId: 1_001_000_053,
		async run({ client }) {
			const $currentOp = { allUsers: true, idleConnections: false, truncateOps: false };
			const cursor = client.db('admin').aggregate([{ $currentOp }], { ...toSameServer, raw: true });
			return { inprog: await readListing(cursor, bytes => deserialize(bytes, options)) };
		},
	},
	killOp: {
		logId: 1_001_000_031,
		run: async ({ client }, op, comment) =>
			runCommand(client.db('admin'), { killOp: 1, op, ...(comment !== undefined && { comment }) }, options),
	},

	listStreamProcessors: {
		logId: 1_001_000_284,
		async run({ client }, filter) {
			const command = { listStreamProcessors: 1, ...(filter && { filter }) };
			const { streamProcessors } = await runCommand(client.db('admin'), command);
			return streamProcessors;
		},
	},
	startStreamProcessor: {
		logId: 1_001_000_285,
		async run({ client }, name) {
			await runCommand(client.db('admin'), { startStreamProcessor: name });
		},
	},
	stopStreamProcessor: {
		logId: 1_001_000_286,
		async run({ client }, name) {
			await runCommand(client.db('admin'), { stopStreamProcessor: name });
		},
	},
	dropStreamProcessor: {
		logId: 1_001_000_287,
		async run({ client }, name) {
			await runCommand(client.db('admin'), { dropStreamProcessor: name });
		},
	},
} satisfies Partial<OperationTable>;
