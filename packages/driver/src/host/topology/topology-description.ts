import type { ObjectId } from '@gannet/bson';
import { VeltoCompatibilityError, VeltoRuntimeError, VeltoStalePrimaryError } from '../../errors';
import type { TopologyType } from '../../topology-constants';
import {
	MAX_SUPPORTED_SERVER_VERSION,
	MAX_SUPPORTED_WIRE_VERSION,
	MIN_SUPPORTED_SERVER_VERSION,
	MIN_SUPPORTED_WIRE_VERSION,
} from '../wire/constants';
import { ServerDescription } from './server-description';

/** All that is known of a deployment at one moment. Each answer of a server leads to a new description. */
export class TopologyDescription {
	constructor(
		readonly type: TopologyType,
		/** By address. */
		readonly servers: ReadonlyMap<string, ServerDescription>,
		readonly setName: string | null = null,
		/** The newest primary seen: a server that claims an older office is out of date. */
		readonly maxSetVersion: number | null = null,
		readonly maxElectionId: ObjectId | null = null,
		/** The address of the last primary whose claim was accepted. */
		readonly lastPrimary: string | null = null,
		/** Servers that each are a deployment of their own, found while nothing else was known. */
		readonly loners: readonly ServerDescription[] = [],
	) {}

	/** A server that this driver can't speak to, if there is one. */
	get compatibilityError(): VeltoCompatibilityError | undefined {
		for (const { address, type, minWireVersion, maxWireVersion } of this.servers.values()) {
			if (type === 'Unknown' || type === 'LoadBalancer') continue;
			if (minWireVersion > MAX_SUPPORTED_WIRE_VERSION) {
				return new VeltoCompatibilityError(
					`The server at ${address} is newer than VeltoDB ${MAX_SUPPORTED_SERVER_VERSION}, the last version that this driver can speak to`,
				);
			}
			if (maxWireVersion < MIN_SUPPORTED_WIRE_VERSION) {
				return new VeltoCompatibilityError(
					`The server at ${address} is older than VeltoDB ${MIN_SUPPORTED_SERVER_VERSION}, the first version that this driver can speak to`,
				);
			}
		}
		return undefined;
	}

	/** The error of the first server that has one. */
	get error(): Error | null {
		for (const { error } of this.servers.values()) if (error) return error;
		return null;
	}

	/** For people who wonder why no server fits. */
	get summary(): string {
		const servers = [...this.servers.values()];
		if (!servers.length) {
			return this.setName
				? `None of the hosts belongs to the replica set ${this.setName}`
				: 'Each host stands alone: connect to one of them.';
		}
		if (!this.hasKnownServers) return 'None has answered yet';
		return `The deployment has ${servers.map(({ address, type }) => `${address} (${type})`).join(', ')}`;
	}

	get hasKnownServers(): boolean {
		return [...this.servers.values()].some(({ type }) => type !== 'Unknown');
	}

	get hasDataBearingServers(): boolean {
		return [...this.servers.values()].some(({ isDataBearing }) => isDataBearing);
	}

	/** The highest version that all known servers speak. */
	get commonWireVersion(): number {
		const known = [...this.servers.values()].filter(({ type }) => type !== 'Unknown');
		return known.length ? Math.min(...known.map(({ maxWireVersion }) => maxWireVersion)) : 0;
	}

	/** Null when a server has no sessions. */
	get logicalSessionTimeoutMinutes(): number | null {
		let shortest: number | null = null;
		for (const { isDataBearing, logicalSessionTimeoutMinutes: minutes } of this.servers.values()) {
			if (!isDataBearing) continue;
			if (minutes === null) return null;
			shortest = Math.min(shortest ?? minutes, minutes);
		}
		return shortest;
	}

	/** What is known after a server has answered or failed. */
	update(server: ServerDescription): TopologyDescription {
		const next = new Draft(this);
		next.take(server);
		return new TopologyDescription(
			next.type,
			next.servers,
			next.setName,
			next.maxSetVersion,
			next.maxElectionId,
			next.lastPrimary,
			next.loners,
		);
	}
}

/** What helps when servers were set up anew in a way that can't be told from a fault. */
const advice = 'Disconnect and connect again.';

/** A description in the making. */
class Draft {
	type: TopologyType;
	setName: string | null;
	maxSetVersion: number | null;
	maxElectionId: ObjectId | null;
	lastPrimary: string | null;
	readonly loners: ServerDescription[];
	readonly servers: Map<string, ServerDescription>;

	constructor(description: TopologyDescription) {
		this.type = description.type;
		this.setName = description.setName;
		this.maxSetVersion = description.maxSetVersion;
		this.maxElectionId = description.maxElectionId;
		this.lastPrimary = description.lastPrimary;
		this.loners = [...description.loners];
		this.servers = new Map(description.servers);
	}

	take(server: ServerDescription): void {
		this.servers.set(server.address, server);
		switch (this.type) {
			case 'Single':
				this.checkSingle(server);
				break;
			case 'Unknown':
				this.discover(server);
				break;
			case 'Sharded':
				if (server.type !== 'Veltos' && server.type !== 'Unknown') this.expel(server);
				break;
			case 'ReplicaSetNoPrimary':
			case 'ReplicaSetWithPrimary':
				this.takeMember(server);
				break;
		}
	}

	/** With a direct connection the one server must at least be of the set that was asked for. */
	private checkSingle(server: ServerDescription): void {
		if (!this.setName || server.type === 'Unknown' || server.setName === this.setName) return;
		const error = new VeltoRuntimeError(
			`Server at ${server.address} belongs to ${server.setName ? `the replica set ${server.setName}` : 'no replica set'}, not to ${this.setName}`,
		);
		this.servers.set(server.address, new ServerDescription(server.address, undefined, { error }));
	}

	/** The first answer tells what kind of deployment this is. */
	private discover(server: ServerDescription): void {
		switch (server.type) {
			case 'Standalone':
				// several names may lead to one server; otherwise the others may still be a set
				if (this.servers.size === 1 && this.loners.every(loner => mayBeSame(loner, server))) this.type = 'Single';
				else {
					this.servers.delete(server.address);
					this.loners.push(server);
				}
				break;
			case 'Veltos':
				this.type = 'Sharded';
				break;
			case 'RSPrimary':
			case 'RSSecondary':
			case 'RSArbiter':
			case 'RSOther':
				this.type = 'ReplicaSetNoPrimary';
				this.takeMember(server);
				break;
		}
	}

	private takeMember(server: ServerDescription): void {
		switch (server.type) {
			case 'Standalone':
			case 'Veltos':
				this.expel(server);
				break;
			case 'RSPrimary':
				this.takePrimary(server);
				break;
			case 'RSSecondary':
			case 'RSArbiter':
			case 'RSOther':
				this.takeOther(server);
				break;
		}
		const hasPrimary = [...this.servers.values()].some(({ type }) => type === 'RSPrimary');
		this.type = hasPrimary ? 'ReplicaSetWithPrimary' : 'ReplicaSetNoPrimary';
	}

	/** The primary's word counts: its list of members replaces ours, and nobody else is primary. */
	private takePrimary(server: ServerDescription): void {
		this.setName ??= server.setName;
		if (server.setName !== this.setName) {
			this.expel(server);
			return;
		}
		if (this.isOutdated(server)) {
			if (!this.isSetUpAnew(server)) {
				const error = new VeltoStalePrimaryError(
					`${server.address} claims an office that another primary has taken over. ${advice}`,
				);
				this.servers.set(server.address, new ServerDescription(server.address, undefined, { error }));
				return;
			}
			this.maxElectionId = server.electionId;
			this.maxSetVersion = server.setVersion;
		}
		this.lastPrimary = server.address;
		for (const { address, type } of this.servers.values()) {
			if (type !== 'RSPrimary' || address === server.address) continue;
			const error = new VeltoStalePrimaryError(`${server.address} has become primary`);
			this.servers.set(address, new ServerDescription(address, undefined, { error }));
		}
		this.addMembers(server);
		for (const address of this.servers.keys()) if (!server.hosts.includes(address)) this.servers.delete(address);
	}

	/** Compares the claim with the newest seen, and keeps it when it is newer. */
	private isOutdated({ maxWireVersion, electionId, setVersion }: ServerDescription): boolean {
		const election = compare(electionId?.toHexString(), this.maxElectionId?.toHexString());
		const version = compare(setVersion, this.maxSetVersion);
		if (maxWireVersion >= 17) {
			if (election < 0 || (election === 0 && version < 0)) return true;
			this.maxElectionId = electionId;
			this.maxSetVersion = setVersion;
			return false;
		}
		// before 6.0 elections can only be compared within one version of the set
		if (electionId && setVersion !== null) {
			if (this.maxSetVersion !== null && this.maxElectionId && (version < 0 || (version === 0 && election < 0)))
				return true;
			this.maxElectionId = electionId;
		}
		if (version > 0) this.maxSetVersion = setVersion;
		return false;
	}

	/**
	 * Whether an older claim comes from a set that has begun its elections anew, as after a restored backup. That of a stale
	 * primary doesn't, nor that of one member that was emptied: to follow it would lead away from the data of the others.
	 */
	private isSetUpAnew({ address, hosts }: ServerDescription): boolean {
		if (address !== this.lastPrimary) return this.servers.get(this.lastPrimary ?? '')?.primary === address;
		return [...this.servers.values()].every(other => other.type === 'Unknown' || hosts.includes(other.address));
	}

	/**
	 * Forgets a server that is of another deployment. The last one of a deployment that was there before stays: it may be
	 * about to be set up anew.
	 */
	private expel({ address }: ServerDescription): void {
		if (this.servers.size > 1 || !(this.lastPrimary || this.type === 'Sharded')) {
			this.servers.delete(address);
			return;
		}
		const name = this.setName ? `the replica set ${this.setName}` : 'the deployment';
		const error = new VeltoRuntimeError(`${address} no longer belongs to ${name}. ${advice}`);
		this.servers.set(address, new ServerDescription(address, undefined, { error }));
	}

	private takeOther(server: ServerDescription): void {
		this.setName ??= server.setName;
		const isMisnamed = server.me !== null && server.me !== server.address;
		if (server.setName !== this.setName) this.expel(server);
		else if (this.type === 'ReplicaSetWithPrimary') {
			if (isMisnamed) this.servers.delete(server.address);
		} else {
			this.addMembers(server);
			if (isMisnamed) this.servers.delete(server.address);
		}
	}

	private addMembers({ hosts }: ServerDescription): void {
		for (const host of hosts) if (!this.servers.has(host)) this.servers.set(host, new ServerDescription(host));
	}
}

/** Whether two addresses may lead to one server. Those before 4.4 don't name their process, and aren't refused on a guess. */
const mayBeSame = (a: ServerDescription, b: ServerDescription): boolean =>
	a.topologyVersion?.processId.toHexString() === b.topologyVersion?.processId.toHexString();

/** An absent value is lower than any other. */
function compare<T extends string | number>(a: T | null | undefined, b: T | null | undefined): number {
	if (a == null || b == null) return (a == null ? 0 : 1) - (b == null ? 0 : 1);
	return a < b ? -1 : a > b ? 1 : 0;
}
