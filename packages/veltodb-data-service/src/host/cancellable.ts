import type { ClientSession } from '@gannet/driver/host';
import { raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import type { DeploymentConnection } from './deployment-connection';
import { runCommand } from './run-command';

/** Runs an operation that can be ended: then it has a session of its own, and what the server does for that is killed. */
export async function runCancellable<T>(
	{ client, log }: DeploymentConnection,
	signal: AbortSignal | undefined,
	run: (session?: ClientSession) => Promise<T>,
	stop?: () => Promise<void>,
): Promise<T> {
	if (!signal) return run();
	throwIfAborted(signal);
	const session = client.startSession();
	try {
		return await raceWithAbort(run(session), signal);
	} catch (error) {
		if (signal.aborted) {
			try {
				await stop?.();
				await runCommand(client.db('admin'), { killSessions: [session.id] });
			} catch (killError) {
				const { message } = killError as Error;
				log.warn(1_001_000_140, 'Attempting to kill the operation failed', { error: message });
			}
		}
		throw error;
	} finally {
		await session.endSession();
	}
}
