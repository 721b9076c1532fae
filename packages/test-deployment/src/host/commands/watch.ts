/*
 * Turns the change log of the deployment into a change stream. The generator keeps a position in
 * the log: each round it gives the events after that position, perhaps none, and waits for news if
 * the log hasn't moved on since. Log numbers also serve as resume tokens, so a client can go on
 * from an event or from an empty portion. Changes are described when they are read, so the options
 * of each stream decide what its events show.
 */
import { type Document, Timestamp } from '@gannet/bson';
import { CommandError } from '../errors';
import { isEqual } from '../query/compare';
import type { Execution } from '../query/stream';
import { fieldOf, isDocument } from '../query/values';
import { collectionNameOf, databaseOf } from '../storage/catalog';
import type { ChangeLog, LoggedChange } from '../storage/change-log';
import { type Context, numberOr } from './context';

/**
 * Padding to 16 digits makes tokens sort as text in the order of their numbers: 255 becomes `82`
 * followed by `00000000000000FF`.
 */
const tokenOf = (number: number) => ({ _data: `82${number.toString(16).padStart(16, '0').toUpperCase()}` });
const numberOf = ({ _data }: Document) => Number.parseInt(String(_data).slice(2), 16);

/** How long a client waits for something to happen, unless it says so. */
const usualPatience = 1000;

/**
 * The changes of a collection, a database or everything, as they happen. An empty portion means that nothing happened
 * for as long as the client wants to wait.
 */
export async function* watch(options: Document, namespace: string, execution: Execution, context: Context) {
	const { changes, topology } = context.deployment;
	if (topology === 'standalone')
		throw new CommandError(40573, 'The $changeStream stage is only supported on replica sets');
	// A stream on a database or on everything has no collection in its namespace, and then only
	// the database is compared.
	const isCollection = !namespace.endsWith('.$cmd.aggregate');
	const isWatched = (change: LoggedChange) =>
		options.allChangesForCluster === true ||
		(isCollection ? change.namespace === namespace : databaseOf(change.namespace) === databaseOf(namespace));

	let position = startOf(options, changes);
	while (true) {
		const found = changes.after(position).filter(isWatched);
		// The position also moves past changes that this stream doesn't watch, so they aren't
		// looked at twice and the token stays current.
		position = changes.last;
		execution.resumeToken = tokenOf(position);
		const events = found.map(change => describeChange(change, options, changes));
		const end = isCollection
			? events.find(({ operationType }) => ['drop', 'rename'].includes(operationType))
			: undefined;
		// The closing event shares the `_id` of the drop or rename that caused it. Streams on more
		// than one collection survive both.
		yield end ? [...events, { _id: end._id, operationType: 'invalidate', clusterTime: end.clusterTime }] : events;
		if (end) return;
		// Changes may have been logged while the portion was being consumed; then the next round
		// starts without a wait.
		if (changes.last === position) await waitForNews(changes, execution);
	}
}

async function waitForNews(changes: ChangeLog, { operation }: Execution) {
	// Time that the operation has already spent counts: of 1000 ms, 300 ms after its start, 700
	// are left.
	const patience = numberOr(operation.command.maxTimeMS, usualPatience) - (performance.now() - operation.startedAt);
	let timer: NodeJS.Timeout | undefined;
	const isTired = new Promise(resolve => {
		timer = setTimeout(resolve, patience);
	});
	try {
		await operation.wait(Promise.race([changes.next(), isTired]));
	} finally {
		// When news comes first or the wait fails, the timer would otherwise stay pending.
		clearTimeout(timer);
	}
}

function startOf(
	{ resumeAfter, startAfter = resumeAfter, startAtOperationTime }: Document,
	changes: ChangeLog,
): number {
	// A token wins over a time, and `startAfter` over `resumeAfter`. With none of them the stream
	// begins at the end of the log and shows later changes only.
	if (startAfter) return numberOf(startAfter);
	return startAtOperationTime instanceof Timestamp ? changes.lastBefore(startAtOperationTime) : changes.last;
}

function describeChange(change: LoggedChange, options: Document, changes: ChangeLog): Document {
	const { kind, namespace, to, before, after, number, time } = change;
	// The document comes from the log entry, not from the collection as it is now. Inserts show it
	// in any case, updates only when asked to.
	const showsDocument = after && (kind !== 'update' || (options.fullDocument && options.fullDocument !== 'default'));
	const showsBefore = before && options.fullDocumentBeforeChange && options.fullDocumentBeforeChange !== 'off';
	return {
		_id: tokenOf(number),
		operationType: kind,
		clusterTime: changes.timestampOf(time, number),
		wallTime: time,
		...(showsDocument && { fullDocument: after }),
		...(showsBefore && { fullDocumentBeforeChange: before }),
		ns: describeNamespace(namespace),
		...(to && { to: describeNamespace(to) }),
		...((after ?? before) && { documentKey: { _id: (after ?? before)?._id } }),
		...(kind === 'update' && { updateDescription: { ...difference(before, after), truncatedArrays: [] } }),
	};
}

const describeNamespace = (namespace: string) => ({ db: databaseOf(namespace), coll: collectionNameOf(namespace) });

/** The fields that an update changed, by their paths. */
function difference(
	before: unknown,
	after: unknown,
	prefix = '',
): { updatedFields: Document; removedFields: string[] } {
	// For example, `{ a: { b: 1, c: 2 } }` changed to `{ a: { b: 3 } }` gives `updatedFields: {
	// 'a.b': 3 }` and `removedFields: ['a.c']`.
	const result = { updatedFields: {} as Document, removedFields: [] as string[] };
	if (!isDocument(before) || !isDocument(after)) return result;
	for (const [name, value] of Object.entries(after)) {
		const old = fieldOf(before, name);
		if (isDocument(old) && isDocument(value)) {
			const inner = difference(old, value, `${prefix}${name}.`);
			Object.assign(result.updatedFields, inner.updatedFields);
			result.removedFields.push(...inner.removedFields);
		} else if (!isEqual(old, value)) result.updatedFields[prefix + name] = value;
	}
	result.removedFields.push(
		...Object.keys(before)
			.filter(name => !Object.hasOwn(after, name))
			.map(name => prefix + name),
	);
	return result;
}
