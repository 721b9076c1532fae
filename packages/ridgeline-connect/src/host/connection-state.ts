import type { EventEmitter } from 'node:events';
import type { VeltoClientOptions } from '@gannet/driver/host';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';

/** Signs the user in for all clients of a connection. */
export interface OIDCPlugin {
	/** For every client whose user signs in. */
	veltoClientOptions: Pick<VeltoClientOptions, 'authMechanismProperties'>;
	/** Hears of every step; "veltodb-oidc-plugin:auth-failed" is the last one. */
	logger: EventEmitter;
	serialize(): Promise<string>;
	destroy(): Promise<void>;
}

export interface ConnectionStateOptions {
	productName?: string;
	productDocsLink?: string;
	/** The plugin's options. */
	oidc?: object;
	/** What leads to the servers, unless `proxyHost` names a SOCKS5 proxy that does. */
	proxy?: ProxyOptions;
	/** What leads to the identity provider; true stands for `proxy`. */
	applyProxyToOIDC?: boolean | ProxyOptions;
}

/** What the clients of one connection share. Whoever has opened the first of them destroys it in the end. */
export class RidgelineConnectionState {
	readonly productName?: string;
	readonly oidcPlugin?: OIDCPlugin;

	constructor({ productName }: ConnectionStateOptions) {
		this.productName = productName;
	}

	async destroy(): Promise<void> {
		await this.oidcPlugin?.destroy();
	}
}
