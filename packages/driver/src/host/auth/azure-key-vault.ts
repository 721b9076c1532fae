import type { Document } from '@gannet/bson';
import { VeltoCryptAzureKMSRequestError, VeltoNetworkTimeoutError } from '../../errors';
import { AZURE_BASE_URL, addAzureParams, get } from './metadata-service';

interface AzureToken {
	accessToken: string;
	/** Milliseconds since the epoch. */
	expiresOnTimestamp: number;
}

interface AzureKMSRequestOptions {
	/** In place of the machine's own service. */
	url?: string;
	headers?: Record<string, string>;
}

/** A token with which this machine may use the keys that encrypt fields. */
export async function fetchAzureKMSToken(options: AzureKMSRequestOptions = {}): Promise<AzureToken> {
	const url = addAzureParams(options.url ?? AZURE_BASE_URL, 'https://vault.azure.net');
	const headers = { ...options.headers, 'Content-Type': 'application/json', Metadata: 'true' };
	const { status, body } = await get(url, headers).catch(error => {
		if (!(error instanceof VeltoNetworkTimeoutError)) throw error;
		throw new VeltoCryptAzureKMSRequestError(`[Azure KMS] ${error.message}`);
	});
	const answer = parse(body);
	if (status !== 200) throw new VeltoCryptAzureKMSRequestError('Unable to complete request.', answer);
	for (const field of ['access_token', 'expires_in']) {
		if (!answer[field]) {
			throw new VeltoCryptAzureKMSRequestError(`Malformed response body - missing field \`${field}\`.`);
		}
	}
	const lifetime = 1000 * Number(answer.expires_in);
	if (Number.isNaN(lifetime)) {
		throw new VeltoCryptAzureKMSRequestError('Malformed response body - unable to parse int from `expires_in` field.');
	}
	return { accessToken: answer.access_token, expiresOnTimestamp: Date.now() + lifetime };
}

function parse(body: string): Document {
	try {
		return JSON.parse(body);
	} catch {
		throw new VeltoCryptAzureKMSRequestError('Malformed JSON body in GET request.');
	}
}

/** A token that has less than a minute left may end before it is used. */
const minLifetimeMS = 60_000;

export class AzureCredentialCache {
	private token?: AzureToken;

	async getToken(): Promise<{ accessToken: string }> {
		const isGood = this.token && this.token.expiresOnTimestamp > Date.now() + minLifetimeMS;
		if (!isGood) this.token = await fetchAzureKMSToken();
		const { accessToken } = this.token as AzureToken;
		return { accessToken };
	}
}

const tokenCache = new AzureCredentialCache();

/** Lets the machine's own identity stand for the key management service that has no credentials. */
export const loadAzureCredentials = async (kmsProviders: Document): Promise<Document> => ({
	...kmsProviders,
	azure: await tokenCache.getToken(),
});
