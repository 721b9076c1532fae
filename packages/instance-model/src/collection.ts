import type { Document } from '@gannet/bson';
import type { CollectionInfo, CollectionType, CollectionValidation } from '@gannet/data-service-types';
import { defineModel, ModelCollection, shareCall } from '@gannet/observable-model';
import { Namespace } from '@gannet/veltodb-ns';
import type { DatabaseModel } from './database';
import type { VeltoDBInstance } from './instance';
import { type FetchOptions, isRefusal, type LoadOptions, type LoadStatus, load, requireAncestor } from './loads';

/** What the tab of a collection has to know before it can show anything. */
export interface CollectionMetadata {
	namespace: string;
	isReadonly: boolean;
	isTimeSeries: boolean;
	isClustered: boolean;
	isFLE: boolean;
	isSearchIndexesSupported: boolean;
	isDataLake: boolean;
	isSkyloft: boolean;
	serverVersion: string;
	/** The collection that a view shows, and how. */
	sourceName?: string;
	sourcePipeline?: Document[];
}

export interface CollectionProperty {
	id: 'collation' | 'timeseries' | 'view' | 'capped' | 'clustered' | 'read-only' | 'fle2';
	options?: Document;
}

const values = {
	/** The namespace. */
	_id: '',
	type: 'collection' as CollectionType,
	/** How the load of the details stands. */
	status: 'initial' as LoadStatus,
	statusError: null as string | null,
	/** Known from the user's privileges only. */
	is_non_existent: undefined as boolean | undefined,

	readonly: undefined as boolean | undefined,
	clustered: undefined as boolean | undefined,
	fle2: undefined as boolean | undefined,
	view_on: undefined as string | null | undefined,
	collation: undefined as Document | null | undefined,
	pipeline: undefined as Document[] | null | undefined,
	validation: undefined as CollectionValidation | null | undefined,

	is_capped: undefined as boolean | undefined,
	document_count: undefined as number | undefined,
	document_size: undefined as number | undefined,
	avg_document_size: undefined as number | undefined,
	storage_size: undefined as number | undefined,
	free_storage_size: undefined as number | undefined,
	index_count: undefined as number | undefined,
	index_size: undefined as number | undefined,
};

/** What makes a collection special, for its badges. */
export function getCollectionProperties(collection: Partial<typeof values>): CollectionProperty[] {
	const { collation, type, is_capped, clustered, readonly, fle2 } = collection;
	const properties: CollectionProperty[] = [];
	if (collation) properties.push({ id: 'collation', options: collation });
	if (type === 'timeseries') properties.push({ id: 'timeseries' });
	if (type === 'view') properties.push({ id: 'view' });
	if (is_capped) properties.push({ id: 'capped' });
	if (clustered) properties.push({ id: 'clustered' });
	if (readonly) properties.push({ id: 'read-only' });
	if (fle2) properties.push({ id: 'fle2' });
	return properties;
}

function derive(collection: typeof values) {
	const { _id, type, view_on, storage_size, free_storage_size } = collection;
	const namespace = new Namespace(_id);
	return {
		ns: _id,
		name: namespace.collection,
		database: namespace.database,
		system: namespace.system,
		oplog: namespace.oplog,
		command: namespace.command,
		special: namespace.special,
		specialish: namespace.specialish,
		normal: namespace.normal,
		isTimeSeries: type === 'timeseries',
		isView: type === 'view',
		/** The namespace of the collection that a view shows. */
		sourceName: view_on ? `${namespace.database}.${view_on}` : null,
		properties: getCollectionProperties(collection),
		/** What the documents take up, without the free space between them. */
		calculated_storage_size:
			storage_size === undefined || free_storage_size === undefined ? undefined : storage_size - free_storage_size,
	};
}

export class CollectionModel extends defineModel('Collection', values, derive) {
	/** The collection that a view shows, if it is listed. */
	get source(): CollectionModel | null {
		return (this.parent?.get(this.sourceName ?? '') as CollectionModel | undefined) ?? null;
	}

	/** Loads statistics, if the user wants them, and with `fetchInfo` what kind of collection this is. */
	fetch({ dataService, fetchInfo = true, force = false }: FetchOptions & { fetchInfo?: boolean }): Promise<void> {
		return shareCall(this, 'fetch', async () => {
			if (this.status === 'ready' && !force) return;
			const { shouldFetchDbAndCollStats } = requireAncestor<VeltoDBInstance>(this, 'Instance');
			const { database, name } = this;
			await load(this, 'status', async () => {
				const stats = shouldFetchDbAndCollStats ? dataService.collectionStats(database, name) : undefined;
				stats?.catch(() => {}); // it is waited for below
				let info = fetchInfo ? await dataService.collectionInfo(database, name) : undefined;
				if (info === null && this.is_non_existent !== false) {
					// Users who may not see the details of a new collection find its kind beside its name.
					const listed = await dataService.listCollections(database, { name }, { nameOnly: true });
					info = listed.find(entry => entry.name === name);
				}
				// Who may not see the statistics has to know all the same whether this is a view.
				if (info) this.set({ ...detailsOf(info), is_non_existent: false });
				return stats;
			});
			if (!this.is_non_existent) this.findAncestor<DatabaseModel>('Database')?.set({ is_non_existent: false });
		});
	}

	async fetchMetadata({ dataService }: LoadOptions): Promise<CollectionMetadata> {
		const instance = requireAncestor<VeltoDBInstance>(this, 'Instance');
		await this.fetch({ dataService }).catch((error: Error) => {
			// What the list of collections told is enough when the server refuses more.
			if (!isRefusal(error)) throw error;
		});
		return {
			namespace: this.ns,
			isReadonly: Boolean(this.readonly),
			isTimeSeries: this.isTimeSeries,
			isClustered: Boolean(this.clustered),
			isFLE: Boolean(this.fle2),
			isSearchIndexesSupported: !this.isView && (await instance.getIsSearchSupported({ dataService, ns: this.ns })),
			isDataLake: instance.dataLake.isDataLake,
			isSkyloft: instance.env === 'skyloft',
			serverVersion: instance.build.version,
			...(this.sourceName && { sourceName: this.sourceName, sourcePipeline: this.pipeline ?? [] }),
		};
	}
}

const detailsOf = ({ type, readonly, view_on, collation, pipeline, validation, clustered, fle2 }: CollectionInfo) => ({
	type,
	readonly,
	view_on,
	collation,
	pipeline,
	validation,
	clustered,
	fle2,
});

export class CollectionCollection extends ModelCollection<CollectionModel> {
	readonly modelType = 'CollectionCollection';
	protected readonly name = 'collections';
	protected readonly Member = CollectionModel;

	fetch({ dataService }: LoadOptions): Promise<void> {
		return shareCall(this, 'fetch', async () => {
			const database = requireAncestor<DatabaseModel>(this, 'Database');
			const { privileges } = requireAncestor<VeltoDBInstance>(this, 'Instance').auth;
			await this.load(async () => {
				const collections = await dataService.listCollections(database._id, {}, { nameOnly: false, privileges });
				return collections
					.filter(({ system, name }) => !system || name === 'system.profile')
					.map(info => ({ _id: info._id, is_non_existent: info.is_non_existent, ...detailsOf(info) }));
			});
		});
	}
}
