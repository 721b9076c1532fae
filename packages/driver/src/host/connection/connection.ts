import type { Socket } from 'node:net';
import { TLSSocket } from 'node:tls';
import type { Document, ObjectId } from '@gannet/bson';
import {
	VeltoClientClosedError,
	VeltoNetworkError,
	VeltoNetworkTimeoutError,
	VeltoRuntimeError,
	VeltoServerError,
} from '../../errors';
import type { BSONOptions } from '../bson-options';
import { CommandFailedEvent, CommandStartedEvent, CommandSucceededEvent } from '../command-events';
import { COMMAND_FAILED, COMMAND_STARTED, COMMAND_SUCCEEDED } from '../event-names';
import type { Emit } from '../events';
import { type CompressionOptions, decompress, OpCompressedRequest } from '../wire/compression';
import { OP_COMPRESSED, OP_MSG, OP_REPLY } from '../wire/constants';
import { RawDocument } from '../wire/raw-document';
import { type MessageHeader, OpMsgResponse, OpReply, type WireReply } from '../wire/replies';
import { type MessageOptions, OpMsgRequest, OpQueryRequest, type WireRequest } from '../wire/requests';
import { MessageReader } from './message-reader';
import { networkError } from './socket';

/** Beside the documents a message holds a command; the server allows it this much. */
const messageOverhead = 16_384;
/** No greeting raises it: the answer to a small question could then fill the memory. */
const maxMessageSize = 48_000_000;

export interface SendOptions extends MessageOptions {
	/** How long the server may stay silent before it has answered. */
	socketTimeoutMS?: number;
	signal?: AbortSignal;
}

/** One connection to one server. It carries one command at a time. */
export class Connection {
	readonly address: string;
	/** The server's answer to the handshake. */
	declare hello: Document;
	/** Which server behind a load balancer answers here. */
	declare serviceId?: ObjectId;
	declare compression?: CompressionOptions;
	/** How often the pool had been cleared when this connection was opened. */
	generation = 0;
	lastUsed = performance.now();
	private pending?: {
		requestId: number;
		resolve: (reply: WireReply) => void;
		reject: (error: unknown) => void;
	};
	private waitingSince = 0;
	private closeReason?: unknown;
	private readonly reader = new MessageReader(() => this.maxMessageSize);

	constructor(
		readonly id: number | '<monitor>',
		address: string,
		private readonly socket: Socket,
		/** How long the driver's own commands may take, by which it gets to know the server and signs in. */
		private readonly connectTimeoutMS: number,
		/** Absent when nobody asked for command events. */
		private readonly emit?: Emit,
	) {
		this.address = address;
		socket.on('data', chunk => this.receive(chunk));
		const end = (cause?: Error) => this.close(new VeltoNetworkError(this.describeEnd(), { cause }));
		socket.on('error', (error: NodeJS.ErrnoException) =>
			error.code === 'ECONNRESET' ? end(error) : this.close(networkError(error, address)),
		);
		socket.on('close', () => end());
		socket.on('timeout', () => {
			if (this.hasSlept()) return;
			this.close(new VeltoNetworkTimeoutError(`The connection to ${address} timed out: the server didn't answer`));
		});
	}

	/** Whether the time was over long ago. Then this machine has slept, and an answer may be on its way: it gets its time again. */
	private hasSlept(): boolean {
		const { timeout = 0 } = this.socket;
		const now = performance.now();
		const hasSlept = now - this.waitingSince > 2 * timeout;
		if (hasSlept) this.socket.setTimeout(timeout);
		this.waitingSince = now;
		return hasSlept;
	}

	/** A server that only speaks TLS hangs up on everybody else. The monitor is the first to find that out. */
	private describeEnd(): string {
		if (this.hello || this.id !== '<monitor>' || this.socket instanceof TLSSocket)
			return `The connection to ${this.address} was closed`;
		return `The server at ${this.address} closed the connection before it answered. It may want TLS, which is off`;
	}

	get closed(): boolean {
		return this.closeReason !== undefined;
	}

	throwIfClosed(): void {
		if (this.closed) throw this.closeReason;
	}

	/** A command waits for its answer. */
	get isBusy(): boolean {
		return this.pending !== undefined;
	}

	private get maxMessageSize(): number {
		return Math.min(this.hello?.maxMessageSizeBytes ?? maxMessageSize, maxMessageSize) + messageOverhead;
	}

	/** Ends the connection; a command that waits for its answer fails with the reason. */
	close(
		reason: unknown = new VeltoClientClosedError('The operation was interrupted because the client was closed'),
	): void {
		if (this.closed) return;
		this.closeReason = reason;
		this.socket.destroy();
		this.pending?.reject(reason);
		this.pending = undefined;
	}

	/** Sends a command and gives the server's answer, which may be a refusal; undefined when none was asked for. */
	async send(databaseName: string, command: Document, options: SendOptions = {}): Promise<RawDocument | undefined> {
		const request = new OpMsgRequest(databaseName, command, options);
		return this.monitored(request, options);
	}

	/** Sends a command of the driver's own and gives the decoded answer; a refusal fails. */
	async command(
		databaseName: string,
		command: Document,
		options: SendOptions & BSONOptions & { asQuery?: boolean } = {},
	): Promise<Document> {
		const request = options.asQuery
			? new OpQueryRequest(databaseName, command, { numberToReturn: -1, secondaryOk: true })
			: new OpMsgRequest(databaseName, command, options);
		const limited = { socketTimeoutMS: this.connectTimeoutMS, ...options };
		const reply = (await this.monitored(request, limited)) as RawDocument;
		const document = reply.decode(options);
		if (!reply.number('ok')) throw new VeltoServerError(document);
		return document;
	}

	private async monitored(request: WireRequest, options: SendOptions): Promise<RawDocument | undefined> {
		const { emit } = this;
		if (!emit) return this.exchange(request, options);
		const serverConnectionId = this.hello?.connectionId ?? null;
		const startTime = performance.now();
		emit(COMMAND_STARTED, () => new CommandStartedEvent(this, request, serverConnectionId));
		const fail = (error: Error) =>
			emit(COMMAND_FAILED, () => new CommandFailedEvent(this, request, error, startTime, serverConnectionId));
		let reply: RawDocument | undefined;
		try {
			reply = await this.exchange(request, options);
		} catch (error) {
			fail(error as Error);
			throw error;
		}
		if (reply && !reply.number('ok')) fail(new VeltoServerError(reply.decode()));
		else {
			// texts aren't checked for listeners, who only look on: a document with a fault is for its reader to judge
			const read = () => reply?.decode({ enableUtf8Validation: false }) ?? { ok: 1 };
			emit(COMMAND_SUCCEEDED, () => new CommandSucceededEvent(this, request, read, startTime, serverConnectionId));
		}
		return reply;
	}

	private async exchange(request: WireRequest, options: SendOptions): Promise<RawDocument | undefined> {
		this.throwIfClosed();
		if (this.pending)
			throw new VeltoRuntimeError('A connection was given a second command before it answered the first');
		const { signal, socketTimeoutMS } = options;
		const { compression } = this;
		const parts =
			compression && OpCompressedRequest.canCompress(request)
				? await new OpCompressedRequest(request, compression).toBin()
				: request.toBin();
		signal?.throwIfAborted(); // compressing takes a while
		this.throwIfClosed();
		if (request.moreToCome) {
			this.write(parts);
			return undefined;
		}
		const answer = new Promise<WireReply>((resolve, reject) => {
			this.pending = { requestId: request.requestId, resolve, reject };
		});
		// the server still works on the command, so nothing else can be sent here any more
		const stop = () => this.close(signal?.reason);
		signal?.addEventListener('abort', stop);
		if (socketTimeoutMS) this.socket.setTimeout(socketTimeoutMS);
		this.waitingSince = performance.now();
		this.write(parts);
		try {
			const reply = await answer;
			const document = reply.parse();
			if (!document) throw new VeltoRuntimeError('The server sent an answer without a document');
			return new RawDocument(document);
		} catch (error) {
			this.close(error); // after an answer that can't be read nothing that follows can be trusted
			throw error;
		} finally {
			signal?.removeEventListener('abort', stop);
			if (socketTimeoutMS) this.socket.setTimeout(0);
		}
	}

	private write(parts: Uint8Array[]): void {
		this.socket.write(Buffer.concat(parts));
	}

	private receive(chunk: Buffer): void {
		try {
			this.reader.push(chunk, message => this.take(message));
		} catch (error) {
			this.close(error);
		}
	}

	private take(message: Buffer): void {
		const header: MessageHeader = {
			length: message.readInt32LE(0),
			requestId: message.readInt32LE(4),
			responseTo: message.readInt32LE(8),
			opCode: message.readInt32LE(12),
		};
		const body = message.subarray(16);
		if (header.opCode === OP_COMPRESSED) {
			decompress(header, body, this.maxMessageSize)
				.then(inner => this.answer(inner.header, inner.body))
				.catch(error => this.close(error));
		} else this.answer(header, body);
	}

	private answer(header: MessageHeader, body: Buffer): void {
		const reply = readReply(header, body);
		const { pending } = this;
		if (header.responseTo !== pending?.requestId) {
			throw new VeltoRuntimeError(`The server answered the request ${header.responseTo}, which doesn't wait`);
		}
		this.pending = undefined;
		pending.resolve(reply);
	}
}

function readReply(header: MessageHeader, body: Buffer): WireReply {
	if (header.opCode === OP_MSG) return new OpMsgResponse(header, body);
	if (header.opCode === OP_REPLY) return new OpReply(header, body);
	throw new VeltoRuntimeError(`The server answered with a message of the unknown kind ${header.opCode}`);
}
