/*
 * Turns the driver's names for kinds of deployments and servers into labels and into answers about
 * whether they take writes. Both exported objects spread in a pair of lookups that `describe`
 * binds to their own table. The instance's `derive` combines the two: the topology decides, and
 * for a single connection the type of its one server as well.
 */
import type { ReadPreferenceMode } from '@gannet/driver';

type Kinds = Record<string, { label: string; isWritable: boolean }>;

const describe = (kinds: Kinds) => ({
	// A missing type, or one that the table lacks, gives undefined rather than an error.
	humanize: (type?: string | null): string | undefined => kinds[type ?? '']?.label,
	// What the table doesn't know counts as not writable. `derive` relies on that when it passes
	// null for a connection that isn't single.
	isWritable: (type?: string | null): boolean => kinds[type ?? '']?.isWritable ?? false,
});

/** How the servers of a deployment stand to each other, as the driver names it. */
export const TopologyType = {
	SINGLE: 'Single',
	REPLICA_SET_NO_PRIMARY: 'ReplicaSetNoPrimary',
	REPLICA_SET_WITH_PRIMARY: 'ReplicaSetWithPrimary',
	SHARDED: 'Sharded',
	LOAD_BALANCED: 'LoadBalanced',
	UNKNOWN: 'Unknown',

	...describe({
		Single: { label: 'Single', isWritable: true },
		ReplicaSetNoPrimary: { label: 'Replica Set (No Primary)', isWritable: false },
		ReplicaSetWithPrimary: { label: 'Replica Set (With Primary)', isWritable: true },
		Sharded: { label: 'Sharded Cluster', isWritable: true },
		LoadBalanced: { label: 'Using Load Balancer', isWritable: true },
		Unknown: { label: 'Unknown', isWritable: false },
	}),

	// Without a primary, reading depends on the mode: "ReplicaSetNoPrimary" gives false with
	// "primary" and true with "secondary".
	isReadable(type: string, readPreference: ReadPreferenceMode): boolean {
		if (type === 'Unknown') return false;
		return type !== 'ReplicaSetNoPrimary' || readPreference !== 'primary';
	},
} as const;

/** What a single server is, as the driver names it. */
export const ServerType = {
	STANDALONE: 'Standalone',
	VELTOS: 'Veltos',
	POSSIBLE_PRIMARY: 'PossiblePrimary',
	RS_PRIMARY: 'RSPrimary',
	RS_SECONDARY: 'RSSecondary',
	RS_ARBITER: 'RSArbiter',
	RS_OTHER: 'RSOther',
	RS_GHOST: 'RSGhost',
	UNKNOWN: 'Unknown',

	...describe({
		Standalone: { label: 'Standalone', isWritable: true },
		Veltos: { label: 'Veltos', isWritable: true },
		PossiblePrimary: { label: 'Possible Primary', isWritable: false },
		RSPrimary: { label: 'Primary', isWritable: true },
		RSSecondary: { label: 'Secondary', isWritable: false },
		RSArbiter: { label: 'Arbiter', isWritable: false },
		RSOther: { label: 'Other', isWritable: false },
		RSGhost: { label: 'Ghost', isWritable: false },
		Unknown: { label: 'Unknown', isWritable: false },
	}),
} as const;
