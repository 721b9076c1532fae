import type { Document } from '@gannet/bson';

const collectionWrites = new Set([
	...['insert', 'update', 'delete', 'findAndModify', 'create', 'convertToCapped'],
	// These write no documents, but a view may show others after them, and a collection has other rules or indexes.
	...['collMod', 'dropIndexes'],
]);

/** After these a database may have other collections: an index also creates the one that it is for. */
const listChanges = new Set(['drop', 'dropDatabase', 'createIndexes']);

/** What a command may change: "shop.orders" for a collection that it writes to, "shop" for a database's list of them. */
export function getWrittenNames(database: string, command: Document): string[] {
	const [name = '', target] = Object.entries(command)[0] ?? [];
	if (collectionWrites.has(name)) return [`${database}.${target}`];
	if (listChanges.has(name)) return [database];
	if (name === 'renameCollection') return [String(target).split('.', 1)[0]];
	// Scripts may send anything, and hear from the server what is wrong with it.
	if (name === 'bulkWrite' && Array.isArray(command.nsInfo)) return command.nsInfo.map(info => String(info?.ns));
	if (name === 'mapReduce') {
		const { out } = command;
		const output = typeof out === 'string' ? out : (out?.replace ?? out?.merge ?? out?.reduce);
		return output ? [`${out.db ?? database}.${output}`] : [];
	}
	if (name === 'aggregate' && Array.isArray(command.pipeline)) {
		const { $out, $merge } = command.pipeline.at(-1) ?? {};
		const output = $out ?? $merge?.into ?? $merge;
		if (output)
			return [typeof output === 'string' ? `${database}.${output}` : `${output.db ?? database}.${output.coll}`];
	}
	return [];
}

/** Commands that write nothing, among them those by which the driver keeps its connections and sessions. */
const harmlessCommands = new RegExp(
	`^(${[
		'(get|list|replSetGet|sasl).*|.*(Info|Stats|Status)',
		'aggregate|analyzeShardKey|checkMetadataConsistency|count|currentOp|dataSize|dbHash|distinct|explain|find|validate',
		'abortTransaction|authenticate|endSessions|hello|isMaster|killCursors|killSessions|ping|whatsmyuri',
	].join('|')})$`,
	'i',
);

/** Whether a command may write. One that isn't known here may. */
export const isWriting = (database: string, command: Document): boolean =>
	!harmlessCommands.test(Object.keys(command)[0] ?? '') || getWrittenNames(database, command).length > 0;
