/*
 * Builds the events that tell listeners how a command started, succeeded or failed. Each event
 * takes the command out of the wire request, reads its name from the first key, and passes that
 * with the connection's data to the common base class. The same test for secrets then decides in
 * all three whether the command, the reply or the error is kept or replaced by an empty object.
 * The key order of a command therefore matters throughout: whatever builds or copies one must
 * leave the name first.
 */
import type { Document } from '@gannet/bson';
import { COMMAND_FAILED, COMMAND_STARTED, COMMAND_SUCCEEDED } from './event-names';
import { DocumentSequence, OpMsgRequest, type WireRequest } from './wire/requests';

export const LEGACY_HELLO_COMMAND = 'ismaster';
export const LEGACY_HELLO_COMMAND_CAMEL_CASE = 'isMaster';
/**
 * Both old spellings are needed, because lookups compare the name exactly as the command spells
 * it.
 */
const helloCommands: ReadonlySet<string> = new Set(['hello', LEGACY_HELLO_COMMAND, LEGACY_HELLO_COMMAND_CAMEL_CASE]);

/** Commands that carry secrets; nothing of them is told. */
export const SENSITIVE_COMMANDS: ReadonlySet<string> = new Set([
	'authenticate',
	'saslStart',
	'saslContinue',
	'getnonce',
	'createUser',
	'updateUser',
	'copydbgetnonce',
	'copydbsaslstart',
	'copydb',
]);

/**
 * A hello is usually harmless, but it can carry the first step of a login along. So { hello: 1 }
 * is told in full, while one with `speculativeAuthenticate` is treated like `saslStart`.
 */
const isSensitive = (commandName: string, command: Document) =>
	SENSITIVE_COMMANDS.has(commandName) || (helloCommands.has(commandName) && Boolean(command.speculativeAuthenticate));

/**
 * Maps the modifiers of an old-style query to the field names of the `find` command.
 */
const findFields: Record<string, string> = {
	$query: 'filter',
	$orderby: 'sort',
	$hint: 'hint',
	$comment: 'comment',
	$maxScan: 'maxScan',
	$max: 'max',
	$min: 'min',
	$returnKey: 'returnKey',
	$showDiskLoc: 'showRecordId',
	$maxTimeMS: 'maxTimeMS',
	$snapshot: 'snapshot',
};

/** The command that a request carries, in the form of a command whatever the request's own form is. */
export function extractCommand(request: WireRequest): Document {
	if (request instanceof OpMsgRequest) {
		// A shallow copy, so that the replacement below leaves the request that is sent untouched.
		// Overwriting an existing key also keeps its place, so the command's name stays first.
		const command = { ...request.command };
		for (const [field, value] of Object.entries(command)) {
			// Listeners get a plain array: an insert whose `documents` is a sequence of two shows
			// a list of those two. Only top-level fields are looked at.
			if (value instanceof DocumentSequence) command[field] = value.documents;
		}
		return command;
	}
	const { query, ns } = request;
	// Without a `$query` wrapper the query is itself the command.
	if (!query.$query) return { ...query };
	let command: Document;
	// In this namespace the wrapped document is a command already, so only the wrapper and the
	// modifiers beside it fall away.
	if (ns === 'admin.$cmd') command = { ...query.$query };
	else {
		// Otherwise it is a query on a collection: 'shop.items' with $query { a: 1 } becomes {
		// find: 'items', filter: { a: 1 } }. `find` is set first because the first key serves as
		// the name.
		command = { find: ns.split('.')[1] };
		for (const [modifier, field] of Object.entries(findFields)) {
			if (query[modifier] !== undefined) command[field] = structuredClone(query[modifier]);
		}
	}
	command.skip = request.numberToSkip;
	command.batchSize = request.numberToReturn;
	if (request.returnFieldSelector) command.projection = request.returnFieldSelector;
	return command;
}

interface EventConnection {
	address: string;
	id?: number | '<monitor>';
	serviceId?: unknown;
}

/**
 * Subclasses work out the command's name before they call `super`, as the base can't tell it from
 * the request alone.
 */
abstract class CommandEvent {
	abstract readonly name: string;
	/** The server's. */
	readonly address: string;
	readonly connectionId?: number | '<monitor>';
	readonly serviceId?: unknown;
	/**
	 * The same for all events of one request, so a listener can match a start with its outcome.
	 */
	readonly requestId: number;
	readonly commandName: string;
	/** How the server numbers the connection. */
	readonly serverConnectionId: number | null;

	constructor(
		connection: EventConnection,
		request: WireRequest,
		commandName: string,
		serverConnectionId: number | null,
	) {
		this.address = connection.address;
		this.connectionId = connection.id;
		this.serviceId = connection.serviceId;
		this.requestId = request.requestId;
		this.commandName = commandName;
		this.serverConnectionId = serverConnectionId;
	}

	get hasServiceId(): boolean {
		// Only undefined counts as absent.
		return this.serviceId !== undefined;
	}
}

export class CommandStartedEvent extends CommandEvent {
	readonly name = COMMAND_STARTED;
	/** Names a command whose content is kept back. */
	declare readonly commandObj?: Record<string, true>;
	readonly databaseName: string;
	readonly command: Document;

	constructor(connection: EventConnection, request: WireRequest, serverConnectionId: number | null) {
		const command = extractCommand(request);
		const commandName = Object.keys(command)[0] as string;
		super(connection, request, commandName, serverConnectionId);
		this.databaseName = request.databaseName;
		this.command = command;
		// Judged on the extracted command, since a hello gives itself away by a field and not by
		// its name. The blanking below ends within the constructor, before a listener can hold the
		// event.
		if (!isSensitive(commandName, command)) return;
		this.command = {};
		// Set for sensitive commands only, for instance { saslStart: true }; other events don't
		// have the property at all.
		this.commandObj = { [commandName]: true };
	}
}

/** The command in the shallow form that suffices to name and judge it. */
const commandOf = (request: WireRequest): Document =>
	request instanceof OpMsgRequest ? request.command : request.query.$query ? extractCommand(request) : request.query;

export class CommandSucceededEvent extends CommandEvent {
	readonly name = COMMAND_SUCCEEDED;
	/** In milliseconds. */
	readonly duration: number;
	private readonly readReply: () => Document;

	/** The reply is decoded when a listener asks for it, since most don't. */
	constructor(
		connection: EventConnection,
		request: WireRequest,
		readReply: () => Document,
		startTime: number,
		serverConnectionId: number | null,
	) {
		const command = commandOf(request);
		const commandName = Object.keys(command)[0] as string;
		super(connection, request, commandName, serverConnectionId);
		// `startTime` has to come from `performance.now()` as well: a start at 1200 and an end at
		// 1212 give 12.
		this.duration = performance.now() - startTime;
		// For a sensitive command the real reader isn't even stored, so the reply can't be reached
		// through the event.
		this.readReply = isSensitive(commandName, command) ? () => ({}) : readReply;
	}

	get reply(): unknown {
		// Runs again at each access; nothing is cached here.
		const reply = this.readReply();
		// A reply { result: [1], ok: 1 } gives [1], and one without `result`, or with a falsy one,
		// is given whole.
		return reply.result || reply;
	}
}

export class CommandFailedEvent extends CommandEvent {
	readonly name = COMMAND_FAILED;
	readonly duration: number;
	readonly failure: Error;

	constructor(
		connection: EventConnection,
		request: WireRequest,
		error: Error,
		startTime: number,
		serverConnectionId: number | null,
	) {
		const command = commandOf(request);
		const commandName = Object.keys(command)[0] as string;
		super(connection, request, commandName, serverConnectionId);
		this.duration = performance.now() - startTime;
		// An error's text can quote what was sent, so a sensitive command gets a bare object
		// instead. It has no `message` or `stack` and isn't an instance of `Error`, whatever the
		// type says.
		this.failure = isSensitive(commandName, command) ? ({} as Error) : error;
	}
}
