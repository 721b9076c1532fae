import { mkdir, open } from 'node:fs/promises';
import { EOL } from 'node:os';
import { basename, join } from 'node:path';
import { finished } from 'node:stream/promises';
import { deserialize, EJSON } from '@gannet/bson';
import { getAppName, getStoragePath } from '@gannet/gannet-utils';
import type { WriteFailure } from './import-writer';

/** Keeps the documents that weren't imported, with the reasons. */
export interface ErrorLog {
	readonly path: string;
	add(error: WriteFailure): void;
	/** Fails when not all of it could be written. */
	close(): Promise<void>;
}

/** Begins the log of an import anew. Nobody but its owner may read the documents in it. */
export async function createErrorLog(importedFile: string): Promise<ErrorLog> {
	const name = getAppName();
	if (!name) throw new Error('cannot access user data folder path');
	const folder = join(getStoragePath(), name, 'ImportErrorLogs');
	await mkdir(folder, { recursive: true });
	const path = join(folder, `import-${basename(importedFile)}.log`);
	const file = await open(path, 'w', 0o600);
	await file.chmod(0o600);

	const stream = file.createWriteStream();
	stream.on('error', () => {}); // an import doesn't end for its log's sake, and `close` tells
	return {
		path,
		add: ({ name, message, index, code, op, errInfo }) => {
			const document = op && deserialize(op, { promoteValues: false, bsonRegExp: true });
			stream.write(EJSON.stringify({ name, message, index, code, op: document, errInfo }) + EOL);
		},
		close: () => finished(stream.end()),
	};
}
