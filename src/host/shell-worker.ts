/*
 * Runs the shell's thread, with everything left to the runtime package.
 */
import { runShellThread } from '@gannet/shell-runtime/host';

runShellThread();
