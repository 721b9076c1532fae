/*
 * Collects events in memory and posts them as one JSON batch when enough are waiting or the oldest
 * has waited ten seconds. Both ways lead through the same flush, which empties the list and hands
 * the batch to a queue. Failures are printed and the batch isn't sent again.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { debug } from '@gannet/gannet-logging';
import { createQueue } from '@gannet/gannet-utils';

interface AnalyticsOptions {
	writeKey: string;
	/** The address of the service */
	host: string;
	maxEventsInBatch?: number;
	fetch(url: string, options: RequestInit): Promise<Response>;
}

interface Message {
	userId?: string;
	anonymousId: string;
	event?: string;
	properties?: object;
	traits?: object;
}

const print = debug.extend('analytics');
const flushIntervalMS = 10_000;

/** Sends usage events to the analytics service, several at a time. What doesn't arrive is lost. */
export function createAnalyticsClient({ writeKey, host, maxEventsInBatch = 15, fetch }: AnalyticsOptions) {
	let waiting: object[] = [];
	let timer: NodeJS.Timeout | undefined;
	const enqueue = createQueue();

	async function send(batch: object[]) {
		if (!batch.length) return;
		const response = await fetch(`${host}/v1/batch`, {
			method: 'POST',
			headers: {
				authorization: `Basic ${Buffer.from(`${writeKey}:`).toString('base64')}`,
				'content-type': 'application/json',
			},
			body: JSON.stringify({ batch, sentAt: new Date() }),
			signal: AbortSignal.timeout(flushIntervalMS),
		});
		// The answer's content isn't used; cancelling the body lets go of its connection.
		await response.body?.cancel();
		if (!response.ok) throw new Error(`The service answered with ${response.status}`);
	}
	function flush() {
		// A timer left running would flush the next batch too early, and one not reset to
		// undefined would keep `add` from starting another.
		clearTimeout(timer);
		timer = undefined;
		// The list is replaced before anything is sent, so events added during the request go into
		// the next batch.
		const batch = waiting;
		waiting = [];
		return enqueue(() => send(batch)).catch(error => print(`${batch.length} events are lost`, error));
	}
	const add = (type: string) => (message: Message) => {
		waiting.push({ type, messageId: randomUUID(), timestamp: new Date(), ...message });
		// With the default of 15 the fifteenth event sends at once. Before that, the first one
		// starts the timer and later ones leave it as it is. The timer is unref'd, so it doesn't
		// keep the process alive.
		if (waiting.length >= maxEventsInBatch) void flush();
		else timer ??= setTimeout(flush, flushIntervalMS).unref();
	};
	return {
		identify: add('identify'),
		track: add('track'),
		/** The program's end doesn't wait long for it. */
		closeAndFlush: () => Promise.race([flush(), wait(1000, undefined, { ref: false })]),
	};
}
