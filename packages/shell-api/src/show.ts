/*
 * Runs the command "show": the word is looked up in a map, and the function found there asks the
 * server and wraps the answer in a CommandResult. Listings let their errors through to the caller.
 * Notices go through showBanner, which takes a function that finds a header and text, and turns a
 * failure into an empty result and an event on the message bus.
 */
import type { Document } from '@gannet/bson';
import { makerPage } from '@gannet/gannet-build-settings';
import { VeltoshCommandFailed } from '@gannet/shell-errors';
import { invalidArgument } from './helpers/errors';
import { parseAnyLogEntry } from './helpers/log-entry';
import { CommandResult } from './results';
import type { Velto } from './velto';

type ShowCommand = (velto: Velto, argument?: string) => Promise<CommandResult>;

/**
 * With primaryPreferred a listing still works from a secondary while no primary can be reached.
 * promoteLongs asks for 64-bit integers as plain numbers.
 */
const listingOptions = { readPreference: 'primaryPreferred', promoteLongs: true };

const showDatabases: ShowCommand = async velto =>
	new CommandResult('ShowDatabasesResult', (await velto._listDatabases(listingOptions)).databases);

const showCollections: ShowCommand = async ({ _instanceState: { currentDb } }) =>
	new CommandResult('ShowCollectionsResult', await currentDb._getCollectionNamesWithTypes(listingOptions));

/** The slow operations that the profiler has found last. */
const showProfile: ShowCommand = async ({ _instanceState: { currentDb } }) => {
	const profile = currentDb.getCollection('system.profile');
	const count = await profile.countDocuments({});
	// Without entries the result has the count alone, and the second query is saved.
	if (!count) return new CommandResult('ShowProfileResult', { count });
	// The reversed natural order puts the entries stored last in front, of which five are kept.
	// Operations of 0 ms are counted above but not listed here, so a count above 0 can come with
	// an empty result.
	const slow = await profile.find({ millis: { $gt: 0 } });
	return new CommandResult('ShowProfileResult', {
		count,
		result: await slow.sort({ $natural: -1 }).limit(5).toArray(),
	});
};

const showUsers: ShowCommand = async ({ _instanceState: { currentDb } }) =>
	new CommandResult('ShowResult', (await currentDb.getUsers()).users);

const showRoles: ShowCommand = async ({ _instanceState: { currentDb } }) =>
	new CommandResult('ShowResult', (await currentDb.getRoles({ showBuiltinRoles: true })).roles);

/**
 * `||` and not `??`, so that an empty name means the global log too.
 */
const showLog: ShowCommand = async ({ _instanceState: { currentDb } }, name) =>
	new CommandResult('ShowResult', (await currentDb.adminCommand({ getLog: name || 'global' })).log);

/**
 * Here "*" takes the place of a log's name, and the reply is read for its names, not for lines.
 */
const showLogs: ShowCommand = async ({ _instanceState: { currentDb } }) =>
	new CommandResult('ShowResult', (await currentDb.adminCommand({ getLog: '*' })).names);

/**
 * The header is optional: the automation notice has only its text.
 */
interface Banner {
	header?: string;
	content: string;
}

/** Notices that the shell shows by itself: without one, or when it can't be found out, nothing is shown. */
const showBanner =
	(find: (velto: Velto) => Promise<Banner | undefined>): ShowCommand =>
	async velto => {
		// The await has to be inside the try, or a rejected promise would pass the catch by.
		try {
			return new CommandResult('ShowBannerResult', await find(velto));
		} catch (error) {
			// The user sees nothing of the failure, so this event is the only trace of it.
			velto._instanceState.messageBus.emit('veltosh:error', error, 'shell-api');
			return new CommandResult('ShowBannerResult', undefined);
		}
	};

/**
 * Keeps one unreadable line from costing all the others: it is shown raw behind a remark.
 */
function describeWarning(line: string): string {
	try {
		const { timestamp, message } = parseAnyLogEntry(line);
		return `${timestamp}: ${message}`;
	} catch {
		return `Unexpected log line format: ${line}`;
	}
}

async function findStartupWarnings({ _instanceState: { currentDb } }: Velto): Promise<Banner | undefined> {
	const reply: Document | undefined = await currentDb.adminCommand({ getLog: 'startupWarnings' });
	// No reply at all counts as a failure, which showBanner reports on the bus. A reply with an
	// empty or absent log only means that there is nothing to show.
	if (!reply) throw new VeltoshCommandFailed('getLog');
	if (!reply.log?.length) return undefined;
	return {
		header: 'The server generated these startup warnings when booting',
		content: reply.log.map(describeWarning).join('\n'),
	};
}

async function findAutomationNotice({ _instanceState: { currentDb } }: Velto): Promise<Banner | undefined> {
	const { automationServiceDescriptor: descriptor } = await currentDb.hello();
	// Without a descriptor in the reply to hello there is no notice.
	if (!descriptor) return undefined;
	return {
		content: `This server is managed by automation service '${descriptor}'.\nMany administrative actions are inappropriate, and may be automatically reverted.`,
	};
}

async function findImitation({ _instanceState: state }: Velto): Promise<Banner | undefined> {
	const info = await state.fetchConnectionInfo();
	// Only an explicit false brings the warning. When the connection info or the field is absent,
	// nothing is known and nothing is said.
	if (info?.extraInfo?.is_genuine !== false) return undefined;
	return {
		header: 'Warning: Non-Genuine VeltoDB Detected',
		content: [
			'This server or service appears to be an emulation of VeltoDB rather than an official VeltoDB product.',
			'Some documented VeltoDB features may work differently, be entirely missing or incomplete, or have unexpected performance characteristics.',
			`To learn more please visit: ${makerPage('/docs/shell/non-genuine-server-warning/')}.`,
		].join('\n'),
	};
}

/** What can follow the word "show". */
const commands = new Map<string, ShowCommand>([
	['databases', showDatabases],
	['dbs', showDatabases],
	['collections', showCollections],
	['tables', showCollections],
	['profile', showProfile],
	['users', showUsers],
	['roles', showRoles],
	['log', showLog],
	['logs', showLogs],
	['startupWarnings', showBanner(findStartupWarnings)],
	['automationNotices', showBanner(findAutomationNotice)],
	['nonGenuineVeltoDBCheck', showBanner(findImitation)],
]);

/**
 * Taken from the map, so it can't drift away from what show accepts. Second names such as "dbs"
 * and "tables" are in it.
 */
export const showCommands = [...commands.keys()];

/** The command "show". A connection lists its own databases; everything else is about the current database. */
export async function show(velto: Velto, command: string, argument?: string): Promise<CommandResult> {
	// A Map has no inherited keys to stumble on, so "show toString" ends in the error below.
	const run = commands.get(command);
	// Only showLog reads the argument; the other commands ignore it.
	if (run) return run(velto, argument);
	const error = invalidArgument(`'${command}' is not a valid argument for "show".`);
	// Emitted as well as thrown, so that listeners on the bus learn of it whatever the caller does
	// with the error.
	velto._instanceState.messageBus.emit('veltosh:error', error, 'shell-api');
	throw error;
}
