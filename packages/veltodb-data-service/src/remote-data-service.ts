import { type DeserializeOptions, type Document, deserialize } from '@gannet/bson';
import type { ConnectionOptions } from '@gannet/connection-info';
import type { DataService, DataServiceEvents, DocumentCursor } from '@gannet/data-service-types';
import { splitDocuments } from '@gannet/ferrule-ipc';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { ConnectionState } from './connection-state';
import type { DataServiceHost, Pieces } from './protocol';

/** Asks for documents as the bytes that the server sent: they are decoded here, with the caller's options. */
const raw = { raw: true };

/** The data service as the page has it: the window's host holds the client and does the work. */
export class RemoteDataService extends ConnectionState implements DataService {
	#status: 'disconnected' | 'connecting' | 'connected' = 'disconnected';
	readonly #reauthenticationHandlers = new Set<() => Promise<void>>();
	/** A connection string may ask to let broken texts pass. */
	#enableUtf8Validation?: boolean;

	constructor(
		id: number,
		options: ConnectionOptions,
		private readonly proxyOptions: ProxyOptions,
		private readonly host: DataServiceHost,
		/** Those to which the host's events go. */
		private readonly listening: Map<number, RemoteDataService>,
	) {
		super(id, options);
	}

	async connect({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
		if (this.#status !== 'disconnected') return;
		this.#status = 'connecting';
		this.listening.set(this.id, this);
		try {
			const { oidc, ...options } = this.connectionOptions;
			const { notifyDeviceFlow, ...sendable } = oidc ?? {}; // the host calls it through the connector
			await this.host.connect(this.id, { ...options, oidc: sendable }, this.proxyOptions, { signal });
			this.#status = 'connected';
		} catch (error) {
			this.#status = 'disconnected';
			this.listening.delete(this.id);
			throw error;
		}
	}

	async disconnect(): Promise<void> {
		await this.host.disconnect(this.id).catch(() => {}); // without a host there is no connection either
		this.#status = 'disconnected';
		this.listening.delete(this.id);
		this.clear();
	}

	isConnected(): boolean {
		return this.#status === 'connected';
	}

	/** Takes an event from the host. */
	receive<Name extends keyof DataServiceEvents>(name: Name, args: DataServiceEvents[Name]): void {
		if (name === 'topologyDescriptionChanged') {
			const [{ newDescription }] = args as DataServiceEvents['topologyDescriptionChanged'];
			this.follow(newDescription);
		}
		this.emit(name, ...args);
	}

	addReauthenticationHandler(handler: () => Promise<void>): void {
		this.#reauthenticationHandlers.add(handler);
	}
	async requestReauthentication(): Promise<void> {
		for (const handler of this.#reauthenticationHandlers) await handler();
	}

	readonly getUpdatedSecrets = this.#run('getUpdatedSecrets');
	readonly instance = this.#run('instance');

	readonly listDatabases = this.#runList('listDatabases');
	readonly databaseStats = this.#run('databaseStats');
	readonly dropDatabase = this.#run('dropDatabase');

	readonly listCollections = this.#runList('listCollections');
	readonly collectionInfo = this.#run('collectionInfo');
	readonly collectionStats = this.#run('collectionStats');
	readonly createCollection = this.#run('createCollection');
	readonly createView = this.#run('createView');
	readonly updateCollection = this.#run('updateCollection');
	readonly renameCollection = this.#run('renameCollection');
	readonly dropCollection = this.#run('dropCollection');

	readonly find: DataService['find'] = (ns, filter, options, execution) =>
		this.#readDocuments('find', [ns, filter, { ...options, ...raw }, execution], options);
	readonly aggregate: DataService['aggregate'] = (ns, pipeline, options, execution) =>
		this.#readDocuments('aggregate', [ns, pipeline, { ...options, ...raw }, execution], options);
	readonly sample: DataService['sample'] = (ns, query, options, execution) =>
		this.#readDocuments('sample', [ns, query, { ...options, ...raw }, execution], options);
	readonly explainFind: DataService['explainFind'] = (ns, filter, options, execution) =>
		this.#readDocument('explainFind', [ns, filter, { ...options, ...raw }, execution], options);
	readonly explainAggregate: DataService['explainAggregate'] = (ns, pipeline, options, execution) =>
		this.#readDocument('explainAggregate', [ns, pipeline, { ...options, ...raw }, execution], options);
	readonly count = this.#run('count');
	readonly estimatedCount = this.#run('estimatedCount');
	readonly findCursor = this.#openCursor('findCursor');
	readonly aggregateCursor = this.#openCursor('aggregateCursor');
	readonly sampleCursor = this.#openCursor('sampleCursor');

	readonly insertOne = this.#run('insertOne');
	readonly insertMany = this.#run('insertMany');
	readonly updateOne = this.#run('updateOne');
	readonly updateMany = this.#run('updateMany');
	readonly replaceOne = this.#run('replaceOne');
	readonly findOneAndUpdate: DataService['findOneAndUpdate'] = (ns, filter, update, options) =>
		this.#readDocument<null>('findOneAndUpdate', [ns, filter, update, { ...options, ...raw }], options);
	readonly findOneAndReplace: DataService['findOneAndReplace'] = (ns, filter, replacement, options) =>
		this.#readDocument<null>('findOneAndReplace', [ns, filter, replacement, { ...options, ...raw }], options);
	readonly deleteOne = this.#run('deleteOne');
	readonly deleteMany = this.#run('deleteMany');
	readonly bulkWrite = this.#run('bulkWrite');

	readonly indexes = this.#runList('indexes');
	readonly createIndex = this.#run('createIndex');
	readonly dropIndex = this.#run('dropIndex');
	readonly isListSearchIndexesSupported = this.#run('isListSearchIndexesSupported');
	readonly getSearchIndexes = this.#runList('getSearchIndexes');
	readonly createSearchIndex = this.#run('createSearchIndex');
	readonly updateSearchIndex = this.#run('updateSearchIndex');
	readonly dropSearchIndex = this.#run('dropSearchIndex');

	readonly serverStatus = this.#run('serverStatus');
	readonly top = this.#run('top');
	readonly currentOp = this.#run('currentOp');
	readonly killOp = this.#run('killOp');

	readonly listStreamProcessors = this.#runList('listStreamProcessors');
	readonly startStreamProcessor = this.#run('startStreamProcessor');
	readonly stopStreamProcessor = this.#run('stopStreamProcessor');
	readonly dropStreamProcessor = this.#run('dropStreamProcessor');

	readonly isUpdateAllowed = this.#run('isUpdateAllowed');
	readonly knownSchemaForCollection = this.#run('knownSchemaForCollection');
	readonly createDataKey = this.#run('createDataKey');

	readonly previewUpdate: DataService['previewUpdate'] = async (ns, filter, update, options) => {
		const args = [ns, filter, update, { ...options, ...raw }];
		const { changes } = (await this.host.run(this.id, 'previewUpdate', args)) as {
			changes: { before: Uint8Array; after: Uint8Array }[];
		};
		const decoding = this.#getDecoding({ promoteValues: false });
		const decode = (bytes: Uint8Array) => deserialize(bytes, decoding);
		return { changes: changes.map(({ before, after }) => ({ before: decode(before), after: decode(after) })) };
	};

	/** An operation whose answer comes as the host has it. */
	#run<Name extends keyof DataService>(name: Name): DataService[Name] {
		return ((...args: unknown[]) => this.host.run(this.id, name, args)) as unknown as DataService[Name];
	}

	#runList<Name extends keyof DataService>(name: Name): DataService[Name] {
		const method = async (...args: unknown[]) => {
			const items: unknown[] = [];
			for await (const piece of (await this.host.run(this.id, name, args)) as Pieces<unknown[]>) items.push(...piece);
			return items;
		};
		return method as unknown as DataService[Name];
	}

	/** How to decode documents for a caller with these options. */
	#getDecoding(options?: DeserializeOptions): DeserializeOptions {
		this.#enableUtf8Validation ??= this.getConnectionString().searchParams.get('enableUtf8Validation') !== 'false';
		return { enableUtf8Validation: this.#enableUtf8Validation, ...options };
	}

	async #readDocuments(name: string, args: unknown[], options?: DeserializeOptions): Promise<Document[]> {
		const documents: Document[] = [];
		const decoding = this.#getDecoding(options);
		for await (const piece of (await this.host.run(this.id, name, args)) as Pieces<Uint8Array>) {
			for (const bytes of splitDocuments(piece)) documents.push(deserialize(bytes, decoding));
		}
		return documents;
	}

	/** Type `null` for what may find no document. */
	async #readDocument<None = never>(
		name: string,
		args: unknown[],
		options?: DeserializeOptions,
	): Promise<Document | None> {
		const bytes = (await this.host.run(this.id, name, args)) as Uint8Array | None;
		return bytes instanceof Uint8Array ? deserialize(bytes, this.#getDecoding(options)) : bytes;
	}

	#openCursor<Name extends 'findCursor' | 'aggregateCursor' | 'sampleCursor'>(name: Name): DataService[Name] {
		const method = (
			ns: string,
			query: unknown,
			{ signal, ...options }: DeserializeOptions & { signal?: AbortSignal } = {},
			execution?: object,
		): DocumentCursor => {
			const closed = new AbortController();
			const stop = signal ? AbortSignal.any([signal, closed.signal]) : closed.signal;
			const args = [ns, query, { ...options, ...raw, signal: stop }, execution];
			const decoding = this.#getDecoding(options);
			const read = () => this.host.read(this.id, name, args);
			return {
				async *[Symbol.asyncIterator]() {
					try {
						for await (const piece of await read()) {
							for (const bytes of splitDocuments(piece)) yield deserialize(bytes, decoding);
						}
					} catch (error) {
						if (!closed.signal.aborted) throw error;
					}
				},
				close: async () => closed.abort(),
			};
		};
		return method as DataService[Name];
	}
}
