/*
 * Asks an update service over HTTP whether a newer version exists, and reports failures in the
 * returned UpdateCheck instead of throwing them. The options and some facts about the operating
 * system become the address, the status of the response picks the reader for its body, and a
 * reader throws when the body has the wrong shape. A failed request or a malformed body is logged
 * and ends as isUnknown, so that a caller can tell "no update" from "no answer".
 */
import { createLogger } from '@gannet/gannet-logging';
import { getOsInfo } from '@gannet/get-os-info/host';
import type { HttpClient } from './http-client';

/** What the update service has to know of this program. */
export interface UpdateOptions {
	endpoint: string;
	product: string;
	channel: string;
	platform: string;
	arch: string;
	version: string;
}

export interface AvailableUpdate {
	name: string;
	/** The version that runs */
	from: string;
	to: string;
}

export type UpdateCheck =
	/** Unknown when there was no usable answer */
	| { available: false; isUnknown?: true; reason?: 'outdated-operating-system'; expectedVersion?: string }
	| ({ available: true } & AvailableUpdate);

const { log, veltoLogId } = createLogger('GANNET-AUTO-UPDATES');
const context = 'AutoUpdateManager';

export const getFeedURL = ({ endpoint, product, channel, platform, arch, version }: UpdateOptions) =>
	`${endpoint}/api/v2/update/${product}/${channel}/${platform}-${arch}/${version}`;

async function getUpdateCheckURL(options: UpdateOptions) {
	const url = new URL(`${getFeedURL(options)}/check`);
	const { os_release, os_linux_dist, os_linux_release, os_darwin_product_version } = await getOsInfo();
	const facts = { release: os_release, os_linux_dist, os_linux_release, os_darwin_product_version };
	// Facts that are empty or missing leave no parameter in the address.
	for (const [name, value] of Object.entries(facts)) if (value) url.searchParams.set(name, value);
	return url.href;
}

const longestWaitMS = 10_000;

/** Asks whether there is a newer version. */
export async function checkForUpdate(options: UpdateOptions, fetch: HttpClient['fetch']): Promise<UpdateCheck> {
	let response: Response;
	try {
		// The address is awaited before the signal is made, so the ten seconds don't include
		// gathering the facts about the system. If that gathering fails, it ends in the same
		// catch.
		response = await fetch(await getUpdateCheckURL(options), { signal: AbortSignal.timeout(longestWaitMS) });
	} catch (error) {
		log.warn(veltoLogId(1_001_000_164), context, 'Failed to check for update', { error: (error as Error).message });
		return { available: false, isUnknown: true };
	}
	const { status } = response;
	try {
		if (status === 426) return readRefusal(await readObject(response));
		if (status === 200) return readUpdate(await readObject(response));
		// The body of another status is cancelled unread. A 204 then means that there is no
		// update, while a 500 falls through to isUnknown without a log entry.
		await response.body?.cancel();
		if (status < 400) return { available: false };
	} catch (error) {
		const { message } = error as Error;
		if (status === 426)
			log.warn(veltoLogId(1_001_000_347), context, 'Failed to parse HTTP 426 (Upgrade Required) response', {
				error: message,
			});
		else log.warn(veltoLogId(1_001_000_163), context, 'Failed to parse update info', { error: message });
	}
	return { available: false, isUnknown: true };
}

async function readObject(response: Response): Promise<Record<string, unknown>> {
	const body = await response.json();
	if (typeof body !== 'object' || body === null) throw new Error('Expected response to be an object');
	return body as Record<string, unknown>;
}

function readRefusal({ reason, expectedVersion }: Record<string, unknown>): UpdateCheck {
	// Another reason counts as a plain no, without isUnknown.
	if (reason !== 'outdated-operating-system') return { available: false };
	if (typeof expectedVersion !== 'string') throw new Error("Expected 'expectedVersion' in response");
	return { available: false, reason, expectedVersion };
}

function readUpdate(body: Record<string, unknown>): UpdateCheck {
	// Presence is checked for the three keys before their types: a body with a numeric name and no
	// "to" is reported for the missing "to".
	for (const key of ['name', 'to', 'from']) if (!(key in body)) throw new Error(`Expected "${key}" in response`);
	for (const key of ['name', 'from', 'to'])
		if (typeof body[key] !== 'string') throw new Error(`Expected "${key}" to be a string`);
	const { name, from, to } = body as unknown as AvailableUpdate;
	return { available: true, name, from, to };
}
