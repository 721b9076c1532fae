/*
 * Reads and changes how a cluster's collections are spread over zones, through the cloud service
 * and its automation agent. The settings are only saved as a whole, so each change first fetches
 * the cluster's details, replaces the list of managed namespaces and sends everything back. Errors
 * and shard keys come from the agent's side instead, since they tell what has really happened to a
 * collection. Answers about the cluster are checked for the parts used here, and a missing part
 * throws.
 */
import type { ConnectionInfo, SkyloftMetadata } from '@gannet/connection-info';
import type { SkyloftService } from '@gannet/skyloft-service/page';
import { Namespace } from '@gannet/veltodb-ns';
import escapeRegExp from 'lodash/escapeRegExp';
import type { CreateShardKeyData, ManagedNamespace, ShardKey, ShardZone } from './sharding';

interface GeoSharding {
	managedNamespaces: ManagedNamespace[];
	/**
	 * Null is a valid value and is sent on as it is.
	 */
	customZoneMapping: object | null;
}

interface ClusterDetails {
	/** Goes back as a whole when a part of it is changed. */
	geoSharding: GeoSharding;
	replicationSpecList: {
		zoneId: string;
		zoneName: string;
		regionConfigs: { regionView: { location: string } }[];
	}[];
}

interface AgentProcess {
	statusType?: string;
	workingOnShort?: string;
	errorText?: string;
}

/** An answer of the cloud service, of which nothing is certain. */
type Unchecked<Answer> = { [Name in keyof Answer]?: Partial<Answer[Name]> } | null;

/**
 * Throws or narrows the type, so the code after a call may rely on the condition.
 */
function check(isValid: boolean, subject: string): asserts isValid {
	if (!isValid) throw new Error(`Invalid ${subject}`);
}

/**
 * Looks only at the outer shape: the entries of both lists are taken as they come.
 */
async function readClusterDetails(response: Response): Promise<ClusterDetails> {
	const details = (await response.json()) as Unchecked<ClusterDetails>;
	const checkPart = (isValid: boolean, name: string) => check(isValid, `cluster details API response ${name}`);
	checkPart(Array.isArray(details?.geoSharding?.managedNamespaces), 'geoSharding.managedNamespaces');
	// The type of null is 'object' as well, so null passes here and only a missing or simple value
	// throws.
	checkPart(typeof details?.geoSharding?.customZoneMapping === 'object', 'geoSharding.customZoneMapping');
	checkPart(Array.isArray(details?.replicationSpecList), 'replicationSpecList');
	return details as ClusterDetails;
}

function split(namespace: string) {
	const { database: db, collection } = new Namespace(namespace);
	return { db, collection };
}

/**
 * Splits the namespace once and returns a test for many entries. Database and collection must both
 * be equal, including upper and lower case.
 */
const isFor = (namespace: string) => {
	const { db, collection } = split(namespace);
	return (managed: ManagedNamespace) => managed.db === db && managed.collection === collection;
};

/** Finds a namespace in a text, but not one that only begins or ends with the same name. */
const mentions = (namespace: string) =>
	new RegExp(`(?<![\\p{L}\\p{N}_$.-])${escapeRegExp(namespace)}(?!\\.?[\\p{L}\\p{N}_$-])`, 'u');

/** The agent's messages lie one behind the other, each after its time. */
const timeStamp = /\[\d{1,2}:\d\d:\d\d\.\d{3}\]/;

const jsonHeaders = { 'Content-Type': 'application/json' };

/** Has the cloud service place the documents of a cluster's collections by their location. */
export class SkyloftGlobalWritesService {
	constructor(
		private readonly cloud: Pick<SkyloftService, 'cloudEndpoint' | 'authenticatedFetch' | 'automationAgentRequest'>,
		private readonly connectionInfoRef: { readonly current: ConnectionInfo },
	) {}

	/**
	 * Read from the reference on each call, so a changed connection counts from the next request
	 * on. Without metadata the public methods reject before anything is sent.
	 */
	#getCluster(): SkyloftMetadata {
		const { skyloftMetadata } = this.connectionInfoRef.current;
		if (!skyloftMetadata) throw new Error('Skyloft metadata is not available');
		return skyloftMetadata;
	}

	async #getClusterDetails(signal?: AbortSignal): Promise<ClusterDetails> {
		const { projectId, clusterName } = this.#getCluster();
		const address = this.cloud.cloudEndpoint('nds', 'clusters', projectId, clusterName);
		return readClusterDetails(await this.cloud.authenticatedFetch(address, { signal }));
	}

	async #saveGeoSharding(geoSharding: GeoSharding): Promise<Response> {
		const { projectId, clusterName } = this.#getCluster();
		return this.cloud.authenticatedFetch(
			this.cloud.cloudEndpoint('nds', 'clusters', projectId, clusterName, 'geoSharding'),
			{ method: 'PATCH', headers: jsonHeaders, body: JSON.stringify(geoSharding) },
		);
	}

	/** Nothing when the service doesn't look after the collection. */
	async getManagedNamespace(namespace: string, signal?: AbortSignal): Promise<ManagedNamespace | undefined> {
		const { geoSharding } = await this.#getClusterDetails(signal);
		return geoSharding.managedNamespaces.find(isFor(namespace));
	}

	/** A collection that is managed already gets the new key in place of the one that was asked for before. */
	async manageNamespace(namespace: string, data: CreateShardKeyData): Promise<ManagedNamespace> {
		// Fetched right before saving, because the list sent back replaces what is there: an entry
		// left out of it is no longer managed.
		const { geoSharding } = await this.#getClusterDetails();
		const isSame = isFor(namespace);
		const managed: ManagedNamespace = { ...split(namespace), ...data };
		const others = geoSharding.managedNamespaces.filter(other => !isSame(other));
		// The new entry goes to the end, even if it replaces one further up. Reading the answer
		// makes a malformed one reject; the result is still the entry built here, not the
		// service's.
		await readClusterDetails(await this.#saveGeoSharding({ ...geoSharding, managedNamespaces: [...others, managed] }));
		return managed;
	}

	async unmanageNamespace(namespace: string): Promise<void> {
		const { geoSharding } = await this.#getClusterDetails();
		const isSame = isFor(namespace);
		// A namespace that isn't in the list leaves it as it was, and it is saved all the same.
		const managedNamespaces = geoSharding.managedNamespaces.filter(other => !isSame(other));
		await this.#saveGeoSharding({ ...geoSharding, managedNamespaces });
	}

	/** Why the collection couldn't be sharded, if that was tried in vain. */
	async getShardingError(namespace: string, signal?: AbortSignal): Promise<string | undefined> {
		const { projectId } = this.#getCluster();
		const address = this.cloud.cloudEndpoint('automation', 'deploymentStatus', projectId);
		const response = await this.cloud.authenticatedFetch(address, { signal });
		const status = (await response.json()) as Unchecked<{ automationStatus: { processes: AgentProcess[] } }>;
		const processes = status?.automationStatus?.processes;
		check(Array.isArray(processes), 'automation agent deployment status API response automationStatus.processes');
		// For shop.orders this accepts "shop.orders." at the end of a sentence, but neither
		// shop.orders.old nor myshop.orders.
		const name = mentions(namespace);
		// The deployment covers the whole project, so a failed sharding counts only if its text
		// names this collection.
		const failed = processes.find(
			({ statusType, workingOnShort, errorText = '' }) =>
				statusType === 'ERROR' && workingOnShort === 'ShardCollections' && name.test(errorText),
		);
		// Keeps what follows the last time: "[9:15:00.000] first [9:15:02.000] second" gives
		// "second". A text without a time is kept whole, and no failed process gives undefined.
		return failed?.errorText?.split(timeStamp).at(-1)?.trim();
	}

	/** Nothing when the collection isn't sharded. */
	async getShardingKeys(namespace: string, signal?: AbortSignal): Promise<ShardKey | undefined> {
		const answer = await this.cloud.automationAgentRequest(this.#getCluster(), 'getShardKey', split(namespace), signal);
		// The agent answers with a list, of which the first entry counts; an empty one means there
		// is no key.
		const [found] = answer as { key: Record<string, unknown>; unique?: boolean }[];
		if (!found) return undefined;
		// A key of { country: 1, name: 'hashed' } gives country as RANGE and name as HASHED.
		// Whatever isn't 'hashed' is a range, whether it ascends or descends.
		const fields = Object.entries(found.key).map(
			([name, value]) => ({ name, type: value === 'hashed' ? 'HASHED' : 'RANGE' }) as const,
		);
		return { fields, isUnique: Boolean(found.unique) };
	}

	/** Where the documents of each location go. */
	async getShardingZones(signal?: AbortSignal): Promise<ShardZone[]> {
		// Has to come first, as the request below sends the cluster's zones and mapping for the
		// service to work out the locations.
		const { replicationSpecList, geoSharding } = await this.#getClusterDetails(signal);
		const { projectId } = this.#getCluster();
		const { customZoneMapping } = geoSharding;
		const response = await this.cloud.authenticatedFetch(
			this.cloud.cloudEndpoint('nds', 'geoSharding', projectId, 'newFormLocationMapping'),
			{
				method: 'POST',
				headers: jsonHeaders,
				body: JSON.stringify({ replicationSpecs: replicationSpecList, customZoneMapping }),
				signal,
			},
		);
		const locations = (await response.json()) as Record<string, Omit<ShardZone, 'zoneName' | 'zoneLocations'>> | null;
		const subject = 'shard zones API response';
		check(typeof locations === 'object' && locations !== null, subject);
		// The locations name their zone only by its id, so the names and regions are looked up in
		// the cluster's details.
		const zones = new Map(replicationSpecList.map(zone => [zone.zoneId, zone]));
		return Object.values(locations).map(({ zoneId, country, readableName, isoCode, typeOneIsoCode }) => {
			const zone = zones.get(zoneId);
			// One location with an unknown zone makes the whole call reject, rather than leaving a
			// gap in the list.
			check(zone !== undefined, subject);
			return {
				zoneId,
				country,
				readableName,
				isoCode,
				typeOneIsoCode,
				zoneName: zone.zoneName,
				zoneLocations: zone.regionConfigs.map(({ regionView }) => regionView.location),
			};
		});
	}
}
