/*
 * Cuts the byte stream of a connection into whole messages, reads each as a request and encodes
 * the reply to it. The splitter hands on a message, readRequest chooses a reader by operation code
 * and inflates a compressed message first, and writeReply needs that same request again to choose
 * the form of the reply, the id it answers and whether to compress. A reply with a CursorBatch is
 * put together from bytes, because its documents are encoded already. Connections share the
 * counter of reply ids, while bytes still waiting belong to one splitter.
 */
import { deflateSync, inflateSync } from 'node:zlib';
import { type Document, serialize, type Timestamp } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { decode } from './query/encode';

const OP_REPLY = 1;
const OP_QUERY = 2004;
const OP_COMPRESSED = 2012;
const OP_MSG = 2013;
const HEADER_SIZE = 16;
const MORE_TO_COME = 2;
/**
 * readSections refuses a message with a flag outside this mask.
 */
const KNOWN_FLAGS = MORE_TO_COME | 0x10000;

/**
 * Bounds both the length that a message declares and, in decompress, the size of the inflated
 * body.
 */
export const maxMessageSize = 48_000_000;

export interface Request {
	id: number;
	database: string;
	command: Document;
	/** False for writes that nobody waits for. */
	wantsReply: boolean;
	isLegacy: boolean;
	/** The reply is compressed when the request was. */
	isCompressed?: boolean;
	/** The whole message, not compressed. */
	bytes: Uint8Array;
}

/** Encoded documents that a reply carries as the first or next batch of a cursor. */
export class CursorBatch {
	/** The moment that the cursor shows, when it shows an earlier one. */
	atClusterTime?: Timestamp;

	constructor(
		readonly name: 'firstBatch' | 'nextBatch',
		readonly documents: Uint8Array[],
		readonly namespace: string,
		readonly id: bigint,
		readonly postBatchResumeToken?: Document,
	) {}

	/** The same documents for a client that wants no more of them. */
	atEnd() {
		// Id 0 tells the client that the cursor is finished. The new batch has no resume token or
		// cluster time, so the reply leaves both out.
		return new CursorBatch(this.name, this.documents, this.namespace, 0n);
	}
}

/** Gives each whole message among the bytes of a connection; throws when they can't be messages. */
export function createMessageSplitter(onMessage: (message: Buffer) => void) {
	let waiting: Buffer[] = [];
	let size = 0;
	// Four bytes are enough to read a length. Later this holds the full length of the incomplete
	// message, so chunks are joined when it is there and not at each arrival. A message of 100
	// bytes that comes as 60 and 50 waits at 60, is given out at 110, and leaves 10 bytes for the
	// next one.
	let needed = 4;
	return (chunk: Buffer) => {
		waiting.push(chunk);
		size += chunk.length;
		if (size < needed) return;
		let rest = waiting.length === 1 ? chunk : Buffer.concat(waiting);
		while (rest.length >= 4) {
			needed = rest.readInt32LE(0);
			// The length includes the header, so less than 16 can't be right, and a length of 0
			// would keep this loop running forever.
			if (needed < HEADER_SIZE || needed > maxMessageSize) throw new Error(`Message of ${needed} bytes`);
			if (rest.length < needed) break;
			// This is a view on the received bytes, not a copy.
			onMessage(rest.subarray(0, needed));
			rest = rest.subarray(needed);
			needed = 4;
		}
		waiting = [rest];
		size = rest.length;
	};
}

export function readRequest(message: Buffer): Request {
	const id = message.readInt32LE(4);
	const opCode = message.readInt32LE(12);
	if (opCode === OP_MSG) return { id, isLegacy: false, bytes: message, ...readSections(message) };
	// The inner call sets `bytes` to the inflated message, and the id survives because decompress
	// keeps the header.
	if (opCode === OP_COMPRESSED) return { ...readRequest(decompress(message)), isCompressed: true };
	if (opCode === OP_QUERY) return { id, isLegacy: true, wantsReply: true, bytes: message, ...readQuery(message) };
	throw new Error(`Unknown kind of message: ${opCode}`);
}

const ZLIB = 2;
/** The names of the ways of compression that a client may agree on. */
export const compressors = ['zlib'];

function decompress(message: Buffer): Buffer {
	const compressor = message[HEADER_SIZE + 8];
	if (compressor !== ZLIB) throw new Error(`Unknown compressor: ${compressor}`);
	// A copy, because writing into a view would change the received message.
	const header = Buffer.from(message.subarray(0, HEADER_SIZE));
	// After the header come the original operation code, the inflated size and one byte for the
	// compressor. The code moves back to offset 12, where readRequest looks for it.
	header.writeInt32LE(message.readInt32LE(HEADER_SIZE), 12);
	return Buffer.concat([header, inflateSync(message.subarray(HEADER_SIZE + 9), { maxOutputLength: maxMessageSize })]);
}

function compress(message: Buffer): Buffer {
	const body = deflateSync(message.subarray(HEADER_SIZE));
	const head = Buffer.alloc(HEADER_SIZE + 9);
	message.copy(head, 0, 0, HEADER_SIZE);
	head.writeInt32LE(head.length + body.length, 0);
	head.writeInt32LE(OP_COMPRESSED, 12);
	head.writeInt32LE(message.readInt32LE(12), HEADER_SIZE);
	// The header stays uncompressed and isn't counted: a message of 116 bytes gives 100 here.
	head.writeInt32LE(message.length - HEADER_SIZE, HEADER_SIZE + 4);
	head[HEADER_SIZE + 8] = ZLIB;
	return Buffer.concat([head, body]);
}

function readDocument(message: Buffer, offset: number): { document: Document; end: number } {
	// A document starts with its own length, which includes these four bytes.
	const end = offset + message.readInt32LE(offset);
	if (end > message.length) throw new Error('A document reaches beyond its message');
	return { document: decode(message.subarray(offset, end)), end };
}

function readSections(message: Buffer) {
	const flags = message.readUInt32LE(HEADER_SIZE);
	if (flags & ~KNOWN_FLAGS) throw new Error(`Unknown flags: ${flags}`);
	let command: Document = {};
	const sequences: [name: string, documents: Document[]][] = [];
	for (let offset = HEADER_SIZE + 4; offset < message.length; ) {
		const kind = message[offset++];
		if (kind === 0) {
			const body = readDocument(message, offset);
			command = body.document;
			offset = body.end;
		} else if (kind === 1) {
			const end = offset + message.readInt32LE(offset);
			// The smallest section has four bytes of length and the zero that ends its name.
			if (end < offset + 5 || end > message.length) throw new Error('A section reaches beyond its message');
			const nameEnd = message.indexOf(0, offset + 4);
			const documents: Document[] = [];
			for (let next = nameEnd + 1; next < end; ) {
				const read = readDocument(message, next);
				documents.push(read.document);
				next = read.end;
			}
			sequences.push([message.toString('utf8', offset + 4, nameEnd), documents]);
			offset = end;
		} else throw new Error(`Unknown kind of section: ${kind}`);
	}
	// Set after the loop, because the command may come behind its sequences and would replace the
	// object that they were set on.
	for (const [name, documents] of sequences) setField(command, name, documents);
	return { command, database: String(command.$db ?? 'admin'), wantsReply: !(flags & MORE_TO_COME) };
}

/** The first hello of a connection comes as a query, because the client doesn't know yet what it speaks to. */
function readQuery(message: Buffer) {
	const namespaceEnd = message.indexOf(0, HEADER_SIZE + 4);
	const namespace = message.toString('utf8', HEADER_SIZE + 4, namespaceEnd);
	// The 8 bytes skipped are the two numbers between the namespace and the document.
	const { document } = readDocument(message, namespaceEnd + 1 + 8);
	if (!namespace.endsWith('.$cmd')) throw new Error(`A query on ${namespace}, which isn't for commands`);
	// The command may be wrapped in `$query`. The namespace `admin.$cmd` gives the database
	// `admin`.
	return { command: (document.$query as Document) ?? document, database: namespace.slice(0, -'.$cmd'.length) };
}

let lastReplyId = 0;

export function writeReply(request: Request, reply: Document): Buffer {
	const body = encodeReply(reply);
	// Relies on alloc filling with zeros: in a modern reply the 5 bytes are empty flags and
	// section kind 0, in a legacy one the 20 bytes are flags, cursor id, start and count.
	const prefix = Buffer.alloc(request.isLegacy ? HEADER_SIZE + 20 : HEADER_SIZE + 5);
	prefix.writeInt32LE(prefix.length + body.length, 0);
	// The mask makes the id go on at 0 after the largest int32, which writeInt32LE could not
	// exceed without throwing.
	lastReplyId = (lastReplyId + 1) & 0x7fffffff;
	prefix.writeInt32LE(lastReplyId, 4);
	prefix.writeInt32LE(request.id, 8);
	prefix.writeInt32LE(request.isLegacy ? OP_REPLY : OP_MSG, 12);
	if (request.isLegacy) prefix.writeInt32LE(1, HEADER_SIZE + 16); // one document
	const message = Buffer.concat([prefix, body]);
	return request.isCompressed ? compress(message) : message;
}

/** A reply leaves out what isn't known. */
const writeFields = (fields: Document) => serialize(fields, { ignoreUndefined: true });

/** The documents of a cursor are already encoded, so this copies their bytes into the reply. */
export function encodeReply(reply: Document): Uint8Array {
	const { cursor, ...rest } = reply;
	if (!(cursor instanceof CursorBatch)) return writeFields(reply);
	// An array is encoded like a document whose keys are the indexes, so each element is a type
	// byte, the index as text, a zero and the document.
	const elements = cursor.documents.flatMap((document, index) => [Buffer.from(`\x03${index}\0`, 'latin1'), document]);
	// The 5 bytes are the array's length and its closing zero. Two documents of 20 bytes give 5 +
	// 23 + 23 = 51.
	const arraySize = elements.reduce((sum, { length }) => sum + length, 5);
	const { id, namespace: ns, postBatchResumeToken, atClusterTime } = cursor;
	// Dropping the first four bytes removes the length but keeps the closing zero, so `tail` also
	// ends the cursor and `after` ends the reply.
	const tail = writeFields({ id, ns, postBatchResumeToken, atClusterTime }).subarray(4);
	const after = writeFields(rest).subarray(4);
	const name = Buffer.from(`\x04${cursor.name}\0`, 'latin1');
	const cursorSize = 4 + name.length + arraySize + tail.length;
	const cursorName = Buffer.from('\x03cursor\0', 'latin1');
	return Buffer.concat([
		int32(4 + cursorName.length + cursorSize + after.length),
		cursorName,
		int32(cursorSize),
		name,
		int32(arraySize),
		...elements,
		Buffer.alloc(1),
		tail,
		after,
	]);
}

function int32(value: number) {
	const bytes = Buffer.alloc(4);
	bytes.writeInt32LE(value);
	return bytes;
}
