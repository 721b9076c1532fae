export { type BootRecord, bootRecord, setBootRecord } from './boot-record';
export type { MessageBoxAnswer, MessageBoxOptions } from './message-box';
