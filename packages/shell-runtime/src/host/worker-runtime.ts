import { setTimeout as wait } from 'node:timers/promises';
import { connect, remote } from '@gannet/ferrule-ipc';
import { serveSystemCertificates } from '@gannet/ridgeline-proxy-support/host';
import { VeltoshInterruptedError } from '@gannet/shell-errors';
import type { EvaluationOptions, Runtime, RuntimeResult, ShellListener } from '..';
import type { ShellThread } from './shell-thread';
import { type ParentListener, type ShellConnection, type ShellWorker, shellWorkerName } from './worker-service';

interface Options {
	startThread(): ShellThread;
	/** Asked anew for each thread. */
	getConnection(): Promise<ShellConnection>;
	listener: ShellListener;
	onUsage: ParentListener['onUsage'];
	onLogLine(line: string): void;
}

/** A running thread, and the calls that wait for it. */
interface Session {
	thread: ShellThread;
	worker: ShellWorker;
	isOpen: boolean;
	opened: Promise<void>;
	waiting: Set<(error: unknown) => void>;
}

/** Whether a thread answers within the time after which it counts as busy. */
function settles(answer: Promise<unknown>, limitMS = 100): Promise<boolean> {
	const isSettled = () => true;
	return Promise.race([answer.then(isSettled, isSettled), wait(limitMS, false)]);
}

/** So long a shell that is closed may take to have the servers stop what its command does there. */
const farewellMS = 1000;

const maxAttempts = 5;

const restartMessage = 'The shell has ended unexpectedly and begins anew. Its variables are gone';

/** A shell in a thread of its own, which is started anew by the first call after it has ended. */
export class WorkerRuntime implements Omit<Runtime, 'setEvaluationListener'> {
	readonly #options: Options;
	#session?: Session;
	#ending?: Promise<void>;
	#interruption?: Promise<boolean>;
	/** The last current database, in which a new shell begins. */
	#database?: string;
	/** How many typed commands run. Their errors are shown, those of completions and prompts are not. */
	#commands = 0;
	/** What scripts have written since others were last told. */
	readonly #written = new Set<string>();

	constructor(options: Options) {
		this.#options = options;
		this.#session = this.#start();
	}

	async evaluate(code: string, options?: EvaluationOptions): Promise<RuntimeResult> {
		const step = options?.isTyped ? 1 : 0;
		this.#commands += step;
		try {
			return await this.#call(worker => worker.evaluate(code, options));
		} finally {
			this.#commands -= step;
			this.#tellWritten();
		}
	}

	/** Tells others what was written, also by a shell that has ended in the midst of a command. */
	#tellWritten(): void {
		if (this.#written.size) this.#options.listener.onWritten([...this.#written]);
		this.#written.clear();
	}

	getCompletions(line: string): Promise<{ completion: string }[]> {
		return this.#call(worker => worker.getCompletions(line));
	}

	getShellPrompt(): Promise<string> {
		return this.#call(worker => worker.getShellPrompt());
	}

	interrupt(): Promise<boolean> {
		this.#interruption ??= this.#interrupt().finally(() => {
			this.#interruption = undefined;
		});
		return this.#interruption;
	}

	async #interrupt(): Promise<boolean> {
		const session = this.#session;
		if (!session) return false;
		if (!session.isOpen) {
			this.#end(session, new VeltoshInterruptedError());
			return true;
		}
		const { thread, worker } = session;
		const interrupted = [...session.waiting];
		for (let attempts = 0; attempts < maxAttempts; attempts++) {
			const stopped = worker.interrupt().catch(() => true); // a shell that has ended runs nothing any more
			while (await settles(worker.ping())) {
				if (!(await settles(stopped))) continue;
				// Calls that were terminated in the midst of their work never answer.
				for (const fail of interrupted) fail(new VeltoshInterruptedError());
				return stopped;
			}
			await settles(thread.terminateExecution());
		}
		// Nothing has helped, as when a timer begins the same loop again and again.
		this.#restart(session);
		return true;
	}

	/** Ends the shell, and what its command does on servers. */
	terminate(): Promise<void> {
		this.#ending ??= this.#terminate();
		return this.#ending;
	}

	async #terminate(): Promise<void> {
		this.#tellWritten(); // a moment later nobody listens any more
		const session = this.#session;
		if (!session) return;
		const farewell = session.isOpen && this.#commands ? settles(session.worker.leave(), farewellMS) : undefined;
		await this.#endCommands(session, 'The shell has ended', farewell);
	}

	async #call<T>(run: (worker: ShellWorker) => Promise<T>): Promise<T> {
		if (this.#ending) throw new Error('The shell has ended');
		this.#session ??= this.#start();
		const { worker, opened, waiting } = this.#session;
		let fail = (_: unknown) => {};
		const stopped = new Promise<never>((_, reject) => {
			fail = reject;
		});
		waiting.add(fail);
		try {
			return await Promise.race([opened.then(() => run(worker)), stopped]);
		} finally {
			waiting.delete(fail);
			// An interruption that is under way ends first: it would stop what follows as well.
			await this.#interruption?.catch(() => {});
		}
	}

	#start(): Session {
		const { startThread, getConnection, listener, onUsage, onLogLine } = this.#options;
		const thread = startThread();
		const connection = connect(thread.channel);
		serveSystemCertificates(connection);
		connection.onMessage(line => onLogLine(line as string));
		const worker = remote(connection, shellWorkerName);
		let open = () => {};
		const opened = new Promise<void>(resolve => {
			open = resolve;
		});
		const session: Session = { thread, worker, isOpen: false, opened, waiting: new Set() };
		const onOpen = () => {
			session.isOpen = true;
			open();
		};
		connection.onClosed(() => {
			if (this.#session === session) this.#restart(session);
		});
		const parent: ParentListener = {
			...listener,
			onUsage,
			onDatabaseChange: name => {
				this.#database = name;
				listener.onDatabaseChange(name);
			},
			onWritten: names => {
				for (const name of names) this.#written.add(name);
			},
		};
		getConnection()
			.then(options => worker.run({ ...options, database: this.#database ?? options.database }, parent, onOpen))
			.catch(error => this.#end(session, error));
		return session;
	}

	#restart(session: Session): void {
		if (session.isOpen && !this.#commands) {
			this.#options.listener.onPrint([{ type: null, printable: `${restartMessage}.` }]);
		}
		this.#endCommands(session, restartMessage);
	}

	/** Ends a shell, perhaps in the midst of a command. */
	#endCommands(session: Session, message: string, farewell?: Promise<unknown>): Promise<void> {
		const unsure = session.isOpen ? ', and what the command was doing may be done' : '';
		return this.#end(session, new Error(`${message}${unsure}.`), farewell);
	}

	/** The next call begins anew. */
	async #end(session: Session, reason: unknown, farewell?: Promise<unknown>): Promise<void> {
		if (this.#session === session) this.#session = undefined;
		for (const fail of session.waiting) fail(reason);
		// The rest of its log comes first, unless it is busy.
		if (await settles(session.worker.ping())) await farewell;
		session.thread.terminate();
	}
}
