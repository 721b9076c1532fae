export { type LogManagerOptions, VeltoLogManager } from './log-manager';
