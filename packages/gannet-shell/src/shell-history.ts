import { serviceName } from '@gannet/ferrule-ipc';

export const maxHistoryLength = 1000;

/** What was typed into the shells of all windows, newest first. */
export interface ShellHistory {
	/** Empty when nothing is kept, or can't be read. */
	load(): Promise<string[]>;
	/** Puts an input in front of what other shells have kept meanwhile. */
	add(input: string): Promise<void>;
}
export const shellHistoryName = serviceName<ShellHistory>('ShellHistory');
