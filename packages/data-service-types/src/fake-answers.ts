/*
 * Answers the reading operations of a data service from plain objects in memory. Each answer looks
 * its collection up anew and fills in what the test left out, so a few words describe a whole
 * deployment. Statistics of a database are summed from those of its collections, and both kinds of
 * counting go through the same `find` as reading does.
 */
import { type Document, EJSON } from '@gannet/bson';
import { isPlainRecord } from '@gannet/gannet-utils';
import { Namespace } from '@gannet/veltodb-ns';
import type { Operations } from './operations';
import type { CollectionInfo, CollectionStats, DatabaseStats, InstanceInfo } from './records';

/** Documents and what else the server says about the collection. A view needs `type`, `view_on` and `pipeline`. */
type FakeCollection = Partial<CollectionInfo & CollectionStats> & { documents?: Document[] };

/** Collections by name, by name of their database. */
export type FakeDatabases = Record<string, Record<string, FakeCollection>>;

/**
 * `instance` hands out this very object, so changing it in one test would show in later answers as
 * well.
 */
export const plainInstance: InstanceInfo = {
	auth: { user: null, roles: [], privileges: [] },
	build: { version: '7.0.0', isEnterprise: false },
	host: { os: 'Linux', os_family: 'linux', arch: 'x86_64', cpu_cores: 4, cpu_frequency: 0, memory_bits: 2 ** 33 },
	genuineVeltoDB: { isGenuine: true, dbType: 'veltodb' },
	dataLake: { isDataLake: false, version: null },
	featureCompatibilityVersion: '7.0',
	isSkyloft: false,
	isLocalSkyloft: false,
	csfleMode: 'unavailable',
};

/** Reads the databases at each call, so a test may change them meanwhile. */
export function createAnswers(databases: FakeDatabases): Partial<Operations> {
	const collectionInfo = (database: string, name: string): CollectionInfo => {
		// The flags follow from the name alone: a test gets a special collection by calling it
		// "system.profile", not by setting `special`.
		const { ns: _id, system, oplog, command, special, specialish, normal } = new Namespace(`${database}.${name}`);
		const {
			type = 'collection',
			readonly = false,
			clustered = false,
			fle2 = false,
		} = databases[database]?.[name] ?? {};
		const { collation = null, view_on = null, pipeline = null, validation = null } = databases[database]?.[name] ?? {};
		return {
			_id,
			name,
			database,
			system,
			oplog,
			command,
			special,
			specialish,
			normal,
			type,
			readonly,
			clustered,
			fle2,
			collation,
			view_on,
			pipeline,
			validation,
		};
	};

	const collectionStats = (database: string, name: string): CollectionStats => {
		// Each default builds on the values before it, so the order of these lines matters. Two
		// documents alone give a count of 2, a size of 2 * 100 = 200 and a storage size of 200; a
		// given `document_count` of 50 makes both sizes 5000.
		const { documents = [], ...given } = databases[database]?.[name] ?? {};
		const { document_count = documents.length, avg_document_size = 100 } = given;
		const { document_size = document_count * avg_document_size } = given;
		const { storage_size = document_size, free_storage_size = 0, index_count = 1, index_size = 4096 } = given;
		return {
			ns: `${database}.${name}`,
			name,
			database,
			is_capped: given.is_capped ?? false,
			document_count,
			avg_document_size,
			document_size,
			storage_size,
			free_storage_size,
			index_count,
			index_size,
		};
	};

	const databaseStats = (name: string): DatabaseStats => {
		const stats = Object.keys(databases[name] ?? {}).map(collection => collectionStats(name, collection));
		const sum = (read: (stats: CollectionStats) => number | undefined) =>
			stats.reduce((total, one) => total + (read(one) ?? 0), 0);
		return {
			name,
			collection_count: stats.length,
			document_count: sum(one => one.document_count),
			index_count: sum(one => one.index_count),
			storage_size: sum(one => one.storage_size),
			data_size: sum(one => one.document_size),
			index_size: sum(one => one.index_size),
		};
	};

	// An unknown database or collection reads as empty. The matcher is built even then, so a
	// filter with operators fails whether or not there are documents.
	const find = (ns: string, filter: Document) => {
		const { database, collection } = new Namespace(ns);
		return (databases[database]?.[collection]?.documents ?? []).filter(matcher(filter));
	};

	return {
		instance: async () => plainInstance,
		listDatabases: async () =>
			Object.keys(databases).map(name => ({ _id: name, is_non_existent: false, ...databaseStats(name) })),
		databaseStats: async database => databaseStats(database),
		listCollections: async database =>
			Object.keys(databases[database] ?? {}).map(name => ({
				...collectionInfo(database, name),
				is_non_existent: false,
			})),
		// The check is needed because `collectionInfo` above describes a missing collection with
		// defaults instead of giving null.
		collectionInfo: async (database, name) => (databases[database]?.[name] ? collectionInfo(database, name) : null),
		collectionStats: async (database, name) => collectionStats(database, name),
		isListSearchIndexesSupported: async () => false,
		// Both counts go by the documents themselves and ignore a given `document_count`, which
		// shows only in the statistics.
		count: async (ns, filter) => find(ns, filter).length,
		estimatedCount: async ns => find(ns, {}).length,
		// A limit of 0 means no limit. With a skip of 1 and a limit of 2 this is `slice(1, 3)`.
		find: async (ns, filter, { skip = 0, limit = 0 } = {}) =>
			find(ns, filter).slice(skip, limit ? skip + limit : undefined),
	};
}

/** Compares whole fields. What needs operators, a test answers itself. */
function matcher(filter: Document) {
	const fields = Object.entries(filter);
	for (const [name, value] of fields) {
		// For a nested value the first key decides. An empty object has none and is compared like
		// any other value.
		const isOperator = name.startsWith('$') || (isPlainRecord(value) && Object.keys(value)[0]?.startsWith('$'));
		if (isOperator) throw new Error(`The fake data service doesn't know operators: ${EJSON.stringify(filter)}`);
	}
	// Compared as text, nested fields have to stand in the same order to be equal. A dotted name
	// isn't followed into a document but looked up as it stands.
	const text = (value: unknown) => EJSON.stringify({ value });
	return (document: Document) => fields.every(([name, value]) => text(document[name]) === text(value));
}
