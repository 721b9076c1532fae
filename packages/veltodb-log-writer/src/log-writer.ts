import { EJSON } from '@gannet/bson';
import { Emitter } from '@gannet/gannet-utils';
import { printAttributes } from './attributes';

/** The number of a log statement, wrapped so that no other number is taken for it. */
interface LogId {
	__value: number;
}

export const veltoLogId = (id: number): LogId => ({ __value: id });

export interface LogRecord {
	/** When it happened; now, when absent. */
	t?: Date;
	/** Severity: I, W, E, F, or D with a debug level. */
	s: string;
	/** Component. */
	c: string;
	id: LogId;
	/** Context word. */
	ctx: string;
	msg: string;
	/** A record of values, or an error. */
	attr?: unknown;
}

/** A record as it stands in the log. */
interface LogEntry extends Omit<LogRecord, 't' | 'id'> {
	t: Date;
	id: number;
}

type Done = (error?: Error | null) => void;
type Log = (id: LogId, context: string, message: string, attributes?: unknown) => void;
type LogOf = (component: string, ...rest: Parameters<Log>) => void;
type DebugLog = (...args: [...Parameters<Log>, level?: number]) => void;
type DebugLogOf = (component: string, ...rest: Parameters<DebugLog>) => void;

/** What libraries need of a log that they share with their callers. */
export interface LogWriter {
	readonly logId: string;
	readonly veltoLogId: typeof veltoLogId;
	/** False when the record was refused. */
	write(record: LogRecord, done?: Done): boolean;
	info: LogOf;
	warn: LogOf;
	error: LogOf;
	fatal: LogOf;
	debug: DebugLogOf;
}

/** The log of one component. */
export interface ComponentLog {
	readonly component: string;
	readonly unbound: LogWriter;
	write(record: Omit<LogRecord, 'c'> & { c?: string }, done?: Done): boolean;
	info: Log;
	warn: Log;
	error: Log;
	fatal: Log;
	debug: DebugLog;
}

/** Where finished lines go: a stream of Node's, or anything that forwards them. */
export interface LogTarget {
	write(line: string, done?: Done): unknown;
	end(done?: () => void): unknown;
}

interface LogEvents {
	log: [entry: LogEntry];
	error: [error: Error];
	'log-finish': [];
}

/** Checks records and writes each as one line of relaxed Extended JSON. */
export class VeltoLogWriter extends Emitter<LogEvents> implements LogWriter {
	readonly veltoLogId = veltoLogId;
	readonly #now: () => Date;
	#hasEnded = false;

	constructor(
		/** The id in the log file's name, or nothing for a writer that only forwards. */
		readonly logId: string,
		readonly logFilePath: string | null,
		readonly target: LogTarget,
		now = () => new Date(),
	) {
		super();
		this.#now = now;
	}

	write(record: LogRecord, done?: Done): boolean {
		const refusal = this.#hasEnded ? createWriteAfterEndError() : checkRecord(record);
		if (refusal) {
			done?.(refusal);
			this.emit('error', refusal);
			return false;
		}
		const { t = this.#now(), s, c, id, ctx, msg, attr } = record;
		const entry: LogEntry = { t, s, c, id: id.__value, ctx, msg };
		if (attr) entry.attr = isError(attr) ? expandError(attr) : attr;
		this.emit('log', entry);
		this.target.write(`${printEntry(entry)}\n`, done);
		return true;
	}

	info: LogOf = (c, id, ctx, msg, attr) => void this.write({ s: 'I', c, id, ctx, msg, attr });
	warn: LogOf = (c, id, ctx, msg, attr) => void this.write({ s: 'W', c, id, ctx, msg, attr });
	error: LogOf = (c, id, ctx, msg, attr) => void this.write({ s: 'E', c, id, ctx, msg, attr });
	fatal: LogOf = (c, id, ctx, msg, attr) => void this.write({ s: 'F', c, id, ctx, msg, attr });
	debug: DebugLogOf = (c, id, ctx, msg, attr, level = 1) => void this.write({ s: `D${level}`, c, id, ctx, msg, attr });

	bindComponent(component: string): ComponentLog {
		return {
			component,
			unbound: this,
			write: (record, done) => this.write({ c: component, ...record }, done),
			info: (...args) => this.info(component, ...args),
			warn: (...args) => this.warn(component, ...args),
			error: (...args) => this.error(component, ...args),
			fatal: (...args) => this.fatal(component, ...args),
			debug: (...args) => this.debug(component, ...args),
		};
	}

	/** Fulfils when everything written so far has reached the target. */
	flush(): Promise<void> {
		return new Promise(resolve => this.target.write('', () => resolve()));
	}

	/** Ends the target as well; "log-finish" tells when its last byte is out. */
	end(done?: () => void): void {
		this.#hasEnded = true;
		this.target.end(() => {
			done?.();
			this.emit('log-finish');
		});
	}
}

function checkRecord({ s, c, id, ctx, msg }: LogRecord): Error | undefined {
	const fields: [string, unknown, string][] = [
		['severity', s, 'string'],
		['component', c, 'string'],
		['id', id?.__value, 'number'],
		['context', ctx, 'string'],
		['message', msg, 'string'],
	];
	const missing = fields.find(([, value, type]) => typeof value !== type);
	return (
		missing && new TypeError(`Cannot log messages without ${missing[0] === 'id' ? 'an' : 'a'} ${missing[0]} field`)
	);
}

const createWriteAfterEndError = () =>
	Object.assign(new Error('write after end'), { code: 'ERR_STREAM_WRITE_AFTER_END' });

const isError = (value: unknown): value is Error => Object.prototype.toString.call(value) === '[object Error]';

/** An error's texts can't be enumerated, so a serialiser would leave them out. */
const expandError = (error: Error & { code?: unknown }) => {
	const { stack, name, message, code } = error;
	return { stack, name, message, code, ...(error as object) };
};

function printEntry({ attr, ...entry }: LogEntry): string {
	const text = EJSON.stringify(entry);
	const attributes = attr && printAttributes(attr);
	return attributes ? `${text.slice(0, -1)},"attr":${attributes}}` : text;
}
