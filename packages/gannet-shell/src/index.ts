export { type ShellHistory, shellHistoryName } from './shell-history';
export { type ShellListener, type Shells, shellsName } from './shells';
