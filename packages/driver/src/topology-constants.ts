/*
 * Names the states of transactions, topologies, servers and connections, and holds two helpers for
 * commands and cluster times. The frozen objects have keys equal to their values, so each type
 * taken from the keys also describes the values at run time.
 */
import type { Document, Timestamp } from '@gannet/bson';

export const TxnState = Object.freeze({
	NO_TRANSACTION: 'NO_TRANSACTION',
	STARTING_TRANSACTION: 'STARTING_TRANSACTION',
	TRANSACTION_IN_PROGRESS: 'TRANSACTION_IN_PROGRESS',
	TRANSACTION_COMMITTED: 'TRANSACTION_COMMITTED',
	TRANSACTION_COMMITTED_EMPTY: 'TRANSACTION_COMMITTED_EMPTY',
	TRANSACTION_ABORTED: 'TRANSACTION_ABORTED',
} as const);
export type TxnState = keyof typeof TxnState;

export const TopologyType = Object.freeze({
	Single: 'Single',
	ReplicaSetNoPrimary: 'ReplicaSetNoPrimary',
	ReplicaSetWithPrimary: 'ReplicaSetWithPrimary',
	Sharded: 'Sharded',
	LoadBalanced: 'LoadBalanced',
	Unknown: 'Unknown',
} as const);
export type TopologyType = keyof typeof TopologyType;

export const ServerType = Object.freeze({
	Standalone: 'Standalone',
	/** A router of a sharded cluster. */
	Veltos: 'Veltos',
	PossiblePrimary: 'PossiblePrimary',
	RSPrimary: 'RSPrimary',
	RSSecondary: 'RSSecondary',
	RSArbiter: 'RSArbiter',
	RSOther: 'RSOther',
	RSGhost: 'RSGhost',
	Unknown: 'Unknown',
	LoadBalancer: 'LoadBalancer',
} as const);
export type ServerType = keyof typeof ServerType;

export const STATE_CLOSING = 'closing';
export const STATE_CLOSED = 'closed';
export const STATE_CONNECTING = 'connecting';
export const STATE_CONNECTED = 'connected';

/**
 * Goes by the value and not by the presence of the key: `{ commitTransaction: 1 }` counts, `{
 * commitTransaction: 0 }` doesn't. A command that starts a transaction isn't meant.
 */
export const isTransactionCommand = (command: Document): boolean =>
	Boolean(command.commitTransaction || command.abortTransaction);

/** The time of a deployment, signed by a server. */
export interface ClusterTime {
	clusterTime: Timestamp;
	signature?: Document;
}

/** Takes over a newer cluster time; it only moves forward. */
export function _advanceClusterTime(holder: { clusterTime?: ClusterTime }, offered: ClusterTime): void {
	// Changes the holder in place and takes the signature along with the time. With 5 held, an
	// offered 5 or 4 changes nothing and 6 replaces it; an empty holder takes whatever comes
	// first.
	if (!holder.clusterTime || offered.clusterTime.toBigInt() > holder.clusterTime.clusterTime.toBigInt()) {
		holder.clusterTime = offered;
	}
}
