import { type Document, deserialize, deserializeToMap } from '@gannet/bson';
import type { CollectionInfo, CollectionType, DatabaseStats, Privilege, Role } from '@gannet/data-service-types';
import { ReadPreference } from '@gannet/driver';
import type { ListCollectionsOptions } from '@gannet/driver/host';
import { allNames } from '@gannet/gannet-utils';
import { Namespace } from '@gannet/veltodb-ns';
import type { DeploymentConnection } from '../deployment-connection';
import type { HostDataService, OperationTable } from '../operation';
import { readListing } from '../read-listing';
import { runCommand } from '../run-command';
import { isNotAuthorized, isRefusal, unlessRefused } from './instance';
import { toRecords } from './to-records';

/** A database or collection as the server lists it, or as far as it is known from rights alone. */
type Listed = Document & { name: string; is_non_existent: boolean };

/** The router of a sharded cluster answers listings itself, so it can't be chosen by tags of the servers behind it. */
export function listingReadPreference(connection: DeploymentConnection): { readPreference?: ReadPreference } {
	const { readPreference } = connection.client.options;
	if (!connection.isVeltos() || !readPreference?.tags) return {};
	return { readPreference: new ReadPreference(readPreference.mode, undefined, readPreference) };
}

/**
 * Lets a listing that the server refuses be empty, since the user's rights name the rest. After any other failure nothing
 * is known, and an empty list would read as if everything had been dropped.
 */
function passOverRefusal(service: HostDataService, logId: number, command: string, error: unknown): Listed[] {
	if (!isRefusal(error)) throw error;
	service.log.warn(logId, `Failed to run ${command}`, { message: (error as Error).message });
	return [];
}

/**
 * What the server lists, and beside it what the user may read though they may not list it. What has no name can't be shown
 * or opened.
 */
function merge(listed: Listed[], readable: string[]): Listed[] {
	const placeholders = readable.map((name): Listed => ({ name, is_non_existent: true }));
	const named = [...placeholders, ...listed].filter(({ name }) => typeof name === 'string' && name);
	return [...new Map(named.map(entry => [entry.name, entry])).values()];
}

const readableResources = (privileges: Privilege[]) =>
	privileges
		.filter(({ actions, resource: { db, collection } }) => {
			return actions.includes('find') && db !== undefined && collection !== undefined;
		})
		.map(({ resource }) => resource as { db: string; collection: string });

const readingRoles = ['read', 'readWrite', 'dbAdmin', 'dbOwner'];
const readableDatabases = (roles: Role[]) =>
	roles.filter(({ role }) => readingRoles.includes(role)).map(({ db }) => db);

export const listings = {
	listDatabases: {
		logId: 1_001_000_033,
		describe: (result, { nameOnly = false } = {}) => ({ nameOnly, databasesCount: result?.length }),
		async run(service, { nameOnly = false, privileges, roles } = {}) {
			const [listed, rights] = await Promise.all([
				readDatabases(service, nameOnly),
				privileges && roles ? { privileges, roles } : readRights(service),
			]);
			const resources = readableResources(privileges ?? rights.privileges);
			const names = [...resources.map(({ db }) => db), ...readableDatabases(roles ?? rights.roles)];
			return merge(listed, names).map(entry => ({
				_id: entry.name,
				is_non_existent: entry.is_non_existent,
				...toDatabaseStats(entry.name, entry),
			}));
		},
	},
	listCollections: {
		logId: 1_001_000_032,
		describe: (result, db, _filter, { nameOnly = false } = {}) => ({ db, nameOnly, collectionsCount: result?.length }),
		async run(service, database, filter = {}, { nameOnly = false, privileges } = {}) {
			const isFiltered = Object.keys(filter).length > 0;
			let refusal: unknown;
			const [listed, known] = await Promise.all([
				readCollections(service, database, filter, { nameOnly })
					.catch(error => {
						passOverRefusal(service, 1_001_000_099, 'listCollections', error);
						refusal = error;
						// Servers tell everybody the names of what they may read.
						return readCollections(service, database, filter, { nameOnly: true, authorizedCollections: true });
					})
					.catch(error => passOverRefusal(service, 1_001_000_099, 'listCollections', error)),
				isFiltered ? [] : (privileges ?? readRights(service).then(rights => rights.privileges)),
			]);
			const readable = readableResources(known).filter(({ db }) => db === database);
			// An empty list would say that there is nothing.
			if (refusal && isNotAuthorized(refusal) && !isFiltered && !listed.length && !readable.length) throw refusal;
			return merge(
				listed,
				readable.map(({ collection }) => collection),
			).map(entry => ({ is_non_existent: entry.is_non_existent, ...toCollectionInfo(database, entry) }));
		},
	},
	collectionInfo: {
		logId: 1_001_000_179,
		async run(service, database, name) {
			// The rules are needed, too, and not only names: whoever changes a collection's rules would replace those
			// that he doesn't see.
			const [entry] = await readCollections(service, database, { name }).catch(error =>
				passOverRefusal(service, 1_001_000_099, 'listCollections', error),
			);
			return entry ? toCollectionInfo(database, entry) : null;
		},
	},
} satisfies Partial<OperationTable>;

async function readRights(service: HostDataService) {
	const status = await service._connectionStatus().catch(unlessRefused(null));
	const { authenticatedUserPrivileges: privileges = [], authenticatedUserRoles: roles = [] } = status?.authInfo ?? {};
	return { privileges, roles };
}

async function readDatabases(service: HostDataService, nameOnly: boolean): Promise<Listed[]> {
	try {
		const options = { enableUtf8Validation: false, ...listingReadPreference(service) };
		const { databases } = await runCommand(service.client.db('admin'), { listDatabases: 1, nameOnly }, options);
		return databases.map((entry: Document) => ({ ...entry, is_non_existent: false }));
	} catch (error) {
		return passOverRefusal(service, 1_001_000_098, 'listDatabases', error);
	}
}

/** What the server gives as a number; anything else would fail where it is shown. */
export const toCount = (value: unknown): number => Number(value) || 0;

export const toDatabaseStats = (name: string, counts: Document): DatabaseStats => ({
	name,
	collection_count: toCount(counts.collections),
	document_count: toCount(counts.objects),
	index_count: toCount(counts.indexes),
	storage_size: toCount(counts.storageSize),
	data_size: toCount(counts.dataSize),
	index_size: toCount(counts.indexSize),
});

/** The queries that a user has written into a collection's options keep the types of their numbers. */
function readEntry(bytes: Uint8Array): Document & { name: string } {
	const { name, options, ...entry } = deserialize(bytes, { enableUtf8Validation: false });
	if (!options?.pipeline && !options?.validator) return { ...entry, name, options };
	const typed = deserializeToMap(bytes, { enableUtf8Validation: false, promoteValues: false });
	const { pipeline, validator } = toRecords(typed.get('options')) as Document;
	return { ...entry, name, options: { ...options, pipeline, validator } };
}

function readCollections(
	service: HostDataService,
	database: string,
	filter: Document,
	options: Pick<ListCollectionsOptions, 'nameOnly' | 'authorizedCollections'> = {},
): Promise<Listed[]> {
	const given = { ...options, raw: true, ...listingReadPreference(service) };
	return readListing(service.client.db(database).listCollections(filter, given), bytes => {
		const entry = readEntry(bytes);
		if (!options.nameOnly) service.encryptedCollections.updateCollectionInfo(`${database}.${entry.name}`, entry);
		return { ...entry, is_non_existent: false };
	});
}

const collectionTypes = allNames<CollectionType>({ collection: true, view: true, timeseries: true });

function toCollectionInfo(database: string, { name: entryName, type, info, options }: Listed): CollectionInfo {
	const namespace = new Namespace(`${database}.${entryName}`);
	const { ns: _id, collection: name, system, oplog, command, special, specialish, normal } = namespace;
	const { collation, viewOn, pipeline, clusteredIndex, encryptedFields } = options ?? {};
	const { validator, validationAction, validationLevel } = options ?? {};
	const hasValidation = validator || validationAction || validationLevel;
	return {
		_id,
		name,
		database: namespace.database,
		system,
		oplog,
		command,
		special,
		specialish,
		normal,
		type: collectionTypes.find(known => known === type) ?? 'collection',
		readonly: info?.readOnly ?? type === 'view',
		collation: collation ?? null,
		view_on: viewOn ?? null,
		pipeline: pipeline ?? null,
		clustered: Boolean(clusteredIndex),
		fle2: Boolean(encryptedFields),
		validation: hasValidation ? { validator, validationAction, validationLevel } : null,
	};
}
