/*
 * Checks the wire layer without a server: messages are built in memory and their bytes are read
 * back at fixed offsets, or hand-made bytes are given to the readers. The first tests go from a
 * request to its bytes and to the event that tells of it, the later ones from bytes to replies,
 * whole messages, decompressed bodies and single fields. Most offsets count from the message
 * start, where a header of 16 bytes holds length, request id, id answered to and opcode, four
 * bytes each, little-endian.
 */
import { type Document, deserialize, serialize } from '@gannet/bson';
import { expect, test } from 'vitest';
import { CommandStartedEvent, extractCommand } from '../command-events';
import { MessageReader } from '../connection/message-reader';
import { decompress, OpCompressedRequest } from './compression';
import { documentsOf, RawDocument } from './raw-document';
import { OpMsgResponse, OpReply } from './replies';
import { DocumentSequence, OpMsgRequest, OpQueryRequest } from './requests';

/**
 * The replies under test get their content from the body alone, so one zeroed header does for
 * them.
 */
const header = { length: 0, requestId: 0, responseTo: 0, opCode: 0 };
const join = (parts: Uint8Array[]) => Buffer.concat(parts);

test('a command is one message with its documents beside it', () => {
	const documents = new DocumentSequence('documents', [{ a: 1 }]);
	// The sum is the encoded size so far: kind byte 1, size field 4, the name "documents" with its
	// zero 10, then 12 bytes for { a: 1 } and 13 for { bb: 2 }. The second document is handed over
	// together with its bytes.
	expect(documents.push({ bb: 2 }, serialize({ bb: 2 }))).toBe(1 + 4 + 10 + 12 + 13);
	const command = { insert: 'c', documents, updates: new DocumentSequence('updates') };
	const message = join(new OpMsgRequest('db', command, { exhaustAllowed: true }).toBin());
	expect(message.readInt32LE(0)).toBe(message.length);
	// 65536 is bit 16 of the flags, which stands for exhaustAllowed; 0 says that the message
	// answers no other.
	expect([message.readInt32LE(8), message.readInt32LE(12), message.readUInt32LE(16)]).toEqual([0, 2013, 65536]);
	expect(message[20]).toBe(0);
	// Byte 20 is the kind of the first section and its document starts at 21. That document begins
	// with its own length, so adding the length gives the place where the sequences start. Neither
	// sequence may show up in the command itself.
	const end = 21 + message.readInt32LE(21);
	expect(deserialize(message.subarray(21, end))).toEqual({ insert: 'c', $db: 'db' });
	// A sequence without documents is still written: kind 1, then size 12, which is 4 for the size
	// field and 8 for "updates" with its zero.
	expect(message.subarray(end)).toEqual(join([documents.toBin(), Buffer.from('\x01\x0c\0\0\0updates\0')]));
});

test('nobody waits for the answer to an unacknowledged write, unless told to', () => {
	// The flags follow the 16 header bytes. The value 2 is the bit moreToCome, which w: 0 sets by
	// itself; an explicit false wins over that.
	const flags = (options?: object) =>
		join(new OpMsgRequest('db', { insert: 'c', writeConcern: { w: 0 } }, options).toBin()).readUInt32LE(16);
	expect([flags(), flags({ moreToCome: false })]).toEqual([2, 0]);
});

test('the first greeting is a query on the command namespace', () => {
	const request = new OpQueryRequest('admin', { ismaster: 1 }, { secondaryOk: true, returnFieldSelector: {} });
	request.batchSize = 5;
	const message = join(request.toBin());
	expect(message.readInt32LE(0)).toBe(message.length);
	// 2004 is the opcode of a query, and 4 is the flag bit for secondaryOk. The namespace follows
	// at byte 20 and takes 11 bytes with its closing zero, so skip lies at 31, the batch size at
	// 35 and the query at 39.
	expect([message.readInt32LE(12), message.readInt32LE(16)]).toEqual([2004, 4]);
	expect(message.toString('latin1', 20, 31)).toBe('admin.$cmd\0');
	expect([message.readInt32LE(31), message.readInt32LE(35)]).toEqual([0, 5]);
	expect(deserialize(message.subarray(39))).toEqual({ ismaster: 1 });
	expect(() => new OpQueryRequest('a\0', {})).toThrow('Namespace cannot contain a null character');
	expect(() => new OpQueryRequest(1 as never, {})).toThrow('Database name must be a string for a query');
});

test('a query with modifiers is told as the command that it stands for', () => {
	const query = { $query: { a: 1 }, $orderby: { a: 1 }, $maxTimeMS: 5 };
	// The constructor takes a database and aims at its command namespace, so ns is replaced here
	// to get a query on a collection.
	const request = Object.assign(new OpQueryRequest('db', query), { ns: 'db.c' });
	expect(extractCommand(request)).toEqual({
		find: 'c',
		filter: { a: 1 },
		sort: { a: 1 },
		maxTimeMS: 5,
		skip: 0,
		batchSize: 0,
	});
});

// Each row gives the command, what the event shows of it, and its commandObj. A hello counts as
// sensitive only through its speculativeAuthenticate; a plain one is shown in full, with $db.
test.each([
	[{ saslStart: 1, payload: 'secret' }, {}, { saslStart: true }],
	[{ hello: 1, speculativeAuthenticate: { payload: 'secret' } }, {}, { hello: true }],
	[{ hello: 1 }, { hello: 1, $db: 'admin' }, undefined],
])('tells of %j only what is no secret', (command: Document, told, commandObj) => {
	const event = new CommandStartedEvent({ address: 'a:1' }, new OpMsgRequest('admin', command), null);
	expect(event.command).toEqual(told);
	expect(event.commandObj).toEqual(commandObj);
});

/**
 * The four zero bytes are the flags that come before the first section.
 */
const replyBody = (...sections: Uint8Array[]) => join([Buffer.alloc(4), ...sections]);
const kind = (value: number) => Buffer.from([value]);
const encoded = serialize({ ok: 1 });

test('answers are read in both forms', () => {
	const response = new OpMsgResponse(header, replyBody(kind(0), encoded));
	expect(deserialize(response.parse() as Buffer)).toEqual({ ok: 1 });
	// Parsing again gives the identical buffer, not an equal copy.
	expect(response.parse()).toBe(response.sections[0]);

	// The fixed part of an old reply: flags at 0, cursor id at 4, starting position at 12, number
	// of documents at 16. Flags of 9 are 1 + 8, so cursorNotFound and awaitCapable are set and
	// queryFailure, which is 2, is not.
	const prefix = Buffer.alloc(20);
	prefix.writeInt32LE(9, 0);
	prefix.writeInt32LE(1, 16);
	const reply = new OpReply(header, join([prefix, encoded]));
	expect(deserialize(reply.parse() as Buffer)).toEqual({ ok: 1 });
	expect(reply).toMatchObject({ cursorNotFound: true, awaitCapable: true, queryFailure: false });
	prefix.writeInt32LE(-1, 16);
	expect(() => new OpReply(header, prefix).parse()).toThrow('invalid array length -1');
});

// The last two bodies give a wrong length in the document itself: one byte more than there is, and
// 255 four times, which reads as -1.
test.each([
	['documents beside the command', replyBody(kind(1), encoded), 'Payload Type 1'],
	['a section of a kind that doesn’t exist', replyBody(kind(0), encoded, kind(7), encoded), 'unknown kind 7'],
	['a document longer than the message', replyBody(kind(0), encoded.subarray(0, -1)), 'breaks off'],
	['a document of a negative length', replyBody(kind(0), Buffer.from([255, 255, 255, 255, 0])), 'breaks off'],
])('refuses an answer with %s', (_, body, reason) => {
	expect(() => new OpMsgResponse(header, body).parse()).toThrow(reason);
});

test('messages arrive whole, wherever the stream is cut', () => {
	const messages = [{ a: 1 }, { b: 'text' }, { c: [1, 2, 3] }].map(command =>
		join(new OpMsgRequest('db', command).toBin()),
	);
	const stream = join(messages);
	// Both ends are included, so one of the two chunks is empty in the first and the last round.
	// Cuts within a length field or a header are among the rest.
	for (let cut = 0; cut <= stream.length; cut++) {
		const received: Buffer[] = [];
		const reader = new MessageReader(() => 1000);
		for (const chunk of [stream.subarray(0, cut), stream.subarray(cut)]) {
			// The message is copied at once, so the comparison below doesn't depend on what
			// becomes of the reader's memory.
			reader.push(chunk, message => received.push(Buffer.from(message)));
		}
		expect(received).toEqual(messages);
	}
	// 15 is less than a header, 1001 is one over the limit given to the reader. Just 16 bytes are
	// pushed, so the length alone has to lead to the refusal.
	for (const length of [15, 1001, -1]) {
		const message = Buffer.alloc(16);
		message.writeInt32LE(length);
		expect(() => new MessageReader(() => 1000).push(message, () => {})).toThrow(`${length} bytes`);
	}
});

test('a message survives compression, and a lie about its size is found', async () => {
	const request = new OpMsgRequest('db', { find: 'c', filter: { text: 'a'.repeat(500) } });
	const plain = join(request.toBin());
	const message = join(await new OpCompressedRequest(request, { agreedCompressor: 'zlib' }).toBin());
	expect(message.length).toBeLessThan(plain.length);
	// 2012 marks a compressed message. After the header come the opcode of the message inside and
	// its size without a header, hence the 16 taken off.
	expect([message.readInt32LE(0), message.readInt32LE(12), message.readInt32LE(16), message.readInt32LE(20)]).toEqual([
		message.length,
		2012,
		2013,
		plain.length - 16,
	]);
	const inner = await decompress(header, message.subarray(16), 1000);
	expect(inner).toMatchObject({ body: plain.subarray(16), header: { opCode: 2013, fromCompressed: true } });
	// The stated size becomes 100, though the text alone has 500 bytes. With a limit of 1000 the
	// mismatch shows while decompressing; with a limit of 50 the stated size is already too much.
	message.writeInt32LE(100, 20);
	await expect(decompress(header, message.subarray(16), 1000)).rejects.toThrow('can’t be decompressed');
	await expect(decompress(header, message.subarray(16), 50)).rejects.toThrow('100 bytes');
	expect(OpCompressedRequest.canCompress(new OpMsgRequest('admin', { saslStart: 1 }))).toBe(false);
});

test('fields are found in an encoded document, past values of every kind', () => {
	const document = {
		text: 'ö',
		binary: new Uint8Array(3),
		expression: /a/i,
		date: new Date(0),
		nothing: null,
		inner: { n: 1.5 },
		list: [{ a: 1 }, { b: 2 }],
		big: 2n ** 60n,
		yes: true,
	};
	const raw = new RawDocument(serialize(document));
	expect(raw.text('text')).toBe('ö');
	expect(raw.document('inner')?.number('n')).toBe(1.5);
	expect([raw.bigint('big'), raw.number('yes'), raw.number('text'), raw.has('missing')]).toEqual([
		2n ** 60n,
		1,
		undefined,
		false,
	]);
	// Each document has two bounds, start and end, so a list of two gives four numbers.
	expect(documentsOf(raw.encoded('list') as Buffer)).toHaveLength(4);
	const bytes = serialize({ a: 'text' });
	// In these 17 bytes, 0 is the low byte of the length, 4 the type of the field, 7 the low byte
	// of the text's length, and the last one the closing zero. Each is replaced by 77 in a copy,
	// so one fault is tested at a time.
	for (const position of [0, 4, 7, bytes.length - 1]) {
		expect(() => new RawDocument(bytes.with(position, 77))).toThrow('The server sent');
	}
});

test('the text of an error may be cut off within a character', () => {
	const bytes = serialize({ ok: 0, errmsg: 'no é' });
	// The last bytes are the two of é, the zero of the text and the zero of the document. The
	// third from the end is therefore the second half of é; as a space it leaves a lone first
	// half, which must decode to a replacement character and not throw.
	const cut = new RawDocument(bytes.with(bytes.length - 3, 32));
	expect(cut.decode()).toEqual({ ok: 0, errmsg: 'no \ufffd ' });
});
