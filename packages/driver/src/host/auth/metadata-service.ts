import { VeltoNetworkError, VeltoNetworkTimeoutError } from '../../errors';

const timeoutMS = 10_000;

/** Asks a service that the cloud offers to its own machines. */
export async function get(url: URL, headers: Record<string, string>): Promise<{ status: number; body: string }> {
	try {
		const response = await fetch(url, { headers, redirect: 'error', signal: AbortSignal.timeout(timeoutMS) });
		return { status: response.status, body: await response.text() };
	} catch (error) {
		const cause = error as Error;
		if (cause.name === 'TimeoutError') {
			throw new VeltoNetworkTimeoutError(`The metadata service at ${url.host} didn’t answer`, { cause });
		}
		throw new VeltoNetworkError(`The metadata service at ${url.host} can’t be reached: ${cause.message}`, { cause });
	}
}

/** Where a machine in Azure gets its tokens. */
export const AZURE_BASE_URL = 'http://169.254.169.254/metadata/identity/oauth2/token';

/** Asks for a token for the resource; the user name chooses among the machine's identities. */
export function addAzureParams(address: string, resource: string, username?: string): URL {
	const url = new URL(address);
	url.searchParams.set('api-version', '2018-02-01');
	url.searchParams.set('resource', resource);
	if (username) url.searchParams.set('client_id', username);
	return url;
}
