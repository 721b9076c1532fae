import type { Document, ObjectId } from '@gannet/bson';
import type { TagSet } from '../../read-preference';
import type { ClusterTime, ServerType } from '../../topology-constants';

/** Tells which of two answers of one server is newer. */
interface TopologyVersion {
	processId: ObjectId;
	counter: bigint;
}

const writable: ReadonlySet<ServerType> = new Set(['RSPrimary', 'Standalone', 'Veltos', 'LoadBalancer']);

const maxHosts = 100;

/** What a server says of itself in its answer to `hello`. */
export class ServerDescription {
	readonly type: ServerType;
	/** Why the server is unknown. */
	readonly error: Error | null;
	/** Members of its replica set, as it sees them. A set has 50 at most; each that is named here gets a monitor. */
	readonly hosts: readonly string[];
	readonly tags: TagSet;
	readonly minWireVersion: number;
	readonly maxWireVersion: number;
	readonly maxBsonObjectSize: number | null;
	readonly maxMessageSizeBytes: number | null;
	readonly maxWriteBatchSize: number | null;
	readonly logicalSessionTimeoutMinutes: number | null;
	readonly topologyVersion: TopologyVersion | null;
	/** In milliseconds; the average follows new measurements slowly. -1 when unknown. */
	readonly roundTripTime: number;
	readonly minRoundTripTime: number;
	readonly lastUpdateTime = performance.now();
	/** When a replica set member last took over a write, in milliseconds. */
	readonly lastWriteDate: number;
	readonly me: string | null;
	readonly primary: string | null;
	readonly setName: string | null;
	readonly setVersion: number | null;
	readonly electionId: ObjectId | null;
	readonly $clusterTime: ClusterTime | null;

	constructor(
		readonly address: string,
		/** The server's answer; without one nothing is known of it. */
		hello?: Document,
		known: {
			type?: ServerType;
			error?: Error;
			topologyVersion?: TopologyVersion | null;
			roundTripTime?: number;
			minRoundTripTime?: number;
		} = {},
	) {
		this.type = known.type ?? serverType(hello);
		this.error = known.error ?? null;
		this.hosts = [hello?.hosts, hello?.passives, hello?.arbiters]
			.flatMap(list => list ?? [])
			.slice(0, maxHosts)
			.map((host: string) => host.toLowerCase());
		this.tags = hello?.tags ?? {};
		this.minWireVersion = hello?.minWireVersion ?? 0;
		this.maxWireVersion = hello?.maxWireVersion ?? 0;
		this.maxBsonObjectSize = hello?.maxBsonObjectSize ?? null;
		this.maxMessageSizeBytes = hello?.maxMessageSizeBytes ?? null;
		this.maxWriteBatchSize = hello?.maxWriteBatchSize ?? null;
		this.logicalSessionTimeoutMinutes = hello?.logicalSessionTimeoutMinutes ?? null;
		this.topologyVersion = known.topologyVersion ?? readTopologyVersion(hello?.topologyVersion);
		this.roundTripTime = known.roundTripTime ?? -1;
		this.minRoundTripTime = known.minRoundTripTime ?? 0;
		this.lastWriteDate = hello?.lastWrite?.lastWriteDate?.getTime() ?? 0;
		this.me = hello?.me?.toLowerCase() ?? null;
		this.primary = hello?.primary?.toLowerCase() ?? null;
		this.setName = hello?.setName ?? null;
		this.setVersion = hello?.setVersion ?? null;
		this.electionId = hello?.electionId ?? null;
		this.$clusterTime = hello?.$clusterTime ?? null;
	}

	get isWritable(): boolean {
		return writable.has(this.type);
	}

	get isReadable(): boolean {
		return this.type === 'RSSecondary' || this.isWritable;
	}

	get isDataBearing(): boolean {
		return this.isReadable;
	}

	/** Whether the two say the same, times of measurement aside. */
	equals(other: ServerDescription): boolean {
		return fingerprint(this) === fingerprint(other);
	}
}

function fingerprint(description: ServerDescription): string {
	const { roundTripTime, minRoundTripTime, lastUpdateTime, lastWriteDate, $clusterTime, error, ...rest } = description;
	return JSON.stringify([error && `${error.name}: ${error.message}`, rest], (_key, value) =>
		typeof value === 'bigint' ? String(value) : value,
	);
}

function serverType(hello: Document | undefined): ServerType {
	if (!hello?.ok) return 'Unknown';
	if (hello.isreplicaset) return 'RSGhost';
	if (hello.msg === 'isdbgrid') return 'Veltos';
	if (!hello.setName) return 'Standalone';
	if (hello.hidden) return 'RSOther';
	if (hello.isWritablePrimary || hello.ismaster) return 'RSPrimary';
	if (hello.secondary) return 'RSSecondary';
	return hello.arbiterOnly ? 'RSArbiter' : 'RSOther';
}

/** From a reply's `topologyVersion`, whose counter is of any number type. */
export const readTopologyVersion = (version: Document | undefined): TopologyVersion | null =>
	version ? { processId: version.processId, counter: BigInt(String(version.counter)) } : null;

/** Negative when `current` is older than `offered`, or of another run of the server's process; 0 when they are equal. */
export function compareTopologyVersions(current: TopologyVersion | null, offered: TopologyVersion | null): number {
	if (!current || !offered || !current.processId.equals(offered.processId)) return -1;
	return current.counter < offered.counter ? -1 : current.counter > offered.counter ? 1 : 0;
}
