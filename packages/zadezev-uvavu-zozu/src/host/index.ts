export { getCloudInfo } from './cloud-info';
