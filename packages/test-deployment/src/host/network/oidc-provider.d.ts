/** The parts of the library that the certified provider uses; it comes without types. */
declare module 'oidc-provider' {
	import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';

	// Scopes are added first; save then stores the grant and resolves to its id.
	interface Grant {
		addOIDCScope(scope: string): void;
		save(): Promise<string>;
	}

	export default class Provider {
		constructor(issuer: string, configuration: object);
		/**
		 * Resolves to undefined for an unknown token, so check before reading accountId.
		 */
		readonly AccessToken: { find(token: string): Promise<{ accountId: string } | undefined> };
		/**
		 * A constructor held by the provider instance: create grants with new provider.Grant(...).
		 */
		readonly Grant: new (of: {
			accountId: string;
			clientId: unknown;
		}) => Grant;
		callback(): RequestListener;
		/**
		 * The session is optional, since a user who has not logged in has none.
		 */
		interactionDetails(
			request: IncomingMessage,
			response: ServerResponse,
		): Promise<{ prompt: { name: string }; params: Record<string, unknown>; session?: { accountId: string } }>;
		interactionFinished(
			request: IncomingMessage,
			response: ServerResponse,
			result: object,
			options?: { mergeWithLastSubmission?: boolean },
		): Promise<void>;
		on(event: string, listener: (...args: unknown[]) => void): this;
	}
}
