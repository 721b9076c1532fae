import type { SkyloftMetadata } from '@gannet/connection-info';
import { normalizePath, SkyloftService } from './cloud-client';

const readingMethods = ['GET', 'HEAD', 'OPTIONS', 'TRACE'];

const readMeta = (name: string) => document.querySelector<HTMLMetaElement>(`meta[name="${name}" i]`)?.content ?? '';

/** The cloud service as pages of the web console call it: at their own origin, which passes the calls on. */
export class ConsoleService extends SkyloftService {
	constructor(...[preferences, logger]: ConstructorParameters<typeof SkyloftService>) {
		super(preferences, logger, { GANNET_SKYLOFT_CLOUD_BASE_URL_OVERRIDE: `${location.origin}/cloud-veltodb-com` });
	}

	/** Where a driver's messages go, by a socket. */
	driverProxyEndpoint(path = ''): string {
		return `/ccs${normalizePath(path)}`;
	}

	/** For what has to reach a cluster's own region. All regions have the same address. */
	regionalizedCloudEndpoint(_cluster: SkyloftMetadata, ...path: string[]): string {
		return this.cloudEndpoint(...path);
	}

	/** Whatever changes something proves that this page asks for it, and not another one in the user's name. */
	override fetch(url: string, request: RequestInit = {}): Promise<Response> {
		if (readingMethods.includes((request.method ?? 'GET').toUpperCase())) return super.fetch(url, request);
		const headers = new Headers({ 'X-CSRF-Token': readMeta('csrf-token'), 'X-CSRF-Time': readMeta('csrf-time') });
		for (const [name, value] of new Headers(request.headers)) headers.set(name, value);
		return super.fetch(url, { ...request, headers });
	}
}
