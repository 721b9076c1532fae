/*
 * Hands log entries of scripts to the message bus and writes nothing itself. Each level has a
 * method that calls _write, which emits a single kind of event with the level's name in `method`.
 */
import { registerClass } from './framework/register-class';
import { ShellApiClass } from './framework/shell-classes';

/** Lets scripts write into the log file of the shell. Scripts name it `log`. */
export class ShellLog extends ShellApiClass {
	/**
	 * Undefined when the listener has no getLogPath.
	 */
	getPath(): string | undefined {
		return this._instanceState.evaluationListener.getLogPath?.();
	}

	/**
	 * details is spread into the event, so only debug adds a `level` key; spreading undefined adds
	 * nothing.
	 */
	_write(method: string, message: unknown, attr: unknown, details?: { level?: number }): void {
		this._instanceState.messageBus.emit('veltosh:write-custom-log', { method, message, attr, ...details });
	}

	info(message: unknown, attributes?: unknown): void {
		this._write('info', message, attributes);
	}

	warn(message: unknown, attributes?: unknown): void {
		this._write('warn', message, attributes);
	}

	error(message: unknown, attributes?: unknown): void {
		this._write('error', message, attributes);
	}

	fatal(message: unknown, attributes?: unknown): void {
		this._write('fatal', message, attributes);
	}

	debug(message: unknown, attributes?: unknown, level?: number): void {
		this._write('debug', message, attributes, { level });
	}
}
registerClass(ShellLog, {
	name: 'ShellLog',
	methods: { getPath: {}, info: {}, warn: {}, error: {}, fatal: {}, debug: {} },
});
