export type { CliOptions, ConnectionInfo } from './cli-options';
export { generateUri } from './generate-uri';
export { generateConnectionInfoFromCliArgs, mapCliToDriver } from './map-cli-to-driver';
