/*
 * Models the databases of an instance and loads two things about each: its statistics and the list
 * of its collections. The two have separate statuses, so one can be ready while the other has
 * failed. Details of the collections build on the list, which is therefore loaded first. The list
 * of databases itself is requested with the privileges and roles of the instance, so it has to
 * hang below one.
 */
import { defineModel, ModelCollection, shareCall } from '@gannet/observable-model';
import { CollectionCollection } from './collection';
import type { VeltoDBInstance } from './instance';
import { type FetchOptions, fetchEach, type LoadOptions, type LoadStatus, load, requireAncestor } from './loads';

const values = {
	_id: '',
	name: '',
	/** How the load of the statistics stands. */
	status: 'initial' as LoadStatus,
	statusError: null as string | null,
	/** How the load of the collections' list stands. */
	collectionsStatus: 'initial' as LoadStatus,
	collectionsStatusError: null as string | null,
	/** Known from the user's privileges only. */
	is_non_existent: undefined as boolean | undefined,

	collection_count: undefined as number | undefined,
	document_count: undefined as number | undefined,
	storage_size: undefined as number | undefined,
	data_size: undefined as number | undefined,
	index_count: undefined as number | undefined,
	index_size: undefined as number | undefined,
};

export class DatabaseModel extends defineModel('Database', values, () => ({})) {
	/**
	 * With this model as its parent, the list finds the database whose `_id` it has to ask for.
	 */
	readonly collections = new CollectionCollection(this);

	get collectionsLength(): number {
		// Until the list is loaded, the count from the statistics stands in. The two can differ,
		// since the list leaves out system collections other than `system.profile`.
		const isListed = this.collectionsStatus === 'ready' || this.collectionsStatus === 'refreshing';
		return isListed ? this.collections.length : (this.collection_count ?? 0);
	}

	/** Loads the statistics, if the user wants them. */
	fetch({ dataService, force = false }: FetchOptions): Promise<void> {
		return shareCall(this, 'fetch', async () => {
			if (this.status === 'ready' && !force) return;
			const { shouldFetchDbAndCollStats } = requireAncestor<VeltoDBInstance>(this, 'Instance');
			// Without statistics the status becomes "ready" all the same, so once the preference
			// is turned on only `force` brings the numbers.
			if (shouldFetchDbAndCollStats) await load(this, 'status', () => dataService.databaseStats(this._id));
			else this.set({ status: 'ready' });
		});
	}

	/** Loads the list of collections. */
	fetchCollections({ dataService, force = false }: FetchOptions): Promise<void> {
		return shareCall(this, 'fetchCollections', async () => {
			if (this.collectionsStatus === 'ready' && !force) return;
			await load(this, 'collectionsStatus', () => this.collections.fetch({ dataService }));
		});
	}

	/** Loads the list of collections and, unless only names are needed, the statistics of each, until the signal ends it. */
	async fetchCollectionsDetails({
		dataService,
		nameOnly = false,
		force = false,
		signal,
	}: FetchOptions & { nameOnly?: boolean; signal?: AbortSignal }) {
		await this.fetchCollections({ dataService, force });
		if (nameOnly) return;
		// A copy, since the list may change while the loads run. Without `force`, a collection
		// whose last load failed is tried again and a ready one is skipped.
		const stale = [...this.collections].filter(({ status }) => force || status !== 'ready');
		// The list has already brought the details of its members, so `fetchInfo: false` saves
		// asking for them again.
		await fetchEach(stale, collection => collection.fetch({ dataService, fetchInfo: false, force }), signal);
	}

	override toJSON() {
		return { ...super.toJSON(), collectionsLength: this.collectionsLength };
	}

	override removeAllListeners(name?: string): this {
		// Removing the listeners of one event concerns this model alone; only a call without a
		// name goes on to the collections.
		if (name === undefined) this.collections.removeAllListeners();
		return super.removeAllListeners(name);
	}
}

export class DatabaseCollection extends ModelCollection<DatabaseModel> {
	readonly modelType = 'DatabaseCollection';
	protected readonly name = 'databases';
	protected readonly Member = DatabaseModel;

	fetch({ dataService }: LoadOptions): Promise<void> {
		return shareCall(this, 'fetch', async () => {
			const { privileges, roles } = requireAncestor<VeltoDBInstance>(this, 'Instance').auth;
			await this.load(async () => {
				const databases = await dataService.listDatabases({ nameOnly: true, privileges, roles });
				// Just these three fields are passed on, so the answer can't touch a database's
				// statistics.
				return databases.map(({ _id, name, is_non_existent }) => ({ _id, name, is_non_existent }));
			});
		});
	}
}
