export {
	type ComponentLog,
	type LogRecord,
	type LogTarget,
	type LogWriter,
	VeltoLogWriter,
	veltoLogId,
} from './log-writer';
