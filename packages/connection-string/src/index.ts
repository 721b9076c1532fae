export { CommaAndColonSeparatedRecord } from './comma-and-colon-separated-record';
export { ConnectionString, ConnectionStringError, type ParseOptions } from './connection-string';
export { redactConnectionString } from './redact-connection-string';
export type { SearchParams, TypedSearchParams } from './search-params';
