import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import { CommandResult } from './results';
import type { Velto } from './velto';

type ShowCommand = (velto: Velto, argument?: string) => Promise<CommandResult>;

const listingOptions = { readPreference: 'primaryPreferred', promoteLongs: true };

const showDatabases: ShowCommand = async velto =>
	new CommandResult('ShowDatabasesResult', (await velto._listDatabases(listingOptions)).databases);

const showCollections: ShowCommand = async ({ _instanceState: { currentDb } }) =>
	new CommandResult('ShowCollectionsResult', await currentDb._getCollectionNamesWithTypes(listingOptions));

/** What can follow the word "show". */
const commands = new Map<string, ShowCommand>([
	['databases', showDatabases],
	['dbs', showDatabases],
	['collections', showCollections],
	['tables', showCollections],
]);

export const showCommands = [...commands.keys()];

/** The command "show". A connection lists its own databases; everything else is about the current database. */
export async function show(velto: Velto, command: string, argument?: string): Promise<CommandResult> {
	const run = commands.get(command);
	if (run) return run(velto, argument);
	const message = `'${command}' is not a valid argument for "show".`;
	const error = new VeltoshInvalidInputError(message, CommonErrors.InvalidArgument);
	velto._instanceState.messageBus.emit('veltosh:error', error, 'shell-api');
	throw error;
}
