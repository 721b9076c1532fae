export { resolveConnectionString } from './resolve-connection-string';
export { type DnsQueries, isSystemAnswer, systemQueries } from './system-queries';
