/*
 * Builds the commands that create, list and drop indexes, and those for search indexes. Ordinary
 * index operations go through executeCommand, which adds what the options ask for, such as a write
 * concern. For creation, the short forms of a key are first parsed into an ordered map, and each
 * description is then reduced to the fields the server takes, with a name filled in. The search
 * index operations call the server directly with just the session and timeout.
 */
import type { Document } from '@gannet/bson';
import { VELTODB_ERROR_CODES } from '../../error-codes';
import { VeltoCompatibilityError, VeltoServerError } from '../../errors';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type {
	CommandOperationOptions,
	CreateIndexesOptions,
	IndexDescription,
	IndexDirection,
	IndexSpecification,
	ListIndexesOptions,
	SearchIndexDescription,
} from '../types';
import { CursorResponse } from '../wire/responses';
import { AbstractOperation, CommandOperation, defineAspects, type OperationParent } from './operation';

/** All else that stands in an index description isn't the server's. */
const indexOptions: ReadonlySet<string> = new Set([
	'background',
	'unique',
	'name',
	'partialFilterExpression',
	'sparse',
	'hidden',
	'expireAfterSeconds',
	'storageEngine',
	'collation',
	'version',
	'weights',
	'default_language',
	'language_override',
	'textIndexVersion',
	'2dsphereIndexVersion',
	'bits',
	'min',
	'max',
	'bucketSize',
	'wildcardProjection',
]);

/**
 * The string directions that let isPair tell a field with its index type from a list of two field
 * names.
 */
const indexTypes: ReadonlySet<unknown> = new Set(['2d', '2dsphere', 'text', 'geoHaystack']);

type SpecificationItem = string | [string, IndexDirection?] | Map<string, IndexDirection> | Document;

/**
 * ['a', -1] and ['loc', '2dsphere'] are each one field with its direction, but ['a', 'b'] is two
 * fields. A second field name that equals one of the index types is therefore read as a type.
 */
const isPair = (specification: unknown[]) =>
	specification.length === 2 && (typeof specification[1] === 'number' || indexTypes.has(specification[1]));

/** The short forms in which the key of an index may be given, as one ordered map. */
function parseSpecification(specification: IndexSpecification): Map<string, IndexDirection> {
	const key = new Map<string, IndexDirection>();
	// A single pair is wrapped, or the loop would take its two halves for separate items.
	const items = Array.isArray(specification) && !isPair(specification) ? specification : [specification];
	for (const item of items as SpecificationItem[]) {
		// Setting a field again replaces its direction but keeps its first position: { b: -1 },
		// then a, then { b: 1 } gives b: 1, a: 1. Order matters because the generated name and the
		// key sent both follow it.
		if (typeof item === 'string') key.set(item, 1);
		else if (Array.isArray(item)) key.set(item[0], item[1] ?? 1);
		else if (item instanceof Map) for (const [field, value] of item) key.set(field, value);
		else if (typeof item === 'object' && item) for (const field of Object.keys(item)) key.set(field, item[field]);
	}
	return key;
}

function formatIndex(description: IndexDescription): Document {
	// A Map is used as it is and keeps its order; a plain object is listed in property order,
	// where integer-like names come first.
	const key = description.key instanceof Map ? description.key : new Map(Object.entries(description.key));
	const index: Document = {};
	for (const [name, value] of Object.entries(description)) {
		// Filtering here lets callers mix command options such as commitQuorum into a description
		// without their ending up in the index. `version` is sent under the name `v`.
		if (indexOptions.has(name) && value !== undefined) index[name === 'version' ? 'v' : name] = value;
	}
	// Without a name, fields and directions are joined: a: 1, b: 'text' becomes a_1_b_text. `name`
	// and `key` follow the spread so that they win over what was copied.
	return { ...index, name: description.name ?? Array.from(key).flat().join('_'), key };
}

export class CreateIndexesOperation extends CommandOperation<string[]> {
	readonly commandName = 'createIndexes';
	declare readonly options: CreateIndexesOptions;
	private readonly indexes: Document[];

	constructor(
		{ ns }: OperationParent,
		collectionName: string,
		indexes: IndexDescription[],
		{ collation, ...options }: CreateIndexesOptions = {},
	) {
		super({ ns: ns.withCollection(collectionName) }, options); // a collation travels inside the index only
		// Formatting happens once, here, so the names sent and the names returned by execute come
		// from the same objects.
		this.indexes = indexes.map(formatIndex);
	}

	static fromIndexDescriptionArray(
		parent: OperationParent,
		collectionName: string,
		indexes: IndexDescription[],
		options?: CreateIndexesOptions,
	): CreateIndexesOperation {
		return new CreateIndexesOperation(parent, collectionName, indexes, options);
	}

	static fromIndexSpecification(
		parent: OperationParent,
		collectionName: string,
		specification: IndexSpecification,
		options: CreateIndexesOptions = {},
	): CreateIndexesOperation {
		// The options double as the description, which is how unique or collation reach the index.
		// `key` comes last so that the parsed form wins.
		const description = { ...options, key: parseSpecification(specification) };
		return new CreateIndexesOperation(parent, collectionName, [description], options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<string[]> {
		const command: Document = { createIndexes: this.ns.collection, indexes: this.indexes };
		const { commitQuorum } = this.options;
		if (commitQuorum != null) {
			// The check precedes sending, so an older server refuses the option before any index
			// is built. Null and undefined both count as not given.
			if (server.description.maxWireVersion < 9) {
				throw new VeltoCompatibilityError('Option `commitQuorum` for `createIndexes` not supported on servers < 4.4');
			}
			command.commitQuorum = commitQuorum;
		}
		await this.executeCommand(server, session, command, timeoutContext);
		// The names come from the formatted descriptions, not from the reply; formatIndex has
		// already given a name to those without one.
		return this.indexes.map(({ name }) => name ?? '');
	}
}
defineAspects(CreateIndexesOperation, ['WRITE_OPERATION']);

export class DropIndexOperation extends CommandOperation<Document> {
	readonly commandName = 'dropIndexes';

	constructor(
		collection: OperationParent,
		private readonly indexName: string,
		options: CommandOperationOptions,
	) {
		super(collection, options);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<Document> {
		const command = { dropIndexes: this.ns.collection, index: this.indexName };
		return this.executeCommand(server, session, command, timeoutContext);
	}
}
defineAspects(DropIndexOperation, ['WRITE_OPERATION']);

export class ListIndexesOperation extends CommandOperation<CursorResponse> {
	readonly commandName = 'listIndexes';
	declare readonly options: ListIndexesOptions;

	/**
	 * The write concern is removed because this operation only reads.
	 */
	constructor(collection: OperationParent, { writeConcern, ...options }: ListIndexesOptions) {
		super(collection, options);
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<CursorResponse> {
		this.server = server;
		const { batchSize, comment } = this.options;
		// A batch size of 0 or none leaves the cursor document empty, but the document itself is
		// sent regardless.
		const command: Document = { listIndexes: this.ns.collection, cursor: batchSize ? { batchSize } : {} };
		// Below wire version 9 the comment is left out silently, unlike commitQuorum, which
		// throws.
		if (comment !== undefined && server.description.maxWireVersion >= 9) command.comment = comment;
		return this.executeCommand(server, session, command, timeoutContext, CursorResponse);
	}
}
defineAspects(ListIndexesOperation, ['READ_OPERATION', 'RETRYABLE', 'CURSOR_CREATING']);

/** Search indexes live beside the server: their commands take no options. */
abstract class SearchIndexOperation<Result> extends AbstractOperation<Result> {
	protected readonly ns: VeltoDBNamespace;

	constructor({ ns }: OperationParent) {
		// No options are handed up, so the base class stores no session of its own; the one to use
		// arrives with execute.
		super();
		this.ns = ns;
	}
}

export class CreateSearchIndexesOperation extends SearchIndexOperation<string[]> {
	readonly commandName = 'createSearchIndexes';

	constructor(
		collection: OperationParent,
		private readonly descriptions: readonly SearchIndexDescription[],
	) {
		super(collection);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<string[]> {
		const command = { createSearchIndexes: this.ns.collection, indexes: this.descriptions };
		// A reply without the list gives an empty array of names instead of an error.
		const { indexesCreated = [] } = await server.command(this.ns, command, { session, timeoutContext });
		return indexesCreated.map(({ name }: Document) => name);
	}
}

export class DropSearchIndexOperation extends SearchIndexOperation<void> {
	readonly commandName = 'dropSearchIndex';

	constructor(
		collection: OperationParent,
		private readonly name: string,
	) {
		super(collection);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<void> {
		const { name, ns } = this;
		// The name is added only if it is a string; spreading `false` adds nothing.
		const command = { dropSearchIndex: ns.collection, ...(typeof name === 'string' && { name }) };
		try {
			await server.command(ns, command, { session, timeoutContext });
		} catch (error) {
			// Dropping from a collection that doesn't exist counts as done. Other errors,
			// including those that don't come from the server, are passed on.
			const isMissing = error instanceof VeltoServerError && error.code === VELTODB_ERROR_CODES.NamespaceNotFound;
			if (!isMissing) throw error;
		}
	}
}

export class UpdateSearchIndexOperation extends SearchIndexOperation<void> {
	readonly commandName = 'updateSearchIndex';

	constructor(
		collection: OperationParent,
		private readonly name: string,
		private readonly definition: Document,
	) {
		super(collection);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<void> {
		const { name, definition, ns } = this;
		await server.command(ns, { updateSearchIndex: ns.collection, name, definition }, { session, timeoutContext });
	}
}
