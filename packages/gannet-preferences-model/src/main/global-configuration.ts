import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { checkJSON, EJSON } from '@gannet/bson';
import { createLogger } from '@gannet/gannet-logging';
import { CORE_SCHEMA, load as parseYaml, YAMLException } from 'js-yaml';

const { log, veltoLogId } = createLogger('GANNET-PREFERENCES');

/** Where the administrator's file may stand; the first one counts. */
export function getGlobalConfigPaths() {
	const forTesting = process.env.GANNET_GLOBAL_CONFIG_FILE_FOR_TESTING;
	const installed =
		process.platform === 'win32'
			? resolve(process.execPath, '..', '..', 'veltodb-gannet.cfg')
			: '/etc/veltodb-gannet.conf';
	return forTesting ? [forTesting, installed] : [installed];
}

function parse(text: string): unknown {
	// A file of comments alone reads as null
	if (!text.trimStart().startsWith('{')) return parseYaml(text, { schema: CORE_SCHEMA }) ?? {};
	checkJSON(text);
	return EJSON.parse(text, { relaxed: true });
}

/** Editors and shells of Windows write UTF-16, and tell so at the beginning. */
function decodeText(bytes: Uint8Array): string {
	const [first, second] = bytes;
	const encoding =
		first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8';
	return new TextDecoder(encoding).decode(bytes);
}

/** What is wrong with the text. The parsers' own messages quote it, and it may hold a password. */
const describeFault = (error: unknown) =>
	error instanceof YAMLException
		? // A second document after "---" has no place of its own
			error.reason + (error.mark ? ` in line ${error.mark.line + 1}` : '')
		: 'It is not valid Extended JSON, or has a field twice';

/**
 * Reads the administrator's file. One that is there but can't be read or understood is an error: its restrictions must
 * not go missing because of a typing mistake.
 */
export async function readGlobalConfiguration(paths: string[]) {
	const errors: string[] = [];
	for (const filename of paths) {
		let text: string;
		try {
			text = decodeText(await readFile(filename));
		} catch (error) {
			const { message, code } = error as NodeJS.ErrnoException;
			const isMissing = code === 'ENOENT';
			log[isMissing ? 'info' : 'warn'](
				veltoLogId(1_001_000_153),
				'preferences',
				'Skipping global configuration file due to error',
				{ filename, error: message, code },
			);
			if (!isMissing) errors.push(`Could not read the global configuration file at ${filename}: ${message}`);
			continue;
		}
		if (!text) break;
		log.info(veltoLogId(1_001_000_154), 'preferences', 'Loading global configuration file', { filename });
		try {
			return { source: filename, values: parse(text), errors };
		} catch (error) {
			const fault = describeFault(error);
			log.error(veltoLogId(1_001_000_155), 'preferences', 'Invalid global configuration file', {
				filename,
				error: fault,
			});
			errors.push(`Invalid global configuration file at ${filename}: ${fault}`);
			return { source: filename, values: {}, errors };
		}
	}
	return { source: '<no global configuration file>', values: {}, errors };
}
