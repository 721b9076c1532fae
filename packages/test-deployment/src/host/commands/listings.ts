/*
 * Lists databases, collections and indexes, and adds up the size of a database. The entries are
 * built from the catalog at each call, narrowed to what the signed-in user may see, and then
 * matched against the client's filter like ordinary documents. Databases come back as a plain
 * array, while collections and indexes go through replyWithList, which gets the cursor options.
 * Sizes for databases and statistics share one helper for the indexes.
 */
import { type Document, Long } from '@gannet/bson';
import { isAllowed, mayRead } from '../access';
import { CommandError } from '../errors';
import { compileFilter } from '../query/filter';
import { collectionNameOf } from '../storage/catalog';
import type { Collection } from '../storage/collection';
import { authorize, type Commands, type Context, namespaceOf, numberOr, requireTable } from './context';
import { replyWithList } from './cursors';

const indexSizeOf = ({ indexes, documents }: Collection) =>
	indexes.reduce((sum, index) => sum + index.sizeFor(documents.size), 0);

/**
 * The filter works on the finished descriptions, so it can only name fields that the entries have
 * at that point.
 */
const filtered = (entries: Document[], filter: Document | undefined) =>
	filter ? entries.filter(compileFilter(filter, { variables: {} })) : entries;

function listDatabases(command: Document, context: Context): Document {
	const { filter, nameOnly, authorizedDatabases } = command;
	const { deployment, connection } = context;
	const { user } = connection;
	if (authorizedDatabases === false) authorize(command, 'listDatabases', 'cluster', context);
	// A connection without a user sees everything. A user with the listDatabases right does too,
	// unless authorizedDatabases is true; others see just the databases they may read. With false,
	// the right has already been demanded above, so nobody gets a shortened list unawares.
	const seesAll = !user || (authorizedDatabases !== true && isAllowed(user, 'listDatabases'));
	const names = deployment.catalog.databases();
	const visible = names.filter(name => seesAll || mayRead(user, name));
	// No sizes are computed here, and the filter sees nothing but the name.
	if (nameOnly)
		return {
			databases: filtered(
				visible.map(name => ({ name })),
				filter,
			),
		};
	const databases = visible.map(name => {
		const collections = deployment.catalog.collectionsOf(name);
		const size = collections.reduce((sum, collection) => sum + collection.dataSize + indexSizeOf(collection), 0);
		return { name, sizeOnDisk: Long.fromNumber(size), empty: size === 0 };
	});
	const totalSize = databases.reduce((sum, { sizeOnDisk }) => sum + Number(sizeOnDisk), 0);
	return { databases: filtered(databases, filter), totalSize: Long.fromNumber(totalSize) };
}

function describeCollection(collection: Collection): Document {
	// A view is marked read-only and shows no uuid. idIndex is given only if the first index is
	// _id_, so this relies on that index standing at the front of the list.
	const { namespace, type, options, uuid, isView, collation, indexes } = collection;
	return {
		name: collectionNameOf(namespace),
		type,
		options: { ...options, ...(collation && { collation: collation.specification }) },
		info: { readOnly: isView, ...(!isView && { uuid }) },
		...(indexes[0]?.name === '_id_' && { idIndex: indexes[0].specification }),
	};
}

function listCollections(command: Document, context: Context): Document {
	const { filter, nameOnly, authorizedCollections, cursor } = command;
	const { database, deployment, connection } = context;
	const { user } = connection;
	// Asking for just the names of one's own collections needs no right to list, because the
	// result is then cut down to those the user may run find on.
	if (!(nameOnly && authorizedCollections)) authorize(command, 'listCollections', 'database', context);
	const isVisible = ({ namespace }: Collection) =>
		!user || isAllowed(user, 'find', database, collectionNameOf(namespace));
	const collections = deployment.catalog
		.collectionsOf(database)
		.filter(collection => !authorizedCollections || isVisible(collection));
	const entries = filtered(collections.map(describeCollection), filter);
	// Cut down after the filter has run, so a filter on options or info works even if only names
	// are wanted.
	const shown = nameOnly ? entries.map(({ name, type }) => ({ name, type })) : entries;
	return replyWithList(shown, `${database}.$cmd.listCollections`, cursor, context);
}

function databaseStatistics({ scale }: Document, { deployment, database }: Context): Document {
	const collections = deployment.catalog.collectionsOf(database);
	// Views are counted on their own and add nothing to the sums.
	const tables = collections.filter(({ isView }) => !isView);
	const divisor = numberOr(scale, 1);
	const total = (value: (collection: Collection) => number) =>
		tables.reduce((sum, collection) => sum + value(collection), 0);
	const objects = total(({ documents }) => documents.size);
	// The scale divides the sizes but not the average, where the division is undone. With 4
	// documents of 2048 bytes in total and a scale of 1024, dataSize is 2 and avgObjSize 512.
	const dataSize = total(collection => collection.dataSize) / divisor;
	const indexSize = total(indexSizeOf) / divisor;
	return {
		db: database,
		collections: tables.length,
		views: collections.length - tables.length,
		objects,
		avgObjSize: objects ? (dataSize * divisor) / objects : 0,
		dataSize,
		storageSize: dataSize,
		freeStorageSize: 0,
		indexes: total(({ indexes }) => indexes.length),
		indexSize,
		totalSize: dataSize + indexSize,
		scaleFactor: divisor,
	};
}

/**
 * listDatabases and listCollections name no action here, since the right they need depends on the
 * options of the command; their functions ask for it themselves.
 */
export const listings: Commands = {
	listDatabases: {
		run(command, context) {
			if (context.database !== 'admin')
				throw new CommandError('Unauthorized', 'listDatabases may only be run against the admin database.');
			return listDatabases(command, context);
		},
	},
	listCollections: { run: listCollections },
	listIndexes: {
		action: 'listIndexes',
		run(command, context) {
			const namespace = namespaceOf(command, context);
			const specifications = requireTable(namespace, context).indexes.map(({ specification }) => specification);
			return replyWithList(specifications, namespace, command.cursor, context);
		},
	},
	dbStats: { action: 'dbStats', on: 'database', run: databaseStatistics },
	dbstats: { action: 'dbStats', on: 'database', run: databaseStatistics },
};
