import type { ClientSession } from '@gannet/driver/host';
import { raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import type { DeploymentConnection } from './deployment-connection';
import { runCommand } from './run-command';

/** So long the caller waits for the server to hear that the operation is cancelled. */
const farewellMS = 1000;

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
			const kill = async () => {
				await stop?.();
				await runCommand(client.db('admin'), { killSessions: [session.id] });
			};
			try {
				await raceWithAbort(kill(), AbortSignal.timeout(farewellMS));
			} catch (killError) {
				const { message } = killError as Error;
				log.warn(1_001_000_140, 'Attempting to kill the operation failed', { error: message });
			}
		}
		throw error;
	} finally {
		void session.endSession(); // a transaction that is still open takes a request, which nobody needs to wait for
	}
}
