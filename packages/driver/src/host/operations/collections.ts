/*
 * Creates, drops, lists, inspects and renames collections by building a command document and
 * handing it to `executeCommand`, or by going through `db.listCollections`. Creation and removal
 * first find out whether the collection has encrypted fields; if so, they treat its auxiliary
 * collections before the collection itself. The check and the plain command are separate methods,
 * so that auxiliary collections can be handled without running the check again. Whole listings,
 * stored options and the capped flag rest on the same server listing, the flag being read from the
 * stored options.
 */
import type { Document } from '@gannet/bson';
import { SYSTEM_COMMAND_COLLECTION } from '../../constants';
import { VELTODB_ERROR_CODES } from '../../error-codes';
import { VeltoAPIError, VeltoCompatibilityError, VeltoServerError } from '../../errors';
import type { Collection } from '../collection';
import type { Db } from '../db';
import { adminCommands } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type {
	CreateCollectionOptions,
	DropCollectionOptions,
	ListCollectionsOptions,
	OperationOptions,
	RenameOptions,
} from '../types';
import { MIN_SUPPORTED_QE_SERVER_VERSION, MIN_SUPPORTED_QE_WIRE_VERSION } from '../wire/constants';
import { CursorResponse } from '../wire/responses';
import { CreateIndexesOperation } from './indexes';
import { AbstractOperation, CommandOperation, defineAspects, type OperationParent } from './operation';

/** Options of the call itself, and old ones; all others are the new collection's. */
const notSent: ReadonlySet<string> = new Set([
	'w',
	'wtimeout',
	'timeoutMS',
	'j',
	'fsync',
	'autoIndexId',
	'pkFactory',
	'raw',
	'readPreference',
	'session',
	'readConcern',
	'writeConcern',
	'fieldsAsRaw',
	'useBigInt64',
	'promoteLongs',
	'promoteValues',
	'promoteBuffers',
	'bsonRegExp',
	'serializeFunctions',
	'ignoreUndefined',
	'enableUtf8Validation',
	'signal',
	'retryWrites',
	'transaction',
]);

/** Collections that a server keeps beside one with encrypted fields. */
const auxiliaryNames = (name: string, { escCollection, ecocCollection }: Document): string[] => [
	escCollection ?? `enxcol_.${name}.esc`,
	ecocCollection ?? `enxcol_.${name}.ecoc`,
];

/**
 * Keys of the map are full names such as `shop.orders`. Without automatic encryption, or without a
 * map in it, the result is undefined, which `findEncryptedFields` treats differently from a map
 * that lacks the name.
 */
const encryptedFieldsMap = ({ client }: Db): Document | undefined => client.options.autoEncryption?.encryptedFieldsMap;

/**
 * With encrypted fields, one call issues several commands in a fixed order: the auxiliary
 * collections, the collection itself, then an index on it. The first failure ends the sequence and
 * reaches the caller.
 */
export class CreateCollectionOperation extends CommandOperation<Collection> {
	readonly commandName = 'create';
	/**
	 * `declare` narrows the type of the inherited property without creating a field. A real field
	 * declaration could reset the value that `super()` has stored.
	 */
	declare readonly options: CreateCollectionOptions;

	constructor(
		private readonly db: Db,
		private readonly name: string,
		options: CreateCollectionOptions = {},
	) {
		// The copy matters because `execute` may write `encryptedFields` into `this.options`; the
		// caller's own object must not change with it.
		super(db, { ...options });
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<Collection> {
		const { db, name, options } = this;
		// Fields given in the call win over the client's map. For database `shop` and collection
		// `orders` the map is searched for `shop.orders`.
		const encryptedFields = options.encryptedFields ?? encryptedFieldsMap(db)?.[`${db.databaseName}.${name}`];
		if (!encryptedFields) return this.executeWithoutEncryptedFieldsCheck(server, session, timeoutContext);

		// The version is checked before the first command, so an old server is left without half
		// of the collections. A load-balanced server is exempt from the check.
		if (!server.loadBalanced && server.description.maxWireVersion < MIN_SUPPORTED_QE_WIRE_VERSION) {
			throw new VeltoCompatibilityError(
				`The driver’s support of queryable encryption is incompatible with this server, which must be upgraded to use it. The minimum server version required is ${MIN_SUPPORTED_QE_SERVER_VERSION}.`,
			);
		}
		// For `orders` the default names are `enxcol_.orders.esc` and `enxcol_.orders.ecoc`; names
		// in the encrypted fields replace them. They are created one after the other, each
		// awaited.
		for (const auxiliary of auxiliaryNames(name, encryptedFields)) {
			const clusteredIndex = { key: { _id: 1 }, unique: true };
			const creation = new CreateCollectionOperation(db, auxiliary, { clusteredIndex });
			// Calling the unchecked method keeps an auxiliary collection from being looked up in
			// the map and getting auxiliaries of its own.
			await creation.executeWithoutEncryptedFieldsCheck(server, session, timeoutContext);
		}
		// Fields that came from the map are not in the options yet. The next call builds the
		// command from the options, so without this line the server would not learn of the
		// encryption.
		options.encryptedFields ??= encryptedFields;
		const collection = await this.executeWithoutEncryptedFieldsCheck(server, session, timeoutContext);
		// The index goes on the collection just made, so it has to follow the creation. The
		// collection is returned once the index command has succeeded too.
		const index = CreateIndexesOperation.fromIndexSpecification(db, name, { __safeContent__: 1 });
		await index.execute(server, session, timeoutContext);
		return collection;
	}

	async executeWithoutEncryptedFieldsCheck(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<Collection> {
		const command: Document = { create: this.name };
		// Options become command fields under their own names, except null, functions and the
		// names in `notSent`. For `logs` with `{ capped: true, size: 4096, w: 1 }` the command is
		// `{ create: 'logs', capped: true, size: 4096 }`. False and 0 are sent. A new option that
		// concerns the driver alone must be added to `notSent`, or it ends up in the command.
		for (const [name, value] of Object.entries(this.options)) {
			if (value != null && typeof value !== 'function' && !notSent.has(name)) command[name] = value;
		}
		await this.executeCommand(server, session, command, timeoutContext);
		// The handle receives all options, also those held back from the command, such as
		// `pkFactory`.
		return this.db.collection(this.name, this.options);
	}
}
defineAspects(CreateCollectionOperation, ['WRITE_OPERATION']);

/**
 * Drops the auxiliary collections first and the named one last. Resolves to true or rejects; false
 * is not a possible result.
 */
export class DropCollectionOperation extends CommandOperation<boolean> {
	readonly commandName = 'drop';
	declare readonly options: DropCollectionOptions;

	constructor(
		private readonly db: Db,
		private readonly name: string,
		options: DropCollectionOptions = {},
	) {
		super(db, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<boolean> {
		const encryptedFields = await this.findEncryptedFields(session);
		if (encryptedFields) {
			for (const auxiliary of auxiliaryNames(this.name, encryptedFields)) {
				// An auxiliary collection that does not exist counts as dropped, so a removal that
				// stopped halfway can be repeated. Any other error ends the operation while the
				// main collection still exists.
				try {
					const removal = new DropCollectionOperation(this.db, auxiliary);
					await removal.executeWithoutEncryptedFieldsCheck(server, session, timeoutContext);
				} catch (error) {
					const isMissing = error instanceof VeltoServerError && error.code === VELTODB_ERROR_CODES.NamespaceNotFound;
					if (!isMissing) throw error;
				}
			}
		}
		// The main collection goes last because its stored options may be the source of the
		// auxiliary names. Its own drop is outside the `try`, so a missing main collection is
		// reported if the server reports it.
		return this.executeWithoutEncryptedFieldsCheck(server, session, timeoutContext);
	}

	/**
	 * Looks in three places in turn: the options of the call, the client's map, and the options
	 * stored on the server. The server is asked just when a map exists but has no entry for this
	 * name; without a map the drop costs no extra listing.
	 */
	private async findEncryptedFields(session: ClientSession | undefined): Promise<Document | undefined> {
		const { db, name, options } = this;
		const map = encryptedFieldsMap(db);
		const known = options.encryptedFields ?? map?.[`${db.databaseName}.${name}`];
		if (known || !map) return known;
		// `nameOnly: false` is needed because the options are what is being looked for. If the
		// collection is missing, the list is empty, the result is undefined and a plain drop
		// follows.
		const [entry] = await db.listCollections({ name }, { nameOnly: false, session }).toArray();
		return entry?.options?.encryptedFields;
	}

	async executeWithoutEncryptedFieldsCheck(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<boolean> {
		await this.executeCommand(server, session, { drop: this.name }, timeoutContext);
		return true;
	}
}
defineAspects(DropCollectionOperation, ['WRITE_OPERATION']);

export class ListCollectionsOperation extends CommandOperation<CursorResponse> {
	readonly commandName = 'listCollections';
	declare readonly options: ListCollectionsOptions;

	constructor(
		db: OperationParent,
		private readonly filter: Document,
		{ writeConcern, ...options }: ListCollectionsOptions = {},
	) {
		// The write concern is taken out before the options reach the base class, since listing
		// writes nothing. The namespace is the database's own, with the command collection in
		// place of a real one.
		super({ ns: db.ns.withCollection(SYSTEM_COMMAND_COLLECTION) }, options);
	}

	/**
	 * A batch size of 0 and a missing one both give an empty `cursor`, leaving the size to the
	 * server. The two flags are sent in any case, as false when not set. The comment is added from
	 * wire version 9 on; otherwise the spread of `false` adds nothing.
	 */
	generateCommand(maxWireVersion: number): Document {
		const { batchSize, nameOnly, authorizedCollections, comment } = this.options;
		return {
			listCollections: 1,
			filter: this.filter,
			cursor: batchSize ? { batchSize } : {},
			nameOnly: Boolean(nameOnly),
			authorizedCollections: Boolean(authorizedCollections),
			...(comment !== undefined && maxWireVersion >= 9 && { comment }),
		};
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<CursorResponse> {
		// Later batches are bound to the server that opened the cursor, as `GetMoreOperation`
		// checks, so the operation keeps hold of it.
		this.server = server;
		const command = this.generateCommand(server.description.maxWireVersion);
		return this.executeCommand(server, session, command, timeoutContext, CursorResponse);
	}
}
defineAspects(ListCollectionsOperation, ['READ_OPERATION', 'RETRYABLE', 'CURSOR_CREATING']);

/** The collections of a database, ready to use. */
export class CollectionsOperation extends AbstractOperation<Collection[]> {
	readonly commandName = 'listCollections';
	declare readonly options: ListCollectionsOptions;

	constructor(
		private readonly db: Db,
		options: ListCollectionsOptions,
	) {
		super(options);
	}

	async execute(_server: Server, session: ClientSession | undefined): Promise<Collection[]> {
		const { db, options, readPreference } = this;
		// The fixed entries stand after the spread and so override the caller's: names are enough
		// here, and the read preference is that of this operation.
		const entries = await db.listCollections({}, { ...options, nameOnly: true, readPreference, session }).toArray();
		// Names containing `$` are left out: of `orders` and `orders.$x`, the first alone becomes
		// a handle. Each handle takes over `db.inherited`, not the options of this listing.
		return entries.filter(({ name }) => !name.includes('$')).map(({ name }) => db.collection(name, db.inherited));
	}
}

/** The options that a collection was created with. */
export class OptionsOperation extends AbstractOperation<Document> {
	readonly commandName = 'listCollections';

	constructor(
		private readonly collection: Collection,
		options: OperationOptions,
	) {
		super(options);
	}

	async execute(_server: Server, session: ClientSession | undefined): Promise<Document> {
		const { collection, options, readPreference } = this;
		const filter = { name: collection.collectionName };
		const listing = collection.db.listCollections(filter, { ...options, nameOnly: false, readPreference, session });
		const [entry] = await listing.toArray();
		// A missing collection and an entry without options both end in this error. An empty
		// options object passes and is returned.
		if (!entry?.options) throw new VeltoAPIError(`collection ${collection.namespace} not found`);
		return entry.options;
	}
}

/**
 * Runs `OptionsOperation` directly on the same server and session. A missing collection therefore
 * throws instead of giving false; a collection whose options lack `capped` gives false.
 */
export class IsCappedOperation extends AbstractOperation<boolean> {
	readonly commandName = 'listCollections';

	constructor(
		private readonly collection: Collection,
		options: OperationOptions,
	) {
		super(options);
	}

	async execute(server: Server, session: ClientSession | undefined): Promise<boolean> {
		const options = await new OptionsOperation(this.collection, this.options).execute(server, session);
		return Boolean(options.capped);
	}
}

export class RenameOperation extends CommandOperation<Collection> {
	readonly commandName = 'renameCollection';
	declare readonly options: RenameOptions;

	constructor(
		private readonly collection: Collection,
		private readonly newName: string,
		options: RenameOptions,
	) {
		// The command runs in the admin namespace and not in the collection's database, which is
		// why both names in it are full ones.
		super({ ns: adminCommands }, options);
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<Collection> {
		const { collection, newName, options } = this;
		const { dropTarget } = options;
		// The target stays in the same database: renaming `shop.old` to `new` sends `shop.new`.
		// For `dropTarget` a real boolean is required; a value such as 1 becomes false, so an
		// existing target is not dropped by a loose truthy value.
		const command = {
			renameCollection: collection.namespace,
			to: collection.ns.withCollection(newName).toString(),
			dropTarget: typeof dropTarget === 'boolean' ? dropTarget : false,
		};
		await this.executeCommand(server, session, command, timeoutContext);
		// The result is a fresh handle under the new name. The handle that the operation was given
		// is not changed and keeps pointing to the old name.
		return collection.db.collection(newName, collection.inherited);
	}
}
defineAspects(RenameOperation, ['WRITE_OPERATION']);
