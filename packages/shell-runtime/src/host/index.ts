export { runShellThread } from './run-shell-thread';
export { serveShell } from './serve-shell';
export { type ShellThread, startShellThread } from './shell-thread';
export { WorkerRuntime } from './worker-runtime';
export type { ShellConnection, ShellListener } from './worker-service';
