export {
	buildAdvisorUrl,
	buildClusterConfigurationUrl,
	buildSampleDataUrl,
	buildSearchIndexesUrl,
	buildVisualizeUrl,
	type ConnectionCapability,
	connectionSupports,
	isConnectable,
	locationCodesUrl,
} from './cloud';
export type * from './connection-info';
export { describeServer } from './describe-server';
export { applyForcedOptions, type ForcedOptions, getForcedAtStart } from './forced-options';
export { withLatestUse } from './latest-use';
export { findBorrowedCredentials, findRisks } from './risks';
export { pickStoredOIDCOptions } from './stored-oidc-options';
export { getConnectionTitle } from './title';
