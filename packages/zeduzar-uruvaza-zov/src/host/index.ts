export { type DnsQueries, resolveConnectionString } from './resolve-connection-string';
