/** What the cloud service says of a request that has failed. */
export class SkyloftServiceError extends Error {
	constructor(
		override readonly name: 'ServerError' | 'NetworkError',
		readonly statusCode: number,
		readonly detail: string,
		readonly errorCode: string,
	) {
		super(`${errorCode}: ${detail}`);
	}
}

/** Fails unless the answer is a success. */
export async function assertResponseOk(response: Response): Promise<void> {
	// A body can be read only once, so a success leaves here with its body untouched for the
	// caller.
	if (response.ok) return;
	// A body that isn't JSON, or is `null`, becomes an empty object, and the checks below fall
	// through to the last error.
	const body = Object((await response.json().catch(() => undefined)) ?? {}) as Record<string, string | undefined>;
	const { status, statusText } = response;
	const { errorCode, detail, message } = body;
	if (errorCode && message && body.version && body.status) {
		throw new SkyloftServiceError('ServerError', status, message, errorCode);
	}
	if (errorCode && detail && body.error) throw new SkyloftServiceError('ServerError', status, detail, errorCode);
	// Neither known form of body: a bare 404 gives the message "404: Not Found", if the server
	// sends that status text.
	throw new SkyloftServiceError('NetworkError', status, statusText, String(status));
}

export function throwIfNetworkTrafficDisabled(preferences: { getPreferences(): { networkTraffic: boolean } }): void {
	if (!preferences.getPreferences().networkTraffic) throw new Error('Network traffic is not allowed');
}
