/*
 * Cuts the body of a server's message into its encoded documents without decoding them. A reply is
 * built from a header and the body after it, and `parse` does the cutting on the first call; later
 * calls return the same first document. The sections are views of the body's memory, not copies,
 * so the body must stay unchanged while they are in use.
 */
import { VeltoParseError, VeltoRuntimeError } from '../../errors';

export interface MessageHeader {
	/**
	 * Counts the 16 header bytes too.
	 */
	length: number;
	requestId: number;
	responseTo: number;
	opCode: number;
	fromCompressed?: boolean;
}

/** A document that the body holds at `position`; never reads outside the body. */
function takeDocument(body: Buffer, position: number): Buffer {
	// Fewer than 4 bytes left gives 0, which the next check rejects.
	const length = position + 4 <= body.length ? body.readInt32LE(position) : 0;
	// An empty document already takes 5 bytes, 4 for its length and a closing zero. At position 5
	// of a 40-byte body, a length of 35 fits and 36 throws.
	if (length < 5 || position + length > body.length) {
		throw new VeltoParseError('The server sent a message that breaks off');
	}
	return body.subarray(position, position + length);
}

/** The answer to an `OpQueryRequest`. */
export class OpReply {
	readonly moreToCome = false;
	readonly sections: Buffer[] = [];
	private parsed = false;
	/**
	 * `declare` creates no property, so these are undefined until `parse` has run.
	 */
	declare responseFlags: number;
	declare cursorId: bigint;
	declare startingFrom: number;
	declare numberReturned: number;
	declare cursorNotFound: boolean;
	declare queryFailure: boolean;
	declare shardConfigStale: boolean;
	declare awaitCapable: boolean;

	constructor(
		readonly header: MessageHeader,
		readonly data: Buffer,
	) {}

	get isParsed(): boolean {
		return this.parsed;
	}

	/** The first document, if there is one. */
	parse(): Buffer | undefined {
		if (this.parsed) return this.sections[0];
		const { data } = this;
		// The fixed fields take 20 bytes: flags 4, cursor id 8, starting position 4 and count 4.
		if (data.length < 20) throw new VeltoParseError('The server sent a message that breaks off');
		this.responseFlags = data.readInt32LE(0);
		this.cursorId = data.readBigInt64LE(4);
		this.startingFrom = data.readInt32LE(12);
		this.numberReturned = data.readInt32LE(16);
		// Without this a negative count would skip the loop and look like an empty reply.
		if (this.numberReturned < 0) {
			throw new RangeError(`OP_REPLY numberReturned is an invalid array length ${this.numberReturned}`);
		}
		this.cursorNotFound = (this.responseFlags & 1) !== 0;
		this.queryFailure = (this.responseFlags & 2) !== 0;
		this.shardConfigStale = (this.responseFlags & 4) !== 0;
		this.awaitCapable = (this.responseFlags & 8) !== 0;
		let position = 20;
		for (let count = 0; count < this.numberReturned; count++) {
			const document = takeDocument(data, position);
			this.sections.push(document);
			position += document.length;
		}
		this.parsed = true;
		return this.sections[0];
	}
}

export class OpMsgResponse {
	readonly responseFlags: number;
	readonly checksumPresent: boolean;
	/** Another reply follows without a request. */
	readonly moreToCome: boolean;
	readonly exhaustAllowed: boolean;
	readonly sections: Buffer[] = [];
	private parsed = false;

	constructor(
		readonly header: MessageHeader,
		readonly data: Buffer,
	) {
		// The flags are read here and not in `parse`, so `moreToCome` is known before the
		// documents are touched.
		if (data.length < 4) throw new VeltoParseError('The server sent a message that breaks off');
		this.responseFlags = data.readInt32LE(0);
		this.checksumPresent = (this.responseFlags & 1) !== 0;
		this.moreToCome = (this.responseFlags & 2) !== 0;
		this.exhaustAllowed = (this.responseFlags & 0x10000) !== 0;
	}

	get isParsed(): boolean {
		return this.parsed;
	}

	parse(): Buffer | undefined {
		if (this.parsed) return this.sections[0];
		// A checksum takes the last 4 bytes: a body of 50 then ends its sections at 46. Otherwise
		// those bytes would be read as another section.
		const end = this.data.length - (this.checksumPresent ? 4 : 0);
		let position = 4;
		while (position < end) {
			const kind = this.data[position++];
			// Kind 1 is a document sequence, which requests may send but which isn't accepted in a
			// reply.
			if (kind === 1) throw new VeltoRuntimeError('OP_MSG Payload Type 1 detected unsupported protocol');
			if (kind !== 0) throw new VeltoRuntimeError(`The server sent a section of the unknown kind ${kind}`);
			const document = takeDocument(this.data, position);
			this.sections.push(document);
			position += document.length;
		}
		this.parsed = true;
		return this.sections[0];
	}
}

export type WireReply = OpReply | OpMsgResponse;
