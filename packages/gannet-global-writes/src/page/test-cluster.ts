import type { CloudRequest } from '@gannet/skyloft-service/test';
import type { ManagedNamespace } from './sharding';

export const metadata = {
	projectId: 'p 1',
	clusterName: 'Earth',
	metricsId: 'm1',
	metricsType: 'geoSharded',
	supports: { globalWrites: true },
};

const zones = [
	{ zoneId: 'a', zoneName: 'Zone 1', regionConfigs: [{ regionView: { location: 'N. Virginia' } }] },
	{ zoneId: 'b', zoneName: 'Zone 2', regionConfigs: [{ regionView: { location: 'Ireland' } }] },
];
const locate = (zoneId: string, readableName: string, isoCode: string) => {
	const typeOneIsoCode = isoCode.slice(0, 2);
	return { zoneId, country: typeOneIsoCode, readableName, isoCode, typeOneIsoCode };
};

/** A cluster with shards in two parts of the world, as the cloud service tells of it. */
export class TestCluster {
	managedNamespaces: ManagedNamespace[] = [];
	/** Of the collection, once it is sharded. */
	shardKey?: { key: Record<string, unknown>; unique?: boolean };
	/** What the automation agent says that it has failed at. */
	errorText?: string;
	readonly locations = [
		locate('a', 'New York', 'US-NY'),
		locate('a', 'United States', 'US'),
		locate('a', 'Ohio', 'US-OH'),
		locate('b', 'Ireland', 'IE'),
	];
	/** The requests in their order. One that is held gets its answer later. */
	readonly requests: CloudRequest[] = [];
	readonly #held = new Map<string, Promise<void>>();
	readonly #failures = new Set<string>();

	/** Keeps back the next answer to a request whose address ends so, until the function is called. */
	hold(end: string): () => void {
		let release = () => {};
		this.#held.set(end, new Promise(resolve => (release = resolve)));
		return release;
	}

	/** Refuses the next request whose address ends so. */
	fail(end: string): void {
		this.#failures.add(end);
	}

	readonly answer = async (request: CloudRequest): Promise<unknown> => {
		this.requests.push(request);
		const { what, body } = request;
		const end = `/${what.split('/').at(-1)}`;
		if (this.#failures.delete(end)) throw new Error('busy');
		const answer = this.#answer(what, body);
		const held = this.#held.get(end);
		this.#held.delete(end);
		await held;
		return answer;
	};

	#answer(what: string, body: CloudRequest['body']): unknown {
		const requestType = 'getShardKey';
		const { errorText } = this;
		switch (what) {
			case 'PATCH /nds/clusters/p%201/Earth/geoSharding':
				this.managedNamespaces = body.managedNamespaces;
				return this.#describe();
			case 'GET /nds/clusters/p%201/Earth':
				return this.#describe();
			case 'GET /automation/deploymentStatus/p%201': {
				const failure = { statusType: 'ERROR', workingOnShort: 'ShardCollections', errorText };
				return { automationStatus: { processes: errorText ? [{ statusType: 'OK' }, failure] : [] } };
			}
			case `POST /explorer/v1/groups/p%201/requests/${requestType}`:
				return { _id: 'r1', requestType };
			case `GET /explorer/v1/groups/p%201/requests/r1/types/${requestType}/await`:
				return { _id: 'r1', requestType, response: this.shardKey ? [this.shardKey] : [] };
			case 'POST /nds/geoSharding/p%201/newFormLocationMapping':
				return Object.fromEntries(this.locations.map(location => [location.isoCode, location]));
			default:
				throw new Error(`Nobody answers ${what}`);
		}
	}

	#describe() {
		const geoSharding = { customZoneMapping: {}, selfManaged: false, managedNamespaces: this.managedNamespaces };
		return { geoSharding, replicationSpecList: zones };
	}
}
