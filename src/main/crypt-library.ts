import { accessSync } from 'node:fs';
import { join } from 'node:path';
import { distribution } from '@gannet/desktop-runtime/main';
import { createLogger } from '@gannet/gannet-logging';

const { log, veltoLogId } = createLogger('GANNET-MAIN');

/**
 * Tells the windows' hosts where the library is with which connections encrypt by themselves. What the user has put into the
 * environment counts before the one that comes with the program.
 */
export function locateCryptSharedLibrary(folder = join(distribution, 'deps', 'csfle', 'lib')): void {
	const errors: string[] = [];
	for (const extension of ['dll', 'so', 'dylib']) {
		const cryptSharedLibPath = join(folder, `velto_crypt_v1.${extension}`);
		try {
			accessSync(cryptSharedLibPath);
		} catch (error) {
			errors.push((error as Error).message);
			continue;
		}
		log.info(veltoLogId(1_001_000_125), 'AutoEncryption', 'Found VeltoDB Crypt library', {
			cryptSharedLibPath,
			externalOverride: process.env.GANNET_CRYPT_LIBRARY_PATH,
		});
		process.env.GANNET_CRYPT_LIBRARY_PATH ||= cryptSharedLibPath;
		return;
	}
	log.error(veltoLogId(1_001_000_124), 'AutoEncryption', 'No VeltoDB Crypt library available', { errors });
}
