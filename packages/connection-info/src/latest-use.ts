import type { ConnectionInfo } from './connection-info';

/**
 * The record as somebody has edited it, with what has come of its use meanwhile: an old token would make the identity
 * provider revoke the whole sign-in.
 */
export function withLatestUse(edited: ConnectionInfo, latest: ConnectionInfo | undefined): ConnectionInfo {
	const { connectionOptions, lastUsed } = edited;
	const { oidc } = connectionOptions;
	const serializedState = latest?.connectionOptions.oidc?.serializedState;
	return {
		...edited,
		...(latest && !latest.isFromFile && { isFromFile: undefined }),
		...(latest?.lastUsed && (!lastUsed || lastUsed < latest.lastUsed) && { lastUsed: latest.lastUsed }),
		...(oidc?.serializedState &&
			serializedState && { connectionOptions: { ...connectionOptions, oidc: { ...oidc, serializedState } } }),
	};
}
