export { type BootRecord, bootRecord, setBootRecord } from './boot-record';
export { describeLoss } from './loss';
export type { MessageBoxAnswer, MessageBoxOptions } from './message-box';
