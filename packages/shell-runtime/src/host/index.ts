export { runShellThread } from './run-shell-thread';
export { serveShell } from './serve-shell';
export { runShellProcess, startShellProcess } from './shell-process';
export type { ShellThread } from './shell-thread';
export { WorkerRuntime } from './worker-runtime';
export type { ShellConnection } from './worker-service';
