/*
 * Gives each run a log file and keeps lines that are logged before it exists. Those lines wait in
 * an array shared by the module, until openLogFile has a writer, empties the array into it and
 * sends later lines straight there. Lines from the windows reach the same writer through the
 * endpoint, and an exit handler ends it. A failure on the way is printed and goes no further. If
 * the writer has a path, an event of the application opens a dialog that can show, copy or unpack
 * the file.
 */
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, mkdtemp } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { constants, createGunzip } from 'node:zlib';
import { openPath, showItemInFolder } from '@gannet/desktop-runtime/main';
import type { MainEndpoint } from '@gannet/ferrule-ipc';
import { dialogIcon } from '@gannet/gannet-build-settings';
import { createLogger, debug, forwardLogLines } from '@gannet/gannet-logging';
import { describeError } from '@gannet/gannet-utils';
import { getOsInfo } from '@gannet/get-os-info/host';
import { VeltoLogManager } from '@gannet/veltodb-log-writer/host';
import type { MainApplication } from './application';

const { log, veltoLogId } = createLogger('GANNET-MAIN');
const print = debug.extend('main:logging');

const earlyLines: string[] = [];

/** What Gannet can do without, though not as well: this one keeps the user's secrets. */
const optionalModules = { '@napi-rs/keyring': () => import('@napi-rs/keyring') };

/**
 * A module that loads gives an empty array and one that fails an array with one entry, so flat()
 * leaves the failures alone. Because each rejection is turned into a value, Promise.all doesn't
 * reject when an import fails.
 */
async function findMissingModules() {
	const attempts = Object.entries(optionalModules).map(([pkg, load]) =>
		load().then(
			() => [],
			error => [{ pkg, error: String(error) }],
		),
	);
	return (await Promise.all(attempts)).flat();
}

/** Keeps the lines of the first moments until there is a file for them. */
export const captureEarlyLogEvents = () => forwardLogLines(line => earlyLines.push(line));

function getLogsDirectory() {
	const { VELTODB_GANNET_TEST_LOG_DIR, LOCALAPPDATA, APPDATA } = process.env;
	if (VELTODB_GANNET_TEST_LOG_DIR) return VELTODB_GANNET_TEST_LOG_DIR;
	return process.platform === 'win32'
		? join(LOCALAPPDATA ?? APPDATA ?? homedir(), 'veltodb', 'gannet')
		: join(homedir(), '.veltodb', 'gannet');
}

/** Opens the log file of this run. Gannet works without one, too. */
export async function setupLogging(application: MainApplication) {
	try {
		await openLogFile(application);
	} catch (error) {
		print('Failure setting up logging!', error);
		// Without a file nothing would empty earlyLines, so from here on the lines are dropped.
		forwardLogLines(() => {});
	}
}

async function openLogFile(application: MainApplication) {
	const directory = getLogsDirectory();
	const reportPath = (error: Error, path: string) => print('Failed to access path', path, error);
	const manager = new VeltoLogManager({
		directory,
		gzip: true,
		retentionDays: 30,
		maxLogFileCount: 100,
		onerror: reportPath,
		onwarn: reportPath,
	});
	// With "recursive" this also succeeds when the directory is already there.
	await mkdir(directory, { recursive: true });
	const writer = await manager.createLogWriter();
	print('Writing log output to', writer.logFilePath);

	const [{ os_linux_dist, os_linux_release }, missingOptionalDeps] = await Promise.all([
		getOsInfo(),
		findMissingModules(),
	]);
	writer.info('GANNET-MAIN', veltoLogId(1_001_000_001), 'logging', 'Starting logging', {
		version: application.runtime.version,
		nodeVersion: process.versions.node,
		platform: process.platform,
		arch: process.arch,
		osReleaseName: os_linux_dist,
		osReleaseVersion: os_linux_release,
		pendingEarlyLogEventCount: earlyLines.length,
		missingOptionalDeps,
	});
	// Nothing is awaited between emptying the array and the switch below, so no line can end up in
	// the array after its last reading. The starting entry stands above these lines although they
	// are older.
	for (const line of earlyLines.splice(0)) writer.target.write(line);
	forwardLogLines(line => writer.target.write(line));

	const { endpoint } = application.runtime;
	logFatalErrors(endpoint);
	endpoint.on('gannet:log', (_, { line }: { line: string }) => writer.target.write(line));
	// The last entry has to be logged before the writer is ended, since it goes through the same
	// stream. The handler is done when end() calls back.
	application.addExitHandler(async () => {
		log.info(veltoLogId(1_001_000_003), 'app', 'Closing application');
		await new Promise<void>(resolve => writer.end(resolve));
	});
	const { logFilePath } = writer;
	if (logFilePath) application.on('show-log-file-dialog', () => showLogFileDialog(application, logFilePath));
	void manager.cleanupOldLogFiles();
}

/** Records the errors that nobody has caught, in this process and in the windows. */
function logFatalErrors(endpoint: MainEndpoint) {
	// The first call fixes the number and the kind, the second takes the error. A TypeError "x"
	// thrown in this process is logged as "Uncaught exception: TypeError: x", as String() adds its
	// name; one reported by a window has just its message: "Uncaught exception: x".
	const logFatal =
		(id: number, kind: string) =>
		({ message, stack }: ReturnType<typeof describeError>, text = message) =>
			log.fatal(veltoLogId(id), 'app', `Uncaught ${kind}: ${text}`, { message, stack });
	const logException = logFatal(1_001_000_002, 'exception');
	const logRejection = logFatal(1_001_000_294, 'rejection');
	// Prepended, so that the entry is written before listeners added earlier get their turn.
	process.prependListener('uncaughtException', thrown => logException(describeError(thrown), String(thrown)));
	process.prependListener('unhandledRejection', reason => logRejection(describeError(reason), String(reason)));
	endpoint.respondTo({
		'gannet:error:fatal': (_, error) => logException(error),
		'gannet:rejection:fatal': (_, error) => logRejection(error),
	});
}

async function showLogFileDialog({ runtime }: MainApplication, path: string) {
	const { button } = await runtime.showMessageBox(
		{
			type: 'info',
			icon: dialogIcon,
			title: 'Log file for this session',
			message: `The log file for this session can be found at ${path}`,
			detail: 'Some tools may not be able to read the log file until Gannet has exited.',
			buttons: ['OK', 'Copy to clipboard', 'Open Folder', 'Extract and open as .txt'],
			cancelButton: 0,
		},
		runtime.focusedWindow,
	);
	// The position of an action is the number of its button above, so both lists must keep the
	// same order.
	const actions = [
		{ act: () => {} },
		{ act: () => runtime.writeClipboard(path) },
		{ act: () => showItemInFolder(path) },
		{ act: async () => openPath(await extractLogFile(path)), failure: 'Error extracting log file' },
	];
	// A number without an action leaves both undefined, and nothing happens.
	const { act, failure } = actions[button] ?? {};
	try {
		await act?.();
	} catch (error) {
		print('Failed to show the log file', error);
		await runtime.showMessageBox({ type: 'error', title: failure, message: String(error) }, runtime.focusedWindow);
	}
}

/** Writes what the log of the running program holds so far into a text file. */
async function extractLogFile(logFilePath: string) {
	const textFile = join(await mkdtemp(join(tmpdir(), 'gannet_logs-')), `gannet_${basename(logFilePath, '.gz')}.txt`);
	print('Extracting partial logfile', { logFilePath, tempFilePath: textFile });
	// By default gunzip fails with "unexpected end of file" when the gzip trailer is missing; with
	// Z_SYNC_FLUSH it hands out what it could decode. The text file is complete before its path is
	// returned.
	await pipeline(
		createReadStream(logFilePath),
		// The file has no end yet
		createGunzip({ finishFlush: constants.Z_SYNC_FLUSH }),
		createWriteStream(textFile),
	);
	return textFile;
}
