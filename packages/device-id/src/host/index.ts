export { getDeviceId } from './device-id';
export { getMachineId } from './machine-id';
