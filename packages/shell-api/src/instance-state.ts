/*
 * Holds what the commands of one running shell share, and fills the global object that scripts run
 * in. Script calls end up at a single ShellApi, while `db` stands for `currentDb`, from which the
 * current service provider is derived. A change of database renews the globals at once and fetches
 * the connection info, and if wanted the names for completion, in the background. An interrupt
 * sets a flag and suspends the connections; resuming works through the list that the interrupt
 * left behind. Events leave over the message bus, and warnings go through the `print` of the
 * context.
 */
import { Emitter } from '@gannet/gannet-utils';
import {
	CommonErrors,
	type ErrorPlugin,
	InterruptFlag,
	ShellApiErrors,
	TransformVeltoErrorPlugin,
	VeltoshInvalidInputError,
} from '@gannet/shell-errors';
import { redactSensitiveData, redactURICredentials } from '@gannet/shell-history';
import type { ApiCallEvent, ApiCallWithArgumentsEvent, MessageBus, ShellEvents } from '@gannet/shell-logging';
import { type ConnectionInfo, DEFAULT_DB, type ServiceProvider } from '@gannet/shell-service-provider';
import { inspect } from 'node-inspect-extracted';
import {
	type ApiVersionInfo,
	type AutocompleteParameters,
	type AutocompletionContext,
	makeAutocompleteParameters,
	makeAutocompletionContext,
} from './completion-sources';
import type { Database } from './database/database';
import { makeDatabaseGlobals } from './database-globals';
import type { EvaluationListener } from './evaluation-listener';
import { addHiddenDataProperty, getShellApiType } from './framework/markers';
import type { ShellState } from './framework/shell-state';
import { fillPattern } from './helpers/printed-line';
import { noConnectionDatabase } from './no-connection-database';
import { makeDefaultPrompt } from './prompt';
import { ShellApi } from './shell-api';
import { constructShellBson } from './shell-bson';
import { ShellLog } from './shell-log';
import { Velto } from './velto';

/** What is known of a connection, or will be. */
interface ConnectionInfoCache {
	provider: ServiceProvider;
	/**
	 * Set only while an answer is awaited, as `info` is only once it has come. A failed request
	 * leaves neither, so the next caller asks again.
	 */
	request?: Promise<ConnectionInfo>;
	info?: ConnectionInfo;
}

interface SuspendedVelto {
	velto: Velto;
	/** Null when the connection couldn't be stopped. */
	resume: (() => Promise<void>) | null;
}

/** The state of one running shell: its connections, the current database, and what scripts can name. */
export class ShellInstanceState implements ShellState {
	displayBatchSizeFromDBQuery?: number;
	isInteractive = false;
	apiCallDepth = 0;
	readonly interrupted = new InterruptFlag();
	/** Whether completion shall know the names of a database's collections from the beginning. */
	preFetchCollectionAndDatabaseNames = true;
	readonly shellApi: ShellApi;
	readonly shellLog = new ShellLog(this);
	readonly shellBson: Record<string, unknown>;
	readonly veltos: Velto[] = [];
	currentDb: Database;
	currentCursor: ShellState['currentCursor'] = null;
	context: Record<string, unknown> = {};
	hidesSecrets = false;
	evaluationListener: EvaluationListener = {};
	/**
	 * Never emptied, so a text in here is printed once in the life of this object.
	 */
	readonly #warningsShown = new Set<string>();
	/** Warnings that the next command may show again. */
	readonly #commandWarnings = new Set<string>();
	readonly #plugins: ErrorPlugin[] = [new TransformVeltoErrorPlugin()];
	readonly #transformedErrors = new WeakMap<object, unknown>();
	#connectionInfo: ConnectionInfoCache;
	/**
	 * Filled by an interrupt and emptied by the resume that follows it.
	 */
	#suspended: SuspendedVelto[] = [];

	/** With `nodb` the shell starts without a connection. */
	constructor(
		readonly initialServiceProvider: ServiceProvider,
		readonly messageBus: MessageBus = new Emitter<ShellEvents>(),
		readonly cliOptions: { nodb?: boolean } = {},
	) {
		this.shellApi = new ShellApi(this);
		const printWarning = (text: string) => void this.printCommandWarning(text);
		this.shellBson = constructShellBson(initialServiceProvider.bsonLibrary, printWarning);
		this.#connectionInfo = { provider: initialServiceProvider };
		if (cliOptions.nodb) {
			this.currentDb = noConnectionDatabase;
			return;
		}
		const velto = new Velto(this, undefined, undefined, undefined, initialServiceProvider);
		this.veltos.push(velto);
		this.currentDb = velto.getDB(initialServiceProvider.initialDb || DEFAULT_DB);
	}

	/** Puts everything that scripts can name into the global object in which they run. */
	setCtx(contextObject: object): void {
		const { shellApi } = this;
		const context = contextObject as Record<string, unknown>;
		this.context = context;
		Object.assign(context, { DBQuery: shellApi.DBQuery, config: shellApi.config, log: this.shellLog });
		// Descriptors are read rather than the members, because reading a getter would run it on
		// the bare prototype. A getter has no `value`, so the type check skips it.
		for (const [name, { value: member }] of Object.entries(Object.getOwnPropertyDescriptors(ShellApi.prototype))) {
			if (typeof member !== 'function' || ['constructor', 'help'].includes(name)) continue;
			// not an arrow, as scripts also write `new Velto()`
			function call(...args: unknown[]) {
				// `this` is fixed to the one ShellApi, whatever object a script calls the function
				// on.
				return member.apply(shellApi, args);
			}
			// Without this each of these globals would give its name as `call`.
			Object.defineProperty(call, 'name', { value: name });
			context[name] = addHiddenDataProperty(call, 'help', member.help);
		}
		context.help = (ShellApi as unknown as { help: unknown }).help;
		Object.assign(context, this.shellBson);

		context.console ??= {};
		// `print` is looked up at each call, so a script that replaces it also redirects the
		// console methods.
		const show = (...args: unknown[]) => (context.print as (...values: unknown[]) => unknown)(...args);
		const print = (...args: unknown[]) => show(...fillPattern(args));
		Object.assign(context.console as object, {
			log: print,
			warn: print,
			info: print,
			debug: print,
			// A string goes through `inspect` first, so `console.dir('a')` passes on the text with
			// quotes around it.
			dir: (value: unknown) => show(typeof value === 'string' ? inspect(value) : value),
			error: print,
			clear: context.cls,
		});

		Object.assign(context, makeDatabaseGlobals(this.currentDb));
		// Here `db` is a plain value, so an assignment by a script doesn't reach `setDbFunc`. With
		// the accessor below it does, but nothing is fetched until a database is assigned.
		if (this.initialServiceProvider.platform === 'JavaShell') context.db = this.setDbFunc(this.currentDb);
		else {
			Object.defineProperty(context, 'db', {
				configurable: true,
				enumerable: false,
				get: () => this.currentDb,
				set: (value: unknown) => {
					if (getShellApiType(value) !== 'Database') {
						const message = "Cannot reassign 'db' to non-Database type";
						throw new VeltoshInvalidInputError(message, CommonErrors.InvalidOperation);
					}
					this.setDbFunc(value as Database);
				},
			});
		}
		this.messageBus.emit('veltosh:setCtx', { method: 'setCtx', arguments: {} });
	}

	setDbFunc(database: Database): Database {
		// Has to come before `fetchConnectionInfo`, which finds its provider through `currentDb`.
		this.currentDb = database;
		Object.assign(this.context, makeDatabaseGlobals(database));
		// The caller gets the database without waiting. A failure becomes an event on the bus,
		// since a rejection that nobody handles could end the process.
		const inBackground = (work: Promise<unknown>) => {
			work.catch(error => this.messageBus.emit('veltosh:error', error, 'shell-api'));
		};
		inBackground(this.fetchConnectionInfo());
		if (this.preFetchCollectionAndDatabaseNames) {
			inBackground(database._getCollectionNamesForCompletion());
			inBackground(database._velto._getDatabaseNamesForCompletion());
		}
		// A cursor from before the switch must not be continued as the current one.
		this.currentCursor = null;
		void this.evaluationListener.onDatabaseChange?.(database._name);
		return database;
	}

	setPreFetchCollectionAndDatabaseNames(isOn: boolean): void {
		this.preFetchCollectionAndDatabaseNames = isOn;
	}

	setEvaluationListener(listener: EvaluationListener): void {
		this.evaluationListener = listener;
	}

	get currentServiceProvider(): ServiceProvider {
		try {
			return this.currentDb._velto._serviceProvider;
		} catch (error) {
			// Only a missing connection leads to the initial provider; other errors go on to the
			// caller.
			if ((error as { code?: unknown }).code !== ShellApiErrors.NotConnected) throw error;
			return this.initialServiceProvider;
		}
	}

	/** Asks once for each connection. */
	async fetchConnectionInfo(): Promise<ConnectionInfo | undefined> {
		if (this.cliOptions.nodb) return undefined;
		const { currentServiceProvider: provider } = this;
		if (this.#connectionInfo.provider === provider) {
			// Callers that come while the request is under way share its promise, so the
			// connection is announced once and not by each of them.
			const known = this.#connectionInfo.info ?? this.#connectionInfo.request;
			if (known) return known;
		}
		// There is one entry, for the provider asked last: going from A to B and back to A asks A
		// again. The local `entry` keeps a late answer from A out of the entry for B.
		const entry: ConnectionInfoCache = { provider, request: provider.getConnectionInfo() };
		this.#connectionInfo = entry;
		try {
			entry.info = await entry.request;
		} finally {
			entry.request = undefined;
		}
		this.#announceConnection(entry.info as ConnectionInfo);
		return entry.info;
	}

	#announceConnection({ extraInfo, resolvedHostname }: ConnectionInfo): void {
		const { version, strict, deprecationErrors } = this.apiVersionInfo() ?? {};
		// The redacted `uri` has to follow the spread, or the one in `extraInfo` would replace it.
		// Without a server API version the three `api_` fields are undefined.
		this.messageBus.emit('veltosh:connect', {
			...extraInfo,
			resolved_hostname: resolvedHostname,
			api_version: version,
			api_strict: strict,
			api_deprecation_errors: deprecationErrors,
			uri: redactSensitiveData(redactURICredentials(extraInfo.uri)),
		});
	}

	cachedConnectionInfo(): ConnectionInfo | undefined {
		// Doesn't wait or ask: undefined before the first answer, while a request is running and
		// after a failed one.
		return this.#connectionInfo.info;
	}

	apiVersionInfo(): ApiVersionInfo | undefined {
		const { serverApi } = this.currentServiceProvider.getRawClient().options;
		// The defaults come first so that the client's own settings win: `{ version: '1', strict:
		// true }` keeps its `strict` and gains `deprecationErrors: false`.
		return serverApi?.version ? { strict: false, deprecationErrors: false, ...serverApi } : undefined;
	}

	async close(force: boolean): Promise<void> {
		// Loops over a copy, so that a velto taken off the list while it closes doesn't make the
		// loop skip the next one.
		for (const velto of [...this.veltos]) await velto.close(force);
	}

	getVeltoByConnectionId(id: string): Velto {
		const velto = this.veltos.find(velto => velto._getConnectionId() === id);
		if (!velto) throw new Error(`velto with connection id ${id} not found`);
		return velto;
	}

	/** Stops whatever runs; until execution is resumed every call fails. False when a connection couldn't be stopped. */
	async onInterruptExecution(): Promise<boolean> {
		// The flag is set before the connections are suspended, so that running code is told to
		// stop first.
		await this.interrupted.set();
		this.currentCursor = null;
		// Catches its own failure, so one connection that can't be stopped doesn't keep
		// `Promise.all` from waiting for the others.
		const suspend = async (velto: Velto): Promise<SuspendedVelto> => {
			try {
				return { velto, resume: await velto._suspend() };
			} catch {
				return { velto, resume: null };
			}
		};
		this.#suspended = await Promise.all(this.veltos.map(suspend));
		return this.#suspended.every(({ resume }) => resume);
	}

	async onResumeExecution(): Promise<boolean> {
		const suspended = this.#suspended;
		// Emptied before the first wait, so a second call doesn't resume the same connections
		// again.
		this.#suspended = [];
		const resumeOne = async ({ velto, resume }: SuspendedVelto) => {
			// A velto that has left the list since the interrupt needs no resuming and counts as a
			// success.
			if (!this.veltos.includes(velto)) return true;
			try {
				await resume?.();
				return resume !== null;
			} catch {
				return false;
			}
		};
		const results = await Promise.all(suspended.map(resumeOne));
		// Happens even if a connection failed to resume: with results `[true, false]` the method
		// returns false, yet calls are possible again.
		this.interrupted.reset();
		return results.every(Boolean);
	}

	registerPlugin(plugin: ErrorPlugin): void {
		// Plugins run in the order of registration. Errors already transformed keep their earlier
		// result.
		this.#plugins.push(plugin);
	}

	/** What a script gets to see in place of an error; anything else comes back as it is. */
	transformError(value: unknown): unknown {
		// errors are told by their tag, since scripts have a realm of their own
		if (Object.prototype.toString.call(value) !== '[object Error]') return value;
		const error = value as Error;
		// An error that passes through here repeatedly gets the same replacement each time. `has`
		// is asked because a plugin may return undefined, which `get` couldn't tell from a missing
		// entry.
		if (!this.#transformedErrors.has(error)) {
			const transform = (current: unknown, plugin: ErrorPlugin) =>
				plugin.transformError ? plugin.transformError(current as Error) : current;
			// Each plugin receives what the one before it returned, and one without
			// `transformError` hands the value on.
			this.#transformedErrors.set(error, this.#plugins.reduce(transform, error));
		}
		return this.#transformedErrors.get(error);
	}

	printWarning(text: string): Promise<void> {
		return this.#printOnce('Warning', text);
	}

	printDeprecationWarning(text: string): Promise<void> {
		return this.#printOnce('DeprecationWarning', text);
	}

	printCommandWarning(text: string): Promise<void> {
		return this.#printOnce('Warning', text, this.#commandWarnings);
	}

	/** To be called before each command that the user has typed. */
	beginCommand(): void {
		this.#commandWarnings.clear();
	}

	async #printOnce(kind: string, text: string, shown = this.#warningsShown): Promise<void> {
		if (shown.has(text)) return;
		// Noted before the wait, so the same warning raised during printing isn't printed twice.
		// The text alone counts, not its kind: a deprecation warning is dropped if `printWarning`
		// has shown the same words.
		shown.add(text);
		// Before `setCtx` the context has no `print`, and the one of the ShellApi takes its place.
		const { print = this.shellApi.print } = this.context as { print?: ShellApi['print'] };
		await print.call(this.shellApi, `${kind}: ${text}`);
	}

	emitApiCall(event: Omit<ApiCallEvent, 'callDepth'>): void {
		this.messageBus.emit('veltosh:api-call', { ...event, callDepth: this.apiCallDepth });
	}

	emitApiCallWithArgs(event: ApiCallWithArgumentsEvent): void {
		this.messageBus.emit('veltosh:api-call-with-arguments', event);
	}

	getAutocompletionContext(): AutocompletionContext {
		return makeAutocompletionContext(this);
	}

	getAutocompleteParameters(): AutocompleteParameters {
		return makeAutocompleteParameters(this);
	}

	async getDefaultPrompt(): Promise<string> {
		const info = await this.fetchConnectionInfo();
		const topology = this.currentServiceProvider.getTopology()?.description;
		return makeDefaultPrompt(info, topology, this.#currentName);
	}

	get #currentName(): string {
		// A database whose name can't be read must not keep the prompt from appearing.
		try {
			return this.currentDb._name;
		} catch {
			return '';
		}
	}
}
