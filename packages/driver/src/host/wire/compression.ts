/*
 * Wraps a finished request in an OP_COMPRESSED message and unwraps such messages from the server.
 * Callers ask `canCompress` first, because `toBin` doesn't check the command itself. Both
 * directions share one layout after the 16-byte header: the inner operation code, the uncompressed
 * length, one byte for the compressor, then the data. The inner header isn't sent; `decompress`
 * rebuilds it from the outer one.
 */
import { promisify } from 'node:util';
import { deflate, inflate } from 'node:zlib';
import { VeltoDecompressionError } from '../../errors';
import { OP_COMPRESSED } from './constants';
import type { MessageHeader } from './replies';
import { OpMsgRequest, type WireRequest } from './requests';

/**
 * These numbers travel in the message as a single byte, so they must match what the server uses.
 */
export const Compressor = Object.freeze({ none: 0, snappy: 1, zlib: 2, zstd: 3 } as const);
export type CompressorName = keyof typeof Compressor;

/** Those that this runtime can use; only they are offered to a server. */
export const availableCompressors: readonly CompressorName[] = ['zlib'];

export interface CompressionOptions {
	agreedCompressor: CompressorName;
	zlibCompressionLevel?: number;
}

/** Commands that carry secrets: the size of a compressed message would tell about its content. */
export const uncompressibleCommands: ReadonlySet<string> = new Set([
	'hello',
	'ismaster',
	'isMaster',
	'saslStart',
	'saslContinue',
	'getnonce',
	'authenticate',
	'createUser',
	'updateUser',
	'copydbgetnonce',
	'copydbsaslstart',
	'copydb',
]);

const deflateBytes = promisify<Uint8Array, { level?: number }, Buffer>(deflate);
const inflateBytes = promisify<Uint8Array, { maxOutputLength: number }, Buffer>(inflate);

export const compress = ({ zlibCompressionLevel }: CompressionOptions, bytes: Uint8Array): Promise<Buffer> =>
	deflateBytes(bytes, { level: zlibCompressionLevel });

/** Another request in compressed form. */
export class OpCompressedRequest {
	constructor(
		private readonly request: WireRequest,
		private readonly options: CompressionOptions,
	) {}

	static canCompress(request: WireRequest): boolean {
		// The first key of a command is its name, so the order of keys matters here.
		const command = request instanceof OpMsgRequest ? request.command : request.query;
		return !uncompressibleCommands.has(Object.keys(command)[0] as string);
	}

	async toBin(): Promise<Uint8Array[]> {
		const message = Buffer.concat(this.request.toBin());
		// The 16 header bytes are left out; only what follows them is compressed.
		const body = message.subarray(16);
		const compressed = await compress(this.options, body);
		const header = Buffer.alloc(16);
		// 25 is the header's 16 bytes plus 9 of details: a body compressed to 60 bytes makes a
		// message of 85.
		header.writeInt32LE(25 + compressed.length, 0);
		header.writeInt32LE(this.request.requestId, 4);
		header.writeInt32LE(OP_COMPRESSED, 12);
		const details = Buffer.alloc(9);
		details.writeInt32LE(message.readInt32LE(12), 0);
		details.writeInt32LE(body.length, 4);
		details[8] = Compressor[this.options.agreedCompressor];
		return [header, details, compressed];
	}
}

/** The message that a compressed one holds. */
export async function decompress(
	header: MessageHeader,
	body: Buffer,
	maxLength: number,
): Promise<{ header: MessageHeader; body: Buffer }> {
	const opCode = body.readInt32LE(0);
	const length = body.readInt32LE(4);
	const compressor = body[8];
	const compressed = body.subarray(9);
	// This must precede inflating, since the announced length becomes the limit for the output.
	if (length < 0 || length > maxLength) {
		throw new VeltoDecompressionError(`The server sent a compressed message of ${length} bytes`);
	}
	let message = compressed;
	if (compressor === Compressor.zlib) {
		try {
			// zlib refuses a limit of 0, hence 1 for an empty message; the length check below
			// still catches a surplus byte.
			message = await inflateBytes(compressed, { maxOutputLength: length || 1 });
		} catch (cause) {
			throw new VeltoDecompressionError('The server sent a message that can’t be decompressed', { cause });
		}
	} else if (compressor !== Compressor.none) {
		throw new VeltoDecompressionError(
			`The server sent a message compressed in a way that wasn't agreed (${compressor})`,
		);
	}
	if (message.length !== length) throw new VeltoDecompressionError('The server sent a message of a wrong length');
	// The ids stay those of the outer header, and `length` counts 16 header bytes again, as if the
	// message had come uncompressed.
	return { header: { ...header, opCode, length: length + 16, fromCompressed: true }, body: message };
}
