import type { EventEmitter } from 'node:events';
import { getDeviceId, getMachineId as getOwnMachineId } from '@gannet/device-id/host';
import { createNoopLogger } from '@gannet/gannet-logging';
import { hookLogger } from '@gannet/ridgeline-connect/host';
import { redactURICredentials } from '@gannet/shell-history';
import { type LogWriter, veltoLogId } from '@gannet/veltodb-log-writer';
import snakeCase from 'lodash/snakeCase';
import type { ApiCallEvent } from '../events';
import type { AnalyticsMessage, VeltoshAnalytics } from './analytics';
import { logRows } from './log-records';
import { MultiSet } from './multi-set';

type Payload = Record<string, unknown>;

interface Options {
	/** Carries the events of one shell. */
	bus: EventEmitter;
	analytics: VeltoshAnalytics;
	/** What is known of the user beside their ids. */
	userTraits: Payload;
	veltoshVersion: string;
	/** Found out unless given. Statistics wait for it. */
	deviceId?: string;
	getMachineId?: () => Promise<string>;
}

/** Stands in while there is no log. */
const dummyLogger: LogWriter = createNoopLogger().log.unbound;

/** Keeps calls back, in their order, until it is opened. */
function createGate() {
	let waiting: (() => void)[] | undefined = [];
	return {
		pass(call: () => void) {
			if (waiting) waiting.push(call);
			else call();
		},
		open() {
			const calls = waiting ?? [];
			waiting = undefined;
			for (const call of calls) call();
		},
	};
}

/** Writes the events of one shell to the log, and turns them into usage statistics. */
export class LoggingAndTelemetry {
	readonly #options: Options;
	#log = dummyLogger;
	#isSetup = false;
	readonly #busEvents = createGate();
	readonly #statistics = createGate();
	readonly #deviceIdStop = new AbortController();
	#deviceId?: string;
	#userId?: string;
	#telemetryAnonymousId?: string;
	#hasStartedRepl = false;
	#usesShellOption = false;
	/** While the user's input is evaluated. */
	#countsCalls = false;
	readonly #apiCalls = new MultiSet<{ class: string; method: string }>();
	readonly #deprecatedApiCalls = new MultiSet<{ class: string; method: string }>();

	constructor(options: Options) {
		this.#options = options;
	}

	setup(): void {
		if (this.#isSetup) throw new Error('Setup can only be called once.');
		this.#isSetup = true;
		void this.#findDeviceId();
		const { bus } = this.#options;
		const listen = (name: string, handle: (...args: never[]) => void) => {
			bus.on(name, (...args) => this.#busEvents.pass(() => handle(...(args as never[]))));
		};
		for (const [name, { severity = 'info', component, id, context, message, describe }] of Object.entries(logRows)) {
			listen(name, (event: Payload) => {
				const attributes = describe ? describe(event) : event;
				this.#log[severity](component, veltoLogId(id), context, message, attributes);
			});
		}
		for (const [name, handle] of Object.entries(this.#handlers)) listen(name, handle);

		const log = () => this.#log;
		hookLogger(
			bus,
			{
				veltoLogId,
				info: (...args) => log().info(...args),
				warn: (...args) => log().warn(...args),
				error: (...args) => log().error(...args),
			},
			'veltosh',
			redactURICredentials,
		);
	}

	attachLogger(log: LogWriter): void {
		if (!this.#isSetup) throw new Error('Run setup() before setting up the log writer.');
		if (this.#log !== dummyLogger) {
			throw new Error('Previously set logger has not been detached. Run detachLogger() before setting.');
		}
		this.#log = log;
		this.#busEvents.open();
		this.#options.bus.emit('veltosh:log-initialized');
	}

	detachLogger(): void {
		this.#log = dummyLogger;
		this.flush();
	}

	/** Lets nothing wait any longer. */
	flush(): void {
		this.#busEvents.open();
		this.#deviceIdStop.abort();
	}

	async #findDeviceId(): Promise<void> {
		const { bus, deviceId, getMachineId = getOwnMachineId } = this.#options;
		this.#deviceId =
			deviceId ??
			(await getDeviceId({
				getMachineId,
				abortSignal: this.#deviceIdStop.signal,
				onError(kind, error) {
					if (kind !== 'abort') bus.emit('veltosh:error', error, 'telemetry');
				},
			}));
		this.#statistics.open();
	}

	get #commonProperties() {
		return { veltosh_version: this.#options.veltoshVersion, session_id: this.#log.logId };
	}

	#send(method: 'identify' | 'track', getMessage: () => AnalyticsMessage): void {
		this.#statistics.pass(() => {
			const anonymousId = this.#telemetryAnonymousId ?? this.#userId;
			this.#options.analytics[method]({ anonymousId, ...getMessage() });
		});
	}

	#track(event: string, properties: Payload = {}): void {
		this.#send('track', () => ({ event, properties: { ...this.#commonProperties, ...properties } }));
	}

	#identify(): void {
		this.#send('identify', () => ({
			traits: {
				...this.#options.userTraits,
				device_id: this.#deviceId ?? 'unknown',
				session_id: this.#log.logId,
			},
		}));
	}

	/** What happens beside the records of the table. */
	readonly #handlers = {
		'veltosh:start-veltosh-repl': () => {
			this.#hasStartedRepl = true;
		},
		'veltosh:start-loading-cli-scripts': ({ usesShellOption }: { usesShellOption: boolean }) => {
			this.#usesShellOption = usesShellOption;
		},
		'veltosh:connect': ({ uri, resolved_hostname, ...facts }: Payload) => {
			const properties = { ...facts, skyloft_hostname: facts.is_skyloft ? resolved_hostname : null };
			this.#log.info('VELTOSH', veltoLogId(1_000_000_004), 'connect', 'Connecting to server', {
				userId: this.#userId,
				telemetryAnonymousId: this.#telemetryAnonymousId,
				connectionUri: uri && redactURICredentials(uri as string),
				...properties,
			});
			this.#track('New Connection', properties);
		},
		'veltosh:start-session': ({ isInteractive, jsContext, timings }: Payload) => {
			const times = Object.entries(timings as Payload).map(([name, time]) => [snakeCase(name) || name, time]);
			const properties = { is_interactive: isInteractive, js_context: jsContext, ...Object.fromEntries(times) };
			this.#track('Startup Time', properties);
		},
		'veltosh:new-user': ({ userId, anonymousId }: { userId: string; anonymousId?: string }) => {
			if (!anonymousId) this.#userId = userId;
			this.#telemetryAnonymousId = anonymousId;
			this.#identify();
		},
		'veltosh:update-user': ({ userId, anonymousId }: { userId: string; anonymousId?: string }) => {
			if (anonymousId) this.#telemetryAnonymousId = anonymousId;
			else this.#userId = userId;
			this.#identify();
		},
		'veltosh:error': (error: Error & Payload, context: string) => {
			const severity = context === 'fatal' ? 'fatal' : 'error';
			const { name, message, code, scope, metadata } = error;
			this.#log[severity]('VELTOSH', veltoLogId(1_000_000_006), context, `${name}: ${message}`, error);
			if (name.includes('Veltosh')) this.#track('Error', { name, code, scope, metadata });
		},
		'veltosh:write-custom-log': ({ method, message, attr, level }: Payload) => {
			const entry = ['VELTOSH-SCRIPTS', veltoLogId(1_000_000_054), 'custom-log', message as string, attr] as const;
			if (method === 'debug') this.#log.debug(...entry, level as number | undefined);
			else this.#log[method as 'info' | 'warn' | 'error' | 'fatal'](...entry);
		},
		'veltosh:use': () => this.#track('Use'),
		'veltosh:show': ({ method }: Payload) => this.#track('Show', { method }),
		'veltosh:api-load-file': ({ nested }: Payload) => {
			if (this.#hasStartedRepl) this.#track('Script Loaded', { nested });
			else this.#track('Script Loaded CLI', { nested, shell: this.#usesShellOption });
		},
		'veltosh:eval-cli-script': () => this.#track('Script Evaluated', { shell: this.#usesShellOption }),
		'veltosh:veltoshrc-load': () => this.#track('Veltoshrc Loaded'),
		'veltosh:veltoshrc-veltorc-warn': () => this.#track('Veltorc Warning'),
		'veltosh-snippets:snippet-command': ({ args }: { args: string[] }) => {
			if (args[0] === 'install') this.#track('Snippet Install');
		},
		'veltosh:api-call': ({ method, class: className, deprecated, callDepth, isAsync }: ApiCallEvent) => {
			if (!this.#countsCalls) return;
			const call = { class: className, method };
			if (deprecated) this.#deprecatedApiCalls.add(call);
			if (callDepth === 0 && isAsync) this.#apiCalls.add(call);
		},
		'veltosh:evaluate-started': () => {
			this.#clearCalls();
			this.#countsCalls = true;
		},
		'veltosh:evaluate-finished': () => {
			for (const [call] of this.#deprecatedApiCalls) {
				this.#log.warn('VELTOSH', veltoLogId(1_000_000_033), 'shell-api', 'Deprecated API call', call);
				this.#track('Deprecated Method', call);
			}
			for (const [call, count] of this.#apiCalls) this.#track('API Call', { ...call, count });
			this.#clearCalls();
			this.#countsCalls = false;
		},
	};

	#clearCalls(): void {
		this.#apiCalls.clear();
		this.#deprecatedApiCalls.clear();
	}
}

export function setupLoggingAndTelemetry(options: Options): LoggingAndTelemetry {
	const logging = new LoggingAndTelemetry(options);
	logging.setup();
	return logging;
}
