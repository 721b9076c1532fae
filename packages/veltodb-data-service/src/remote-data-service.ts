import { type DeserializeOptions, deserialize } from '@gannet/bson';
import type { ConnectionOptions } from '@gannet/connection-info';
import {
	addOperations,
	type DataService,
	type DataServiceEvents,
	type DocumentCursor,
	isWriting,
	type Operations,
	operationTraits,
} from '@gannet/data-service-types';
import type { FailedWrite } from '@gannet/driver';
import { LostCallError, splitDocuments } from '@gannet/ferrule-ipc';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { ConnectionState } from './connection-state';
import type { DataServiceHost, Pieces } from './protocol';
import { tellEffect } from './tell-effect';

/** Asks for documents as the bytes that the server sent: they are decoded here, with the caller's options. */
const raw = { raw: true };

/** The constructor adds the operations. */
const OperatedState = ConnectionState as new (
	...args: ConstructorParameters<typeof ConnectionState>
) => ConnectionState & Operations;

/** The data service as the page has it: the window's host holds the client and does the work. */
export class RemoteDataService extends OperatedState implements DataService {
	readonly #proxyOptions: ProxyOptions;
	readonly #host: DataServiceHost;
	/** The data services that hear the host's events, by their ids. */
	readonly #listening: Map<number, RemoteDataService>;
	#status: 'disconnected' | 'connecting' | 'connected' = 'disconnected';
	readonly #reauthenticationHandlers = new Set<() => Promise<void>>();
	/** A connection string may ask to let broken texts pass. */
	#enableUtf8Validation?: boolean;

	constructor(
		id: number,
		options: ConnectionOptions,
		proxyOptions: ProxyOptions,
		host: DataServiceHost,
		listening: Map<number, RemoteDataService>,
	) {
		super(id, options);
		this.#proxyOptions = proxyOptions;
		this.#host = host;
		this.#listening = listening;
		addOperations(this, async (name, args) => {
			try {
				return await this.#runOperation(name, args);
			} catch (error) {
				const failure = error as FailedWrite;
				if (failure instanceof LostCallError && isWriting(name, args)) {
					failure.effect = 'unsure';
					tellEffect(this, failure);
				}
				throw failure;
			}
		});
	}

	async connect({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
		if (this.#status !== 'disconnected') return;
		this.#status = 'connecting';
		this.#listening.set(this.id, this);
		try {
			const { oidc, ...options } = this.connectionOptions;
			// the host calls these through the connector
			const { notifyDeviceFlow, lockSignIn, unlockSignIn, ...sendable } = oidc ?? {};
			await this.#host.connect(this.id, { ...options, oidc: sendable }, this.#proxyOptions, { signal });
			this.#status = 'connected';
		} catch (error) {
			this.#status = 'disconnected';
			this.#listening.delete(this.id);
			throw error;
		}
	}

	async disconnect(): Promise<void> {
		await this.#host.disconnect(this.id).catch(() => {}); // without a host there is no connection either
		this.#status = 'disconnected';
		this.#listening.delete(this.id);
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

	override setCSFLEEnabled(enabled: boolean): void {
		super.setCSFLEEnabled(enabled);
		this.#host.run(this.id, 'setCSFLEEnabled', [enabled]).catch(() => {}); // without a host there is no connection either
	}

	getUpdatedSecrets() {
		return this.#host.run(this.id, 'getUpdatedSecrets', []) as ReturnType<DataService['getUpdatedSecrets']>;
	}

	readonly findCursor = this.#openCursor('findCursor');
	readonly aggregateCursor = this.#openCursor('aggregateCursor');
	readonly sampleCursor = this.#openCursor('sampleCursor');

	/** Its answer holds documents among other things, where all others are documents or hold none. */
	override async previewUpdate(...[ns, filter, update, options]: Parameters<Operations['previewUpdate']>) {
		const args = [ns, filter, update, { ...options, ...raw }];
		const { changes, ...preview } = (await this.#host.run(this.id, 'previewUpdate', args)) as {
			changes: { before: Uint8Array; after: Uint8Array }[];
		};
		const decoding = this.#getDecoding({ promoteValues: false });
		const decode = (bytes: Uint8Array) => deserialize(bytes, decoding);
		return {
			...preview,
			changes: changes.map(({ before, after }) => ({ before: decode(before), after: decode(after) })),
		};
	}

	async #runOperation(name: keyof Operations, args: unknown[]): Promise<unknown> {
		const { answer } = operationTraits[name];
		if (answer === 'value') return collect(await this.#host.run(this.id, name, args));
		const { decodedBy } = answer;
		const options = args[decodedBy] as DeserializeOptions | undefined;
		const rawArgs = Object.assign(Array.from({ length: decodedBy }), args, { [decodedBy]: { ...options, ...raw } });
		return collect(await this.#host.run(this.id, name, rawArgs), this.#getDecoding(options));
	}

	/** How to decode documents for a caller with these options. */
	#getDecoding(options?: DeserializeOptions): DeserializeOptions {
		this.#enableUtf8Validation ??= this.getConnectionString().searchParams.get('enableUtf8Validation') !== 'false';
		return { enableUtf8Validation: this.#enableUtf8Validation, ...options };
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
			const read = () => this.#host.read(this.id, name, args);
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

/** Puts the pieces of a list together. Bytes are documents when there is something to decode them by. */
async function collect(answer: unknown, decoding?: DeserializeOptions): Promise<unknown> {
	if (decoding && answer instanceof Uint8Array) return deserialize(answer, decoding);
	if (!isInPieces(answer)) return answer;
	const items: unknown[] = [];
	for await (const piece of answer) {
		if (!decoding) items.push(...(piece as unknown[]));
		else for (const bytes of splitDocuments(piece as Uint8Array)) items.push(deserialize(bytes, decoding));
	}
	return items;
}

/** A list always comes in pieces, and nothing else does. */
const isInPieces = (answer: unknown): answer is Pieces<unknown> =>
	Array.isArray(answer) || (typeof answer === 'object' && answer !== null && Symbol.asyncIterator in answer);
