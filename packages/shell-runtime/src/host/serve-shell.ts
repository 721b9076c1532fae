import { EventEmitter } from 'node:events';
import type { FailedWrite } from '@gannet/driver';
import { type Connection, serve } from '@gannet/ferrule-ipc';
import { createLogger, forwardLogLines } from '@gannet/gannet-logging';
import type { EvaluationListener } from '@gannet/shell-api';
import { uncatchable, VeltoshInterruptedError } from '@gannet/shell-errors';
import { setupLoggingAndTelemetry } from '@gannet/shell-logging/host';
import type { CallSite } from '@gannet/shell-rewriter';
import { DriverServiceProvider } from '@gannet/shell-service-provider/host';
import { type InterpreterEnvironment, interruptions, OpenContextRuntime, type RuntimeResult } from '..';
import { describeStack } from '../script-stack';
import { collectLines } from './log-lines';
import { toSendable } from './sendable-result';
import { type ParentListener, shellWorkerName } from './worker-service';

/** The version of the Shell tab, which the statistics tell beside that of the shell. */
const tabVersion = '3.67.0';

/** Whoever has started the shell may be gone. */
async function tell(call: () => unknown): Promise<void> {
	try {
		await call();
	} catch {
		// the shell ends, too
	}
}

/** Carries the shell's events to the application's log and usage statistics. */
function createBus({ onUsage }: ParentListener): EventEmitter {
	const bus = new EventEmitter();
	const logging = setupLoggingAndTelemetry({
		bus,
		analytics: {
			identify() {},
			track: ({ event, properties = {} }) => void tell(() => onUsage(`Shell ${event}`, properties)),
			async flush() {},
		},
		userTraits: { platform: process.platform, arch: process.arch },
		veltoshVersion: tabVersion,
		deviceId: 'unknown', // nobody asks for it in this edition
	});
	logging.attachLogger(createLogger('GANNET-SHELL').log.unbound);
	bus.emit('veltosh:new-user', { userId: '<gannet user>' });
	return bus;
}

/** What the thread around a shell asks of it. */
interface ServedShell {
	/** Shows the user an error that no evaluation has waited for. */
	printError(error: unknown): void;
	/** To be given to the engine as `Error.prepareStackTrace`. */
	describeStack(error: Error, calls: readonly CallSite[]): string;
	/** Sends what is left of the log before the thread ends. */
	flushLog(): void;
}

/** Runs a shell for whoever is at the other end. */
export function serveShell(caller: Connection, environment: InterpreterEnvironment): ServedShell {
	const log = collectLines(text => caller.send(text));
	forwardLogLines(log.add);
	let open: { runtime: OpenContextRuntime; listener: WorkerListener; writes: Writes } | undefined;

	const getRuntime = () => {
		if (!open) throw new Error('The shell has no connection yet');
		return open.runtime;
	};

	async function evaluateTyped(runtime: OpenContextRuntime, code: string): Promise<RuntimeResult> {
		const { messageBus, interrupted } = runtime.instanceState;
		const interruption = interrupted.asPromise();
		open?.writes.forget();
		messageBus.emit('veltosh:evaluate-started');
		try {
			return await Promise.race([runtime.evaluate(code, { isTyped: true }), interruption.promise]);
		} catch (error) {
			if (error instanceof VeltoshInterruptedError && open?.writes.mayBeUnfinished()) noteUnsure(error);
			throw error;
		} finally {
			open?.listener.flush();
			open?.writes.forget();
			messageBus.emit('veltosh:evaluate-finished');
			interruption.destroy();
		}
	}

	serve(caller, shellWorkerName, {
		async run({ url, options, database }, listener, onOpen) {
			const messageBus = createBus(listener);
			const opening = { connectionString: url, options, messageBus, database };
			const provider = await DriverServiceProvider.connect(opening);
			const runtime = new OpenContextRuntime(provider, environment, messageBus);
			open = { runtime, listener: toEvaluationListener(listener), writes: followWrites(messageBus, listener) };
			runtime.setEvaluationListener(open.listener);
			caller.onClosed(() => void runtime.instanceState.close(true).catch(() => {}));
			onOpen();
			return new Promise<never>(() => {});
		},
		async evaluate(code, { isTyped = false, hidesSecrets = false } = {}) {
			const runtime = getRuntime();
			runtime.instanceState.hidesSecrets = hidesSecrets;
			return toSendable(await (isTyped ? evaluateTyped(runtime, code) : runtime.evaluate(code)));
		},
		getCompletions: async line => getRuntime().getCompletions(line),
		getShellPrompt: async () => getRuntime().getShellPrompt(),
		ping: async () => log.flush(),
		async interrupt() {
			const { instanceState } = getRuntime();
			const globals = environment.getContextObject() as { [interruptions]?: number };
			globals[interruptions] = (globals[interruptions] ?? 0) + 1;
			const isSuspended = await instanceState.onInterruptExecution();
			return (await instanceState.onResumeExecution()) && isSuspended;
		},
		async leave() {
			const { interrupted, veltos } = getRuntime().instanceState;
			await interrupted.set();
			await Promise.all(veltos.map(velto => velto._serviceProvider.stopCommands()));
		},
	});
	return {
		printError(error) {
			// Whoever interrupts a shell needn't hear of each call that ends with it.
			if ((error as { [uncatchable]?: true } | null)?.[uncatchable]) return;
			void open?.listener.print([{ type: null, printable: error }]);
		},
		describeStack: (error, calls) => describeStack(error, calls, call => open?.runtime.findPlace(call)),
		flushLog: log.flush,
	};
}

const noteUnsure = (error: FailedWrite) => {
	error.effect = 'unsure';
};

/** What the commands of an evaluation write. */
interface Writes {
	/** Whether there is a write of which the server hasn't said what became of it. */
	mayBeUnfinished(): boolean;
	/** To be called before and after each evaluation: what is written in between belongs to none. */
	forget(): void;
}

function followWrites(bus: EventEmitter, { onWritten }: ParentListener): Writes {
	/** What was told already. */
	const written = new Set<string>();
	const running = new Set<number>();
	/** The driver may be about to repeat the last write, whose answer got lost. */
	let isLost = false;
	bus
		.on('veltosh-sp:written', (names: string[]) => {
			const others = names.filter(name => !written.has(name));
			for (const name of others) written.add(name);
			if (others.length) void tell(() => onWritten(others));
		})
		.on('veltosh-sp:write-started', (id: number) => running.add(id))
		.on('veltosh-sp:write-ended', (id: number, isAnswered: boolean) => {
			running.delete(id);
			isLost = !isAnswered;
		});
	return {
		mayBeUnfinished: () => isLost || running.size > 0,
		forget() {
			isLost = false;
			written.clear();
		},
	};
}

/** So many messages with printed values may be under way to the user; what comes meanwhile goes together. */
const maxMessages = 20;
/** So many values may wait for that before their script does. */
const maxWaiting = 1000;

interface WorkerListener extends EvaluationListener {
	print(values: RuntimeResult[]): Promise<void>;
	/** Sends all that was printed. What is sent next arrives after it. */
	flush(): void;
}

function toEvaluationListener(listener: ParentListener): WorkerListener {
	const { onPrint, onPrompt, onClearCommand, onDatabaseChange } = listener;
	let waiting: RuntimeResult[] = [];
	let messages = 0;
	let shown: Promise<void> | undefined;

	function flush(): void {
		if (!waiting.length) return;
		const values = waiting;
		waiting = [];
		messages++;
		const show = async () => {
			try {
				await onPrint(values);
			} catch {
				// there is nobody to read it any more
			} finally {
				messages--;
				flush();
			}
		};
		shown = show();
	}

	async function print(values: RuntimeResult[]): Promise<void> {
		waiting.push(...values.map(toSendable));
		if (messages < maxMessages) flush();
		else if (waiting.length > maxWaiting) await shown;
	}

	return {
		print,
		flush,
		onPrint: print,
		onPrompt(question, kind) {
			flush();
			return onPrompt(question, kind);
		},
		async onClearCommand() {
			flush();
			await onClearCommand();
		},
		onDatabaseChange: name => tell(() => onDatabaseChange(name)),
	};
}
