export { runShellThread } from './run-shell-thread';
export { runShellProcess, startShellProcess } from './shell-process';
export { WorkerRuntime } from './worker-runtime';
