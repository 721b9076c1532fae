import type { Operation } from '../operation';
import { runCommand } from '../run-command';

// Some servers answer these with texts that aren't valid UTF-8.
const lenient = { enableUtf8Validation: false };

export const serverStatus: Operation<'serverStatus'> = async ({ client }) =>
	runCommand(client.db('admin'), { serverStatus: 1 }, lenient);

export const top: Operation<'top'> = async ({ client }) => runCommand(client.db('admin'), { top: 1 }, lenient);

export const currentOp: Operation<'currentOp'> = async ({ client }) => {
	const $currentOp = { allUsers: true, idleConnections: false, truncateOps: false };
	return { inprog: await client.db('admin').aggregate([{ $currentOp }]).toArray() };
};

export const killOp: Operation<'killOp'> = async ({ client }, op, comment) =>
	runCommand(client.db('admin'), { killOp: 1, op, ...(comment !== undefined && { comment }) }, lenient);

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
