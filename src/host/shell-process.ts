/*
 * Hands the shell runtime the path of the worker script beside it.
 */
import { join } from 'node:path';
import { runShellProcess } from '@gannet/shell-runtime/host';

runShellProcess(join(import.meta.dirname, 'shell-worker.js'));
