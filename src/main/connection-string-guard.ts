import { findRisks } from '@gannet/connection-info';
import { redactConnectionString } from '@gannet/connection-string';
import type { DesktopRuntime, DesktopWindow } from '@gannet/desktop-runtime/main';
import { dialogIcon } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';

const { log: guardLog, veltoLogId } = createLogger('VALIDATE-CONNECTION-STRING-UTIL');
const { log } = createLogger('GANNET-AUTO-CONNECT-MAIN');

function needsConfirmation(connectionString: string) {
	let options: string[];
	try {
		options = findRisks({ connectionString });
	} catch {
		return true; // nobody can read it
	}
	if (options.length === 0) return false;
	guardLog.warn(
		veltoLogId(1_001_000_291),
		'ValidateConnectionStringUtil',
		'Connection string contains disallowed options',
		{ options, connectionString: redactConnectionString(connectionString) },
	);
	return true;
}

/** Asks the user about a connection string that may be a trap. True means: don't connect. */
export async function shouldBlockAutoConnect(
	{ connectionString, trustedConnectionString }: { connectionString?: string; trustedConnectionString?: boolean },
	runtime: Pick<DesktopRuntime, 'showMessageBox'>,
	window?: DesktopWindow,
) {
	// A trusted string is checked, too: its oddities belong into the log.
	if (!connectionString || !needsConfirmation(connectionString) || trustedConnectionString) return false;

	const redacted = redactConnectionString(connectionString);
	process.stderr.write(
		`The "${redacted}" connection string contains options that are typically not set by default and may present a security risk. You are required to confirm this connection attempt. Set --trustedConnectionString to allow connecting to any connection string without confirmation. Do not use this flag if you do not trust the source of the connection string.\n`,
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
			detail: `This VeltoDB connection string contains options that are typically not set by default and may present a security risk. Are you sure that you want to connect to this cluster?\n\n${redacted}`,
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
