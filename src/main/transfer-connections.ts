/*
 * Carries out an export or import asked for on the command line and reports the outcome in the
 * exit code. The storage is initialised first and then handed to transfer, which signals failure
 * by throwing. Its errors are printed on one line, while those of the initialisation and uncaught
 * ones go through end. The runtime quits in each case.
 */
import type { GannetConnectionStorage } from '@gannet/connection-storage/main';
import type { AllPreferences, PreferenceLayers } from '@gannet/gannet-preferences-model';
import { StorageError } from '@gannet/gannet-preferences-model/main';
import { chosenFiles } from '@gannet/gannet-user-data/host';
import type { GannetApplication } from './application';

type Request = Partial<Pick<AllPreferences, 'exportConnections' | 'importConnections' | 'passphrase'>>;

/**
 * Prints a line. The names in it may come from a stranger's file, and a terminal would carry out their control characters:
 * some fill the clipboard.
 */
const print = (write: typeof console.log, text: string) => write(text.replace(/\p{Cc}/gu, ' '));

/** Carries saved connections to a file or from one, without a window, and ends the program. */
export async function transferConnections(
	application: GannetApplication,
	globalPreferences: PreferenceLayers,
	request: Request,
) {
	// The message of a StorageError is enough for the user; other errors are printed whole, with
	// their stack.
	const end = (reason: string, error: unknown) => {
		if (error instanceof StorageError) console.error(error.message);
		else console.error(reason, error);
		process.exitCode = 1;
		return application.runtime.quit();
	};
	// Registered before the storage is opened, so that errors outside the awaited calls end the
	// program as well.
	process.on('uncaughtException', error => end('Exiting due to uncaughtException:', error));
	process.on('unhandledRejection', error => end('Exiting due to unhandledRejection:', error));
	let storage: GannetConnectionStorage;
	try {
		storage = await application.init(globalPreferences);
	} catch (error) {
		return end('Exiting due to try/catch:', error);
	}
	try {
		const removeSecrets = application.preferences.getPreferences().protectConnectionStrings;
		await transfer(storage, request, removeSecrets);
	} catch (error) {
		print(console.error, `Failed to perform operation ${(error as Error).message}`);
		process.exitCode = 1;
	}
	await application.runtime.quit();
}

async function transfer(
	storage: GannetConnectionStorage,
	{ exportConnections: target, importConnections: source, passphrase }: Request,
	removeSecrets: boolean,
) {
	// Says whether there is a passphrase without printing it; an empty one counts as none.
	const remark = `(${passphrase ? 'with' : 'without'} passphrase)`;
	const trackingProps = { context: 'CLI' };
	// An empty name is falsy and would skip both branches below, so the program would end as if it
	// had succeeded.
	if (target === '' || source === '') {
		throw new Error('--export-connections and --import-connections need the name of a file');
	}
	if (target && source) throw new Error('Cannot specify both --export-connections and --import-connections');
	if (target) {
		print(console.log, `Exporting connections to "${target}" ${remark}`);
		const options = { passphrase, removeSecrets, trackingProps };
		const { content, withoutSecrets } = await storage.exportConnections({ options });
		await chosenFiles.writePrivate(target, content);
		if (withoutSecrets.length > 0) {
			const names = withoutSecrets.join(', ');
			print(console.error, `The file lacks the passwords of ${names}: credential storage can't be read.`);
		}
		// Checked after writing: the file with the readable connections stays, but the exit code
		// becomes 1. Missing passwords, in contrast, are only mentioned.
		const { count, folder } = await storage.findUnreadable();
		if (count > 0) throw new Error(`${count} connections in ${folder} can't be read and are missing in the file`);
	}
	if (source) {
		print(console.log, `Importing connections from "${source}" ${remark}`);
		const options = { passphrase, trackingProps };
		await storage.importConnections({ content: await chosenFiles.read(source), options });
		// Just a warning: the connections have been imported, and the exit code is left alone.
		if (!storage.hasKeyring) console.error('Gannet cannot access credential storage. Passwords are not saved.');
	}
}
