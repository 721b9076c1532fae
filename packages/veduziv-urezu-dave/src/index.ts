export { type BuildInfo, getBuildEnv, getDataLake, isEnterprise } from './build-info';
export { getHost, isLocalhost } from './host';
export {
	cloudDomain,
	getGenuineVeltoDB,
	isDigitalOcean,
	isLocalSkyloft,
	isSkyloft,
	isSkyloftStream,
} from './services';
