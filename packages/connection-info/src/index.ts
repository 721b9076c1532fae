export {
	buildAdvisorUrl,
	buildSampleDataUrl,
	buildSearchIndexesUrl,
	buildVisualizeUrl,
	type ConnectionCapability,
	connectionSupports,
	isConnectable,
} from './cloud';
export type * from './connection-info';
export { pickStoredOIDCOptions } from './stored-oidc-options';
export { getConnectionTitle } from './title';
