import type { Operation } from '../operation';
import { runCommand } from '../run-command';

// Counters and the ids of operations are a server's own. So all of these go to the same one, wherever the user reads from:
// the next secondary would have other counters, and another operation under the id that is to be killed.
const readPreference = 'primaryPreferred';

// Some servers answer with texts that aren't valid UTF-8.
const options = { enableUtf8Validation: false, readPreference } as const;

export const serverStatus: Operation<'serverStatus'> = async ({ client }) =>
	runCommand(client.db('admin'), { serverStatus: 1 }, options);

export const top: Operation<'top'> = async ({ client }) => runCommand(client.db('admin'), { top: 1 }, options);

export const currentOp: Operation<'currentOp'> = async ({ client }) => {
	const $currentOp = { allUsers: true, idleConnections: false, truncateOps: false };
	return { inprog: await client.db('admin').aggregate([{ $currentOp }], { readPreference }).toArray() };
};

export const killOp: Operation<'killOp'> = async ({ client }, op, comment) =>
	runCommand(client.db('admin'), { killOp: 1, op, ...(comment !== undefined && { comment }) }, options);

export const listStreamProcessors: Operation<'listStreamProcessors'> = async ({ client }, filter) => {
	const command = { listStreamProcessors: 1, ...(filter && { filter }) };
	const { streamProcessors } = await runCommand(client.db('admin'), command);
	return streamProcessors;
};

export const startStreamProcessor: Operation<'startStreamProcessor'> = async ({ client }, name) => {
	await runCommand(client.db('admin'), { startStreamProcessor: name });
};

export const stopStreamProcessor: Operation<'stopStreamProcessor'> = async ({ client }, name) => {
	await runCommand(client.db('admin'), { stopStreamProcessor: name });
};

export const dropStreamProcessor: Operation<'dropStreamProcessor'> = async ({ client }, name) => {
	await runCommand(client.db('admin'), { dropStreamProcessor: name });
};
