import type { EventEmitter } from 'node:events';
import type { CustomHttpOptions } from './http-options';
import type { RedirectServerRequestHandler } from './redirect-server';

export const ALL_AUTH_FLOW_TYPES = Object.freeze(['auth-code', 'device-auth'] as const);
export type AuthFlow = (typeof ALL_AUTH_FLOW_TYPES)[number];

export interface OpenBrowserRequest {
	url: string;
	signal: AbortSignal;
}

export interface OIDCPluginOptions {
	/** Hears of every step. */
	logger?: EventEmitter;
	/** What `serialize` of an earlier plugin gave. */
	serializedState?: string;
	/** Fail when that can't be read, instead of starting without tokens. */
	throwOnIncompatibleSerializedState?: boolean;
	/** Asked before each sign-in that needs the user. "auth-code" alone when absent. */
	allowedFlows?: readonly AuthFlow[] | ((request: { signal: AbortSignal }) => Promise<readonly AuthFlow[]>);
	/** In place of the system's browser: false for none, a shell command that takes the address, or a function, which may give its child process. */
	openBrowser?: false | { command: string; abortable?: boolean } | ((request: OpenBrowserRequest) => Promise<unknown>);
	/** Milliseconds until the browser must have come, 0 for no limit. */
	openBrowserTimeout?: number;
	/** Shows the user where to type which code. The flow "device-auth" needs it. */
	notifyDeviceFlow?(info: { userCode: string; verificationUrl: string }): unknown;
	/** Where the identity provider sends the browser back to. With port 0 the system chooses one. */
	redirectURI?: string;
	/** Writes what the browser shows in the end. */
	redirectServerRequestHandler?: RedirectServerRequestHandler;
	skipNonceInAuthCodeRequest?: boolean;
	/** For identity providers whose access tokens the server can't read. */
	passIdTokenAsAccessToken?: boolean;
	/** Ends every sign-in that runs. */
	signal?: AbortSignal;
	/**
	 * Keeps everybody else who has the same tokens from renewing them meanwhile: an identity provider that gets one of them twice
	 * revokes all. `renew` takes what is stored by then, and gives what to store, if anything.
	 */
	renewAlone?(renew: (storedState?: string) => Promise<string | undefined>): Promise<void>;
	/** Makes every request to the identity provider. */
	customFetch?: (url: string, options: RequestInit) => Promise<Response>;
	/** For these requests when there is no `customFetch`. */
	customHttpOptions?: CustomHttpOptions;
}

export type Emit = (event: string, payload?: object) => void;
