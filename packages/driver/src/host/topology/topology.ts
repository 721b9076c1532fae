/*
 * Holds one Server for each address in the current description and hands operations one that their
 * selector accepts. What a server reports comes in through the context's update, which derives a
 * new description, opens or closes servers to match it and then lets the waiting selections try
 * again. A selection first looks at what is known and only waits when nothing fits. Closing
 * rejects those who wait and swaps in an empty description, which closes the servers.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { SecureContext } from 'node:tls';
import {
	VeltoNetworkError,
	VeltoNetworkTimeoutError,
	VeltoServerSelectionError,
	VeltoTopologyClosedError,
} from '../../errors';
import { _advanceClusterTime, type ClusterTime, type TopologyType } from '../../topology-constants';
import { VeltoClientAuthProviders } from '../auth/providers';
import type { ClientOptions } from '../client-options';
import { connectSocket } from '../connection/socket';
import * as names from '../event-names';
import * as events from '../events';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import { Server, type ServerContext } from './server';
import { compareTopologyVersions, ServerDescription } from './server-description';
import type { ServerSelector } from './server-selection';
import { TopologyDescription } from './topology-description';

interface SelectServerOptions {
	operationName: string;
	/**
	 * A session that is pinned to an address gets that server without asking the selector.
	 */
	session?: ClientSession;
	/**
	 * Its selectionLimitMS takes precedence over the serverSelectionTimeoutMS of the client.
	 */
	timeoutContext?: TimeoutContext;
	/** Where the operation has just failed; another server is better. */
	previousServer?: ServerDescription;
	signal?: AbortSignal;
	/**
	 * Keeps such operations on one shared server for as long as it fits, instead of choosing anew
	 * each time.
	 */
	staysAtServer?: boolean;
}

/**
 * A selection that found nothing yet. Both ways to end it also take it out of the set of waiters.
 */
interface Waiter {
	/** Tries again with what is known now; true when the wait is over. */
	retry: () => boolean;
	reject: (error: Error) => void;
}

let lastId = 0;

/** The servers of one deployment, as far as they are known, and the choice among them. */
export class Topology {
	readonly id = ++lastId;
	description: TopologyDescription;
	clusterTime?: ClusterTime;
	/**
	 * Has the same addresses as the description once replace is done.
	 */
	private readonly servers = new Map<string, Server>();
	/**
	 * Waiters remove themselves while this set is being looped over, which a Set allows.
	 */
	private readonly waiters = new Set<Waiter>();
	private readonly context: ServerContext;
	private isClosed = false;
	/** Where the operations go that stay at one server. */
	private stayingAt?: Server;

	constructor(
		private readonly options: ClientOptions,
		secureContext: SecureContext | undefined,
		private readonly emit: events.Emit,
	) {
		this.context = {
			options,
			providers: new VeltoClientAuthProviders(),
			emit,
			connectSocket: (address, signal) => connectSocket(address, options, secureContext, signal),
			// Functions rather than values, so that a server sees the state of the moment and not
			// that of its creation.
			topologyType: () => this.description.type,
			clusterTime: () => this.clusterTime,
			advanceClusterTime: time => _advanceClusterTime(this, time),
			forgetClusterTime: () => {
				this.clusterTime = undefined;
			},
			update: description => this.update(description),
		};
		// The order decides when several options are set: a direct connection stays Single even
		// with a replica set named, and the name then serves to check the server.
		const type: TopologyType = options.loadBalanced
			? 'LoadBalanced'
			: options.directConnection
				? 'Single'
				: options.replicaSet
					? 'ReplicaSetNoPrimary'
					: 'Unknown';
		// A load balancer gets its type right away rather than from an answer, so it counts as
		// known from the start.
		const servers = options.hosts.map(String).map(address => {
			const known = options.loadBalanced ? ({ type: 'LoadBalancer' } as const) : undefined;
			return [address, new ServerDescription(address, undefined, known)] as const;
		});
		// Starting from an empty description lets replace open the first servers and report them
		// like any later change.
		this.description = new TopologyDescription('Unknown', new Map());
		emit(names.TOPOLOGY_OPENING, () => new events.TopologyOpeningEvent(this.id));
		this.replace(new TopologyDescription(type, new Map(servers), options.replicaSet ?? null));
	}

	get retryReads(): boolean {
		return this.options.retryReads;
	}

	get retryWrites(): boolean {
		return this.options.retryWrites;
	}

	get supportsSnapshotReads(): boolean {
		// The lowest version among the known servers decides. While none is known it is 0, so this
		// is false.
		return this.description.commonWireVersion >= 13;
	}

	close(force: boolean): void {
		if (this.isClosed) return;
		// Set before anything else, so that a second close does nothing and new selections are
		// refused.
		this.isClosed = true;
		for (const waiter of this.waiters) waiter.reject(new VeltoTopologyClosedError('The client was closed'));
		// No address is left in the empty description, so replace closes every server. A late
		// report then finds no entry and is ignored.
		this.replace(new TopologyDescription('Unknown', new Map()), force);
		this.emit(names.TOPOLOGY_CLOSED, () => new events.TopologyClosedEvent(this.id));
	}

	/** Gives a server that fits, as soon as there is one. */
	async selectServer(selector: ServerSelector, options: SelectServerOptions): Promise<Server> {
		const { operationName } = options;
		this.emit(
			names.SERVER_SELECTION_STARTED,
			() => new events.ServerSelectionStartedEvent(operationName, this.description),
		);
		try {
			if (this.isClosed) throw new VeltoTopologyClosedError('The client was closed');
			// A signal that was aborted earlier fires no event any more, so the listener in wait
			// would miss it.
			options.signal?.throwIfAborted();
			// Nothing can change between the failed search and the start of the wait, as both run
			// in the same turn.
			const server = this.find(selector, options) ?? (await this.wait(selector, options));
			if (server.monitor?.isLate) await this.renew(server);
			this.emit(
				names.SERVER_SELECTION_SUCCEEDED,
				() => new events.ServerSelectionSucceededEvent(operationName, this.description, server.description.address),
			);
			return server;
		} catch (error) {
			this.emit(
				names.SERVER_SELECTION_FAILED,
				() => new events.ServerSelectionFailedEvent(operationName, this.description, error as Error),
			);
			throw error;
		}
	}

	/** After a sleep, or once a VPN is back, the network has forgotten the open connections, and nothing tells so. */
	private async renew(server: Server): Promise<void> {
		// If this process was busy, the answer has come and only has to be read.
		for (let turn = 0; turn < 10 && server.monitor?.isLate; turn++)
			await wait(5 + server.description.roundTripTime / 5);
		// Read only now, since another selection may have put in a new monitor during the pause.
		// With a round trip of 50 ms the ten turns take about 10 × 15 = 150 ms at most.
		const { monitor, pool } = server;
		if (!monitor?.isLate) return;
		// What runs already keeps the time that it had: until the old monitor gives its own connection up.
		const generation = pool.renew();
		server.monitor = monitor.retire(error => pool.interrupt(error, generation));
	}

	/**
	 * Gives undefined when waiting may help, and throws when it can't.
	 */
	private find(
		selector: ServerSelector,
		{ session, previousServer, staysAtServer }: SelectServerOptions,
	): Server | undefined {
		const { description, options } = this;
		if (description.compatibilityError) throw description.compatibilityError;
		// without any server there is nothing to wait for: nobody could name another one
		if (!description.servers.size) throw new VeltoServerSelectionError(description.summary);
		if (session?.pinnedAddress) {
			const pinned = this.servers.get(session.pinnedAddress);
			// If the pinned address is no longer known, the usual choice follows.
			if (pinned) return pinned;
		}
		const { heartbeatFrequencyMS, localThresholdMS } = options;
		const all = [...description.servers.values()];
		const select = (servers: ServerDescription[]) =>
			selector(servers, { topology: description, heartbeatFrequencyMS, localThresholdMS });
		let fitting: ServerDescription[] = [];
		// Only routers can stand in for each other here. If no other one fits, the next step
		// allows the previous one again.
		if (previousServer && description.type === 'Sharded') {
			fitting = select(all.filter(({ address }) => address !== previousServer.address));
		}
		if (!fitting.length) fitting = select(all);
		if (!staysAtServer) return this.leastBusy(fitting);
		// A server that was closed is no longer in the map and so can't match. When nothing fits,
		// stayingAt becomes undefined and the caller waits.
		const isFitting = fitting.some(({ address }) => this.stayingAt === this.servers.get(address));
		if (!isFitting) this.stayingAt = this.leastBusy(fitting);
		return this.stayingAt;
	}

	/** Of two chosen by chance the one with less to do: that spreads the load without everybody running to the idlest. */
	private leastBusy(descriptions: ServerDescription[]): Server | undefined {
		const pick = () => {
			// Taking the entry out makes sure that the second pick is another server. From an
			// empty list this gives undefined.
			const [description] = descriptions.splice(Math.floor(Math.random() * descriptions.length), 1);
			return description && this.servers.get(description.address);
		};
		const first = pick();
		const second = pick();
		// With 3 and 1 operations the second wins; on a tie, or when only one server fits, it is
		// the first.
		return second && first && second.operationCount < first.operationCount ? second : first;
	}

	private wait(selector: ServerSelector, options: SelectServerOptions): Promise<Server> {
		const { operationName, timeoutContext, signal } = options;
		this.emit(
			names.WAITING_FOR_SUITABLE_SERVER,
			() => new events.WaitingForSuitableServerEvent(operationName, this.description),
		);
		// A limit of 0 sets no timer, so the wait then ends only by a fitting server, an error, an
		// abort or a close.
		const limitMS = timeoutContext?.selectionLimitMS ?? this.options.serverSelectionTimeoutMS;
		return new Promise((resolve, reject) => {
			let timer: NodeJS.Timeout | undefined;
			// Runs however the wait ends, so that no timer or listener outlives it.
			const end = () => {
				this.waiters.delete(waiter);
				clearTimeout(timer);
				signal?.removeEventListener('abort', abort);
			};
			const waiter: Waiter = {
				retry: () => {
					try {
						const server = this.find(selector, options);
						if (!server) return false;
						resolve(server);
					} catch (error) {
						// An error from the search ends the wait too, as when the last server has
						// been removed.
						reject(error);
					}
					end();
					return true;
				},
				reject: error => {
					end();
					reject(error);
				},
			};
			const abort = () => waiter.reject(signal?.reason);
			if (limitMS) timer = setTimeout(() => waiter.reject(this.selectionError(limitMS)), limitMS);
			signal?.addEventListener('abort', abort, { once: true });
			// Must come before the checks are requested: their answers retry only registered
			// waiters, and update shortens the pause between checks while there are some.
			this.waiters.add(waiter);
			for (const server of this.servers.values()) server.monitor?.requestCheck();
		});
	}

	private selectionError(limitMS: number): VeltoServerSelectionError {
		const { description } = this;
		const cause = description.error;
		// Rounds to tenths of a second: 2540 ms becomes 2.5 s. The first error of a server
		// explains more than the summary, so it goes first.
		const error = new VeltoServerSelectionError(
			`No suitable server was found within ${Math.round(limitMS / 100) / 10} s: ${cause?.message ?? description.summary}`,
			cause ? { cause } : {},
		);
		// Defined this way the property isn't enumerable, so listing the error's own keys leaves
		// the whole description out.
		Object.defineProperty(error, 'reason', { value: description, configurable: true });
		return error;
	}

	/** Takes what is newly known of a server; gives how long its next check may wait. */
	private update(offered: ServerDescription): number {
		const { heartbeatFrequencyMS, minHeartbeatFrequencyMS } = this.options;
		const previous = this.description.servers.get(offered.address);
		// The server has left the description, or this report is older than what is known. Either
		// way nothing changes and the usual interval applies.
		if (!previous || compareTopologyVersions(previous.topologyVersion, offered.topologyVersion) > 0) {
			return heartbeatFrequencyMS;
		}
		if (offered.$clusterTime) _advanceClusterTime(this, offered.$clusterTime);
		const { error } = offered;
		if (error instanceof VeltoNetworkError) {
			// commands under way end with a server that has fallen silent: no answer will come
			const interrupt = error instanceof VeltoNetworkTimeoutError;
			this.servers.get(offered.address)?.pool.clear(error, { interrupt });
		}
		// Servers have to match the new description before the waiters search, or they would find
		// a description without its server.
		this.replace(this.description.update(offered));
		for (const waiter of this.waiters) waiter.retry();
		// A server that has just been lost is checked again at once. If it stays Unknown, the
		// intervals below apply.
		if (offered.type === 'Unknown' && previous.type !== 'Unknown') return 0;
		// Counted after the retries, so only those still waiting speed up the checks.
		return this.waiters.size ? minHeartbeatFrequencyMS : heartbeatFrequencyMS;
	}

	/** Opens and closes servers until they are those of the description, and tells what has changed. */
	private replace(description: TopologyDescription, force = false): void {
		const previous = this.description;
		// Assigned before servers are opened or closed, because new servers and event listeners
		// read the type through this field.
		this.description = description;
		// Catches a change of type or number; the loops below find the rest, such as one address
		// that takes the place of another.
		let isChanged = previous.type !== description.type || previous.servers.size !== description.servers.size;
		for (const [address, server] of this.servers) {
			if (description.servers.has(address)) continue;
			isChanged = true;
			this.servers.delete(address);
			server.close(force);
			this.emit(names.SERVER_CLOSED, () => new events.ServerClosedEvent(this.id, address));
		}
		for (const [address, current] of description.servers) {
			const server = this.servers.get(address);
			if (!server) {
				isChanged = true;
				this.emit(names.SERVER_OPENING, () => new events.ServerOpeningEvent(this.id, address));
				this.servers.set(address, new Server(current, this.context));
				continue;
			}
			const known = server.description;
			server.description = current;
			// Comes before the comparison, so the pool is made ready on every report of a known
			// server, even one that changes nothing.
			if (current.type !== 'Unknown') server.pool.ready();
			if (current.equals(known)) continue;
			isChanged = true;
			this.emit(
				names.SERVER_DESCRIPTION_CHANGED,
				() => new events.ServerDescriptionChangedEvent(this.id, address, known, current),
			);
		}
		// Most checks only confirm what is known, and those shouldn't raise an event.
		if (!isChanged) return;
		this.emit(
			names.TOPOLOGY_DESCRIPTION_CHANGED,
			() => new events.TopologyDescriptionChangedEvent(this.id, previous, description),
		);
	}
}
