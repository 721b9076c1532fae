import { type ComponentLog, type LogWriter, VeltoLogWriter, veltoLogId } from '@gannet/veltodb-log-writer';
import createDebug from 'debug';

export { veltoLogId };

/** The logger of one component. */
export interface Logger {
	log: ComponentLog;
	veltoLogId: typeof veltoLogId;
	/** Prints to the component's debug channel only. */
	debug: (message: unknown, ...values: unknown[]) => void;
}

/** For what only belongs on the debug channel. */
export const debug = createDebug('veltodb-gannet');

let forward: (line: string) => void = () => {};

/** Each process states once, before anything else of it runs, how its finished lines reach the run's log file. */
export function forwardLogLines(send: (line: string) => void): void {
	forward = send;
}

/** Records go to the run's log file and, readable, to the component's debug channel. */
export function createLogger(component: string): Logger {
	const print = debug.extend(component.toLowerCase());
	const writer = new VeltoLogWriter('', null, {
		write(line, done) {
			forward(line);
			done?.();
		},
		end: done => done?.(),
	});
	writer.on('log', ({ s, ctx, msg, attr }) => {
		if (print.enabled) print(msg, { s, ctx, ...(attr as object) });
	});
	writer.on('error', error => print('refused a record', error));
	return { log: writer.bindComponent(component), veltoLogId, debug: print };
}

/** A logger that does nothing. */
export function createNoopLogger(component = 'NOOP-LOGGER'): Logger {
	const ignore = () => {};
	const log: ComponentLog & LogWriter = {
		component,
		get unbound() {
			return log;
		},
		logId: '',
		veltoLogId,
		write: () => true,
		info: ignore,
		warn: ignore,
		error: ignore,
		fatal: ignore,
		debug: ignore,
	};
	return { log, veltoLogId, debug: ignore };
}
