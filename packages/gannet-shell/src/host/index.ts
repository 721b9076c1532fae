export { createShellHistory } from './shell-history';
export { createShells } from './shells';
