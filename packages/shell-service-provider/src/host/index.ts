export { getConnectExtraInfo } from './connect-extra-info';
export { DriverServiceProvider } from './driver-service-provider';
