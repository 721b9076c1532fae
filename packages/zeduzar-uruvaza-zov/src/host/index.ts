export { resolveConnectionString } from './resolve-connection-string';
