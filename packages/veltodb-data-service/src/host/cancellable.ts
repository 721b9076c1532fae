import type { ClientSession, VeltoClient } from '@gannet/driver/host';
import { raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import type { DeploymentConnection } from './deployment-connection';

/** So long the caller waits for the server to hear that a write is cancelled: what was written is shown after that. */
const farewellMS = 1000;

/** Services that only emulate VeltoDB may have none. While no server answers nobody knows. */
const lacksSessions = ({ topology }: VeltoClient) =>
	[...(topology?.description.servers.values() ?? [])].some(
		({ type, isDataBearing, logicalSessionTimeoutMinutes }) =>
			isDataBearing && type !== 'LoadBalancer' && logicalSessionTimeoutMinutes === null,
	);

/**
 * Runs an operation that can be ended: then it has a session of its own, where there are any, and what the server does for
 * that is killed.
 */
export async function runCancellable<T>(
	{ client, log }: DeploymentConnection,
	signal: AbortSignal | undefined,
	run: (session?: ClientSession) => Promise<T>,
	{ stop, isWriting = false }: { stop?: () => Promise<void>; isWriting?: boolean } = {},
): Promise<T> {
	if (!signal) return run();
	throwIfAborted(signal);
	const session = lacksSessions(client) ? undefined : client.startSession();
	const leave = async () => {
		try {
			if (!signal.aborted) return;
			await stop?.();
			await session?.kill();
		} catch (error) {
			log.warn(1_001_000_140, 'Attempting to kill the operation failed', { error: (error as Error).message });
		} finally {
			void session?.endSession(); // a transaction that is still open takes a request, which nobody needs to wait for
		}
	};
	try {
		return await raceWithAbort(run(session), signal);
	} finally {
		const farewell = leave();
		if (isWriting && signal.aborted) await raceWithAbort(farewell, AbortSignal.timeout(farewellMS)).catch(() => {});
	}
}
