/*
 * Turns commands into the bytes of OP_QUERY and OP_MSG messages. The constructors check and store
 * their input and settle the request id; encoding waits until `toBin`, so changes made to the
 * command before then still count. `toBin` gives a list of chunks that form one message when sent
 * in order, with the header first though its length is known only after the rest is encoded. A
 * `DocumentSequence` among the command's fields is taken out and sent as a section of its own.
 * Both request classes draw ids from `lastRequestId`.
 */
import { type Document, serialize } from '@gannet/bson';
import { VeltoInvalidArgumentError, VeltoRuntimeError } from '../../errors';
import { OP_MSG, OP_QUERY } from './constants';

interface RequestOptions {
	requestId?: number;
	serializeFunctions?: boolean;
	ignoreUndefined?: boolean;
	checkKeys?: boolean;
}

export interface QueryOptions extends RequestOptions {
	numberToSkip?: number;
	numberToReturn?: number;
	returnFieldSelector?: Document;
	secondaryOk?: boolean;
}

export interface MessageOptions extends RequestOptions {
	/** The server sends no answer. */
	moreToCome?: boolean;
	exhaustAllowed?: boolean;
}

/** Numbers the requests of this process. */
let lastRequestId = 0;

/**
 * Only a literal true switches an option on; undefined and other values become false.
 */
const encodeOptions = ({ serializeFunctions, ignoreUndefined, checkKeys }: RequestOptions) => ({
	serializeFunctions: serializeFunctions === true,
	ignoreUndefined: ignoreUndefined === true,
	checkKeys: checkKeys === true,
});

/** A command in the form that every server understands, also one that is too old for all others. */
export class OpQueryRequest {
	readonly databaseName: string;
	readonly query: Document;
	readonly ns: string;
	readonly moreToCome = false;
	requestId: number;
	numberToSkip: number;
	numberToReturn: number;
	/** Wins over `numberToReturn` when it is changed. */
	batchSize: number;
	returnFieldSelector?: Document;
	tailable = false;
	secondaryOk: boolean;
	oplogReplay = false;
	noCursorTimeout = false;
	awaitData = false;
	exhaust = false;
	partial = false;
	private readonly encoding;

	constructor(databaseName: string, query: Document, options: QueryOptions = {}) {
		if (typeof databaseName !== 'string') {
			throw new VeltoRuntimeError('Database name must be a string for a query');
		}
		if (query == null) throw new VeltoRuntimeError('A query document must be specified for query');
		this.databaseName = databaseName;
		this.query = query;
		// Commands in this form are queries on the database's `$cmd` collection.
		this.ns = `${databaseName}.$cmd`;
		// The name is sent with a closing zero, so a zero inside would end it early and shift the
		// fields after it.
		if (this.ns.includes('\0')) throw new VeltoRuntimeError('Namespace cannot contain a null character');
		this.requestId = options.requestId ?? OpQueryRequest.getRequestId();
		this.numberToSkip = options.numberToSkip ?? 0;
		this.numberToReturn = options.numberToReturn ?? 0;
		this.batchSize = this.numberToReturn;
		this.returnFieldSelector = options.returnFieldSelector;
		this.secondaryOk = options.secondaryOk === true;
		this.encoding = encodeOptions(options);
	}

	static getRequestId(): number {
		return ++lastRequestId;
	}

	toBin(): Uint8Array[] {
		// Each option is one bit: `tailable` with `secondaryOk` gives 2 + 4 = 6.
		const flags =
			(this.tailable ? 2 : 0) |
			(this.secondaryOk ? 4 : 0) |
			(this.oplogReplay ? 8 : 0) |
			(this.noCursorTimeout ? 16 : 0) |
			(this.awaitData ? 32 : 0) |
			(this.exhaust ? 64 : 0) |
			(this.partial ? 128 : 0);
		const parts = [serialize(this.query, this.encoding)];
		const selector = this.returnFieldSelector;
		if (selector && Object.keys(selector).length) parts.push(serialize(selector, this.encoding));

		// The name starts at 20 and one zero follows it. For "admin.$cmd", 10 bytes, this is 31;
		// the two counts then stand at 31 and 35, and the header is 39 bytes long.
		const namespaceEnd = 20 + Buffer.byteLength(this.ns) + 1;
		// `alloc` fills with zeros, which supplies both the name's closing zero and the empty
		// response id at byte 8.
		const header = Buffer.alloc(namespaceEnd + 8);
		header.writeInt32LE(
			parts.reduce((length, part) => length + part.length, header.length),
			0,
		);
		header.writeInt32LE(this.requestId, 4);
		header.writeInt32LE(OP_QUERY, 12);
		header.writeInt32LE(flags, 16);
		header.write(this.ns, 20);
		header.writeInt32LE(this.numberToSkip, namespaceEnd);
		header.writeInt32LE(this.batchSize, namespaceEnd + 4);
		return [header, ...parts];
	}
}

/** Documents that travel beside a command instead of inside it, so that each is encoded once. */
export class DocumentSequence {
	readonly documents: Document[] = [];
	serializedDocumentsLength = 0;
	/** The section's header, then the encoded documents. */
	readonly chunks: Uint8Array[];
	private readonly header: Buffer;

	constructor(
		readonly field: string,
		documents: readonly Document[] = [],
	) {
		// Kind, length, field name and closing zero: "documents" takes 1 + 4 + 9 + 1 = 15 bytes.
		this.header = Buffer.alloc(1 + 4 + Buffer.byteLength(field) + 1);
		this.header[0] = 1;
		this.header.write(field, 5);
		this.header.writeInt32LE(this.header.length - 1, 1);
		this.chunks = [this.header];
		for (const document of documents) this.push(document, serialize(document));
	}

	/** Gives the length that the section has now. */
	push(document: Document, encoded: Uint8Array): number {
		// `encoded` must be the encoding of `document`; nothing here compares them.
		this.documents.push(document);
		this.chunks.push(encoded);
		this.serializedDocumentsLength += encoded.length;
		const length = this.header.length + this.serializedDocumentsLength;
		// The length leaves out the kind byte. With a 15-byte header and one document of 30 bytes,
		// 44 is written and 45 returned. `chunks` holds this same header, so it needs no update.
		this.header.writeInt32LE(length - 1, 1);
		return length;
	}

	toBin(): Uint8Array {
		return Buffer.concat(this.chunks);
	}
}

export class OpMsgRequest {
	readonly databaseName: string;
	readonly command: Document;
	readonly moreToCome: boolean;
	readonly exhaustAllowed: boolean;
	readonly requestId: number;
	private readonly encoding;

	constructor(databaseName: string, command: Document, options: MessageOptions = {}) {
		if (command == null) throw new VeltoInvalidArgumentError('Query document must be specified for query');
		this.databaseName = databaseName;
		this.command = command;
		// This writes into the caller's object. A new key lands last, so the command's name stays
		// the first key, as `canCompress` expects.
		this.command.$db = databaseName;
		this.requestId = options.requestId || OpMsgRequest.getRequestId();
		// Unless told otherwise, a write with `w: 0` counts as one without an answer.
		this.moreToCome = options.moreToCome ?? command.writeConcern?.w === 0;
		this.exhaustAllowed = options.exhaustAllowed === true;
		this.encoding = encodeOptions(options);
	}

	static getRequestId(): number {
		// The mask keeps ids within a positive signed 32-bit integer: after 2147483647 comes 0.
		lastRequestId = (lastRequestId + 1) & 0x7fffffff;
		return lastRequestId;
	}

	/** The parts of the message in order. */
	toBin(): Uint8Array[] {
		// Sequences must be taken out first, so that `serialize` sees only ordinary fields.
		const { plain, sections } = this.extractDocumentSequences();
		const command = serialize(plain, this.encoding);
		// `allocUnsafe` leaves old memory in place, so all 21 bytes have to be written below, the
		// zero response id included.
		const header = Buffer.allocUnsafe(21);
		// The total covers everything: 21 for the header, a command of 50 and a sequence of 45
		// give 116.
		header.writeInt32LE(
			sections.reduce((length, part) => length + part.length, header.length + command.length),
			0,
		);
		header.writeInt32LE(this.requestId, 4);
		header.writeInt32LE(0, 8);
		header.writeInt32LE(OP_MSG, 12);
		header.writeUInt32LE((this.moreToCome ? 2 : 0) | (this.exhaustAllowed ? 0x10000 : 0), 16);
		header[20] = 0; // the kind of the first section
		return [header, command, ...sections];
	}

	/** The command without the fields that travel beside it, and their bytes. */
	private extractDocumentSequences(): { plain: Document; sections: Uint8Array[] } {
		const sequences = Object.entries(this.command).filter(([, value]) => value instanceof DocumentSequence);
		if (!sequences.length) return { plain: this.command, sections: [] };
		// A shallow copy, so that deleting fields leaves the command whole and `toBin` can run
		// again.
		const plain = { ...this.command };
		for (const [field] of sequences) delete plain[field];
		return { plain, sections: sequences.flatMap(([, sequence]) => sequence.chunks) };
	}
}

export type WireRequest = OpQueryRequest | OpMsgRequest;
