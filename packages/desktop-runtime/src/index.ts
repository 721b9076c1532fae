export { bootRecord, setBootRecord } from './boot-record';
export { describeLoss } from './loss';
