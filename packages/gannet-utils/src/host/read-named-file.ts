import { createReadStream } from 'node:fs';
import { raceWithAbort } from '../abort';

/** Lists of revoked certificates are long. */
const longestMB = 100;

/**
 * Reads a file that a connection names. Strangers write connections, too, and a path can lead to a device that gives bytes
 * without an end, or none at all.
 */
export async function readNamedFile(path: string, signal = new AbortController().signal): Promise<Buffer> {
	const stream = createReadStream(path, { signal, highWaterMark: 2 ** 20 });
	const read = async () => {
		const parts: Buffer[] = [];
		let size = 0;
		for await (const part of stream) {
			size += part.length;
			if (size > longestMB * 2 ** 20) throw new Error(`${path} has more than ${longestMB} MB`);
			parts.push(part);
		}
		return Buffer.concat(parts);
	};
	return raceWithAbort(read(), signal);
}
