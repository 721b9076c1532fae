import type { SkyloftMetadata } from '@gannet/connection-info';
import { bootRecord } from '@gannet/desktop-runtime';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { throwIfAborted } from '@gannet/gannet-utils';
import { getSkyloftServiceConfig, type SkyloftServiceConfig } from '../config';
import { assertResponseOk, throwIfNetworkTrafficDisabled } from '../errors';
import { signedRequestHeader } from '../sign-in';

/** The browser's own words say neither who nor why. */
const unreachable = 'Skyloft could not be reached. Check your connection to the internet, and try again.';

export const normalizePath = (path: string) => encodeURI(path && !path.startsWith('/') ? `/${path}` : path);

/** Which cluster a request to its automation agent is for. */
function getClusterReference({ metricsType, metricsId, clusterUniqueId }: SkyloftMetadata) {
	if (metricsType === 'flex') return { flexId: clusterUniqueId };
	if (metricsType === 'serverless') return { serverlessId: clusterUniqueId };
	return { clusterId: metricsId };
}

/** What the agent says of a request. The answer is there once it has done what it was asked. */
type AgentRequest = { _id?: string; requestType?: string; response?: unknown } | null | undefined;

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
		return `${this.#config.skyloftApiBaseUrl}${normalizePath(path)}`;
	}

	/** Whether clusters can be looked after from here. */
	get hasCloud(): boolean {
		return this.preferences.getPreferences().networkTraffic && URL.canParse(this.#config.cloudBaseUrl);
	}

	/** Takes the path name by name, whatever they contain. Fails where a relative address would lead to the program itself. */
	cloudEndpoint(...path: (string | undefined)[]): string {
		if (!URL.canParse(this.#config.cloudBaseUrl)) throw new Error('There is no cloud address configured');
		return [this.#config.cloudBaseUrl, ...path.map((name = '') => encodeURIComponent(name))].join('/');
	}

	/** Gives the answer if it is a success. */
	async fetch(url: string, request: RequestInit = {}): Promise<Response> {
		const { log, veltoLogId } = this.logger;
		throwIfNetworkTrafficDisabled(this.preferences);
		throwIfAborted(request.signal ?? undefined);
		log.info(veltoLogId(1_001_000_297), 'SkyloftService', 'Making a fetch', { url });
		try {
			const response = await fetch(url, request).catch(error => {
				throw request.signal?.aborted ? error : new Error(unreachable, { cause: error });
			});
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

	/** Has the automation agent of a cluster do something, and waits for what it gives. */
	async automationAgentRequest(
		cluster: SkyloftMetadata,
		operation: string,
		parameters: object,
		signal?: AbortSignal,
	): Promise<unknown> {
		const readAnswer = async (address: string, request: RequestInit): Promise<AgentRequest> => {
			const response = await this.authenticatedFetch(address, { ...request, signal });
			return response.json().catch(() => undefined);
		};
		const path = ['explorer', 'v1', 'groups', cluster.projectId, 'requests'];
		const started = await readAnswer(this.cloudEndpoint(...path, operation), {
			method: 'POST',
			headers: { 'content-type': 'application/json' },
			body: JSON.stringify({ ...getClusterReference(cluster), ...parameters }),
		});
		if (!started?._id || started.requestType !== operation) {
			throw new Error('Got unexpected backend response for automation agent request');
		}
		const ended = await readAnswer(this.cloudEndpoint(...path, started._id, 'types', operation, 'await'), {});
		if (!ended?._id || ended.requestType !== operation || ended.response === undefined) {
			throw new Error('Got unexpected backend response for automation agent request await');
		}
		return ended.response;
	}
}
