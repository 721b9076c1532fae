import { type ForcedOptions, findBorrowedCredentials, findRisks } from '@gannet/connection-info';
import { redactConnectionString } from '@gannet/connection-string';
import type { DesktopRuntime, DesktopWindow } from '@gannet/desktop-runtime/main';
import { dialogIcon } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';

const { log: guardLog, veltoLogId } = createLogger('VALIDATE-CONNECTION-STRING-UTIL');
const { log } = createLogger('GANNET-AUTO-CONNECT-MAIN');

interface GivenConnection {
	connectionString?: string;
	trustedConnectionString?: boolean;
	/** What the settings add to the connection string */
	forced?: ForcedOptions;
}

const unusualOptions = 'contains options that are typically not set by default and may present a security risk.';

/** What the user should know of the connection string, as the end of a sentence; nothing when there is no reason to ask. */
function findWarning(connectionString: string, forced?: ForcedOptions): string | undefined {
	let options: string[];
	let credentials: string | undefined;
	try {
		options = findRisks({ connectionString }, forced);
		credentials = findBorrowedCredentials({ connectionString }, forced);
	} catch {
		return unusualOptions; // nobody can read it
	}
	if (options.length === 0) return undefined;
	guardLog.warn(
		veltoLogId(1_001_000_291),
		'ValidateConnectionStringUtil',
		'Connection string contains disallowed options',
		{ options, connectionString: redactConnectionString(connectionString) },
	);
	// Where the server gets something, what isn't in the string isn't blamed on it.
	const isUnusual = !credentials || options.some(name => connectionString.includes(name.split('.', 1)[0]));
	return [isUnusual && unusualOptions, credentials && `gives the server ${credentials}.`].filter(Boolean).join(' It ');
}

/** Asks the user about a connection string that may be a trap. True means: don't connect. */
export async function shouldBlockAutoConnect(
	{ connectionString, trustedConnectionString, forced }: GivenConnection,
	runtime: Pick<DesktopRuntime, 'showMessageBox'>,
	window?: DesktopWindow,
) {
	// A trusted string is checked, too: its oddities belong into the log.
	const warning = connectionString && findWarning(connectionString, forced);
	if (!warning || trustedConnectionString) return false;

	const redacted = redactConnectionString(connectionString);
	process.stderr.write(
		`The "${redacted}" connection string ${warning} You are required to confirm this connection attempt. Set --trustedConnectionString to allow connecting to any connection string without confirmation. Do not use this flag if you do not trust the source of the connection string.\n`,
	);
	log.info(
		veltoLogId(1_001_000_292),
		'validation',
		'Asking for confirmation on whether to automatically connect with connection string',
		{ connectionString: redacted },
	);
	const { button } = await runtime.showMessageBox(
		{
			type: 'info',
			icon: dialogIcon,
			title: 'Connect to a VeltoDB deployment',
			message: 'Are you sure that you want to proceed?',
			detail: `This VeltoDB connection string ${warning} Are you sure that you want to connect to this cluster?\n\n${redacted}`,
			buttons: ['Connect', 'Cancel'],
			defaultButton: 1,
		},
		window,
	);
	const positive = button === 0;
	log.info(
		veltoLogId(1_001_000_293),
		'validation',
		'Received confirmation on whether to automatically connect with connection string',
		{ connectionString: redacted, positive },
	);
	return !positive;
}
