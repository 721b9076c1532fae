import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshInternalError, VeltoshUnimplementedError } from '@gannet/shell-errors';
import { __ } from '@gannet/shell-messages';
import { DEFAULT_DB } from '@gannet/shell-service-provider';
import type { AutocompletionContext } from './completion-sources';
import type { Database } from './database/database';
import { DBQuery } from './db-query';
import { registerClass } from './framework/register-class';
import { ShellApiClass } from './framework/shell-classes';
import type { ShellState } from './framework/shell-state';
import { toShellResult } from './framework/to-shell-result';
import { assertArgsDefinedType, assertCLI } from './helpers/arguments';
import { isPrintableName, startsWithIgnoringCase } from './helpers/names';
import { joinPrinted } from './helpers/printed-line';
import { type CommandResult, CursorIterationResult } from './results';
import { ShellConfig } from './shell-config';
import type { ShellLog } from './shell-log';
import { showCommands } from './show';
import { Velto } from './velto';

export const VELTOSH_VERSION = '2.5.5';

function directoryOf(path: string): string {
	const separator = path.includes('/') ? '/' : '\\';
	const end = path.lastIndexOf(separator);
	return end < 0 ? '.' : path.slice(0, end) || separator;
}

/** The functions that scripts call by name alone. */
export class ShellApi extends ShellApiClass {
	readonly DBQuery: DBQuery;
	readonly config: ShellConfig;
	/** Scripts that are being loaded, each by the one before. */
	#loading = 0;

	constructor(instanceState: ShellState) {
		super(instanceState);
		this.DBQuery = new DBQuery(instanceState);
		this.config = new ShellConfig(instanceState);
	}

	get log(): ShellLog {
		return this._instanceState.shellLog;
	}

	use(name: string): string {
		return this._instanceState.currentDb._velto.use(name);
	}

	async show(command: string, argument?: string): Promise<CommandResult> {
		return this._instanceState.currentDb._velto.show(command, argument);
	}

	async _untrackedShow(command: string, argument?: string): Promise<CommandResult> {
		return this._instanceState.currentDb._velto.show(command, argument, false);
	}

	async exit(code?: number): Promise<never> {
		assertArgsDefinedType([code], [[undefined, 'number']], 'exit');
		const { initialServiceProvider, evaluationListener } = this._instanceState;
		assertCLI(initialServiceProvider.platform, 'the exit/quit commands');
		await this._instanceState.close(true);
		await evaluationListener.onExit?.(code);
		throw new VeltoshInternalError('.onExit listener returned');
	}

	async quit(code?: number): Promise<never> {
		return this.exit(code);
	}

	async Velto(uri?: string, fleOptions?: Document, otherOptions?: Document): Promise<Velto> {
		assertCLI(this._instanceState.initialServiceProvider.platform, 'new Velto connections');
		return this._open(new Velto(this._instanceState, uri, fleOptions, otherOptions));
	}

	async connect(uri: string, username?: string, password?: string): Promise<Database> {
		assertArgsDefinedType(
			[uri, username, password],
			['string', [undefined, 'string'], [undefined, 'string']],
			'connect',
		);
		assertCLI(this._instanceState.initialServiceProvider.platform, 'new Velto connections');
		const velto = await this._open(new Velto(this._instanceState, uri), username, password);
		return velto.getDB(velto._serviceProvider.initialDb || DEFAULT_DB);
	}

	async _open(velto: Velto, username?: string, password?: string): Promise<Velto> {
		await velto.connect(username, password);
		this._instanceState.veltos.push(velto);
		return velto;
	}

	async it(): Promise<unknown> {
		return this._instanceState.currentCursor?._it() ?? new CursorIterationResult();
	}

	version(): string {
		return VELTOSH_VERSION;
	}

	async load(filename: string): Promise<boolean> {
		assertArgsDefinedType([filename], ['string'], 'load');
		const { evaluationListener, messageBus, context } = this._instanceState;
		if (!evaluationListener.onLoad) {
			const message = 'load is not currently implemented for this platform';
			throw new VeltoshUnimplementedError(message, CommonErrors.NotImplemented);
		}
		messageBus.emit('veltosh:api-load-file', { nested: this.#loading > 0, filename });
		const { resolvedFilename, evaluate } = await evaluationListener.onLoad(filename);
		const previous = context.__filename as string | undefined;
		const enter = (path: string) => Object.assign(context, { __filename: path, __dirname: directoryOf(path) });
		enter(resolvedFilename);
		this.#loading++;
		try {
			await evaluate();
		} finally {
			this.#loading--;
			if (previous) enter(previous);
			else {
				delete context.__filename;
				delete context.__dirname;
			}
		}
		return true;
	}

	async enableTelemetry(): Promise<string | undefined> {
		return this._setTelemetry(true, 'enabledTelemetry');
	}

	async disableTelemetry(): Promise<string | undefined> {
		return this._setTelemetry(false, 'disabledTelemetry');
	}

	async _setTelemetry(isEnabled: boolean, text: string): Promise<string | undefined> {
		try {
			const answer = await this._instanceState.evaluationListener.setConfig?.('enableTelemetry', isEnabled);
			return answer === 'success' ? __(`cli-repl.cli-repl.${text}`) : undefined;
		} catch (error) {
			return String(error);
		}
	}

	async passwordPrompt(): Promise<string> {
		const { evaluationListener } = this._instanceState;
		if (evaluationListener.onPrompt) return evaluationListener.onPrompt('Enter password', 'password');
		const message = 'passwordPrompt() is not available in this shell';
		throw new VeltoshUnimplementedError(message, CommonErrors.NotImplemented);
	}

	async sleep(milliseconds: number): Promise<void> {
		await new Promise(resolve => setTimeout(resolve, milliseconds));
	}

	async _print(values: unknown[], kind: 'print' | 'printjson'): Promise<void> {
		const results = await Promise.all(values.map(toShellResult));
		const lines = kind === 'print' ? joinPrinted(results) : results;
		await this._instanceState.evaluationListener.onPrint?.(lines, kind);
	}

	async print(...values: unknown[]): Promise<void> {
		await this._print(values, 'print');
	}

	async printjson(...values: unknown[]): Promise<void> {
		await this._print(values, 'printjson');
	}

	async convertShardKeyToHashed(value: unknown): Promise<unknown> {
		return this._instanceState.currentDb._velto.convertShardKeyToHashed(value);
	}

	async cls(): Promise<void> {
		await this._instanceState.evaluationListener.onClearCommand?.();
	}

	isInteractive(): boolean {
		return this._instanceState.isInteractive;
	}
}

/** Completes the only argument that such a command takes. */
const completeArgument =
	<Sources>(complete: (sources: Sources, prefix: string) => Promise<string[]>) =>
	async (sources: Sources, [, prefix = '', ...rest]: string[]) =>
		rest.length ? undefined : complete(sources, prefix);

const completeShow = completeArgument(async (_: unknown, prefix) =>
	prefix === 'd' ? ['databases'] : showCommands.filter(command => command.startsWith(prefix)),
);

async function completeDatabase(context: AutocompletionContext, prefix: string): Promise<string[]> {
	const current = context.currentDatabaseAndConnection();
	const names = current ? await context.databasesForConnection(current.connectionId) : [];
	return names.filter(name => isPrintableName(name) && startsWithIgnoringCase(name, prefix));
}

registerClass(ShellApi, {
	name: 'ShellApi',
	methods: {
		use: {
			isDirectShellCommand: true,
			shellCommandCompleter: completeArgument((parameters, prefix) => parameters.getDatabaseCompletions(prefix)),
			newShellCommandCompleter: completeArgument(completeDatabase),
		},
		show: {
			isDirectShellCommand: true,
			returnsPromise: true,
			shellCommandCompleter: completeShow,
			newShellCommandCompleter: completeShow,
		},
		exit: { isDirectShellCommand: true, returnsPromise: true, platforms: ['CLI'] },
		quit: { isDirectShellCommand: true, returnsPromise: true, platforms: ['CLI'] },
		Velto: { returnsPromise: true, platforms: ['CLI'], returnType: 'Velto' },
		connect: { returnsPromise: true, platforms: ['CLI'], returnType: 'Database' },
		it: { isDirectShellCommand: true, returnsPromise: true },
		version: {},
		load: { returnsPromise: true },
		enableTelemetry: { returnsPromise: true, platforms: ['CLI'] },
		disableTelemetry: { returnsPromise: true, platforms: ['CLI'] },
		passwordPrompt: { returnsPromise: true, platforms: ['CLI'] },
		sleep: { returnsPromise: true },
		print: { returnsPromise: true },
		printjson: { returnsPromise: true },
		convertShardKeyToHashed: { returnsPromise: true },
		cls: { isDirectShellCommand: true, returnsPromise: true },
		isInteractive: {},
	},
	properties: ['log'],
});
