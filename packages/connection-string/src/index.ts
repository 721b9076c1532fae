export { CommaAndColonSeparatedRecord } from './comma-and-colon-separated-record';
export { ConnectionString } from './connection-string';
export { redactConnectionString } from './redact-connection-string';
