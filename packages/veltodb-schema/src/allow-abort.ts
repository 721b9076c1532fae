import { createCancelError, nextTask } from '@gannet/gannet-utils';

/** Long work lets the event loop have its turn whenever it has taken this many steps. */
export const ALLOW_ABORT_INTERVAL_COUNT = 1000;

/** Lets the event loop have its turn, in which somebody may abort, and fails when they did. */
export async function allowAbort(signal?: AbortSignal): Promise<void> {
	await nextTask();
	if (signal?.aborted) throw signal.reason ?? createCancelError('Operation aborted');
}
