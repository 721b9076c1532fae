export {
	type ComponentLog,
	type LogEntry,
	type LogId,
	type LogRecord,
	type LogTarget,
	type LogWriter,
	VeltoLogWriter,
	veltoLogId,
} from './log-writer';
