export { type ShellHistory, shellHistoryName } from './shell-history';
export { type Shells, shellsName } from './shells';
