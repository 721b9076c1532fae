export { type CloudInfo, getCloudInfo } from './cloud-info';
