import { bootRecord } from '@gannet/desktop-runtime';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { throwIfAborted } from '@gannet/gannet-utils';
import { getSkyloftServiceConfig, type SkyloftServiceConfig } from '../config';
import { assertResponseOk, throwIfNetworkTrafficDisabled } from '../errors';
import { signedRequestHeader } from '../sign-in';

const normalize = (path: string) => encodeURI(path && !path.startsWith('/') ? `/${path}` : path);

/** Asks the cloud service on behalf of a window. */
export class SkyloftService {
	readonly #config: SkyloftServiceConfig;

	constructor(
		private readonly preferences: Pick<PreferencesAccess, 'getPreferences'>,
		private readonly logger: Pick<Logger, 'log' | 'veltoLogId'>,
		environment = bootRecord?.environment ?? {},
	) {
		this.#config = getSkyloftServiceConfig(preferences, environment);
	}

	adminApiEndpoint(path = ''): string {
		return `${this.#config.skyloftApiBaseUrl}${normalize(path)}`;
	}

	/** Fails where there is none: a relative address would lead to the program itself. */
	cloudEndpoint(path = ''): string {
		if (!URL.canParse(this.#config.cloudBaseUrl)) throw new Error('There is no cloud address configured');
		return `${this.#config.cloudBaseUrl}${normalize(path)}`;
	}

	/** Gives the answer if it is a success. */
	async fetch(url: string, request: RequestInit = {}): Promise<Response> {
		const { log, veltoLogId } = this.logger;
		throwIfNetworkTrafficDisabled(this.preferences);
		throwIfAborted(request.signal ?? undefined);
		log.info(veltoLogId(1_001_000_297), 'SkyloftService', 'Making a fetch', { url });
		try {
			const response = await fetch(url, request);
			const { status, statusText } = response;
			log.info(veltoLogId(1_001_000_309), 'SkyloftService', 'Received API response', { url, status, statusText });
			await assertResponseOk(response);
			return response;
		} catch (error) {
			const err = (error as Error).message;
			log.info(veltoLogId(1_001_000_298), 'SkyloftService', 'Fetch errored', { url, err });
			throw error;
		}
	}

	/** The same in the user's name. The token is added on the way. */
	authenticatedFetch(url: string, { headers, ...request }: RequestInit = {}): Promise<Response> {
		const signed = new Headers(headers);
		signed.set(signedRequestHeader, 'true');
		return this.fetch(url, { ...request, headers: signed });
	}
}
