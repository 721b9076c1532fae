import type { Document } from '@gannet/bson';
import { isAllowed, rolesOf } from '../access';
import type { Connection } from '../connection';
import type { Deployment } from '../deployment';
import { CommandError } from '../errors';
import type { Operation } from '../operation';
import { createCollation } from '../query/collation';
import { compileExpression, type QueryContext } from '../query/expressions';
import { toNumber } from '../query/numbers';
import { isNumeric } from '../query/values';
import { collectionNameOf, databaseOf } from '../storage/catalog';
import { Collection } from '../storage/collection';
import { describe } from '../storage/describe';
import type { Transaction } from '../transaction';

/** What a user may do, to which collection; to the cluster without one. */
export type Right = [action: string, namespace?: string];

/** What a command knows beside its own fields. */
export interface Context {
	database: string;
	connection: Connection;
	deployment: Deployment;
	operation: Operation;
	transaction: Transaction | undefined;
	/** The collections at an earlier moment, for a command that reads them as they were. */
	snapshot?: ReadonlyMap<string, Collection>;
}

export interface Command {
	run(command: Document, context: Context): Document | Promise<Document>;
	/**
	 * What the user must be allowed to do to the collection, the database or the cluster, or all the rights that this
	 * very command needs. Without it everybody may.
	 */
	action?: string | ((command: Document, database: string) => Right[]);
	on?: 'database' | 'cluster';
	/** Runs on the primary alone. */
	writes?: boolean;
	finishesTransaction?: boolean;
	/** The fields that it takes beside those of every command; it is refused when it has others. */
	options?: string[];
	/** Runs before the connection has signed in. */
	beforeLogin?: boolean;
}

export type Commands = Record<string, Command>;

const general =
	/^(\$|lsid$|txnNumber$|autocommit$|startTransaction$|writeConcern$|readConcern$|comment$|maxTimeMS$|api[A-Z])/;

/** A command's own fields. */
export const optionsOf = (command: Document): Document =>
	Object.fromEntries(Object.entries(command).filter(([name], place) => place > 0 && !general.test(name)));

export function checkOptions(command: Document, known: string[]) {
	const [name, ...options] = Object.keys(command);
	refuseUnknown(
		name as string,
		options.filter(option => !general.test(option)),
		known,
	);
}

export function refuseUnknown(place: string, given: string[], known: string[]) {
	const unknown = given.find(name => !known.includes(name));
	if (unknown !== undefined) throw new CommandError(40415, `BSON field '${place}.${unknown}' is an unknown field.`);
}

/** Refuses what the signed-in user has no right to. */
export function authorize(
	command: Document,
	action: NonNullable<Command['action']>,
	on: Command['on'],
	{ connection: { user }, database }: Pick<Context, 'connection' | 'database'>,
) {
	if (!user) return;
	const mayAct =
		typeof action === 'string'
			? isAllowed(user, action, on === 'cluster' ? undefined : database, on ? '' : String(Object.values(command)[0]))
			: action(command, database).every(([action, namespace]) =>
					namespace
						? isAllowed(user, action, databaseOf(namespace), collectionNameOf(namespace))
						: isAllowed(user, action),
				);
	if (!mayAct)
		throw new CommandError('Unauthorized', `not authorized on ${database} to execute command ${describe(command)}`);
}

export const numberOr = <Fallback>(value: unknown, fallback: Fallback) =>
	isNumeric(value) ? toNumber(value) : fallback;

/** The namespace that a command names in its first field. */
export function namespaceOf(command: Document, { database }: Context): string {
	const [[name, collection] = []] = Object.entries(command);
	if (typeof collection !== 'string' || !collection)
		throw new CommandError('InvalidNamespace', `Invalid namespace specified '${database}.' for the command ${name}`);
	if (
		collection.includes('\0') ||
		/[/\\ "$.\0]/.test(database) ||
		(collection.includes('$') && !collection.startsWith('$cmd'))
	)
		throw new CommandError('InvalidNamespace', `Invalid namespace specified '${database}.${collection}'`);
	return `${database}.${collection}`;
}

export function findCollection(
	namespace: string,
	{ transaction, snapshot, deployment }: Context,
): Collection | undefined {
	return (transaction ?? snapshot ?? deployment.catalog).get(namespace);
}

/** A collection that exists and is no view. */
export function requireTable(namespace: string, context: Context): Collection {
	const collection = requireCollection(namespace, context);
	if (collection.isView) throw viewRefused(namespace);
	return collection;
}

export function requireCollection(namespace: string, context: Context): Collection {
	const collection = findCollection(namespace, context);
	if (!collection) throw new CommandError('NamespaceNotFound', `Collection [${namespace}] not found.`);
	return collection;
}

export const viewRefused = (namespace: string) =>
	new CommandError('CommandNotSupportedOnView', `Namespace ${namespace} is a view, not a collection`);

/** The first write makes the collection. */
export function collectionToWrite(namespace: string, context: Context): Collection {
	const existing = findCollection(namespace, context);
	if (existing?.isView) throw viewRefused(namespace);
	return existing ?? createCollection(namespace, {}, context);
}

export function createCollection(
	namespace: string,
	options: Document,
	{ transaction, deployment }: Context,
): Collection {
	const collection = new Collection(namespace, options, deployment.now());
	if (transaction) {
		collection.originals = new Map();
		transaction.add(collection);
	} else deployment.catalog.add(collection);
	return collection;
}

/** What the command says about texts and variables; texts compare as the collection says unless the command does. */
export function queryContext(
	command: Document,
	{ deployment, connection }: Context,
	collection?: Collection,
): QueryContext {
	const system = {
		NOW: deployment.now(),
		CLUSTER_TIME: deployment.clusterTime,
		USER_ROLES: connection.user ? rolesOf(connection.user) : [],
	};
	const own = Object.entries(command.let ?? {}).map(([name, value]) => [
		name,
		compileExpression(value, { variables: system })({}, system),
	]);
	return {
		collation: command.collation ? createCollation(command.collation) : collection?.collation,
		hint: command.hint,
		version: deployment.version,
		variables: { ...system, ...Object.fromEntries(own) },
	};
}
