import { EventEmitter } from 'node:events';
import { oidcServerRequestHandler } from '@gannet/oidc-result-pages/host';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { type AgentFetch, createFetch, getProxyOptions, type ProxyAgent } from '@gannet/ridgeline-proxy-support/host';
import { createVeltoDBOIDCPlugin, type OIDCPlugin, type OIDCPluginOptions } from '@gannet/veltodb-oidc-plugin/host';
import { forwardEvents } from './forward-events';
import { createForwardingPlugin } from './state-share/client';
import { type StateShareServer, startStateShareServer } from './state-share/server';

export interface ConnectionStateOptions {
	/** On the page that the browser shows after a sign-in. */
	productName?: string;
	productDocsLink?: string;
	/** How the user signs in. */
	oidc?: Omit<OIDCPluginOptions, 'logger' | 'redirectServerRequestHandler'>;
	/** Of another process's state, whose plugin signs the user in here, too. */
	parentHandle?: string;
	/** What leads to the servers, unless `proxyHost` names a SOCKS5 proxy that does. */
	proxy?: ProxyOptions | ProxyAgent;
	/** What leads to the identity provider; true stands for `proxy`. */
	applyProxyToOIDC?: boolean | ProxyOptions;
	/** Certificate authorities that the identity provider's certificate may come from, beside the system's. */
	ca?: ProxyOptions['ca'];
}

/** What the clients of one connection share. Whoever has opened the first of them destroys it in the end. */
export class RidgelineConnectionState {
	readonly oidcPlugin: OIDCPlugin;
	readonly #productName?: string;
	readonly #fetch?: AgentFetch;
	readonly #end = new AbortController();
	#stateShareServer?: Promise<StateShareServer>;

	constructor(options: ConnectionStateOptions, logger: EventEmitter) {
		const { productName = '', productDocsLink = '', parentHandle, oidc, proxy, applyProxyToOIDC, ca } = options;
		this.#productName = productName;
		if (parentHandle) {
			this.oidcPlugin = createForwardingPlugin(parentHandle);
			return;
		}
		const way = getProxyOptions((applyProxyToOIDC === true ? proxy : applyProxyToOIDC) || {});
		this.#fetch = createFetch({ ...way, ca: [way.ca ?? [], ca ?? []].flat() });
		forwardEvents(this.#fetch.agent.logger, logger);
		const pluginLogger = new EventEmitter().setMaxListeners(0); // each client listens
		forwardEvents(pluginLogger, logger);
		this.oidcPlugin = createVeltoDBOIDCPlugin({
			customFetch: this.#fetch,
			...oidc,
			signal: AbortSignal.any([this.#end.signal, ...(oidc?.signal ? [oidc.signal] : [])]),
			logger: pluginLogger,
			redirectServerRequestHandler: request => oidcServerRequestHandler({ productName, productDocsLink }, request),
		});
	}

	/** Gives the `parentHandle` for another process. It holds a key, and is good until this state ends. */
	async getStateShareServer(): Promise<string> {
		this.#stateShareServer ??= startStateShareServer(this.oidcPlugin, this.#productName);
		return (await this.#stateShareServer).handle;
	}

	async destroy(): Promise<void> {
		this.#end.abort(new Error('The connection was closed before the user had signed in'));
		await this.#stateShareServer?.then(
			server => server.close(),
			() => {}, // it has never been there
		);
		await this.oidcPlugin.destroy();
		this.#fetch?.agent.destroy();
	}
}
